import AddIcon from 'icon:add'
import { Button } from '../../../page/buttons/button'
import { ask } from '../../../page/door'
import { Stack } from '../../../page/layout/stacks'
import { Heading, Note } from '../../../page/layout/text'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { listingLimits } from '../../../shared/listing/options'
import { isIndonesiaCountry } from '../../../shared/listing/regions'
import { pickServiceArea } from '../../regions/screens/pickers'
import { useLookup } from '../../regions/screens/use-lookup'
import { FieldErrorLines, type PublicProfileEditorState, RemoveButton, without } from './editor'

const { serviceAreasMax } = listingLimits

/** Only their keys are stored: an area is named by the data set, or by the search that has just found it. */
export function ServiceAreas({ editor }: { editor: PublicProfileEditorState }) {
  const { value: areas, onChange } = editor.field('serviceAreas')
  const { countryCode, areaNames } = editor.form
  const atHome = isIndonesiaCountry(countryCode)
  const known = useLookup(() => ask('regions', 'labels', areas)).result
  const serviceAreaLabel = (key: string) =>
    areaNames[key] ?? known?.[key] ?? (atHome ? key : `Area ${key.slice(0, 6)}…`)

  async function addServiceArea() {
    if (areas.length >= serviceAreasMax) return showInfoSnackbar(`Area layanan maksimal ${serviceAreasMax}`)
    const pick = await pickServiceArea(countryCode)
    const deepest = pick && (pick.subarea ?? pick.area ?? pick.city ?? pick.region)
    const key = atHome ? deepest?.code : deepest?.id
    if (!pick || !key || areas.includes(key)) return
    editor.change({ areaNames: { ...areaNames, [key]: pick.label } })
    onChange([...areas, key])
  }
  return (
    <>
      <Stack gap="none">
        <Heading size="small" level={3}>
          Area layanan ({areas.length}/{serviceAreasMax})
        </Heading>
        <Note>Kota / kecamatan yang dilayani. Pelanggan di dalam jarak atau area ini bisa memesan.</Note>
      </Stack>
      {areas.length > 0 && (
        <RowGroup>
          {areas.map(key => (
            <ListRow
              key={key}
              title={serviceAreaLabel(key)}
              action={<RemoveButton onClick={() => onChange(without(areas, key))} />}
              testId={`pp-area-${key}`}
            />
          ))}
        </RowGroup>
      )}
      <Button icon={<AddIcon />} onClick={addServiceArea} testId="pp-add-area">
        Tambah area
      </Button>
      <FieldErrorLines editor={editor} of={['serviceAreas']} />
    </>
  )
}
