import { type AppDatabase, execute, hasContractTable, queryAll, queryOne } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { insertAccountTransaction } from './accounts'

/** Editions with staff commissions pay them out as expenses: cancelling one leaves the commission owed again. */
export function voidCommissionPayoutsOfExpense(
  db: AppDatabase,
  expenseId: string,
  reason: string,
  at: string,
): void {
  if (!hasContractTable(db, 'commission_payouts')) return
  const payouts = queryAll<{ id: string }>(
    db,
    'SELECT id FROM commission_payouts WHERE expense_id = ? AND voided_at IS NULL',
    [expenseId],
  )
  for (const { id } of payouts) voidTipPayout(db, id, at)
  execute(
    db,
    'UPDATE commission_payouts SET voided_at = ?, void_reason = ?, updated_at = ? WHERE expense_id = ? AND voided_at IS NULL',
    [at, reason, at, expenseId],
  )
}

/** Tips are paid out with the commission, under the same id. */
function voidTipPayout(db: AppDatabase, payoutId: string, at: string): void {
  if (!hasContractTable(db, 'sale_tips')) return
  // A returned tip ends with its payout; any other is owed again.
  const returned = "method = 'RETURN' AND voided_at IS NULL"
  execute(
    db,
    `UPDATE sale_tips SET voided_at = CASE WHEN ${returned} THEN ? ELSE voided_at END, payout_id = CASE WHEN ${returned} THEN payout_id END, updated_at = ?, version = version + 1 WHERE payout_id = ?`,
    [at, at, payoutId],
  )
  const paid = queryOne<Row<'account_transactions'>>(
    db,
    "SELECT * FROM account_transactions WHERE ref_type = 'tip_payout' AND ref_id = ? ORDER BY rowid LIMIT 1",
    [payoutId],
  )
  if (!paid) return
  const wasOut = paid.direction === 'OUT'
  insertAccountTransaction(db, {
    id: stableIdFromKey(`tip-payout-void|${payoutId}`),
    account_id: paid.account_id,
    at,
    direction: wasOut ? 'IN' : 'OUT',
    amount: paid.amount,
    category: wasOut ? 'OTHER_IN' : 'OTHER_OUT',
    ref_type: 'tip_payout_void',
    ref_id: payoutId,
    note: `Batal serah tip · ${paid.note ?? ''}`.trim(),
    user_id: null,
  })
}
