import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { activeDeviceCode, syncEnabled } from '../core/sync-settings'
import { listUnheardPhones } from '../group/unheard-phones'
import type { BookedCash, MissedCash } from '../shared/cash-count'
import { dailyDrawerMarker } from './shifts'

/*
 * A location has one box, the treasurer's. Collectors hand over in the program, so the books know what they carry. All
 * other cash lies in the box by the books, whoever took it.
 */

/** What lies in a location's box, now or before an instant, of what its drawer holds by the books. */
export function cashInBox(db: AppDatabase, locationId: string, balance: number, before?: string): BookedCash {
  const carried = cashWithCollectors(db, locationId, before)
  return { sum: balance - carried, carried, collectorsHavePhones: collectorsHavePhones(db, before) }
}

/** Whether a collector has signed in on another phone. What he had taken before an instant is known once that was heard since. */
const collectorsHavePhones = (db: AppDatabase, before?: string): boolean =>
  syncEnabled(db) &&
  queryOne(
    db,
    `SELECT 1 FROM users u JOIN roles r ON r.id = u.role_id
       JOIN audit_logs a ON a.entity = 'users' AND a.entity_id = u.id AND a.action = 'LOGIN'
     WHERE r.system_role = ? AND u.active = 1 AND u.deleted_at IS NULL AND a.device_code <> ?
       AND (?3 IS NULL OR a.device_code IN (SELECT value FROM json_each(?3)))`,
    [
      editionConfig.collector.role,
      activeDeviceCode(db) ?? '',
      before ? JSON.stringify(listUnheardPhones(db, before)) : null,
    ],
  ) !== undefined

export const cashWithCollectors = (db: AppDatabase, locationId: string, before = '~'): number =>
  queryOne<{ amount: number }>(
    db,
    `WITH open AS (
       SELECT s.id FROM shifts s JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
       WHERE s.location_id = ?1 AND r.system_role = ?3 AND s.opened_at < ?2
         AND (s.status = 'OPEN' OR s.closed_at >= ?2)),
     sold AS (
       SELECT id, change_amount FROM sales WHERE shift_id IN open AND status = 'COMPLETED' AND at < ?2)
     SELECT coalesce(sum(amount), 0) AS amount FROM (
       SELECT p.amount FROM payments p JOIN sold ON sold.id = p.sale_id WHERE p.method = 'CASH'
       UNION ALL SELECT -change_amount FROM sold
       UNION ALL SELECT iif(type = 'IN', amount, -amount) FROM cash_movements WHERE shift_id IN open AND at < ?2
       UNION ALL SELECT receivable_credit - total FROM refunds WHERE shift_id IN open AND method = 'CASH' AND at < ?2)`,
    [locationId, before, editionConfig.collector.role],
  )!.amount

/**
 * What the last count of a closing found too much in the drawer, or too little: it is booked when the report is
 * published. Behind a later report nothing is booked any more.
 */
export const foundByClosing = (db: AppDatabase, drawerId: string): number =>
  queryOne<{ amount: number }>(
    db,
    `SELECT m.value ->> 'amount' - m.value ->> 'sum' AS amount
     FROM vivov_closings c, json_each(iif(json_valid(c.actual_json), c.actual_json, '{}'), '$.measured') m
     WHERE c.status <> 'TERBIT' AND c.deleted_at IS NULL AND m.key = ?
       AND NOT EXISTS (SELECT 1 FROM vivov_closings later WHERE later.location_id = c.location_id AND later.kind = c.kind
         AND later.period > c.period AND later.status = 'TERBIT' AND later.deleted_at IS NULL)
     ORDER BY m.value ->> 'at' DESC LIMIT 1`,
    [drawerId],
  )?.amount ?? 0

/** What the counts of shifts have found too little in a drawer, less what they found too much. */
export const missedByCounts = (db: AppDatabase, drawerId: string): MissedCash =>
  queryOne(
    db,
    `SELECT max(0, total(missed) FILTER (WHERE role IS NOT ?2)) AS inBox, max(0, total(missed)) AS inAll FROM (
       SELECT iif(t.direction = 'OUT', t.amount, -t.amount) AS missed, r.system_role AS role
       FROM account_transactions t JOIN shifts s ON s.id = t.ref_id
         JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
       WHERE t.ref_type = 'shift_close' AND t.account_id = ?1)`,
    [drawerId, editionConfig.collector.role],
  )!

/** The other officers who have kept cash since an instant, and may have some of the box's with them. */
export const othersWithCash = ({ db, user }: ServiceContext, locationId: string, since: string): string[] =>
  queryAll<{ name: string }>(
    db,
    `SELECT DISTINCT u.name FROM shifts s JOIN users u ON u.id = s.user_id JOIN roles r ON r.id = u.role_id
     WHERE s.location_id = ? AND u.id <> ? AND r.system_role IS NOT ? AND (s.status = 'OPEN' OR s.closed_at >= ?)
       AND instr(coalesce(s.note, ''), ?) <> 1 ORDER BY u.name`,
    [locationId, user.id, editionConfig.collector.role, since, dailyDrawerMarker],
  ).map(({ name }) => name)
