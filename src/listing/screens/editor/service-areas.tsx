/*
 * Edits the list of areas the outlet serves, held in the form as plain keys. A pick is reduced to
 * one key, its name is put in the form's `areaNames`, and the key is appended; the rows then find
 * their names there or in the looked-up labels.
 */
import AddIcon from 'icon:add'
import { Button } from '../../../page/buttons/button'
import { ask } from '../../../page/door'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { listingLimits } from '../../../shared/listing/options'
import { isIndonesiaCountry } from '../../../shared/listing/regions'
import { pickServiceArea } from '../../regions/screens/pickers'
import { useLookup } from '../../regions/screens/use-lookup'
import { ChosenRows, FieldErrorLines, ListHeading, type PublicProfileEditorState } from './editor'

const { serviceAreasMax } = listingLimits

/** Only their keys are stored: an area is named by the data set, or by the search that has just found it. */
export function ServiceAreas({ editor }: { editor: PublicProfileEditorState }) {
  const { value: areas, onChange } = editor.field('serviceAreas')
  const { countryCode, areaNames } = editor.form
  const atHome = isIndonesiaCountry(countryCode)
  const known = useLookup(() => ask('regions', 'labels', areas)).result
  // Tries the name from a search first, then the looked-up one, then the key itself. Until the
  // lookup answers, a foreign key such as "abcdef123" reads "Area abcdef…", while a code at home
  // is shown whole.
  const serviceAreaLabel = (key: string) =>
    areaNames[key] ?? known?.[key] ?? (atHome ? key : `Area ${key.slice(0, 6)}…`)

  async function addServiceArea() {
    // Checked before the picker opens, so nobody searches for an area that could not be added.
    if (areas.length >= serviceAreasMax) return showInfoSnackbar(`Area layanan maksimal ${serviceAreasMax}`)
    const pick = await pickServiceArea(countryCode)
    // The most precise level wins: a pick with a city and an area but no subarea is stored as the
    // area.
    const deepest = pick && (pick.subarea ?? pick.area ?? pick.city ?? pick.region)
    const key = atHome ? deepest?.code : deepest?.id
    // A cancelled pick, one without a usable key and one already in the list all end here, so keys
    // stay unique.
    if (!pick || !key || areas.includes(key)) return
    // Puts the name in place along with the key, so the new row need not wait for the lookup.
    editor.change({ areaNames: { ...areaNames, [key]: pick.label } })
    onChange([...areas, key])
  }
  return (
    <>
      <ListHeading title={`Area layanan (${areas.length}/${serviceAreasMax})`}>
        Kota / kecamatan yang dilayani. Pelanggan di dalam jarak atau area ini bisa memesan.
      </ListHeading>
      <ChosenRows value={areas} onChange={onChange} labelOf={serviceAreaLabel} testId="pp-area" />
      <Button icon={<AddIcon />} onClick={addServiceArea} testId="pp-add-area">
        Tambah area
      </Button>
      <FieldErrorLines editor={editor} of={['serviceAreas']} />
    </>
  )
}
