import { type AppDatabase, queryAll } from '../core/database'
import { activeDeviceCode, syncEnabled } from '../core/sync-settings'
import { addDaysToKey } from '../shared/dates'
import { startOfDay } from './days'
import { todayKeyInZone } from './settings'

/** Whether another phone wasn't heard today: it may hold records that these books lack. */
export const hasUnheardPhone = (db: AppDatabase): boolean =>
  listUnheardPhones(db, startOfDay(db, todayKeyInZone(db))).length > 0

/** The codes of the other phones that weren't heard since. One that was silent for a month is out of use. */
export function listUnheardPhones(db: AppDatabase, since: string): string[] {
  if (!syncEnabled(db)) return []
  const monthAgo = startOfDay(db, addDaysToKey(todayKeyInZone(db), -31))
  const silent = queryAll<{ code: string }>(
    db,
    `SELECT device_code AS code FROM audit_logs WHERE at >= ? AND device_code <> ?
     GROUP BY device_code HAVING max(at) < ?`,
    [monthAgo, activeDeviceCode(db) ?? '', since],
  )
  return silent.map(({ code }) => code)
}
