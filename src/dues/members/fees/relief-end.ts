import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, queryAll, reviseRow } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'

interface EndingRelief {
  id: string
  status: string
  fromPeriod: string | null
  untilPeriod: string | null
}

/**
 * One that runs still covers its last month. One that hasn't begun by then, or still waits for the chair, never applies.
 * The terms of the member's bills are the caller's to bring in line.
 */
export function endRelief(
  { db, user }: ServiceContext,
  { id, status, fromPeriod, untilPeriod }: EndingRelief,
  lastMonth: string,
): void {
  const neverApplies = status === 'MENUNGGU' || (fromPeriod && fromPeriod > lastMonth)
  // One that is over already keeps its last month, or the months since would become free.
  const last = untilPeriod && untilPeriod < lastMonth ? untilPeriod : lastMonth
  reviseRow(
    db,
    'vivov_reliefs',
    id,
    neverApplies ? { until_period: fromPeriod, status: 'BERAKHIR' } : { until_period: last },
  )
  insertAuditLog(db, user.id, 'VIVOV_RELIEF_END', 'vivov_reliefs', { entityId: id, after: { last } })
}

/** What the chair approved for a month or later ones, or may still approve. */
export const listOpenReliefs = (db: AppDatabase, memberId: string, month: string): EndingRelief[] =>
  queryAll(
    db,
    `SELECT id, status, from_period AS fromPeriod, until_period AS untilPeriod FROM vivov_reliefs
     WHERE member_id = ? AND deleted_at IS NULL
       AND (status = 'MENUNGGU' OR (status = 'DISETUJUI' AND coalesce(until_period, '9') >= ?))`,
    [memberId, month],
  )
