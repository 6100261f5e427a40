/*
 * Checks a public profile and collects every error instead of stopping at the first.
 * `validatePublicProfile` spreads a series of small generators into one array, so the order of the
 * spreads is the order of the errors. The checks only read the profile. A field left out is an
 * error only when the profile is listed, while a malformed value is one even in an unlisted
 * profile.
 */
import { isCalendarDay } from '../shared/dates'
import { AppError } from '../shared/errors'
import { findStoreGroup, findStoreType, needsClassFormats } from '../shared/listing/categories'
import { isInIndonesiaBox, isValidLatLngE6 } from '../shared/listing/map-point'
import {
  amenities,
  classFormats,
  type ListingOption,
  listingLimits as limits,
  serviceModes,
} from '../shared/listing/options'
import { isIndonesiaCountry, type RegionRef, regionLevels } from '../shared/listing/regions'
import { isWholeBetween } from '../shared/numbers'
import { isRegionLevelCode, normalizeWhatsAppNumber, type PublicProfile, regionCodePatterns } from './profile'

/** "location" is the point, "social" all accounts, "address" the outlet's own. */
export type ProfileField = keyof PublicProfile | 'location' | 'address'

/**
 * `code` gives the reason within its field. The same pair can occur more than once, as when two
 * service areas are malformed.
 */
export interface ProfileFieldError {
  field: ProfileField
  code: string
  message: string
}

/** Carries every error, so that a form can mark them all at once. */
export class PublicProfileValidationError extends AppError {
  /**
   * The first error's message stands for the whole; the fallback text serves an empty list.
   */
  constructor(readonly errors: readonly ProfileFieldError[]) {
    super('VALIDATION', errors[0]?.message ?? 'Profil tidak valid', undefined, errors)
  }
}

type Errors = Generator<ProfileFieldError>

const error = (field: ProfileField, code: string, message: string) => ({ field, code, message })

/**
 * Takes lowercase hex only. Without the g flag, `test` keeps no position between calls, so the
 * shared pattern can be reused.
 */
const regionId = /^[0-9a-f]{24}$/

/** All that is wrong, in the order of the form. Only a listed profile must be complete. */
export const validatePublicProfile = (profile: PublicProfile, locationType?: string): ProfileFieldError[] => [
  ...(profile.listed && locationType === 'WAREHOUSE'
    ? [error('listed', 'WAREHOUSE', 'Outlet gudang tidak bisa ditampilkan di peta')]
    : []),
  ...checkCategory(profile),
  ...checkLength(profile, 'categorySuggestion', 'Usulan kategori'),
  ...checkLength(profile, 'name', 'Nama tampil'),
  ...checkLength(profile, 'description', 'Deskripsi'),
  ...checkService(profile),
  ...checkServiceAreas(profile),
  ...checkCountry(profile),
  ...checkRegionLevels(profile),
  ...checkPostalCode(profile),
  ...checkLength(profile, 'landmark', 'Patokan'),
  ...checkPoint(profile),
  ...checkPointOrigin(profile),
  ...checkContacts(profile),
  ...checkOptions(profile, 'amenities', amenities, 'Fasilitas'),
  ...checkClosedUntil(profile),
  ...checkLength(profile, 'tempClosedNote', 'Catatan tutup sementara'),
  ...checkTimezone(profile),
]

function* checkCategory(profile: PublicProfile): Errors {
  const { listed, group, types, extraTypes } = profile
  if (group && !findStoreGroup(group)) yield error('group', 'UNKNOWN', `Kategori tidak dikenal: ${group}`)
  if (!group && listed) yield error('group', 'REQUIRED', 'Pilih kategori usaha')
  if (types.length === 0 && listed) yield error('types', 'REQUIRED', 'Pilih minimal satu jenis usaha')
  // Shared by both calls below, so a main type that comes again among the extras is a duplicate.
  // The main types must go first for the error to land on `extraTypes`.
  const seen = new Set<string>()
  yield* checkStoreTypes(profile, 'types', seen)
  if (extraTypes.length > limits.extraTypesMax)
    yield error('extraTypes', 'TOO_MANY', `"Juga melayani" maksimal ${limits.extraTypesMax} jenis`)
  yield* checkStoreTypes(profile, 'extraTypes', seen)
}

function* checkStoreTypes(profile: PublicProfile, field: 'types' | 'extraTypes', seen: Set<string>): Errors {
  // Without a known group the two group checks below are skipped, so a bad group is not reported
  // again for each of its types.
  const group = findStoreGroup(profile.group)
  for (const code of profile[field]) {
    const type = findStoreType(code)
    // Each code gets one error at most, and the order decides which. For the café, the extra
    // 'makan.kafe' is both a repeat and of the main group; it is reported as DUPLICATE, whereas
    // 'makan.restoran' reaches SAME_GROUP.
    if (!type) yield error(field, 'UNKNOWN', `Jenis usaha tidak dikenal: ${code}`)
    else if (seen.has(code)) yield error(field, 'DUPLICATE', `${type.label} dipilih dua kali`)
    else if (group && field === 'types' && type.group !== group.code)
      yield error(
        field,
        'NOT_IN_GROUP',
        `${type.label} bukan bagian dari ${group.label} — pilih di "Juga melayani"`,
      )
    else if (group && field === 'extraTypes' && type.group === group.code)
      yield error(field, 'SAME_GROUP', `${type.label} termasuk ${group.label} — pilih di jenis usaha utama`)
    seen.add(code)
  }
}

/**
 * Spreading the text counts code points rather than UTF-16 units, so 😀 is one letter and not two.
 * Null and blanks count as 0.
 */
const lengthOf = (text: string | null | undefined): number => [...(text ?? '').trim()].length

function* checkLength(
  profile: PublicProfile,
  field: 'categorySuggestion' | 'name' | 'description' | 'landmark' | 'tempClosedNote',
  word: string,
): Errors {
  // The limit is looked up by the field's name plus "Max", so a field added to the union needs a
  // limit named that way.
  const most = limits[`${field}Max`]
  if (lengthOf(profile[field]) > most) yield error(field, 'TOO_LONG', `${word} maksimal ${most} huruf`)
}

function* checkOptions(
  profile: PublicProfile,
  field: 'serviceModes' | 'classFormats' | 'amenities',
  options: readonly ListingOption[],
  word: string,
): Errors {
  // `indexOf` finds the first place of a code, so the first copy passes and later ones are
  // reported: in ['AC', 'AC'] the second has place 1 but is found at 0.
  for (const [place, code] of profile[field].entries()) {
    const label = options.find(option => option.code === code)?.label
    if (!label) yield error(field, 'UNKNOWN', `${word} tidak dikenal: ${code}`)
    else if (profile[field].indexOf(code) < place)
      yield error(field, 'DUPLICATE', `${label} dipilih dua kali`)
  }
}

function* checkService(profile: PublicProfile): Errors {
  yield* checkOptions(profile, 'serviceModes', serviceModes, 'Cara melayani')
  if (profile.serviceModes.length === 0 && profile.listed)
    yield error('serviceModes', 'REQUIRED', 'Pilih minimal satu cara melayani')
  yield* checkOptions(profile, 'classFormats', classFormats, 'Format kelas')
  // Takes the whole profile, as the group alone does not decide: a café with the extra type
  // 'belajar.les-musik' may have class formats.
  if (profile.classFormats.length > 0 && !needsClassFormats(profile))
    yield error('classFormats', 'NOT_EDUCATION', 'Privat / kelompok hanya untuk kategori Pendidikan')
  // Null means that no radius was given; 0 is refused.
  if (profile.serviceRadiusM !== null && !isWholeBetween(profile.serviceRadiusM, 1, limits.serviceRadiusMaxM))
    yield error('serviceRadiusM', 'INVALID', `Jarak layanan 1 m – ${limits.serviceRadiusMaxM / 1000} km`)
}

function* checkServiceAreas({ serviceAreas, countryCode }: PublicProfile): Errors {
  if (serviceAreas.length > limits.serviceAreasMax)
    yield error('serviceAreas', 'TOO_MANY', `Area layanan maksimal ${limits.serviceAreasMax}`)
  for (const [place, key] of serviceAreas.entries()) {
    // Indonesian areas are named by region code, such as 32.73, and those abroad by id. Keys left
    // over from a change of country between the two therefore fail here.
    const isValid = isIndonesiaCountry(countryCode) ? isRegionLevelCode(key) : regionId.test(key)
    if (!isValid) yield error('serviceAreas', 'INVALID', `Kode wilayah tidak valid: ${key}`)
    else if (serviceAreas.indexOf(key) < place)
      yield error('serviceAreas', 'DUPLICATE', `Area ${key} dipilih dua kali`)
  }
}

function* checkCountry({ listed, countryCode }: PublicProfile): Errors {
  // Tests the form only; the code is not looked up in a list of countries.
  if (countryCode && !/^[A-Z]{2}$/.test(countryCode))
    yield error('countryCode', 'INVALID', `Kode negara tidak valid: ${countryCode}`)
  if (!countryCode && listed) yield error('countryCode', 'REQUIRED', 'Pilih negara')
}

/** From the province down: what each level is called, and how many of them a listed outlet must name. */
const divisions = {
  home: { labels: ['provinsi', 'kabupaten/kota', 'kecamatan', 'kelurahan/desa'], required: 3 },
  abroad: { labels: ['provinsi/negara bagian', 'kota', 'area', 'sub-area'], required: 2 },
}

function* checkRegionLevels(profile: PublicProfile): Errors {
  // A profile without a country is held to the Indonesian rules too, which is why the empty listed
  // profile is asked for three levels.
  const atHome = isIndonesiaCountry(profile.countryCode)
  const { labels, required } = atHome ? divisions.home : divisions.abroad
  // At home the code decides whether a level is filled in; abroad an id will do as well. A ref
  // with neither is treated below like null.
  const isGiven = (ref: RegionRef | null) => ref?.code.trim() || (!atHome && ref?.id?.trim())
  const refs = regionLevels.map(level => (isGiven(profile[level]) ? profile[level] : null))

  for (const [depth, level] of regionLevels.entries()) {
    // At depth 0 there is no `refs[-1]`, so the province has no parent; the test for `depth > 0`
    // below keeps that from being an error.
    const [ref, parent, label] = [refs[depth], refs[depth - 1], labels[depth]]
    if (!ref) {
      // With three levels required, depths 0 to 2 must be filled in, and the lowest level stays
      // optional.
      if (profile.listed && depth < required) yield error(level, 'REQUIRED', `Pilih ${label}`)
      continue
    }
    if (atHome && !regionCodePatterns[level].test(ref.code))
      yield error(level, 'INVALID', `Kode ${label} tidak valid: ${ref.code}`)
    // The dot keeps 32.73 from counting 32.731 as its own. Abroad it is enough that the parent is
    // filled in. A level whose parent is missing fails in both cases.
    const liesInParent = parent && (!atHome || ref.code.startsWith(`${parent.code}.`))
    const shown = ref.name || ref.code || ref.id
    // The chain reports only the first fault it meets. At home the id may be null, but abroad it
    // must be there and well formed, since the code is not checked there.
    if (depth > 0 && !liesInParent)
      yield error(level, 'PARENT_MISMATCH', `${shown} tidak berada di ${labels[depth - 1]} yang dipilih`)
    else if (atHome && ref.id !== null && !regionId.test(ref.id))
      yield error(level, 'INVALID', `Id ${label} tidak valid`)
    else if (!atHome && !regionId.test(ref.id ?? ''))
      yield error(level, 'INVALID', `Pilih ${label} dari daftar wilayah`)
    else if (ref.name.trim() === '') yield error(level, 'REQUIRED', `Nama ${label} kosong`)
  }
}

/**
 * Indonesia takes exactly five digits. Abroad, a letter or digit must stand at each end with up to
 * eight characters between them, which makes 2 to 10: '50-450' passes, '-5' fails at its first
 * character.
 */
function* checkPostalCode({ postalCode, countryCode }: PublicProfile): Errors {
  if (!postalCode) return
  const code = postalCode.trim()
  if (isIndonesiaCountry(countryCode)) {
    if (!/^\d{5}$/.test(code)) yield error('postalCode', 'INVALID', 'Kode pos harus 5 angka')
  } else if (code && !/^[A-Za-z0-9][A-Za-z0-9 -]{0,8}[A-Za-z0-9]$/.test(code))
    yield error('postalCode', 'INVALID', 'Kode pos 2–10 huruf/angka')
}

function* checkPoint(profile: PublicProfile): Errors {
  const { latitudeE6: lat, longitudeE6: lng, serviceModes: modes } = profile
  // `every` is true of an empty list, so the length test keeps an outlet without service modes
  // from counting as online only. ONLINE together with DELIVERY still needs a point.
  const onlineOnly = modes.length > 0 && modes.every(mode => mode === 'ONLINE')
  // The order matters: once the first two branches are past, both coordinates are numbers. They
  // are degrees times a million, so −6_914_744 is −6.914744° and 91_000_000 is out of range.
  if (lat === null && lng === null) {
    if (profile.listed && !onlineOnly) yield error('location', 'REQUIRED', 'Isi titik lokasi outlet')
  } else if (lat === null || lng === null)
    yield error('location', 'HALF_POINT', 'Isi lintang dan bujur sekaligus')
  else if (![lat, lng].every(Number.isInteger) || !isValidLatLngE6(lat, lng))
    yield error('location', 'OUT_OF_RANGE', 'Titik lokasi tidak masuk akal (lintang −90…90, bujur −180…180)')
  else if (isIndonesiaCountry(profile.countryCode) && !isInIndonesiaBox(lat, lng))
    yield error(
      'location',
      'OUTSIDE_INDONESIA',
      'Titik lokasi di luar Indonesia — periksa lagi lintang & bujurnya',
    )
}

function* checkPointOrigin({ locationSource, locationAccuracyM }: PublicProfile): Errors {
  // Null is accepted as no origin given, but an empty string is an unknown one.
  if (locationSource !== null && !['GPS', 'LINK', 'MANUAL'].includes(locationSource))
    yield error('locationSource', 'UNKNOWN', `Asal titik tidak dikenal: ${locationSource}`)
  if (locationAccuracyM !== null && !isWholeBetween(locationAccuracyM, 0, limits.locationAccuracyMaxM))
    yield error('locationAccuracyM', 'INVALID', 'Akurasi GPS tidak valid')
}

const BAD_WHATSAPP =
  'No. WhatsApp tidak valid (contoh: 0812-3456-7890, atau dengan kode negara +60 12-345 6789)'

/** Whether something was typed, and not in this form. */
const misses = (pattern: RegExp, text: string | null | undefined): boolean =>
  lengthOf(text) > 0 && !pattern.test(text!.trim())

function* checkContacts({ whatsapp, social }: PublicProfile): Errors {
  // The @ is optional and not counted, so it may stand before a full 30 characters.
  const handle = /^@?[A-Za-z0-9._]{1,30}$/
  // The normalizer serves only as a test here; its result is not written back to the profile.
  if (whatsapp?.trim() && !normalizeWhatsAppNumber(whatsapp)) yield error('whatsapp', 'INVALID', BAD_WHATSAPP)
  if (misses(handle, social?.instagram)) yield error('social', 'INVALID', 'Akun Instagram tidak valid')
  if (misses(handle, social?.tiktok)) yield error('social', 'INVALID', 'Akun TikTok tidak valid')
  if (lengthOf(social?.website) > limits.websiteMax || misses(/^https?:\/\/[^\s/]+\.\S+$/i, social?.website))
    yield error('social', 'INVALID', 'Alamat website harus diawali http:// atau https://')
}

function* checkClosedUntil({ tempClosedUntil }: PublicProfile): Errors {
  if (tempClosedUntil && !isCalendarDay(tempClosedUntil))
    yield error('tempClosedUntil', 'INVALID', 'Tanggal tutup sementara tidak valid')
}

function* checkTimezone({ timezone }: PublicProfile): Errors {
  // Tests the form, not whether the zone exists. 'America/Argentina/Buenos_Aires' fits with its
  // two slashes; 'GMT+7' has none and fails.
  if (misses(/^(?:UTC|[A-Za-z]+(?:\/[A-Za-z0-9_+-]+){1,2})$/, timezone))
    yield error('timezone', 'INVALID', 'Zona waktu tidak valid')
}
