import type { AppDatabase } from '../core/database'
import { formatUtcTimestamp } from '../core/time'
import { dateKeyInZone, zoneOffsets } from '../shared/dates'
import { businessTimeZone } from './settings'

/** The day on which an instant falls for the group. */
export const localDateOf = (db: AppDatabase, instant: string): string => localDatesOf(db)(instant)

/** Tells the group's day of thousands of instants quickly, as they mostly come in their order. */
export function localDatesOf(db: AppDatabase): (instant: string) => string {
  const zone = businessTimeZone(db)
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
export const groupZoneNoonTimestamp = (db: AppDatabase, day: string): string => instantOf(db, day, '12:00')

/** The instant at which a day begins for the group. */
export const startOfDay = (db: AppDatabase, day: string): string => instantOf(db, day, '00:00')

function instantOf(db: AppDatabase, day: string, time: string): string {
  const zone = businessTimeZone(db)
  return formatUtcTimestamp(new Date(Date.parse(`${day}T${time}Z`) - zoneOffsets[zone] * 60_000))
}
