import { type AppDatabase, inTransaction, queryAll, updateRows } from '../core/database'
import { actIds } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { postCustomerCreditEntry } from '../customers/credit'
import { allocatePaymentsOverLines } from './allocation'
import { requireBillingApp } from './bill-apps'
import {
  type BillInvoice,
  type BillPayment,
  listInvoiceLines,
  listInvoicePayments,
  listPossibleDuplicatePayments,
  readPaymentAllocation,
  recomputeInvoiceTotals,
  requireBillInvoice,
  standingPayments,
  toAllocationLines,
  toAllocationPayments,
} from './invoices'

/**
 * Brings an issued bill in line after something other than a payment changed it. When it asks for less than was
 * paid, or two phones took money for it, the rest is the payer's: it becomes credit, as with any overpayment.
 */
export function settleInvoice(context: ServiceContext, invoiceId: string): void {
  const { db } = context
  recomputeInvoiceTotals(db, invoiceId)
  const invoice = requireBillInvoice(db, invoiceId)
  const payments = standingPayments(listInvoicePayments(db, invoiceId))
  const lines = toAllocationLines(listInvoiceLines(db, invoiceId))
  const { payments: shares } = allocatePaymentsOverLines(lines, toAllocationPayments(payments))
  shares.forEach(({ leftoverIdr }, index) => {
    if (leftoverIdr > 0) turnIntoCredit(context, invoice, payments[index], leftoverIdr)
  })
}

function turnIntoCredit(
  context: ServiceContext,
  invoice: BillInvoice,
  payment: BillPayment,
  amount: number,
): void {
  const { db } = context
  const allocation = readPaymentAllocation(payment)
  const excess = (allocation.excess ?? 0) + amount
  // Each phone that knows both the bill and the payment does this: it counts once.
  const key = `bill-surplus|${payment.id}|${excess}`
  const now = nowIso()
  postCustomerCreditEntry(context, {
    id: actIds(key)('customer_credits'),
    customerId: invoice.customer_id,
    amount,
    kind: 'TOPUP',
    note: `Kelebihan bayar ${invoice.number}, periksa`,
    refType: 'bill_invoice',
    refId: invoice.id,
    at: now,
  })
  const changes = { alloc_json: JSON.stringify({ ...allocation, excess }), updated_at: now }
  updateRows(db, 'bill_payments', changes, 'id = ?', [payment.id])
  requireBillingApp(invoice.app).onSurplus(context, payment, invoice, amount, key)
}

const billTables = ['bill_invoices', 'bill_invoice_lines', 'bill_payments']

/** After a synchronisation that changed these tables: two phones may have changed or paid one bill. */
export function settleInvoicesAfterSync(context: ServiceContext, changedTables: ReadonlySet<string>): void {
  if (!billTables.some(table => changedTables.has(table))) return
  const { db } = context
  inTransaction(db, () => {
    for (const id of listUnsettledInvoices(db)) {
      // Until an officer has said whether a payment was recorded twice, nobody knows whose the money is.
      if (listPossibleDuplicatePayments(db, id).length > 0) recomputeInvoiceTotals(db, id)
      else settleInvoice(context, id)
    }
  })
}

/** Issued bills whose totals aren't those of their lines and payments. */
const listUnsettledInvoices = (db: AppDatabase): string[] =>
  queryAll<{ id: string }>(
    db,
    `SELECT id FROM bill_invoices i
     WHERE app = 'VIVOV' AND status IN ('ISSUED', 'PART', 'PAID') AND deleted_at IS NULL AND (
       subtotal_idr <> (SELECT coalesce(sum(amount_idr), 0) FROM bill_invoice_lines
         WHERE invoice_id = i.id AND deleted_at IS NULL)
       OR paid_idr <> (SELECT coalesce(sum(amount_idr - coalesce(alloc_json ->> 'excess', 0)), 0) FROM bill_payments
         WHERE invoice_id = i.id AND deleted_at IS NULL))`,
  ).map(({ id }) => id)
