import type { BillPayment } from '../../billing/invoices'
import { billPaymentIdFor } from '../../billing/receive-payment'
import { shortfallId } from '../../cash/shift-cash'
import { type AppDatabase, execute, queryAll, queryOne, updateRows } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { isJsonObject, parseJsonObject } from '../../shared/json'
import { dropFromOutbox, isWaiting } from '../../sync/pages/rows'
import { shareKey } from '../bills/pay-member-invoices'
import { type LinkRequestRow, readLinkRequest } from '../community/links/requests'
import { proofPaymentKey } from '../community/links/review'
import { yieldToOpeningBalance, yieldToOpeningShare, yieldToReport } from './beginnings'
import { noteMovementMet } from './counts-met'
import { noteHandoverMet } from './handovers-met'
import {
  withdraw,
  withdrawBillPayment,
  withdrawEntries,
  withdrawExpense,
  withdrawRefund,
  withdrawSale,
  withdrawTakenBack,
} from './withdrawals'

/*
 * What two offline phones may both do gets the same ids on both. But they may have known different things, and then
 * the same ids hold different amounts; mixed, they would leave shares without money. The version that reached the
 * server first stands whole, and this phone takes its own back. The audit log keeps both.
 */

export function withdrawRivals(
  db: AppDatabase,
  table: string,
  id: string,
  pulled: Columns,
  was: Columns | null | undefined,
): void {
  shownByEachChange[table]?.(db, id, pulled, was)
  if (!was) shownByNewRows[table]?.(db, id, pulled)
}

type Columns = Record<string, unknown>

/** Takes back what a pulled row of its table shows to be a rival, if it does. */
type Rule = (db: AppDatabase, id: string, pulled: Columns, was?: Columns | null) => unknown

const shownByEachChange: Partial<Record<string, Rule>> = {
  vivov_closings: yieldToReport,
  vivov_link_requests: (db, id, { payload_json }) => withdrawAcceptance(db, id, payload_json),
  cash_accounts: yieldToOpeningBalance,
  account_transactions: (db, _, pulled) => noteMovementMet(db, pulled),
  shifts(db, id, pulled) {
    if (!pulled.closed_at) return
    noteHandoverMet(db, id, pulled)
    if (pulled.cash_diff) yieldToCount(db, id, String(pulled.closed_at))
  },
}

const shownByNewRows: Partial<Record<string, Rule>> = {
  sales(db, id, pulled) {
    noteHandoverMet(db, id, pulled)
    if (findRival(db, 'sales', id, pulled)) withdrawSale(db, id)
  },
  cash_movements: noteHandoverMet,
  bill_payments(db, id, pulled) {
    const mine = findRival(db, 'bill_payments', id, pulled)
    if (mine) withdrawPayment(db, mine)
  },
  refunds: (db, id, { sale_id, total }) => yieldToReturn(db, id, String(sale_id), Number(total)),
  account_transactions: (db, _, { ref_type, ref_id }) =>
    ref_type === 'sale_void' && withdrawReturns(db, String(ref_id)),
  vivov_cash_links: yieldToOpeningShare,
  vivov_box_counts: (db, id, { at }) => withdrawBoxCorrections(db, id, String(at)),
  loyalty_ledger: (db, _, { kind, customer_id }) =>
    kind === 'EXPIRE' && withdrawExpiries(db, String(customer_id)),
}

/** This phone's own version, which nobody has heard of. Books from a backup meet their own acts again: those are none. */
function findRival<Table extends 'sales' | 'bill_payments'>(
  db: AppDatabase,
  table: Table,
  id: string,
  { number, at }: Columns,
): Row<Table> | undefined {
  if (!isWaiting(db, table, id)) return undefined
  const mine = queryOne<Row<Table>>(db, `SELECT * FROM ${table} WHERE id = ?`, [id])
  return mine && (mine.number !== number || mine.at !== at) ? mine : undefined
}

/** One that became credit as a whole has no sale. */
const withdrawPayment = (db: AppDatabase, payment: BillPayment): void =>
  payment.sale_id ? withdrawSale(db, payment.sale_id) : withdrawBillPayment(db, payment)

/** The two may have spread the transfer over different bills, and then its payments share no ids. */
function withdrawAcceptance(db: AppDatabase, requestId: string, pulledPayload: unknown): void {
  const mine = queryOne<LinkRequestRow>(db, 'SELECT * FROM vivov_link_requests WHERE id = ?', [requestId])
  if (!mine || !isWaiting(db, 'vivov_link_requests', requestId)) return
  const [here, there] = [mine.payload_json, pulledPayload].map(acceptedAt)
  if (!here || !there || here === there) return
  for (const invoiceId of readLinkRequest(mine).invoiceIds) {
    const id = billPaymentIdFor(shareKey(proofPaymentKey(requestId), invoiceId))
    const payment = queryOne<BillPayment>(db, 'SELECT * FROM bill_payments WHERE id = ?', [id])
    if (payment) withdrawPayment(db, payment)
  }
  dropFromOutbox(db, 'vivov_link_requests', requestId)
}

function acceptedAt(payloadJson: unknown): unknown {
  const payload = parseJsonObject(payloadJson)
  return isJsonObject(payload) && payload.decision === 'ACCEPTED' && payload.decided_at
}

/** The cash book keeps the difference that came first, so the shift must tell that count and not a later one. */
function yieldToCount(db: AppDatabase, shiftId: string, closedAt: string): void {
  if (queryOne(db, 'SELECT 1 FROM shifts WHERE id = ? AND closed_at <> ?', [shiftId, closedAt]))
    dropFromOutbox(db, 'shifts', shiftId)
}

/** With this phone's later ones: each is the difference from a sum that no longer holds. */
function withdrawBoxCorrections(db: AppDatabase, firstId: string, pulledAt: string): void {
  if (!isWaiting(db, 'vivov_box_counts', firstId)) return
  const corrections = queryAll<Row<'vivov_box_counts'> & Record<'expense_id' | 'countedIn', string | null>>(
    db,
    `SELECT c.*, l.expense_id, s.shift_id AS countedIn FROM vivov_box_counts first
     JOIN vivov_box_counts c ON c.rowid >= first.rowid
       AND c.denoms_json ->> 'correctionOf' = first.denoms_json ->> 'correctionOf'
     LEFT JOIN vivov_cash_links l ON l.box_count_id = c.id
     LEFT JOIN vivov_box_counts wrong ON wrong.id = c.denoms_json ->> 'correctionOf'
     LEFT JOIN sales s ON s.id = wrong.sale_id
     WHERE first.id = ? AND first.at <> ?`,
    [firstId, pulledAt],
  )
  for (const { id, sale_id, expense_id, countedIn } of corrections) {
    if (sale_id) withdrawSale(db, sale_id)
    if (expense_id) withdrawExpense(db, expense_id)
    withdrawTakenBack(db, countedIn, sale_id ?? expense_id)
    withdraw(db, 'vivov_box_counts', 'id = ?', id)
  }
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
  withdraw(db, 'cash_movements', 'id = ?', shortfallId(saleId))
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
