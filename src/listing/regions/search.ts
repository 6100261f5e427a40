import type { ApiAccess } from '../../core/api-client'
import { isIndonesiaCountry, type RegionPick } from '../../shared/listing/regions'
import {
  findOfflineRegionByCode,
  loadRegionsDataset,
  offlineAreaLabel,
  regionPickFromEntry,
  searchRegionsOffline,
} from './dataset'
import { searchRegionsOnline } from './lookups'

/** Indonesia is searched on the phone, every other country by the server. */
export async function searchRegions(
  access: ApiAccess,
  typed: string,
  country: string,
): Promise<RegionPick[]> {
  if (!isIndonesiaCountry(country)) return searchRegionsOnline(access, typed, country)
  return searchRegionsOffline(await loadRegionsDataset(), typed).map(regionPickFromEntry)
}

/** The labels of those codes that the data set knows. */
export async function labelRegionCodes(codes: readonly string[]): Promise<Record<string, string>> {
  const dataset = await loadRegionsDataset()
  return Object.fromEntries(
    codes.flatMap(code => {
      const entry = findOfflineRegionByCode(dataset, code)
      return entry ? [[code, offlineAreaLabel(entry)]] : []
    }),
  )
}
