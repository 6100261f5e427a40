import { formatGroupedInt } from '../money'
import { roundHalfAwayFromZero, roundHalfUp } from '../numbers'
import { isIndonesiaCountry } from './regions'

/** In millionths of a degree. */
export interface PointE6 {
  latE6: number
  lngE6: number
}

/** A point that a phone's GPS gave. */
export interface GeoPointE6 extends PointE6 {
  accuracyM: number
}

const mapPointMessages = {
  EMPTY: 'Tempel tautan Google Maps atau ketik "lintang, bujur", mis. -6.914744, 107.609810',
  SHORT_LINK:
    'Tautan pendek tidak bisa dibaca tanpa internet. Buka tautan di browser, lalu salin alamat lengkapnya',
  NO_POINT: 'Tautan ini tidak memuat titik lokasi. Di Google Maps, tekan lama titik toko lalu salin angkanya',
  INVALID: 'Format tidak dikenal. Contoh: -6.914744, 107.609810',
  OUT_OF_RANGE: 'Angka lintang/bujur tidak masuk akal (lintang −90…90, bujur −180…180)',
  SWAPPED: 'Lintang dan bujur tertukar? Lintang (angka pertama) di Indonesia antara −11 dan 6',
  OUTSIDE_INDONESIA: 'Titik ini di luar Indonesia — periksa lagi angkanya',
}

type MapPointError = keyof typeof mapPointMessages

export type MapPointParse =
  ({ ok: true; source: 'LINK' | 'MANUAL' } & PointE6) | { ok: false; error: MapPointError; message: string }

const shortLink = /(?:^|[/\s.])(?:maps\.app\.goo\.gl|goo\.gl|g\.co|g\.page)\//i
const looksLikeLink = /^(?:https?:|geo:)|maps|www\./i
const typedPair = /^([+-]?\d{1,3}(?:[.,]\d+)?)\s*[,;\s]\s*([+-]?\d{1,3}(?:[.,]\d+)?)$/

const minutesAndSeconds = String.raw`°\s*(\d{1,2})['′]\s*(\d{1,2}(?:\.\d+)?)["″]\s*`
const sexagesimalPair = new RegExp(
  String.raw`^(\d{1,2})${minutesAndSeconds}([NS])[\s,]+(\d{1,3})${minutesAndSeconds}([EW])$`,
  'i',
)

const degrees = String.raw`([+-]?\d{1,3}(?:\.\d+)?)`
const parameter = '[?&](?:q|query|ll|sll|destination|daddr|center|saddr)=(?:loc:)?'

/** Where links hold a point: the place itself first, and last the middle of what was on screen. */
const linkForms = [
  new RegExp(`!3d${degrees}!4d${degrees}`),
  new RegExp(`^geo:${degrees},${degrees}`, 'i'),
  new RegExp(String.raw`${parameter}\s*${degrees}\s*,\s*${degrees}`, 'i'),
  new RegExp(`[?&]mlat=${degrees}&mlon=${degrees}`, 'i'),
  new RegExp(String.raw`#map=\d{1,2}/${degrees}/${degrees}`),
  new RegExp(`@${degrees},${degrees}`),
]

/** Reads a pasted map link or typed coordinates, without a network. */
export function parseMapPointText(input: string, countryCode?: string | null): MapPointParse {
  const text = input.trim()
  if (text === '') return refused('EMPTY')
  if (shortLink.test(text)) return refused('SHORT_LINK')
  const linked = readLink(text)
  const point = linked ?? readSexagesimal(text) ?? acceptCoordinatePair(typedPair.exec(text))
  if (!point) return refused(looksLikeLink.test(text) ? 'NO_POINT' : 'INVALID')
  const error = errorOfPlace(point, isIndonesiaCountry(countryCode))
  return error ? refused(error) : { ok: true, ...point, source: linked ? 'LINK' : 'MANUAL' }
}

const refused = (error: MapPointError): MapPointParse => ({
  ok: false,
  error,
  message: mapPointMessages[error],
})

function readLink(text: string): PointE6 | undefined {
  const decoded = text.replace(/%(?:2C|40|3A|20)/gi, decodeURIComponent).replaceAll(',+', ',')
  return linkForms.map(form => acceptCoordinatePair(form.exec(decoded))).find(Boolean)
}

function readSexagesimal(text: string): PointE6 | undefined {
  const parts = sexagesimalPair.exec(text)
  const read = ([whole, minutes, seconds, side]: string[]) =>
    degreesToE6(
      (Number(whole) + Number(minutes) / 60 + Number(seconds) / 3600) * (/[SW]/i.test(side) ? -1 : 1),
    )
  return parts ? { latE6: read(parts.slice(1, 5)), lngE6: read(parts.slice(5)) } : undefined
}

/** "0, 0" is what maps write when they know no place. */
function acceptCoordinatePair(match: RegExpExecArray | null): PointE6 | undefined {
  if (!match) return undefined
  const [latE6, lngE6] = match.slice(1).map(parseCoordinateE6)
  return latE6 === 0 && lngE6 === 0 ? undefined : { latE6, lngE6 }
}

/** By its digits: as a binary fraction, a half in the seventh place could round either way. */
function parseCoordinateE6(text: string): number {
  const [whole, fraction = ''] = text.replace(/^[+-]/, '').split(/[.,]/)
  const digits = fraction.padEnd(7, '0')
  const size = Number(whole + digits.slice(0, 6)) + (digits[6] >= '5' ? 1 : 0)
  return text.startsWith('-') ? 0 - size : size
}

function errorOfPlace({ latE6, lngE6 }: PointE6, inIndonesia: boolean): MapPointError | undefined {
  if (inIndonesia && isInIndonesiaBox(lngE6, latE6)) return 'SWAPPED'
  if (!isValidLatLngE6(latE6, lngE6)) return 'OUT_OF_RANGE'
  return inIndonesia && !isInIndonesiaBox(latE6, lngE6) ? 'OUTSIDE_INDONESIA' : undefined
}

export const isValidLatLngE6 = (latE6: number, lngE6: number): boolean =>
  Math.abs(latE6) <= 90_000_000 && Math.abs(lngE6) <= 180_000_000

export const isInIndonesiaBox = (latE6: number, lngE6: number): boolean =>
  latE6 >= -11_000_000 && latE6 <= 6_000_000 && lngE6 >= 95_000_000 && lngE6 <= 141_000_000

export const degreesToE6 = (value: number): number => roundHalfAwayFromZero(value * 1_000_000)

export const formatE6Degrees = (valueE6: number, decimals = 4): string =>
  (valueE6 / 1_000_000).toFixed(decimals)

/** "-6.914744, 107.609810" */
export const formatGeoPointE6 = ({ latE6, lngE6 }: PointE6): string =>
  `${formatE6Degrees(latE6, 6)}, ${formatE6Degrees(lngE6, 6)}`

/** Close enough to find the door by. */
export const isGoodGpsAccuracy = (metres: number): boolean => Number.isFinite(metres) && metres <= 100

/** "± 1.500 m" */
export const formatAccuracyMetres = (metres: number): string =>
  `± ${formatGroupedInt(Math.max(0, roundHalfUp(metres)))} m`

/** The one field in which a point is typed, pasted or taken from the GPS. */
export interface PointEntry {
  text: string
  lastGpsFix: GeoPointE6 | null
}

export const entryOfGpsFix = (fix: GeoPointE6): PointEntry => ({
  text: formatGeoPointE6(fix),
  lastGpsFix: fix,
})

/** An empty field is no mistake: the point may follow later. */
export const parseEditorPoint = ({ text }: PointEntry, countryCode: string): MapPointParse | undefined =>
  text.trim() === '' ? undefined : parseMapPointText(text, countryCode)

/** Once a digit of it is changed, a fix is a typed point like any other. */
export const currentGpsPoint = ({ text, lastGpsFix }: PointEntry): GeoPointE6 | undefined =>
  lastGpsFix && formatGeoPointE6(lastGpsFix) === text ? lastGpsFix : undefined
