import { type AppDatabase, queryAll } from '../core/database'
import type { CashAccount, CashDirection } from './accounts'

export interface MoveBesideShifts {
  user_id: string | null
  at: string
  amount: number
}

/**
 * What came to the account since an instant, or left it, through no shift. A shift takes and gives through its sales, a
 * cash movement of the same instant, a refund that names it, or its own count. An expense that was recorded since and
 * cancelled never left. What a closing has found is dated on the last day of its month, and went through nobody's hands.
 */
export const listMovesBesideShifts = (
  db: AppDatabase,
  drawer: CashAccount,
  direction: CashDirection,
  since: string,
  before = '~',
): MoveBesideShifts[] =>
  queryAll(
    db,
    `SELECT iif(t.ref_type = 'vivov_close_diff', NULL, t.user_id) AS user_id, t.at, t.amount FROM account_transactions t
     WHERE t.account_id = ?1 AND t.direction = ?2 AND t.at < ?4
       AND (t.at >= ?3 OR (t.created_at >= ?3 AND t.ref_type = 'vivov_close_diff'))
       AND coalesce(t.ref_type, '') NOT IN ('sale', 'sale_void', 'shift_close')
       AND (t.at, t.amount) NOT IN (SELECT at, amount FROM cash_movements WHERE type = ?2 AND at >= ?3)
       AND NOT EXISTS (SELECT 1 FROM refunds r WHERE r.id = t.ref_id AND r.shift_id IS NOT NULL)
       AND NOT EXISTS (SELECT 1 FROM expenses e WHERE e.id = t.ref_id AND e.voided_at IS NOT NULL AND e.at >= ?3)`,
    [drawer.id, direction, since, before],
  )
