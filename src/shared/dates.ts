/**
 * A day is stored as text ("2024-03-05"). To count with it, `parseIsoDate` makes a `Date` at midnight UTC,
 * so that no time zone and no clock change ever shifts it; `formatIsoDate` turns it back.
 */

export const monthNames = [
  'Januari',
  'Februari',
  'Maret',
  'April',
  'Mei',
  'Juni',
  'Juli',
  'Agustus',
  'September',
  'Oktober',
  'November',
  'Desember',
]

export const monthAbbreviations = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'Mei',
  'Jun',
  'Jul',
  'Agu',
  'Sep',
  'Okt',
  'Nov',
  'Des',
]

/** As people write them in their lists, in small letters. */
export const writtenMonths: readonly string[] = [
  ...monthNames,
  'Pebruari',
  'Nopember',
  'Sept',
  'Ags',
  'Agt',
  'Agst',
]
  .flatMap(name => [name, name.slice(0, 3)])
  .map(name => name.toLowerCase())

/** Monday first. */
export const dayNames = ['Senin', 'Selasa', 'Rabu', 'Kamis', 'Jumat', 'Sabtu', 'Minggu']

export function padTwo(value: number): string {
  return String(value).padStart(2, '0')
}

// Counting with days

/** Months and days beyond their range carry over; `Date.UTC` would take the years 0 to 99 for 1900 to 1999. */
export function calendarDate(year: number, month: number, day: number): Date {
  const date = new Date(0)
  date.setUTCFullYear(year, month - 1, day)
  return date
}

export function parseIsoDate(day: string): Date {
  const parts = /^(\d+)-(\d+)-(\d+)$/.exec(day)
  if (!parts) throw new RangeError(`Not a day: ${day}`)
  return calendarDate(Number(parts[1]), Number(parts[2]), Number(parts[3]))
}

export function formatIsoDate(date: Date): string {
  const year = String(date.getUTCFullYear()).padStart(4, '0')
  return `${year}-${padTwo(date.getUTCMonth() + 1)}-${padTwo(date.getUTCDate())}`
}

/** Whether the text is a day as year-month-day, and one that the calendar has. */
export const isCalendarDay = (text: string): boolean =>
  /^\d{4}-\d{2}-\d{2}$/.test(text) && formatIsoDate(parseIsoDate(text)) === text

export function addDays(date: Date, days: number): Date {
  return calendarDate(date.getUTCFullYear(), date.getUTCMonth() + 1, date.getUTCDate() + days)
}

/** The day so many days later, both as text. */
export const addDaysToKey = (day: string, days: number): string =>
  formatIsoDate(addDays(parseIsoDate(day), days))

export function daysBetween(from: Date, to: Date): number {
  return (to.getTime() - from.getTime()) / 86_400_000
}

export function daysInMonth(year: number, month: number): number {
  return calendarDate(year, month + 1, 0).getUTCDate()
}

/** The month may lie outside 1 to 12; a day that the month lacks becomes its last: 31 January + 1 month is 28 or 29 February. */
export function addMonthsClamped(year: number, month: number, day: number): Date {
  return calendarDate(year, month, day > 28 ? Math.min(day, daysInMonth(year, month)) : day)
}

/** Monday 1 to Sunday 7. */
export function isoWeekday(date: Date): number {
  return date.getUTCDay() || 7
}

// Which day it is

/** The group's time zones, in minutes ahead of UTC. */
export const zoneOffsets: Readonly<Record<string, number>> = { WIB: 420, WITA: 480, WIT: 540 }

/** The day on which an instant falls for the group; an unknown zone counts as WIB. */
export const dateKeyInZone = (instant: Date, zone: string | null | undefined): string =>
  formatIsoDate(wallClockInZone(instant, zone))

/** A date whose UTC fields read as the clock on the group's wall. */
export function wallClockInZone(instant: Date, zone: string | null | undefined): Date {
  const offset = zoneOffsets[zone ?? ''] ?? 420
  return new Date(instant.getTime() + offset * 60_000)
}

/** The day on which an instant falls by the phone's own clock. */
export function formatYmdKey(instant: Date): string {
  return `${instant.getFullYear()}-${padTwo(instant.getMonth() + 1)}-${padTwo(instant.getDate())}`
}

/** The day before, by the phone's own clock. */
export function previousDayKey(instant: Date): string {
  return formatYmdKey(new Date(instant.getFullYear(), instant.getMonth(), instant.getDate() - 1))
}

// For people to read

/** "2024-03-05" gives "Selasa, 5 Maret 2024". */
export function formatLongDateId(day: string): string {
  const date = parseIsoDate(day)
  const month = monthNames[date.getUTCMonth()]
  return `${dayNames[isoWeekday(date) - 1]}, ${date.getUTCDate()} ${month} ${date.getUTCFullYear()}`
}

/** The day that a day or instant text begins with, "5 Maret 2025"; "-" when there is none. */
export function formatDateLong(text: string | null | undefined): string {
  if (!text || text.length < 10) return '-'
  return `${Number(text.slice(8, 10))} ${monthNames[Number(text.slice(5, 7)) - 1]} ${text.slice(0, 4)}`
}

/** "2025-02-03" gives "3 Feb 2025", or "3 Feb". */
export function formatDayMonthShort(day: string, withYear = true): string {
  const text = `${Number(day.slice(8, 10))} ${monthAbbreviations[Number(day.slice(5, 7)) - 1]}`
  return withYear ? `${text} ${day.slice(0, 4)}` : text
}

/** An instant by the phone's clock, "5 Mar 09:05". */
export function formatShortDateTime(timestamp: string): string {
  const at = parseTimestamp(timestamp)
  if (!at) throw new RangeError(`Not a timestamp: ${timestamp}`)
  const time = `${padTwo(at.getHours())}:${padTwo(at.getMinutes())}`
  return `${at.getDate()} ${monthAbbreviations[at.getMonth()]} ${time}`
}

/** An instant's day by the phone's clock, "5 Mar 2024". */
export const formatShortIndonesianDate = (timestamp: string): string =>
  formatDayMonthShort(formatYmdKey(new Date(timestamp)))

/** When a resident sent something, "7 Agu 09.05"; empty for what is no timestamp. */
export const formatRequestTime = (timestamp: string): string =>
  parseTimestamp(timestamp) ? formatShortDateTime(timestamp).replace(':', '.') : ''

/** An instant's day by the phone's clock, "5 Maret 2024"; none for what is no timestamp. */
export function formatDayMonthYear(timestamp: string | null | undefined): string | undefined {
  const at = parseTimestamp(timestamp ?? '')
  return at && `${at.getDate()} ${monthNames[at.getMonth()]} ${at.getFullYear()}`
}

const isoTimestamp = /^\d{4}-\d{2}-\d{2}([T ]\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/

/** `new Date` alone would also read a date into texts like "Blok 5". */
function parseTimestamp(text: string): Date | undefined {
  const at = new Date(isoTimestamp.test(text) ? text : Number.NaN)
  return Number.isNaN(at.getTime()) ? undefined : at
}
