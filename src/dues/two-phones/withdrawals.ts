/*
 * Deletes the rows of a sale, bill payment, refund or expense that still wait in this phone's
 * outbox, together with the money, credit and points booked for them. The exported functions work
 * out which rows belong to the act and pass each group to `withdraw`, which leaves alone what no
 * longer waits. Every deleted row also turns this phone's unheard reports that told of it back
 * into drafts, and that in turn withdraws the differences those reports booked. Parent rows go
 * last, because they are needed to find their dependents.
 */
import { type BillPayment, readPaymentAllocation } from '../../billing/invoices'
import { takenBackId } from '../../cash/differences/booked-differences'
import { returnedId } from '../../cash/differences/caused-differences'
import { shortfallId } from '../../cash/shift-cash'
import { type AppDatabase, execute, queryAll, queryOne, updateRows } from '../../core/database'
import type { Row, TableName } from '../../core/schema/rows'
import { activeDeviceCode, heardUntil } from '../../core/sync-settings'
import type { SqlParameter } from '../../platform/sqlite'
import { billCorrectionKey } from '../../sales/corrections/bill-payments'
import { parseJsonObject } from '../../shared/json'
import { dropFromOutbox, isWaiting } from '../../sync/pages/rows'
import { creditMoveId } from '../cashbook/sale-returns'
import type { ClosingWork } from '../closings/closings'
import type { ClosingSnapshot } from '../closings/report/snapshot'
import { depositMovementId } from '../ledger/deposits'

/* Which rows belong to an act, for a phone that takes back what no other phone has heard of. */

export function withdrawSale(db: AppDatabase, saleId: string): void {
  // Payments and refunds come before the sale row, since a refund finds its shift by joining to
  // the sale.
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
export function withdrawBillPayment(db: AppDatabase, payment: BillPayment): void {
  // The leftover credit names the invoice and not the payment, so the shared timestamp tells which
  // payment it came from.
  const { id, invoice_id, at } = payment
  const { voids } = readPaymentAllocation(payment)
  withdraw(db, 'customer_credits', "ref_type = 'bill_invoice' AND ref_id = ? AND at = ?", invoice_id, at)
  withdraw(db, 'bill_payments', 'id = ?', id)
  // A payment with `voids` is itself a cancellation of the payment with that id; any other one
  // booked a deposit of its own.
  if (voids) withdrawCancellation(db, voids)
  else withdrawDeposit(db, 'vivov_titipan', id)
  // Cancellations that point at this payment go with it. Each goes through the same function,
  // where its own `voids` leads to the refund it caused.
  const corrections = "SELECT * FROM bill_payments WHERE invoice_id = ? AND alloc_json ->> 'voids' = ?"
  for (const correction of queryAll<BillPayment>(db, corrections, [invoice_id, id]))
    withdrawBillPayment(db, correction)
}

/**
 * Takes the id of the cancelled payment, not of the cancellation, because the refund key and the
 * deposit booking are both derived from it. Without a matching refund only the deposit booking is
 * withdrawn.
 */
function withdrawCancellation(db: AppDatabase, paymentId: string): void {
  const refund = queryOne<{ id: string; sale_id: string }>(
    db,
    'SELECT id, sale_id FROM refunds WHERE idempotency_key = ?',
    [billCorrectionKey(paymentId)],
  )
  if (refund) {
    // Only the negative links belong to the cancellation; the sale's other links stay.
    withdraw(db, 'vivov_cash_links', 'sale_id = ? AND amount_idr < 0', refund.sale_id)
    withdrawRefund(db, refund.id)
  }
  withdrawDeposit(db, 'vivov_titipan_void', paymentId)
}

export function withdrawRefund(db: AppDatabase, refundId: string): void {
  // The shift has to be read while the refund and its sale still exist; without it the account
  // entry of the difference can't be found.
  const shift = 'SELECT s.shift_id AS id FROM refunds r JOIN sales s ON s.id = r.sale_id WHERE r.id = ?'
  withdrawTakenBack(db, queryOne<{ id: string | null }>(db, shift, [refundId])?.id, refundId)
  withdrawEntries(db, ['refund'], refundId)
  // The move ids are built from refund and fund, so every fund is tried; one that had no move
  // simply matches nothing.
  for (const fund of queryAll<{ id: string }>(db, 'SELECT id FROM vivov_funds'))
    withdraw(db, 'vivov_fund_moves', 'id = ?', creditMoveId(refundId, fund.id))
  withdraw(db, 'cash_movements', 'id = ?', shortfallId(refundId))
  withdraw(db, 'refund_items', 'refund_id = ?', refundId)
  withdraw(db, 'refunds', 'id = ?', refundId)
}

/** The difference of a count that went away as the record was undone. */
export function withdrawTakenBack(
  db: AppDatabase,
  shiftId: string | null | undefined,
  undoneBy: string | null,
): void {
  // The account entry is found by shift and the cash movement by the undoing record, so either
  // half is skipped when its id is missing.
  if (shiftId) withdraw(db, 'account_transactions', 'id = ?', takenBackId(shiftId))
  if (undoneBy) withdraw(db, 'cash_movements', 'id = ?', returnedId(undoneBy))
}

export function withdrawExpense(db: AppDatabase, expenseId: string): void {
  // The movement is recognised by having the same shift and moment as the expense, so the expense
  // row must be deleted last. An expense without a shift matches nothing, as NULL equals nothing
  // in SQL.
  const itsCash = "type = 'OUT' AND (shift_id, at) IN (SELECT shift_id, at FROM expenses WHERE id = ?)"
  withdraw(db, 'cash_movements', itsCash, expenseId)
  for (const table of ['vivov_expense_meta', 'vivov_cash_links'] as const)
    withdraw(db, table, 'expense_id = ?', expenseId)
  withdrawEntries(db, ['expense'], expenseId)
  withdraw(db, 'expenses', 'id = ?', expenseId)
}

function withdrawDeposit(
  db: AppDatabase,
  booking: 'vivov_titipan' | 'vivov_titipan_void',
  paymentId: string,
): void {
  // Entries, deposit movement and shortfall are all found by the payment's id; `booking` separates
  // a deposit from its cancellation.
  withdrawEntries(db, [booking], paymentId)
  withdraw(db, 'cash_movements', 'id = ?', depositMovementId(booking, paymentId))
  withdraw(db, 'cash_movements', 'id = ?', shortfallId(paymentId))
}

/** Money, credit and points that name the record. */
export function withdrawEntries(db: AppDatabase, refTypes: readonly string[], refId: string): void {
  for (const table of ['account_transactions', 'customer_credits', 'loyalty_ledger'] as const)
    for (const refType of refTypes) withdraw(db, table, 'ref_type = ? AND ref_id = ?', refType, refId)
}

/** Only rows that wait: the others are the server's already. */
export function withdraw(
  db: AppDatabase,
  table: TableName,
  condition: string,
  ...values: SqlParameter[]
): void {
  // Table and condition become part of the SQL text, so pass fixed text there and hand over the
  // values as parameters.
  for (const { id } of queryAll<{ id: string }>(db, `SELECT id FROM ${table} WHERE ${condition}`, values)) {
    if (!isWaiting(db, table, id)) continue
    // The row goes before the reports are recalled, because recalling comes back here for their
    // differences. Each round thus finds fewer rows, and the recursion ends.
    execute(db, `DELETE FROM ${table} WHERE id = ?`, [id])
    dropFromOutbox(db, table, id)
    recallReportsOn(db, id)
  }
}

/** This phone's reports that told of the record, and those that go on from them: what stands instead would be told twice. */
function recallReportsOn(db: AppDatabase, recordId: string): void {
  // Snapshot ids carry a prefix: `x:abc` tells of record `abc`. A snapshot that can't be read as
  // an object, or an id without a colon, matches nothing.
  const tellsOfIt = ({ snapshot_json }: Closing) =>
    parseJsonObject<ClosingSnapshot>(snapshot_json)?.ids.some(id => id.split(':')[1] === recordId) === true
  // Periods compare as text: a record told in 2025-01 recalls that report and 2025-02 of the same
  // place and kind, but not 2024-12.
  for (const { location_id, kind, period } of listUnheardReports(db, tellsOfIt))
    recallReports(
      db,
      report => report.location_id === location_id && report.kind === kind && report.period >= period,
    )
}

export type Closing = Row<'vivov_closings'>

/** This phone's own become drafts again. The count goes too: it remembers the sum against which it was measured. */
export function recallReports(db: AppDatabase, isRecalled: (report: Closing) => boolean): void {
  // Clearing the snapshot takes the report off this list, so recalling it again changes nothing.
  // The new `actual_json` also drops `storedBy`, along with the count.
  for (const { id } of listUnheardReports(db, isRecalled)) {
    withdrawDifferences(db, id)
    const work: ClosingWork = { isRecalled: true }
    const draft = {
      status: 'DRAF',
      snapshot_json: null,
      text_hash: null,
      actual_json: JSON.stringify(work),
      diff_idr: 0,
      checked_by: null,
      checked_at: null,
      skip_reason: null,
      published_at: null,
      published_by: null,
    }
    updateRows(db, 'vivov_closings', draft, 'id = ?', [id])
  }
}

/**
 * A report qualifies only if it has a snapshot, still waits in the outbox, was updated no earlier
 * than `heardUntil` and was stored by this device. Failing one of these, it is left as it stands.
 */
export const listUnheardReports = (db: AppDatabase, isWanted: (report: Closing) => boolean): Closing[] =>
  queryAll<Closing>(
    db,
    `SELECT * FROM vivov_closings WHERE snapshot_json IS NOT NULL AND updated_at >= ?
       AND id IN (SELECT row_id FROM sync_outbox WHERE table_name = 'vivov_closings')`,
    [heardUntil(db)],
  ).filter(report => isStoredHere(db, report) && isWanted(report))

const isStoredHere = (db: AppDatabase, { actual_json }: Closing): boolean =>
  parseJsonObject<ClosingWork>(actual_json)?.storedBy === activeDeviceCode(db)

/** What its count differed by: no report would ever tell that money. */
export function withdrawDifferences(db: AppDatabase, closingId: string): void {
  withdrawEntries(db, ['vivov_close_diff', 'vivov_close_diff_void'], closingId)
  // For these links the period column is matched against the closing's id, not a month.
  withdraw(db, 'vivov_cash_links', "fee_code = 'SELISIH' AND period = ?", closingId)
}
