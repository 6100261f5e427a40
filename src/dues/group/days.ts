import type { AppDatabase } from '../../core/database'
import { formatUtcTimestamp } from '../../core/time'
import { dateKeyInZone, zoneOffsets } from '../../shared/dates'
import { loadDuesSettings } from './settings'

/** The day on which an instant falls for the group. */
export const localDateOf = (db: AppDatabase, instant: string): string =>
  dateKeyInZone(new Date(instant), loadDuesSettings(db).zone)

/** The same for thousands of instants, given in their order. */
export function localDatesOf(db: AppDatabase): (instant: string) => string {
  const { zone } = loadDuesSettings(db)
  let lastHour = ''
  let day = ''
  return instant => {
    // Zones lie whole hours apart, so that an hour never spans two days.
    const hour = instant.slice(0, 13)
    if (hour !== lastHour) {
      lastHour = hour
      day = dateKeyInZone(new Date(instant), zone)
    }
    return day
  }
}

/** The instant that stands for a day of which no time is known. */
export function groupZoneNoonTimestamp(db: AppDatabase, day: string): string {
  const noon = Date.parse(`${day}T12:00:00Z`) - zoneOffsets[loadDuesSettings(db).zone] * 60_000
  return formatUtcTimestamp(new Date(noon))
}
