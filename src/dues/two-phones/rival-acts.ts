import { type BillPayment, readPaymentAllocation } from '../../billing/invoices'
import { type AppDatabase, execute, queryAll, queryOne, updateRows } from '../../core/database'
import type { TableName } from '../../core/schema/rows'
import type { SqlParameter } from '../../platform/sqlite'
import { billCorrectionKey } from '../../sales/corrections/bill-payments'
import { voidShortfallId } from '../../sales/corrections/void'
import { dropFromOutbox, isWaiting } from '../../sync/pages/rows'
import { creditMoveId } from '../cashbook/sale-returns'
import { depositMovementId } from '../ledger/deposits'

/*
 * What two offline phones may both do gets the same ids on both. But they may have known different things, and then
 * the same ids hold different amounts; mixed, they would leave shares without money. The version that reached the
 * server first stands whole, and this phone takes its own back. The audit log keeps both.
 */

export function withdrawRivals(
  db: AppDatabase,
  table: string,
  id: string,
  pulled: Record<string, unknown>,
  isNew: boolean,
): void {
  if (table === 'vivov_closings' && pulled.status === 'TERBIT')
    withdrawReport(db, id, String(pulled.text_hash))
  if (!isNew) return
  if (table === 'loyalty_ledger' && pulled.kind === 'EXPIRE') withdrawExpiries(db, String(pulled.customer_id))
  if (table === 'refunds') yieldToReturn(db, id, String(pulled.sale_id), Number(pulled.total))
  if (table === 'account_transactions' && pulled.ref_type === 'sale_void')
    withdrawReturns(db, String(pulled.ref_id))
  if ((table !== 'sales' && table !== 'bill_payments') || !isWaiting(db, table, id)) return
  const mine = queryOne<BillPayment>(db, `SELECT * FROM ${table} WHERE id = ?`, [id])
  // Books from a backup meet their own acts again.
  if (!mine || (mine.number === pulled.number && mine.at === pulled.at)) return
  if (table === 'sales') withdrawSale(db, id)
  else if (mine.sale_id) withdrawSale(db, mine.sale_id)
  else withdrawBillPayment(db, mine)
}

/** With what its count differed by: no report would ever tell that money. */
function withdrawReport(db: AppDatabase, closingId: string, standingHash: string): void {
  const rival = "SELECT 1 FROM vivov_closings WHERE id = ? AND status = 'TERBIT' AND text_hash <> ?"
  if (!isWaiting(db, 'vivov_closings', closingId) || !queryOne(db, rival, [closingId, standingHash])) return
  withdrawEntries(db, ['vivov_close_diff'], closingId)
  withdraw(db, 'vivov_cash_links', "fee_code = 'SELISIH' AND period = ?", closingId)
  withdraw(db, 'vivov_closings', 'id = ?', closingId)
}

function withdrawSale(db: AppDatabase, saleId: string): void {
  for (const payment of queryAll<BillPayment>(db, 'SELECT * FROM bill_payments WHERE sale_id = ?', [saleId]))
    withdrawBillPayment(db, payment)
  for (const { id } of queryAll<{ id: string }>(db, 'SELECT id FROM refunds WHERE sale_id = ?', [saleId]))
    withdrawRefund(db, id)
  for (const table of ['sale_items', 'payments', 'vivov_cash_links', 'vivov_contributions'] as const)
    withdraw(db, table, 'sale_id = ?', saleId)
  withdrawEntries(db, ['sale', 'sale_void'], saleId)
  withdraw(db, 'sales', 'id = ?', saleId)
}

/** With what its payer had left over, and with its cancellation. */
function withdrawBillPayment(db: AppDatabase, payment: BillPayment): void {
  const { id, invoice_id, at } = payment
  const { voids } = readPaymentAllocation(payment)
  withdraw(db, 'customer_credits', "ref_type = 'bill_invoice' AND ref_id = ? AND at = ?", invoice_id, at)
  withdraw(db, 'bill_payments', 'id = ?', id)
  if (voids) withdrawCancellation(db, voids)
  else withdrawDeposit(db, 'vivov_titipan', id)
  const corrections = "SELECT * FROM bill_payments WHERE invoice_id = ? AND alloc_json ->> 'voids' = ?"
  for (const correction of queryAll<BillPayment>(db, corrections, [invoice_id, id]))
    withdrawBillPayment(db, correction)
}

function withdrawCancellation(db: AppDatabase, paymentId: string): void {
  const refund = queryOne<{ id: string; sale_id: string }>(
    db,
    'SELECT id, sale_id FROM refunds WHERE idempotency_key = ?',
    [billCorrectionKey(paymentId)],
  )
  if (refund) {
    withdraw(db, 'vivov_cash_links', 'sale_id = ? AND amount_idr < 0', refund.sale_id)
    withdrawRefund(db, refund.id)
  }
  withdrawDeposit(db, 'vivov_titipan_void', paymentId)
}

/**
 * A sale can go back only once, but a return has ids of its own, and a void others. When another phone has returned
 * all of it, this phone takes its own return or void back.
 */
function yieldToReturn(db: AppDatabase, refundId: string, saleId: string, total: number): void {
  const isWhole = queryOne(db, 'SELECT 1 FROM sales WHERE id = ? AND grand_total = ?', [saleId, total])
  const isOwn = queryOne(db, 'SELECT 1 FROM refunds WHERE id = ?', [refundId])
  if (!isWhole || isOwn) return
  withdrawReturns(db, saleId)
  if (!isWaiting(db, 'sales', saleId)) return
  withdrawEntries(db, ['sale_void'], saleId)
  withdraw(db, 'cash_movements', 'id = ?', voidShortfallId(saleId))
  // Else this phone's void would stand against the return, as a void does against every other change.
  const returned = {
    status: 'COMPLETED',
    refunded_total: total,
    voided_at: null,
    voided_by: null,
    void_reason: null,
  }
  updateRows(db, 'sales', returned, 'id = ?', [saleId])
  execute(db, 'UPDATE sale_items SET refunded_qty_milli = qty_milli WHERE sale_id = ?', [saleId])
}

/** Those made from the list of sales: the refund of a cancelled payment goes with its cancellation. */
function withdrawReturns(db: AppDatabase, saleId: string): void {
  const returns = "SELECT id FROM refunds WHERE sale_id = ? AND idempotency_key LIKE 'refund-%'"
  for (const { id } of queryAll<{ id: string }>(db, returns, [saleId])) withdrawRefund(db, id)
  withdrawEntries(db, ['sale_refund'], saleId)
}

function withdrawRefund(db: AppDatabase, refundId: string): void {
  withdrawEntries(db, ['refund'], refundId)
  for (const fund of queryAll<{ id: string }>(db, 'SELECT id FROM vivov_funds'))
    withdraw(db, 'vivov_fund_moves', 'id = ?', creditMoveId(refundId, fund.id))
  withdraw(db, 'refund_items', 'refund_id = ?', refundId)
  withdraw(db, 'refunds', 'id = ?', refundId)
}

function withdrawDeposit(
  db: AppDatabase,
  booking: 'vivov_titipan' | 'vivov_titipan_void',
  paymentId: string,
): void {
  withdrawEntries(db, [booking], paymentId)
  withdraw(db, 'cash_movements', 'id = ?', depositMovementId(booking, paymentId))
}

/** Money, credit and points that name the record. */
function withdrawEntries(db: AppDatabase, refTypes: readonly string[], refId: string): void {
  for (const table of ['account_transactions', 'customer_credits', 'loyalty_ledger'] as const)
    for (const refType of refTypes) withdraw(db, table, 'ref_type = ? AND ref_id = ?', refType, refId)
}

/** Only rows that wait: the others are the server's already. */
function withdraw(db: AppDatabase, table: TableName, condition: string, ...values: SqlParameter[]): void {
  for (const { id } of queryAll<{ id: string }>(db, `SELECT id FROM ${table} WHERE ${condition}`, values)) {
    if (!isWaiting(db, table, id)) continue
    execute(db, `DELETE FROM ${table} WHERE id = ?`, [id])
    dropFromOutbox(db, table, id)
  }
}

/**
 * Points expire under an id that holds the day, so two phones on two days write them off twice; the next daily pass
 * writes off what is left. The entries of the outbox stay: after switching on again an old row waits too, and its
 * deletion must then travel.
 */
function withdrawExpiries(db: AppDatabase, customerId: string): void {
  execute(
    db,
    `DELETE FROM loyalty_ledger WHERE customer_id = ? AND kind = 'EXPIRE'
     AND EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = 'loyalty_ledger' AND row_id = loyalty_ledger.id)`,
    [customerId],
  )
}
