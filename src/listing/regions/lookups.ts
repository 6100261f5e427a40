/*
 * Asks the server for countries, villages and places abroad, and brings its loosely typed records
 * into the same references and picks that the offline data gives. Every request goes through
 * lookUp, which chooses the server, checks that the items are objects and gives a lost connection
 * its own error. The fields are checked later, as each record is converted: for villages and
 * search hits, a single record without a text id fails the whole answer.
 */
import { type ApiAccess, apiBaseUrl, callApi, missingServer } from '../../core/api-client'
import { AppError } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { isJsonObject } from '../../shared/json'
import {
  foldRegionText,
  isSearchable,
  noRegions,
  type RegionLevels,
  type RegionPick,
  type RegionRef,
} from '../../shared/listing/regions'
import { MOST_HITS } from './dataset'

/*
 * What the data set lacks, the server knows: countries, villages, and the divisions of other countries.
 */

const TIMEOUT_MS = 8000
const OFFLINE =
  'Tidak ada internet. Wilayah luar negeri dan kelurahan/desa dicari lewat server — coba lagi saat online.'

/**
 * Only being an object is checked before a record gets this type, so each field may be missing.
 */
interface RegionRecord {
  id?: unknown
  code?: string | null
  name?: string | null
  officialName?: string | null
  level?: string | null
  label?: string | null
  timezone?: string | null
  /** A village has the level of a district, and this mark. */
  subArea?: unknown
  parentArea?: unknown
  city?: unknown
  region?: unknown
}

export interface Country {
  code: string
  name: string
}

/** Those that can be chosen beside Indonesia. */
export async function fetchRegionCountries(access: ApiAccess): Promise<Country[]> {
  const records = await lookUp(access, '/countries')
  // A record without a code gets an empty one, which the length test then drops. Indonesia is left
  // out because the picker offers it by itself.
  return records
    .map(record => ({ code: record.code ?? '', name: displayName(record) }))
    .filter(({ code }) => code.length === 2 && code !== 'ID')
}

/** The villages of a district. */
export async function fetchRegionSubareas(access: ApiAccess, area: RegionRef): Promise<RegionRef[]> {
  // A reference without an id is looked up by its code, as "32.73.25".
  return (await lookUp(access, `/areas/${encode(area.id || area.code)}/subareas`)).map(refOf)
}

export async function searchRegionsOnline(
  access: ApiAccess,
  typed: string,
  country: string,
): Promise<RegionPick[]> {
  // Too little text is answered here with nothing, without a request, so this works offline too.
  if (!isSearchable(foldRegionText(typed))) return []
  const parameters = { q: typed.trim(), country, levels: 'region,city,area', limit: String(MOST_HITS) }
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encode(value)}`)
  // The swap is safe only after encoding: a typed plus is "%2B" by then, so each "+" stands for a
  // space, as in "Kuala+L".
  return (await lookUp(access, `/search?${query.join('&').replaceAll('%20', '+')}`)).map(regionPickFromRecord)
}

async function lookUp(access: ApiAccess, path: string): Promise<RegionRecord[]> {
  try {
    const options = { timeoutMs: TIMEOUT_MS }
    // The sample has no server of its own, and a lookup tells nothing of its books.
    const server = missingServer(access) ? AppIdentity.current.apiBaseAddress : apiBaseUrl(access)
    const reply = await callApi(access.client, server, 'GET', `/api/geo/v1${path}`, options)
    // A reply without items counts as an empty list, but items of another shape are an error.
    const items = reply.items ?? []
    if (!Array.isArray(items) || !items.every(isJsonObject)) throw new TypeError(`${path}: bad items`)
    return items
  } catch (error) {
    // Only an unreachable server becomes OFFLINE; other errors go on unchanged to the caller.
    const unreachable = error instanceof AppError && error.code === 'SERVER_UNREACHABLE'
    throw unreachable ? new AppError('OFFLINE', OFFLINE) : error
  }
}

/**
 * Levels that the record doesn't give keep the null of noRegions.
 */
const regionPickFromRecord = (record: RegionRecord): RegionPick => ({
  ...noRegions,
  ...levelsOf(record),
  timezone: record.timezone ?? null,
  label: record.label ?? displayName(record),
})

/**
 * The record fills the field of its own level, and its nested records those above. An unknown
 * level fills none, which leaves a pick with only a label and timezone.
 */
function levelsOf(record: RegionRecord): Partial<RegionLevels> {
  if (record.level === 'REGION') return { region: refOf(record) }
  if (record.level === 'CITY') return { region: nestedRef(record.region), city: refOf(record) }
  if (record.level !== 'AREA') return {}
  const above = { region: nestedRef(record.region), city: nestedRef(record.city) }
  // A village also comes as AREA: with the mark, the record moves down to subarea and its
  // parentArea becomes the district.
  return record.subArea === true
    ? { ...above, area: nestedRef(record.parentArea), subarea: refOf(record) }
    : { ...above, area: refOf(record) }
}

/**
 * The id is required, while a missing code becomes empty text: callers must not count on a code
 * for places abroad.
 */
function refOf(record: RegionRecord): RegionRef {
  if (typeof record.id !== 'string') throw new TypeError('a region without id')
  return { id: record.id, code: record.code ?? '', name: displayName(record) }
}

const nestedRef = (value: unknown): RegionRef | null => (isJsonObject(value) ? refOf(value) : null)

const displayName = ({ officialName, name }: RegionRecord): string => officialName ?? name ?? ''

/** Everything but letters, digits and "-._~". */
const encode = (text: string): string =>
  encodeURIComponent(text).replace(/[!'()*]/g, mark => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`)
