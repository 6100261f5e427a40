/*
 * Asks for a district and a village and reports both as one value that the caller holds. The
 * district comes from the region field; the village is plain text, which a pick from the
 * district's list can fill in. placeText joins the two, leaving out whichever is missing.
 */
import ListIcon from 'icon:list'
import { pickVillage } from '../../listing/regions/screens/pickers'
import { RegionChoice } from '../../listing/regions/screens/region-search-field'
import { Button } from '../../page/buttons/button'
import { TextField } from '../../page/fields/text-field'
import type { RegionPick } from '../../shared/listing/regions'

export interface TypedPlace {
  /**
   * Null until a district is chosen. The village can be typed without it.
   */
  region: RegionPick | null
  village: string
}

/**
 * The value to start from; placeText makes an empty string of it.
 */
export const noPlace: TypedPlace = { region: null, village: '' }

/** "Cipadung, Cibiru, Kota Bandung, Jawa Barat" */
export const placeText = ({ village, region }: TypedPlace): string =>
  [village.trim(), region?.label].filter(Boolean).join(', ')

/** The district is found on the phone. The list of its villages needs the server, so a village can also be typed. */
export function SetupPlace({
  value,
  onChange,
  listsVillages,
}: {
  value: TypedPlace
  onChange: (value: TypedPlace) => void
  listsVillages: boolean
}) {
  // Undefined while no region is chosen, which hides the list button below.
  const district = value.region?.area
  async function pickFromList() {
    // Without a district or a pick nothing changes; otherwise the picked name replaces the typed
    // one.
    const village = district && (await pickVillage(district))
    if (village) onChange({ ...value, village: village.name })
  }
  return (
    <>
      <RegionChoice
        value={value.region}
        onChange={region => onChange({ ...value, region })}
        testId="setup-region"
      />
      <TextField
        label="Kelurahan / desa"
        hint="mis. Cipadung"
        value={value.village}
        onChange={village => onChange({ ...value, village })}
        capitalize="words"
        testId="setup-area"
      />
      {district && listsVillages && (
        <Button variant="text" icon={<ListIcon />} onClick={pickFromList} testId="setup-area-pick">
          Pilih kelurahan dari daftar
        </Button>
      )}
    </>
  )
}
