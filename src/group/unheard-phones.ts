import { type AppDatabase, queryOne } from '../core/database'
import { activeDeviceCode, syncEnabled } from '../core/sync-settings'
import { addDaysToKey } from '../shared/dates'
import { startOfDay } from './days'
import { todayKeyInZone } from './settings'

/**
 * Whether another phone wasn't heard today: it may hold records that these books lack. One that was silent for a month is
 * out of use.
 */
export function hasUnheardPhone(db: AppDatabase): boolean {
  if (!syncEnabled(db)) return false
  const today = todayKeyInZone(db)
  const silent = queryOne(
    db,
    'SELECT 1 FROM audit_logs WHERE at >= ? AND device_code <> ? GROUP BY device_code HAVING max(at) < ?',
    [startOfDay(db, addDaysToKey(today, -31)), activeDeviceCode(db) ?? '', startOfDay(db, today)],
  )
  return silent !== undefined
}
