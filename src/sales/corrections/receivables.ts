import { type AppDatabase, insertRow, queryOne, updateRows } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'

/*
 * What customers still owe for sales. No sale here leaves a debt, but those of the group's other programs do.
 */

/** Lowers the debt by what was refunded, and the sale's open amount with it. */
export function reduceReceivable(
  { db, user }: ServiceContext,
  receivable: Row<'receivables'>,
  credit: number,
  note: string,
  at: string,
): void {
  const amount = receivable.amount - credit
  const status = receivable.paid_amount < amount ? 'OPEN' : 'PAID'
  updateRows(db, 'receivables', { amount, status, updated_at: at }, 'id = ?', [receivable.id])
  insertRow(db, 'receivable_notes', {
    id: newId(),
    receivable_id: receivable.id,
    at,
    user_id: user.id,
    note,
  })
  if (receivable.sale_id) recomputeSalePaymentStatus(db, receivable.sale_id)
}

function recomputeSalePaymentStatus(db: AppDatabase, saleId: string): void {
  const row = queryOne<{ grand_total: number; owed: number }>(
    db,
    'SELECT s.grand_total, max(0, r.amount - r.paid_amount) AS owed FROM sales s JOIN receivables r ON r.sale_id = s.id WHERE s.id = ?',
    [saleId],
  )
  if (!row) return
  const unpaid = row.grand_total <= row.owed ? 'UNPAID' : 'PARTIAL'
  const changes = {
    due_amount: row.owed,
    payment_status: row.owed === 0 ? 'PAID' : unpaid,
    updated_at: nowIso(),
  }
  updateRows(db, 'sales', changes, 'id = ?', [saleId])
}
