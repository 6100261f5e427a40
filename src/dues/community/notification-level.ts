import { type AppDatabase, queryOne } from '../../core/database'
import { nowIso } from '../../core/time'

export type NotificationLevel = 'alert' | 'quiet'

/** While an emergency is announced, officers must hear of the residents' replies at once. */
export function duesNotificationLevel(db: AppDatabase): NotificationLevel {
  const emergency = queryOne(
    db,
    `SELECT 1 FROM vivov_announcements WHERE level = 'DARURAT' AND deleted_at IS NULL AND closed_at IS NULL
     AND coalesce(starts_at, '') <= ?1 AND (ends_at IS NULL OR ends_at > ?1)`,
    [nowIso()],
  )
  return emergency ? 'alert' : 'quiet'
}
