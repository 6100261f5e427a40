import { addDays, calendarDate, formatIsoDate } from '../shared/dates'

const realNumber = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

export const isRealNumberText = (text: string): boolean => realNumber.test(text)

/** A number as people would type it: spreadsheets store 12 as "12.0" and 1000 as "1.0E3" now and then. */
export function normalizeNumberText(text: string): string {
  if (!isRealNumberText(text)) return text
  const value = Number(text)
  if (Number.isInteger(value) && Math.abs(value) < 1e15) return String(value + 0)
  if (!/e/i.test(text) || !Number.isFinite(value)) return text
  if (Number.isInteger(value)) return String(BigInt(value))
  return value.toFixed(6).replace(/\.?0+$/, '')
}

/**
 * The day that a spreadsheet means by a number of days. Its calendar of 1900 has a 29 February that never was, so
 * the days before it count from one day later.
 */
export function excelSerialToDate(serial: number, uses1904Dates = false): string {
  const days = Math.floor(serial)
  if (uses1904Dates) return formatIsoDate(addDays(calendarDate(1904, 1, 1), days))
  return formatIsoDate(addDays(calendarDate(1899, 12, days < 60 ? 31 : 30), days))
}

/** Whether a number format shows a day; "hh:mm" alone doesn't. */
export function isDateFormatCode(code: string): boolean {
  const withoutLiterals = code.replace(/"[^"]*"|\[[^[\]]*\]|\\./g, '')
  return /[dy]/i.test(withoutLiterals)
}

const builtInDateFormats = [
  [14, 22],
  [27, 36],
  [45, 47],
  [50, 58],
]

export const isBuiltInDateFormat = (id: number): boolean =>
  builtInDateFormats.some(([first, last]) => id >= first && id <= last)
