/*
 * Cancels a payment on a bill by booking its opposite instead of deleting it. The checks made here
 * come before the transaction; inside it, the credit from an overpayment is withdrawn, the sale
 * refunded, a negative payment entered, the billing application told, the bill settled again and
 * the audit log written. These stand or fall together, so a refund that fails leaves the credit
 * and the bill as they were.
 */
import { findShiftToCorrect } from '../cash/shifts'
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../core/database'
import { actIds } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { customerCreditBalance, postCustomerCreditEntry } from '../customers/credit'
import { billCorrectionKey } from '../sales/corrections/bill-payments'
import { type RefundMethod, refundSale } from '../sales/corrections/refund'
import { newInvalidError } from '../shared/errors'
import { formatRupiahCompact } from '../shared/money'
import { requireBillingApp, requireBillingAppRight } from './bill-apps'
import {
  type BillInvoice,
  type BillPayment,
  insertBillPayment,
  listInvoicePayments,
  paymentExcess,
  requireBillInvoice,
  requireBillPayment,
  voidedPaymentIds,
} from './invoices'
import { isPaidFromBalance } from './payment-methods'
import { settleInvoice } from './settle-invoice'

/**
 * Takes a wrong payment back: the money returns, the bill is open again, and both the payment and its correction
 * stay in the books. Answers the correction's id.
 */
export function cancelBillPayment(context: ServiceContext, paymentId: string, reason: string): string {
  const { db } = context
  const payment = requireBillPayment(db, paymentId)
  const invoice = requireBillInvoice(db, payment.invoice_id)
  // The bill names its application, so both rows have to be read before the right can be checked.
  requireBillingAppRight(context, invoice.app, 'settings.manage')
  if (reason.trim().length < 3) throw newInvalidError('Alasan wajib diisi')
  // Corrections carry a negative amount, so this keeps one from being cancelled in turn.
  if (payment.amount_idr < 1) throw newInvalidError('Koreksi tidak bisa dibatalkan lagi')
  if (voidedPaymentIds(listInvoicePayments(db, invoice.id)).has(paymentId))
    throw newInvalidError('Pembayaran ini sudah dibatalkan')
  const excess = paymentExcess(payment)
  // What the payment gave beyond the bill must still be in the payer's balance: an excess of
  // 20,000 with 15,000 left is refused. A negative balance counts as 0, otherwise a payment
  // without any excess, 0 against -5,000, could not be cancelled.
  if (excess > Math.max(customerCreditBalance(context, holderOfExcess(db, payment, invoice)), 0)) {
    throw newInvalidError(
      `Kelebihan bayar ${formatRupiahCompact(excess)} sudah terpakai dari saldo. Batalkan dulu pemakaiannya.`,
    )
  }
  return inTransaction(db, () => cancelBillPaymentTx(context, invoice, payment, reason.trim()))
}

/** Whether an officer has to open a shift before this payment's cash can be given back. */
export function cancellingNeedsShift(context: ServiceContext, { method, sale_id }: BillPayment): boolean {
  if (method !== 'CASH') return false
  const sale = queryOne<{ shift_id: string | null }>(context.db, 'SELECT shift_id FROM sales WHERE id = ?', [
    sale_id,
  ])
  return findShiftToCorrect(context, sale?.shift_id) === undefined
}

function cancelBillPaymentTx(
  context: ServiceContext,
  invoice: BillInvoice,
  payment: BillPayment,
  reason: string,
): string {
  const { db, user } = context
  // Both ids below come from one key made of the payment's id; the suffix keeps it apart from the
  // key of the refund.
  const ids = actIds(`${billCorrectionKey(payment.id)}|bill`)
  const id = ids('bill_payments')
  const excess = paymentExcess(payment)
  // One moment for the credit entry and the correction: `holderOfExcess` relies on a payment and
  // its credit entry sharing their time.
  const now = nowIso()
  if (excess > 0) {
    postCustomerCreditEntry(context, {
      id: ids('customer_credits'),
      customerId: holderOfExcess(db, payment, invoice),
      amount: -excess,
      kind: 'ADJUST',
      note: `Batal kelebihan bayar ${payment.number}`,
      refType: 'bill_invoice',
      refId: invoice.id,
      at: now,
    })
  }
  refundPayment(context, payment, reason)
  const correction = {
    id,
    invoice_id: invoice.id,
    amount_idr: -payment.amount_idr,
    method: payment.method,
    reason,
    at: now,
  }
  // A payment of 120,000 with 20,000 excess gets a correction of -120,000 with -20,000, so the
  // bill itself loses just 100,000. Adding 0 turns -0 into 0.
  insertBillPayment(context, correction, { voids: payment.id, excess: -excess + 0 })
  requireBillingApp(invoice.app).onPaymentVoid(context, payment, invoice)
  settleInvoice(context, invoice.id)
  insertAuditLog(db, user.id, 'BILL_PAY_VOID', 'bill_invoices', {
    entityId: invoice.id,
    before: { payment: payment.number, amount: payment.amount_idr, method: payment.method },
    note: reason,
  })
  return id
}

/** Another phone may have known the bill as somebody else's. */
const holderOfExcess = (
  db: AppDatabase,
  { invoice_id, at }: BillPayment,
  { customer_id }: BillInvoice,
): string =>
  queryOne<{ id: string }>(
    db,
    "SELECT customer_id AS id FROM customer_credits WHERE ref_type = 'bill_invoice' AND ref_id = ? AND at = ? AND amount > 0",
    [invoice_id, at],
  )?.id ?? customer_id

/** Gives back what the payment's sale still holds. When that is nothing, only the bill is left to correct. */
function refundPayment(context: ServiceContext, payment: BillPayment, reason: string): void {
  if (!payment.sale_id) return
  // Of a quantity of 1,000 with 400 already refunded, 600 come back here; fully refunded lines and
  // voided sales give no rows.
  const lines = queryAll<{ saleItemId: string; qtyMilli: number }>(
    context.db,
    "SELECT i.id AS saleItemId, i.qty_milli - i.refunded_qty_milli AS qtyMilli FROM sale_items i JOIN sales s ON s.id = i.sale_id WHERE i.sale_id = ? AND i.qty_milli > i.refunded_qty_milli AND s.status <> 'VOIDED'",
    [payment.sale_id],
  )
  if (lines.length === 0) return
  const refund = {
    idempotencyKey: billCorrectionKey(payment.id),
    saleId: payment.sale_id,
    lines: lines.map(line => ({ ...line, restock: false })),
    method: refundMethod(payment.method),
    reason: `Batal bayar ${payment.number}: ${reason}`,
  }
  refundSale(context, refund, context.user.id)
}

/**
 * Cash and balance go back the way they came; whatever else the bill was paid with returns as a
 * transfer.
 */
function refundMethod(billMethod: string): RefundMethod {
  if (billMethod === 'CASH') return 'CASH'
  return isPaidFromBalance(billMethod) ? 'STORE_CREDIT' : 'TRANSFER'
}
