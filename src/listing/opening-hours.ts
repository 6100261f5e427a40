import { appClock } from '../core/time'
import { isJsonObject, parseJsonObject } from '../shared/json'

/** As `Date` counts them. */
const weekdays = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const

export const hhmmPattern = /^([01]\d|2[0-3]):[0-5]\d$/

interface OpeningHoursDay {
  open: string
  close: string
  /** A day off keeps its times. */
  closed: boolean
}

type OpeningHours = Partial<Record<(typeof weekdays)[number], OpeningHoursDay>>

/** One unreadable day spoils the week: half of it would tell customers of days off that are none. */
function parseOpeningHours(json: string | null): OpeningHours | undefined {
  const stored = parseJsonObject(json)
  if (!isJsonObject(stored)) return undefined
  const hours: OpeningHours = {}
  for (const weekday of weekdays) {
    const day = stored[weekday]
    if (day == null) continue
    if (!isJsonObject(day)) return undefined
    const [open, close] = [String(day.open), String(day.close)]
    if (!hhmmPattern.test(open) || !hhmmPattern.test(close)) return undefined
    hours[weekday] = { open, close, closed: day.closed === true }
  }
  return hours
}

export function todayOpeningSummary(json: string | null): string | undefined {
  const hours = parseOpeningHours(json)
  if (!hours || Object.keys(hours).length === 0) return undefined
  const today = hours[weekdays[appClock().getDay()]]
  return today && !today.closed ? `Jam buka ${today.open}–${today.close}` : 'Hari ini libur'
}
