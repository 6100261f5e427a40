import { type AppDatabase, inTransaction, queryAll, reviseRow } from '../../core/database'

/**
 * A phone that hasn't heard of new residents still writes the next bills for those before them. These are the newcomers':
 * all months from the day when they moved in, but what was issued before that, or paid by others alone.
 */
export function giveBillsToNewcomers(db: AppDatabase): void {
  const bills = queryAll<{ id: string; newcomer: string }>(
    db,
    `SELECT i.id, k.customer_id AS newcomer FROM vivov_member_contacts k
     JOIN vivov_members m ON m.id = k.member_id AND m.customer_id = k.customer_id
     JOIN bill_invoices i ON i.schedule_id = m.schedule_id AND i.period_from >= k.from_on
     WHERE k.role = 'UTAMA' AND k.to_on IS NULL AND k.deleted_at IS NULL AND i.customer_id <> k.customer_id
       AND k.member_id IN (SELECT member_id FROM vivov_member_contacts WHERE role = 'UTAMA' AND to_on IS NOT NULL)
       AND coalesce(i.issued_at, '~') > k.created_at
       AND (i.paid_idr = 0 OR EXISTS (SELECT 1 FROM bill_payments p JOIN sales s ON s.id = p.sale_id
         WHERE p.invoice_id = i.id AND s.customer_id = k.customer_id))`,
  )
  if (bills.length === 0) return
  inTransaction(db, () => {
    for (const { id, newcomer } of bills) reviseRow(db, 'bill_invoices', id, { customer_id: newcomer })
  })
}
