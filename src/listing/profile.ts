/*
 * Translates an outlet's public profile between its database row and the object that the rest of
 * the program works with. Reading is lenient: a value of the wrong kind becomes null or an empty
 * list. Writing trims texts, turns empty ones into null, normalises the WhatsApp number and
 * derives the timezone, so a profile that is written and read again may differ from what was
 * typed. A new field needs its place in the interface, the empty profile and both directions.
 */
import type { Row } from '../core/schema/rows'
import { isJsonObject, parseJsonList, parseJsonObject } from '../shared/json'
import { isIndonesiaCountry, noRegions, type RegionLevels, type RegionRef } from '../shared/listing/regions'
import { normalizePhoneIntl } from '../shared/phones'
import { trimToNull } from '../shared/text'

export type LocationRow = Row<'locations'>

/**
 * Other keys in the stored JSON are dropped on reading, and so are gone after the next write.
 */
const socialKeys = ['instagram', 'tiktok', 'website'] as const

export type SocialAccounts = Partial<Record<(typeof socialKeys)[number], string | null>>

/** What the directory shows of an outlet. Texts are as they were typed, until they are written to the row. */
export interface PublicProfile extends RegionLevels {
  listed: boolean
  group: string | null
  /** Of that group; the first stands on the outlet's card. */
  types: readonly string[]
  /** Of other groups: "Juga melayani". */
  extraTypes: readonly string[]
  categorySuggestion: string | null
  name: string | null
  description: string | null
  /** For a business at home: the directory shows only roughly where it is. */
  hideExact: boolean
  serviceModes: readonly string[]
  classFormats: readonly string[]
  serviceRadiusM: number | null
  /** The codes of regions in Indonesia, their ids elsewhere. */
  serviceAreas: readonly string[]
  countryCode: string | null
  postalCode: string | null
  landmark: string | null
  latitudeE6: number | null
  longitudeE6: number | null
  locationSource: string | null
  locationAccuracyM: number | null
  whatsapp: string | null
  social: SocialAccounts | null
  amenities: readonly string[]
  /** The last day of it. */
  tempClosedUntil: string | null
  tempClosedNote: string | null
  /** Counts only abroad: in Indonesia it follows from the province. */
  timezone: string | null
}

/**
 * One object shared by all who import it: spread it into a new one instead of assigning to its
 * fields.
 */
export const emptyPublicProfile: PublicProfile = {
  listed: false,
  group: null,
  types: [],
  extraTypes: [],
  categorySuggestion: null,
  name: null,
  description: null,
  hideExact: false,
  serviceModes: [],
  classFormats: [],
  serviceRadiusM: null,
  serviceAreas: [],
  countryCode: null,
  ...noRegions,
  postalCode: null,
  landmark: null,
  latitudeE6: null,
  longitudeE6: null,
  locationSource: null,
  locationAccuracyM: null,
  whatsapp: null,
  social: null,
  amenities: [],
  tempClosedUntil: null,
  tempClosedNote: null,
  timezone: null,
}

/** Rows come from other phones and programs too: what can't be read counts as empty. */
export const publicProfileFromLocationRow = (row: LocationRow): PublicProfile => ({
  listed: row.public_listed === 1,
  group: text(row.public_group),
  types: list(row.public_types_json),
  extraTypes: list(row.public_extra_types_json),
  categorySuggestion: text(row.public_category_suggestion),
  name: text(row.public_name),
  description: text(row.public_description),
  hideExact: row.public_hide_exact === 1,
  serviceModes: list(row.service_modes_json),
  classFormats: list(row.class_formats_json),
  serviceRadiusM: wholeNumber(row.service_radius_m),
  serviceAreas: list(row.service_areas_json),
  countryCode: text(row.country_code),
  region: regionRefFromRow(row, 'region'),
  city: regionRefFromRow(row, 'city'),
  area: regionRefFromRow(row, 'area'),
  subarea: regionRefFromRow(row, 'subarea'),
  postalCode: text(row.postal_code),
  landmark: text(row.address_landmark),
  latitudeE6: wholeNumber(row.latitude_e6),
  longitudeE6: wholeNumber(row.longitude_e6),
  locationSource: text(row.location_source),
  locationAccuracyM: wholeNumber(row.location_accuracy_m),
  whatsapp: text(row.whatsapp),
  social: socialFromJson(row.social_json),
  amenities: list(row.amenities_json),
  tempClosedUntil: text(row.temp_closed_until),
  tempClosedNote: text(row.temp_closed_note),
  timezone: text(row.timezone),
})

/**
 * An empty text counts as null, so callers have one kind of "nothing" to test for. Blanks pass
 * here; they are trimmed on writing.
 */
const text = (value: unknown): string | null => (typeof value === 'string' && value !== '' ? value : null)

const list = (value: unknown): string[] => parseJsonList(value) ?? []

/**
 * Null, NaN and infinities give null. Fractions are cut towards zero: 12.9 becomes 12, and -12.9
 * becomes -12.
 */
const wholeNumber = (value: number | null): number | null =>
  Number.isFinite(value) ? Math.trunc(value!) : null

/**
 * Builds the column names from the level, so 'city' reads `city_id`, `city_code` and `city_name`.
 * The row's columns must keep to that pattern, here and in `regionColumns`.
 */
function regionRefFromRow(row: LocationRow, level: keyof RegionLevels): RegionRef | null {
  const [id, code] = [text(row[`${level}_id`]), text(row[`${level}_code`])]
  // An id or a code is enough to name a region; a name alone is not, and gives null. A missing
  // code becomes '', which `regionColumns` turns back into null.
  return id || code ? { id, code: code ?? '', name: text(row[`${level}_name`]) ?? '' } : null
}

function socialFromJson(json: unknown): SocialAccounts | null {
  const stored = parseJsonObject(json)
  return isJsonObject(stored) ? filledAccounts(key => text(stored[key])) : null
}

/**
 * Serves both directions: `accountOf` fetches an account from the stored JSON or from the profile.
 * Null and empty accounts are left out, and when none is left the answer is null rather than `{}`,
 * so that "no accounts" has a single form in the row.
 */
function filledAccounts(accountOf: (key: keyof SocialAccounts) => string | null | undefined) {
  const accounts = socialKeys.map(key => [key, accountOf(key)]).filter(([, account]) => account)
  return accounts.length > 0 ? (Object.fromEntries(accounts) as SocialAccounts) : null
}

/**
 * Partial, because columns that the profile doesn't know, such as the outlet's own name or a
 * pending point, are left out. Booleans become 1 or 0, the 1 being what the reader compares with.
 */
export function publicProfileToRow(profile: PublicProfile): Partial<LocationRow> {
  // Trimmed first, so that blanks become null. A number that can't be normalised is kept as it was
  // typed instead of being lost; refusing it is not this function's task.
  const whatsapp = trimToNull(profile.whatsapp)
  return {
    public_listed: Number(profile.listed),
    public_group: profile.group,
    public_types_json: jsonListOrNull(profile.types),
    public_extra_types_json: jsonListOrNull(profile.extraTypes),
    public_category_suggestion: trimToNull(profile.categorySuggestion),
    public_name: trimToNull(profile.name),
    public_description: trimToNull(profile.description),
    public_hide_exact: Number(profile.hideExact),
    service_modes_json: jsonListOrNull(profile.serviceModes),
    class_formats_json: jsonListOrNull(profile.classFormats),
    service_radius_m: profile.serviceRadiusM,
    service_areas_json: jsonListOrNull(profile.serviceAreas),
    country_code: profile.countryCode,
    ...regionColumns('region', profile.region),
    ...regionColumns('city', profile.city),
    ...regionColumns('area', profile.area),
    ...regionColumns('subarea', profile.subarea),
    postal_code: trimToNull(profile.postalCode),
    address_landmark: trimToNull(profile.landmark),
    latitude_e6: profile.latitudeE6,
    longitude_e6: profile.longitudeE6,
    location_source: profile.locationSource,
    location_accuracy_m: profile.locationAccuracyM,
    whatsapp: whatsapp && (normalizeWhatsAppNumber(whatsapp) ?? whatsapp),
    social_json: socialToJson(profile.social ?? {}),
    amenities_json: jsonListOrNull(profile.amenities),
    temp_closed_until: trimToNull(profile.tempClosedUntil),
    temp_closed_note: trimToNull(profile.tempClosedNote),
    timezone: publicProfileTimezone(profile),
  }
}

/**
 * An empty list is stored as null, and `list` reads null as an empty list again.
 */
const jsonListOrNull = (values: readonly string[]) => (values.length > 0 ? JSON.stringify(values) : null)

/**
 * Gives all three columns even when `ref` is null, so that taking a region away also clears what
 * the row held of it.
 */
function regionColumns(level: keyof RegionLevels, ref: RegionRef | null): Partial<LocationRow> {
  const [id, code] = [trimToNull(ref?.id), trimToNull(ref?.code)]
  // A name without id or code would be ignored on reading, so it isn't stored either.
  const name = id || code ? trimToNull(ref?.name) : null
  return { [`${level}_id`]: id, [`${level}_code`]: code, [`${level}_name`]: name }
}

function socialToJson(social: SocialAccounts): string | null {
  const accounts = filledAccounts(key => {
    const account = social[key]?.trim()
    return key === 'website' ? account : account?.replace(/^@/, '')
  })
  return accounts && JSON.stringify(accounts)
}

/**
 * Each level's code begins with that of the level above: '32', '32.73', '32.73.01',
 * '32.73.01.1001'. The anchors keep a longer code from passing as a shorter one.
 */
export const regionCodePatterns: Record<keyof RegionLevels, RegExp> = {
  region: /^\d{2}$/,
  city: /^\d{2}\.\d{2}$/,
  area: /^\d{2}\.\d{2}\.\d{2}$/,
  subarea: /^\d{2}\.\d{2}\.\d{2}\.\d{4}$/,
}

export const isRegionLevelCode = (code: string): boolean =>
  Object.values(regionCodePatterns).some(pattern => pattern.test(code))

/**
 * In Indonesia a timezone in the profile is ignored, and an unknown province gives null. Elsewhere
 * it is taken as typed, trimmed.
 */
const publicProfileTimezone = ({ countryCode, region, timezone }: PublicProfile): string | null =>
  isIndonesiaCountry(countryCode) ? timezoneForProvinceCode(region?.code.trim() ?? '') : trimToNull(timezone)

/** Bali and Nusa Tenggara, Kalimantan's south and east, Sulawesi. */
const centralProvinces = ['51', '52', '53', '63', '64', '65', '71', '72', '73', '74', '75', '76']

/**
 * Takes a code of any level, as its first two digits are the province: '51.03' gives '51' and so
 * Asia/Makassar, '32' gives Asia/Jakarta, '91' Asia/Jayapura. The check comes first, because the
 * comparison below is one of texts and holds just for two digits.
 */
function timezoneForProvinceCode(code: string): string | null {
  if (!isRegionLevelCode(code)) return null
  const province = code.slice(0, 2)
  if (province >= '81') return 'Asia/Jayapura'
  return centralProvinces.includes(province) ? 'Asia/Makassar' : 'Asia/Jakarta'
}

/** "+62…" however it was written; a number abroad must come with its country's code. */
export function normalizeWhatsAppNumber(typed: string): string | undefined {
  // Separators go first, so that a "00" written as "(00)" or "0 0" is found too: "0065 9123-4567"
  // becomes "+6591234567".
  const abroad = typed.replace(/[\s().-]/g, '').replace(/^00/, '+')
  // The pattern is tried when `normalizePhoneIntl` has no answer. It wants a plus and 7 to 15
  // digits without a leading zero, so a local number abroad gives undefined. "+62" is shut out: a
  // number that the first step couldn't normalise as Indonesian mustn't slip through as a foreign
  // one.
  return normalizePhoneIntl(typed) ?? (/^\+(?!62)[1-9]\d{6,14}$/.test(abroad) ? abroad : undefined)
}
