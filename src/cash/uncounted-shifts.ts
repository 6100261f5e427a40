import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll } from '../core/database'
import { fromEarlierDays } from './shift-cash'
import { dailyDrawerMarker } from './shifts'

/** A shift whose cash nobody has counted: whoever took it in may carry it still. */
export interface UncountedShift {
  user_id: string
  is_collectors: 0 | 1
  /** The others have closed by themselves. */
  is_open: 0 | 1
  opened_at: string
  /** What came in, less what went out. */
  taken: number
  /** What went out of it and had come in on earlier days. */
  from_earlier: number
  /** Small change with which the officer began. */
  brought: number
}

/**
 * The shifts that are open, or were before an instant, and those that have closed by themselves since their officer's
 * last count: the newest first.
 */
export const listUncountedShifts = (db: AppDatabase, locationId: string, before = '~'): UncountedShift[] =>
  queryAll<UncountedShift>(
    db,
    `WITH own AS (
       SELECT *, status = 'OPEN' OR closed_at >= ?2 AS is_open, instr(coalesce(note, ''), ?4) > 0 AS closed_itself
       FROM shifts WHERE location_id = ?1 AND opened_at < ?2 AND instr(coalesce(note, ''), ?3) <> 1),
     counts AS (
       SELECT user_id, max(closed_at) AS last FROM own WHERE NOT is_open AND NOT closed_itself GROUP BY user_id),
     uncounted AS (
       SELECT own.* FROM own LEFT JOIN counts USING (user_id)
       WHERE is_open OR (closed_itself AND closed_at > coalesce(last, ''))),
     moved AS (
       SELECT s.shift_id, p.amount, 0 AS from_earlier FROM uncounted u JOIN sales s ON s.shift_id = u.id
         JOIN payments p ON p.sale_id = s.id WHERE s.at < ?2 AND s.status = 'COMPLETED' AND p.method = 'CASH'
       UNION ALL SELECT s.shift_id, -s.change_amount, 0 FROM uncounted u JOIN sales s ON s.shift_id = u.id
         WHERE s.at < ?2 AND s.status = 'COMPLETED'
       UNION ALL SELECT m.shift_id, iif(m.type = 'IN', m.amount, -m.amount), iif(instr(m.reason, ?5), m.amount, 0)
         FROM uncounted u JOIN cash_movements m ON m.shift_id = u.id WHERE m.at < ?2
       UNION ALL SELECT r.shift_id, r.receivable_credit - r.total, 0
         FROM uncounted u JOIN refunds r ON r.shift_id = u.id WHERE r.at < ?2 AND r.method = 'CASH'),
     sums AS (
       SELECT shift_id, sum(amount) AS taken, sum(from_earlier) AS from_earlier FROM moved GROUP BY shift_id)
     SELECT u.user_id, u.is_open, u.opened_at, u.opening_cash AS brought,
       coalesce(s.taken, 0) AS taken, coalesce(s.from_earlier, 0) AS from_earlier,
       u.user_id IN (SELECT o.id FROM users o JOIN roles r ON r.id = o.role_id WHERE r.system_role = ?6) AS is_collectors
     FROM uncounted u LEFT JOIN sums s ON s.shift_id = u.id ORDER BY u.opened_at DESC`,
    [
      locationId,
      before,
      dailyDrawerMarker,
      editionConfig.cash.autoCloseNote,
      fromEarlierDays,
      editionConfig.collector.role,
    ],
  )
