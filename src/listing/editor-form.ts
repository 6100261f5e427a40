/*
 * Turns a stored public profile into the values of the editor's controls, and the submitted form
 * back into a profile to save. On the way out nulls become empty strings, metres become kilometres
 * and the coordinates become one text. On the way back these are parsed, fields of hidden controls
 * are dropped, and the result goes to `savePublicProfile`. Whatever can't be read or accepted ends
 * as an `AppError` whose data maps fields to messages.
 */
import type { ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import { needsClassFormats, OTHER_GROUP } from '../shared/listing/categories'
import {
  currentGpsPoint,
  formatGeoPointE6,
  type PointEntry,
  parseEditorPoint,
} from '../shared/listing/map-point'
import { amenities, classFormats, inOptionOrder, serviceModes } from '../shared/listing/options'
import { isIndonesiaCountry } from '../shared/listing/regions'
import { roundHalfAwayFromZero, roundHalfUp } from '../shared/numbers'
import type { PublicProfile } from './profile'
import { publicProfileEditDenial, refuseWith } from './rights'
import { savePublicProfile } from './save-profile'
import { type ProfileField, PublicProfileValidationError } from './validation'

export type ProfileForm = ReturnType<typeof profileFormOf>

/** What a refusal of the form carries. */
export type ProfileFaults = Partial<Record<ProfileField, string>>

/**
 * These four are replaced together, so a new point can't keep the source or accuracy of an old
 * one.
 */
type ProfilePoint = Pick<PublicProfile, 'latitudeE6' | 'longitudeE6' | 'locationSource' | 'locationAccuracyM'>

/** A profile as the editor's controls hold it. */
export function profileFormOf(profile: PublicProfile, address: string | null) {
  // Taken out of `rest` because the form holds them in another shape; the other fields pass
  // through or are overridden below.
  const { latitudeE6, longitudeE6, locationSource, locationAccuracyM, serviceRadiusM, social, ...rest } =
    profile
  // The latitude alone decides whether there is a point.
  const text = latitudeE6 === null ? '' : formatGeoPointE6({ latE6: latitudeE6, lngE6: longitudeE6 ?? 0 })
  return {
    ...rest,
    categorySuggestion: profile.categorySuggestion ?? '',
    name: profile.name ?? '',
    description: profile.description ?? '',
    countryCode: profile.countryCode ?? 'ID',
    address: address ?? '',
    landmark: profile.landmark ?? '',
    postalCode: profile.postalCode ?? '',
    point: { text, lastGpsFix: null } as PointEntry,
    /** A point that nobody touches keeps its source and accuracy. */
    openedPoint: { text, locationSource, locationAccuracyM },
    serviceRadiusKm: serviceRadiusM === null ? '' : String(serviceRadiusM / 1000).replace('.', ','),
    /** Of the service areas added since the editor opened. Only their keys are stored. */
    areaNames: {} as Partial<Record<string, string>>,
    whatsapp: profile.whatsapp ?? '',
    instagram: social?.instagram ?? '',
    tiktok: social?.tiktok ?? '',
    website: social?.website ?? '',
    tempClosedNote: profile.tempClosedNote ?? '',
  }
}

/** "Simpan". Answers whether anything changed; a refusal carries `ProfileFaults`. */
export function saveEditorProfile(context: ServiceContext, locationId: string, form: ProfileForm): boolean {
  // Otherwise an officer without the right would first be told of an unreadable point or radius.
  refuseWith(publicProfileEditDenial(context, locationId)) // before the form is looked at
  try {
    return savePublicProfile(context, locationId, collectPublicProfileFromEditor(form), form.address)
  } catch (error) {
    // An unreadable point or radius is thrown as a finished refusal while the form is collected,
    // and passes through here unchanged.
    if (!(error instanceof PublicProfileValidationError)) throw error
    // A single error keeps its own message; several are summed up by their number. Errors on one
    // field share a key and the last message stands, so three errors can give two fields.
    const { errors } = error
    const message = errors.length === 1 ? error.message : `Periksa ${errors.length} isian yang ditandai merah`
    throw refusal(
      'VALIDATION',
      message,
      Object.fromEntries(errors.map(({ field, message }) => [field, message])),
    )
  }
}

const refusal = (code: string, message: string, faults: ProfileFaults) =>
  new AppError(code, message, undefined, faults)

/** What a hidden control still holds is left out. */
function collectPublicProfileFromEditor(form: ProfileForm): PublicProfile {
  // The address is saved beside the profile, and the area names serve the screen alone, so neither
  // may slip into `rest`.
  const { address, areaNames, point, openedPoint, serviceRadiusKm, instagram, tiktok, website, ...rest } =
    form
  const { text: openedText, ...openedSource } = openedPoint
  const read = readPointEntry(point, form.countryCode)
  // The text alone can't tell that a point came from GPS, so for the text as opened the old source
  // and accuracy are put back over what was read: a point stored as GPS with 13 m stays so when
  // just the postal code changes. A new fix counts as a change even where its text is the same. An
  // old point without a source becomes MANUAL.
  const isUntouched = read.locationSource !== null && point.text === openedText && !currentGpsPoint(point)
  return {
    ...rest,
    ...read,
    ...(isUntouched && { ...openedSource, locationSource: openedSource.locationSource ?? 'MANUAL' }),
    categorySuggestion: form.group === OTHER_GROUP ? form.categorySuggestion : null,
    serviceModes: inOptionOrder(serviceModes, form.serviceModes),
    classFormats: needsClassFormats(form) ? inOptionOrder(classFormats, form.classFormats) : [],
    amenities: inOptionOrder(amenities, form.amenities),
    serviceRadiusM: parseServiceRadiusKm(serviceRadiusKm),
    postalCode: form.postalCode.trim(),
    social: { instagram, tiktok, website },
    tempClosedNote: form.tempClosedUntil ? form.tempClosedNote : null,
    timezone: isIndonesiaCountry(form.countryCode) ? null : form.timezone,
  }
}

/** The point that the field holds, and where it came from. A text that can't be read is refused. */
export function readPointEntry(entry: PointEntry, countryCode: string): ProfilePoint {
  const parse = parseEditorPoint(entry, countryCode)
  // An empty field is a valid answer and clears the stored point.
  if (!parse) return { latitudeE6: null, longitudeE6: null, locationSource: null, locationAccuracyM: null }
  if (!parse.ok) throw refusal('VALIDATION', `Titik lokasi: ${parse.message}`, { location: parse.message })
  // A fix that still matches the text wins over the source that the parser names, and it alone
  // brings an accuracy: 12.5 m gives 13.
  const fix = currentGpsPoint(entry)
  return {
    latitudeE6: parse.latE6,
    longitudeE6: parse.lngE6,
    locationSource: fix ? 'GPS' : parse.source,
    locationAccuracyM: fix ? roundHalfUp(fix.accuracyM) : null,
  }
}

/**
 * Gives whole metres, or null for an empty field: "2,5" becomes 2500.
 */
function parseServiceRadiusKm(typed: string): number | null {
  const text = typed.trim().replaceAll(',', '.')
  if (text === '') return null
  // `Number` alone would also take "1e3" or "0x10". The pattern looks at the form and not at the
  // range: "1,5,0" is refused, and "-1" passes as -1000.
  if (/^[+-]?(\d+\.?\d*|\.\d+)$/.test(text)) return roundHalfAwayFromZero(Number(text) * 1000)
  const message = 'Jarak layanan dalam km, mis. 5'
  throw refusal('UNREADABLE_RADIUS', message, { serviceRadiusM: message })
}
