import { addDays, addMonthsClamped, calendarDate, formatIsoDate, parseIsoDate } from '../../../shared/dates'

/** The days that may be chosen, both included. */
export interface DayRange {
  first?: string
  last?: string
}

/** Weeks begin on Sunday, as on the calendar on the wall; days of other months are left out. */
export function weeksOfMonth(monthKey: string): (string | undefined)[][] {
  const [year, month] = monthKey.split('-').map(Number)
  const start = calendarDate(year, month, 1)
  const sunday = addDays(start, -start.getUTCDay())
  const weeks: (string | undefined)[][] = []
  for (let week = 0; ; week++) {
    const days = Array.from({ length: 7 }, (_, day) => formatIsoDate(addDays(sunday, week * 7 + day)))
    const shown = days.map(day => (day.startsWith(monthKey) ? day : undefined))
    if (!shown.some(Boolean)) return weeks
    weeks.push(shown)
  }
}

const daysPerKey: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }
const monthsPerKey: Record<string, number> = { PageUp: -1, PageDown: 1 }

/** The day that a key leads to from `day`, kept within the range; none for keys that don't move. */
export function dayByKey(day: string, key: string, range: DayRange): string | undefined {
  if (key in monthsPerKey) return moveMonths(day, monthsPerKey[key], range)
  if (key in daysPerKey) return clampDay(formatIsoDate(addDays(parseIsoDate(day), daysPerKey[key])), range)
  return undefined
}

export function moveMonths(day: string, months: number, range: DayRange): string {
  const [year, month, dayOfMonth] = day.split('-').map(Number)
  return clampDay(formatIsoDate(addMonthsClamped(year, month + months, dayOfMonth)), range)
}

/** Works for days and months alike: their texts order as they do. */
export function clampDay(day: string, { first, last }: DayRange): string {
  if (first && day < first) return first
  return last && day > last ? last : day
}

export function isInRange(day: string, range: DayRange): boolean {
  return clampDay(day, range) === day
}
