import {
  addDays,
  addMonthsClamped,
  calendarDate,
  daysBetween,
  formatDayMonthShort,
  formatIsoDate,
  isoWeekday,
  monthNames,
  parseIsoDate,
} from './dates'

/** Dues are counted and closed per month ("2025-03"), per ISO week ("2025-W07") or per year ("2025"). */
export type PeriodKind = 'BULAN' | 'PEKAN' | 'TAHUN'

const yearKeyPattern = /^\d{4}$/
const monthKeyPattern = /^\d{4}-\d{2}$/
const weekKeyPattern = /^(\d{4})-W(\d{2})$/

export function periodKindOfKey(key: string): PeriodKind {
  if (key.includes('W')) return 'PEKAN'
  return key.includes('-') ? 'BULAN' : 'TAHUN'
}

/** The key of the period that holds the day. */
export function periodKeyOf(day: string, kind: PeriodKind): string {
  if (kind === 'BULAN') return day.slice(0, 7)
  if (kind === 'TAHUN') return day.slice(0, 4)
  return weekKeyOf(parseIsoDate(day))
}

/** A week belongs to the year that holds its Thursday. */
function weekKeyOf(date: Date): string {
  const thursday = addDays(date, 4 - isoWeekday(date))
  const year = thursday.getUTCFullYear()
  const week = Math.floor(daysBetween(calendarDate(year, 1, 1), thursday) / 7) + 1
  return `${String(year).padStart(4, '0')}-W${String(week).padStart(2, '0')}`
}

/** 4 January always lies in the first week. */
function isoWeekMonday(year: number, week: number): Date {
  const inFirstWeek = calendarDate(year, 1, 4)
  return addDays(inFirstWeek, 1 - isoWeekday(inFirstWeek) + (week - 1) * 7)
}

/** The first and the last day of a period. */
export function periodDateRange(key: string): { first: string; last: string } {
  if (monthKeyPattern.test(key)) {
    const { year, month } = readMonthKey(key)
    return rangeOf(calendarDate(year, month, 1), calendarDate(year, month + 1, 0))
  }
  const week = weekKeyPattern.exec(key)
  if (week) {
    const monday = isoWeekMonday(Number(week[1]), Number(week[2]))
    return rangeOf(monday, addDays(monday, 6))
  }
  if (yearKeyPattern.test(key)) return { first: `${key}-01-01`, last: `${key}-12-31` }
  throw new RangeError(`Not a period: ${key}`)
}

function rangeOf(first: Date, last: Date) {
  return { first: formatIsoDate(first), last: formatIsoDate(last) }
}

export function previousPeriodKey(key: string): string {
  const dayBefore = addDays(parseIsoDate(periodDateRange(key).first), -1)
  return periodKeyOf(formatIsoDate(dayBefore), periodKindOfKey(key))
}

export function nextPeriodKey(key: string): string {
  const dayAfter = addDays(parseIsoDate(periodDateRange(key).last), 1)
  return periodKeyOf(formatIsoDate(dayAfter), periodKindOfKey(key))
}

export function nextMonthKey(monthKey: string): string {
  return addMonthsToKey(monthKey, 1)
}

export function addMonthsToKey(monthKey: string, months: number): string {
  const { year, month } = readMonthKey(monthKey)
  return formatIsoDate(addMonthsClamped(year, month + months, 1)).slice(0, 7)
}

/** Of all months since year 0: two of them tell how far apart they are. */
export const monthIndexOfKey = (monthKey: string): number =>
  Number(monthKey.slice(0, 4)) * 12 + Number(monthKey.slice(5, 7)) - 1

/** "Maret 2025", "Tahun 2025", "Pekan 7, 10 sampai 16 Feb 2025". */
export function periodLabel(key: string): string {
  const kind = periodKindOfKey(key)
  if (kind === 'BULAN') return formatPeriodLabel(key)
  return kind === 'TAHUN' ? `Tahun ${key}` : weekLabel(key)
}

/** A month key for people: "Maret 2025". */
export function formatPeriodLabel(monthKey: string): string {
  const { month } = readMonthKey(monthKey)
  return `${monthNames[month - 1]} ${monthKey.slice(0, 4)}`
}

/** The first day says only what the last day doesn't say for both. */
function weekLabel(key: string): string {
  const { first, last } = periodDateRange(key)
  const sameYear = first.slice(0, 4) === last.slice(0, 4)
  const sameMonth = first.slice(0, 7) === last.slice(0, 7)
  const from = sameMonth ? Number(first.slice(8)) : formatDayMonthShort(first, !sameYear)
  return `Pekan ${Number(key.slice(6))}, ${from} sampai ${formatDayMonthShort(last)}`
}

function readMonthKey(key: string) {
  return { year: Number(key.slice(0, 4)), month: Number(key.slice(5, 7)) }
}
