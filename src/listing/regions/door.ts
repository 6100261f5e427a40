import { read } from '../../app/door'
import type { RegionRef } from '../../shared/listing/regions'
import { loadRegionsDataset } from './dataset'
import { fetchRegionCountries, fetchRegionSubareas } from './lookups'
import { labelRegionCodes, searchRegions } from './search'

/** Open to everybody: nothing here is the group's, and a new store names its place before anybody signs in. */
export const regions = {
  /** Answers when a search in Indonesia has no more to wait. */
  prepare: read.open(async () => void (await loadRegionsDataset())),
  search: read.open(({ apiAccess }, typed: string, country: string) =>
    searchRegions(apiAccess, typed, country),
  ),
  labels: read.open((_, codes: readonly string[]) => labelRegionCodes(codes)),
  countries: read.open(({ apiAccess }) => fetchRegionCountries(apiAccess)),
  villages: read.open(({ apiAccess }, area: RegionRef) => fetchRegionSubareas(apiAccess, area)),
}
