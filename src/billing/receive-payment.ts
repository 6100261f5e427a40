import { insertAuditLog } from '../core/audit-log'
import { inTransaction, queryOne } from '../core/database'
import { actIds } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { freeCreditBalance, postCustomerCreditEntry } from '../customers/credit'
import { checkoutSaleWithoutStock } from '../sales/checkout'
import type { PaymentInput } from '../sales/tender'
import { AppError, newInvalidError } from '../shared/errors'
import { type BillSaleMethod, lineKindLabel } from '../shared/labels/billing'
import { allocatePaymentsOverLines, type PaymentShare } from './allocation'
import { requireBillingApp, requireBillingAppRight } from './bill-apps'
import { listPossibleDuplicatePayments } from './doubtful-payments'
import {
  type BillInvoice,
  type BillInvoiceLine,
  type BillPayment,
  insertBillPayment,
  isPayable,
  listInvoiceLines,
  listInvoicePayments,
  paymentExcess,
  requireBillInvoice,
  type StoredAllocation,
  toAllocationLines,
  toAllocationPayments,
  writeInvoiceTotals,
} from './invoices'
import { applyLateFeeAsOf } from './late-fees'
import { isPaidFromBalance, saleMethodForBillMethod } from './payment-methods'
import { requireBillSchedule } from './schedules/schedule-terms'
import { ensureServiceVariantForSku } from './service-variants'
import { settleInvoice } from './settle-invoice'

export interface IncomingBillPayment {
  /** What was handed over, in whole rupiah; what the bill doesn't need becomes the payer's credit. */
  amount: number
  method: string
  /** On which the group holds the money already. Left out, it comes into that of the method. */
  accountId?: string
  /** A payment that comes again with its key is the one already recorded. */
  key: string
  /** The day on which it counts for the late fee. */
  paidOn: string
  reason?: string
}

export interface BillPaymentResult {
  paymentId: string
  paymentNumber: string
  /** Of the bill. */
  period: string
  /** None when the bill needed nothing of the payment. */
  saleId: string | null
  /** The part that paid for the bill. */
  appliedAmount: number
  /** The part that became the payer's credit. */
  excess: number
  invoiceStatus: string
  /** Another payment of the same size, which nobody cancelled, is less than a day away. */
  possibleDouble: boolean
}

/** Records one payment of an issued bill, with everything that follows from it. */
export function receiveInvoicePayment(
  context: ServiceContext,
  invoiceId: string,
  payment: IncomingBillPayment,
): BillPaymentResult {
  const invoice = requireBillInvoice(context.db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'sales.checkout')
  const recorded = recordedPayment(context, invoice, payment.key)
  if (recorded) return recorded
  if (payment.amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  if (invoice.status === 'PAID') throw newInvalidError('Tagihan ini sudah lunas')
  if (!isPayable(invoice)) throw newInvalidError('Terbitkan tagihan dulu sebelum menerima bayar')
  const saleMethod = saleMethodForBillMethod(payment.method)
  return inTransaction(context.db, () => writePayment(context, invoice, payment, saleMethod))
}

/** The id of the payment that is recorded under a key, the same on every phone. */
export const billPaymentIdFor = (key: string): string => idsOfPayment(key)('bill_payments')

const idsOfPayment = (key: string) => actIds(`${key}|bill`)

/** A payment that became credit as a whole has no sale: its id alone tells that it is there. */
function recordedPayment(
  { db }: ServiceContext,
  invoice: BillInvoice,
  key: string,
): BillPaymentResult | undefined {
  const row = queryOne<BillPayment>(
    db,
    'SELECT * FROM bill_payments WHERE invoice_id = ? AND (id = ? OR sale_id IN (SELECT id FROM sales WHERE idempotency_key = ?))',
    [invoice.id, billPaymentIdFor(key), key],
  )
  if (!row) return
  const excess = paymentExcess(row)
  return {
    paymentId: row.id,
    paymentNumber: row.number,
    period: invoice.period,
    saleId: row.sale_id,
    appliedAmount: row.amount_idr - excess,
    excess,
    invoiceStatus: invoice.status,
    possibleDouble: false,
  }
}

function writePayment(
  context: ServiceContext,
  invoice: BillInvoice,
  { amount, method, accountId, key, paidOn, reason }: IncomingBillPayment,
  saleMethod: BillSaleMethod,
): BillPaymentResult {
  const { db, user } = context
  const ids = idsOfPayment(key)
  const id = ids('bill_payments')
  const now = nowIso()
  applyLateFeeAsOf(db, invoice, paidOn)
  const lines = listInvoiceLines(db, invoice.id)
  const earlier = listInvoicePayments(db, invoice.id)
  const allocation = allocatePaymentsOverLines(toAllocationLines(lines), [
    ...toAllocationPayments(earlier),
    { id, amountIdr: amount, at: now },
  ])
  const { parts, excess } = coveredParts(lines, allocation.payments.at(-1)!)
  if (isPaidFromBalance(method)) requireBalance(context, invoice, method, amount, excess)
  requireBillSchedule(db, invoice.schedule_id)

  const appliedAmount = amount - excess
  const how = { method: saleMethod, accountId }
  const saleId = appliedAmount > 0 ? sellBillLines(context, invoice, parts, how, key) : null
  if (excess > 0) {
    postCustomerCreditEntry(context, {
      id: ids('customer_credits'),
      customerId: invoice.customer_id,
      amount: excess,
      kind: 'TOPUP',
      note: `Kelebihan bayar ${invoice.number}, periksa`,
      refType: 'bill_invoice',
      refId: invoice.id,
      at: now,
    })
  }
  const payment = { id, invoice_id: invoice.id, amount_idr: amount, method, sale_id: saleId, reason, at: now }
  const paymentNumber = insertBillPayment(context, payment, { parts, excess })
  const invoiceStatus = writeInvoiceTotals(db, invoice, lines, allocation)
  insertAuditLog(db, user.id, 'BILL_PAY', 'bill_invoices', {
    entityId: invoice.id,
    after: { number: paymentNumber, amount, method, excess },
  })
  const possibleDouble =
    allocation.duplicates.length > 0 &&
    listPossibleDuplicatePayments(db, invoice.id).some(([, later]) => later.id === id)
  if (invoice.late_fee_idr > 0 || possibleDouble) settleInvoice(context, invoice.id)
  return {
    paymentId: id,
    paymentNumber,
    period: invoice.period,
    saleId,
    appliedAmount,
    excess,
    invoiceStatus,
    possibleDouble,
  }
}

type PaymentPart = NonNullable<StoredAllocation['parts']>[number]

const coveredParts = (
  lines: readonly BillInvoiceLine[],
  { shares, leftoverIdr }: PaymentShare,
): { parts: PaymentPart[]; excess: number } => ({
  parts: shares.map(({ amountIdr, lineIndex }) => ({
    line: lines[lineIndex].id,
    kind: lines[lineIndex].kind,
    amount: amountIdr,
  })),
  excess: leftoverIdr,
})

function requireBalance(
  context: ServiceContext,
  invoice: BillInvoice,
  method: string,
  amount: number,
  excess: number,
): void {
  if (excess > 0) throw newInvalidError('Nominal melebihi sisa tagihan')
  // Dues members leave no deposit with the group that could pay for anything.
  if (method === 'DEPOSIT') throw new AppError('INSUFFICIENT_CREDIT', 'Uang jaminan penghuni tidak cukup')
  if (amount > freeCreditBalance(context, invoice.customer_id))
    throw new AppError('INSUFFICIENT_CREDIT', 'Saldo bebas penghuni tidak cukup')
}

/** The sale brings the money to the drawer, the accounts and the reports, like all other money. */
function sellBillLines(
  context: ServiceContext,
  invoice: BillInvoice,
  parts: readonly PaymentPart[],
  how: Pick<PaymentInput, 'method' | 'accountId'>,
  idempotencyKey: string,
): string {
  const amounts = new Map<string, number>()
  for (const { kind, amount } of parts) amounts.set(kind, (amounts.get(kind) ?? 0) + amount)
  const lines = [...amounts].map(([kind, amount]) => buildBillSaleLine(context, invoice, kind, amount))
  const { saleId } = checkoutSaleWithoutStock(context, {
    idempotencyKey,
    lines,
    payments: [{ ...how, amount: parts.reduce((sum, part) => sum + part.amount, 0) }],
    note: `Tagihan ${invoice.number} (${invoice.period})`,
    customerId: invoice.customer_id,
  })
  return saleId
}

function buildBillSaleLine(context: ServiceContext, invoice: BillInvoice, kind: string, amount: number) {
  const app = requireBillingApp(invoice.app)
  const label = app.saleLineName(context.db, invoice) ?? app.kindLabel(kind) ?? lineKindLabel(kind)
  const sku = `BILL-${invoice.app}-${kind}-${label.toUpperCase().replace(/[^A-Z0-9]+/g, '_')}`
  return {
    key: `bill-${kind}`,
    variantId: ensureServiceVariantForSku(context, sku, label),
    qtyMilli: 1000,
    unitPriceOverride: amount,
    note: `${label} ${invoice.number}`,
  }
}
