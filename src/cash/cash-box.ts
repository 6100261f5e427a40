import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import type { SqlParameter } from '../platform/sqlite'
import { accountBalance, type CashAccount, type CashDirection, findLocationDrawer } from './accounts'
import { takenInShift, totalOf } from './pockets'
import { isAutoDailyDrawer, type Shift } from './shifts'

/*
 * A treasurer has one box. In it lie the cash of her shift, that of earlier days and what collectors handed over, and
 * she pays from all of it. The books know that money already: a count that finds it must not book it again.
 */

/** The location's drawer by the books. */
export interface CashBox {
  drawer: CashAccount
  /** What lies in it when the other officers keep what they took in pockets of their own. */
  own: number
  /**
   * That, also when they took the change with which they began out of it; what lies in it when they put everything
   * there; and all, should even the collectors' cash lie on the table.
   */
  sums: number[]
}

export function loadCashBox({ db, user }: ServiceContext, locationId: string): CashBox | undefined {
  const drawer = findLocationDrawer(db, locationId)
  if (!drawer) return undefined
  const all = accountBalance(db, drawer.id)
  const shared = all - carriedByCollectors(db, locationId)
  const pockets = queryAll<Shift>(
    db,
    `SELECT * FROM shifts WHERE user_id NOT IN (${COLLECTORS}) AND status = 'OPEN' AND location_id = ? AND user_id <> ?`,
    [locationId, user.id],
  )
    .filter(shift => !isAutoDailyDrawer(shift))
    .map(shift => {
      const { taken, brought } = takenInShift(db, shift)
      return { brought, kept: taken - movedBesideShifts(db, shift, drawer, 'OUT', shift.user_id) }
    })
  const without = (amounts: number[]) => shared - totalOf(amounts.filter(amount => amount > 0))
  const own = without(pockets.map(({ kept }) => kept))
  const ownWithoutChange = without(pockets.map(({ brought, kept }) => brought + kept))
  return { drawer, own, sums: [own, ownWithoutChange, shared, all] }
}

const COLLECTORS = `SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id WHERE r.system_role = '${editionConfig.collector.role}'`

/** What collectors carry, or carried before an instant: on the drawer's account already, but not yet in the box. */
export const carriedByCollectors = (db: AppDatabase, locationId: string, before = '~'): number =>
  sumAmounts(
    db,
    `WITH carried AS (
       SELECT id FROM shifts WHERE location_id = ?1 AND (status = 'OPEN' OR closed_at >= ?2) AND user_id IN (${COLLECTORS}))
     SELECT sum(amount) AS amount FROM (
       SELECT p.amount FROM sales s JOIN payments p ON p.sale_id = s.id
         WHERE s.shift_id IN carried AND s.at < ?2 AND s.status = 'COMPLETED' AND p.method = 'CASH'
       UNION ALL SELECT -change_amount FROM sales WHERE shift_id IN carried AND at < ?2 AND status = 'COMPLETED'
       UNION ALL SELECT iif(type = 'IN', amount, -amount) FROM cash_movements WHERE shift_id IN carried AND at < ?2
       UNION ALL SELECT receivable_credit - total FROM refunds
         WHERE shift_id IN carried AND at < ?2 AND method = 'CASH')`,
    [locationId, before],
  )

/**
 * What came to the account since the shift opened, or left it, through no shift. A shift takes and gives through its
 * sales, a cash movement of the same instant, a refund that names it, or its own count. An expense that was recorded
 * since and cancelled never left. What a closing has found is dated on the last day of its month.
 */
export const movedBesideShifts = (
  db: AppDatabase,
  { opened_at }: Shift,
  drawer: CashAccount,
  direction: CashDirection,
  by: string | null = null,
): number =>
  sumAmounts(
    db,
    `SELECT sum(t.amount) AS amount FROM account_transactions t
     WHERE t.account_id = ?1 AND t.direction = ?3 AND t.user_id IS coalesce(?4, t.user_id)
       AND (t.at >= ?2 OR (t.created_at >= ?2 AND t.ref_type = 'vivov_close_diff'))
       AND coalesce(t.ref_type, '') NOT IN ('sale', 'sale_void', 'shift_close')
       AND (t.at, t.amount) NOT IN (SELECT at, amount FROM cash_movements WHERE type = ?3 AND at >= ?2)
       AND NOT EXISTS (SELECT 1 FROM refunds r WHERE r.id = t.ref_id AND r.shift_id IS NOT NULL)
       AND NOT EXISTS (SELECT 1 FROM expenses e WHERE e.id = t.ref_id AND e.voided_at IS NOT NULL AND e.at >= ?2)`,
    [drawer.id, opened_at, direction, by],
  )

/** The `amount` of a query's one row. */
export const sumAmounts = (db: AppDatabase, sql: string, values: SqlParameter[]): number =>
  queryOne<{ amount: number | null }>(db, sql, values)!.amount ?? 0
