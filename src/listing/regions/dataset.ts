/*
 * Keeps Indonesia's divisions in memory, so that searches and code lookups there need no server.
 * The shipped text is parsed into one map by code, in which each entry points at the entries above
 * it. The promise of that map is held by the module and shared by its callers until a load fails.
 * Search returns entries, which regionPickFromEntry and offlineAreaLabel turn into the picks and
 * labels that are shown.
 */
import { readShippedText } from '../../platform/shipped-files'
import { AppError } from '../../shared/errors'
import {
  foldRegionText,
  isSearchable,
  noRegions,
  type RegionPick,
  type RegionRef,
  stripDiacritics,
} from '../../shared/listing/regions'
import { compareByCodeUnits } from '../../shared/text'

export const MOST_HITS = 8

/**
 * Added to the search score, so these must stay below the 100 that a mere beginning costs.
 */
const levelRanks = { region: 0, city: 1, area: 2 }

type RegionLevel = keyof typeof levelRanks

export interface RegionEntry {
  level: RegionLevel
  id: string
  /**
   * Dotted from the top down, as "32", "32.73" and "32.73.25": the entries above are found by
   * cutting it.
   */
  code: string
  name: string
  officialName: string | null
  /** Folded when the file is read: a search runs at every keystroke. */
  searchKeys: string[]
  province?: RegionEntry
  city?: RegionEntry
}

/** Indonesia's provinces, cities and districts, by their codes and in this order. Villages are the server's. */
export type RegionsDataset = ReadonlyMap<string, RegionEntry>

/**
 * Read by position: the order must match what the script writes into the file.
 */
type FileEntry = [id: string, code: string, name: string, officialName?: string | null, keys?: string[]]

const NOT_LOADED = 'Data wilayah belum bisa dimuat. Sambungkan ke internet, lalu coba lagi.'

let loading: Promise<RegionsDataset> | undefined

/** Reads the file once; after a failure the next call tries again. `scripts/regions-file.mjs` makes it. */
export function loadRegionsDataset(): Promise<RegionsDataset> {
  // The promise is kept before it settles, so calls made during the load share one read.
  loading ??= readShippedText('regions-id.json')
    .then(parseRegionsDataset)
    .catch(error => {
      // Without this the failed promise would be kept, and each later call would fail with it.
      loading = undefined
      throw new AppError('NO_REGIONS', NOT_LOADED, String(error))
    })
  return loading
}

export function parseRegionsDataset(text: string): RegionsDataset {
  const file: { format: number } & Record<'regions' | 'cities' | 'areas', FileEntry[]> = JSON.parse(text)
  if (file.format !== 1) throw new Error(`regions-id.json: format ${file.format} tidak dikenal`)
  const dataset = new Map<string, RegionEntry>()

  function add(level: RegionLevel, [id, code, name, officialName = null, extraKeys = []]: FileEntry): void {
    // Extra keys are taken as they stand, so the file must hold them folded already.
    const keys = [foldRegionText(name), foldRegionText(officialName ?? ''), ...extraKeys]
    dataset.set(code, {
      level,
      id,
      code,
      name,
      officialName,
      searchKeys: keys.filter(key => key !== ''),
      province: level === 'region' ? undefined : dataset.get(code.split('.')[0]),
      city: level === 'area' ? dataset.get(code.slice(0, code.lastIndexOf('.'))) : undefined,
    })
  }
  // Larger divisions go first: add looks up the parents in the map, and one not yet there would
  // stay undefined.
  for (const entry of file.regions) add('region', entry)
  for (const entry of file.cities) add('city', entry)
  for (const entry of file.areas) add('area', entry)
  return dataset
}

/** What begins with the typed text: whole names first, then larger divisions, then shorter names. */
export function searchRegionsOffline(dataset: RegionsDataset, typed: string): RegionEntry[] {
  const wanted = foldRegionText(typed)
  if (!isSearchable(wanted)) return []
  const hits: { entry: RegionEntry; score: number; sortName: string }[] = []
  for (const entry of dataset.values()) {
    if (!entry.searchKeys.some(key => key.startsWith(wanted))) continue
    // For "bandung" a city with that whole key scores 1, a district 2, and a city that only begins
    // with it 101.
    const score = levelRanks[entry.level] + (entry.searchKeys.includes(wanted) ? 0 : 100)
    hits.push({ entry, score, sortName: stripDiacritics(entry.name.toLowerCase()) })
  }
  // Codes are unique in the map, so the last comparison leaves no ties.
  hits.sort(
    (a, b) =>
      a.score - b.score ||
      a.entry.name.length - b.entry.name.length ||
      compareByCodeUnits(a.sortName, b.sortName) ||
      compareByCodeUnits(a.entry.code, b.entry.code),
  )
  return hits.slice(0, MOST_HITS).map(({ entry }) => entry)
}

/**
 * The computed level comes after region and city on purpose: a province has no province above it,
 * and its own reference replaces that null.
 */
export const regionPickFromEntry = (entry: RegionEntry): RegionPick => ({
  ...noRegions,
  region: refOf(entry.province),
  city: refOf(entry.city),
  [entry.level]: refOf(entry),
  timezone: null,
  label: offlineAreaLabel(entry),
})

/** "Cibiru, Kota Bandung, Jawa Barat" */
export const offlineAreaLabel = ({ name, city, province }: RegionEntry): string =>
  [name, ...[city, province].flatMap(above => refOf(above)?.name ?? [])].join(', ')

export const findOfflineRegionByCode = (dataset: RegionsDataset, code: string): RegionEntry | undefined =>
  dataset.get(code.trim())

/**
 * Prefers the official name, so a label can have an everyday name first and official names after
 * it.
 */
const refOf = (entry: RegionEntry | undefined): RegionRef | null =>
  entry ? { id: entry.id, code: entry.code, name: entry.officialName ?? entry.name } : null
