import { type AppDatabase, inTransaction, queryAll, queryOne } from '../core/database'
import { stableIdFromKey } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { inSlices } from '../core/slices'
import { listDoubtfulBills, noteDoubtfulBill, postCustomerCreditEntry } from '../customers/credit'
import { resolveMergedCustomerId } from '../customers/families'
import { requireBillingApp } from './bill-apps'
import { isOnTwoPhones, listPossibleDuplicatePayments } from './doubtful-payments'
import {
  type BillInvoice,
  type BillPayment,
  listInvoicePayments,
  paymentExcess,
  recomputeInvoiceTotals,
  requireBillInvoice,
  standingPayments,
} from './invoices'
import { restoreIssuedLines } from './issued-lines'

/** Marks the credit of a payer whose bill got more than it asks for. */
export const SURPLUS = 'bill_surplus'

/**
 * Brings an issued bill in line after something other than a payment changed it. When it asks for less than was
 * paid, or two phones took money for it, the surplus is the payer's. No payment is edited for that: what is written is
 * the difference between what should be booked for the bill and what is, up or down.
 */
export function settleInvoice(context: ServiceContext, invoiceId: string): void {
  const { db } = context
  recomputeInvoiceTotals(db, invoiceId)
  const invoice = requireBillInvoice(db, invoiceId)
  const payments = standingPayments(listInvoicePayments(db, invoiceId))
  const applied = payments.reduce((sum, payment) => sum + payment.amount_idr - paymentExcess(payment), 0)
  const surplus = Math.max(applied - invoice.paid_idr, 0)
  const doubtful = listPossibleDuplicatePayments(db, invoiceId)
  // Whoever notes two halves of a bill on one phone sees the first.
  noteDoubtfulBill(db, invoiceId, surplus > 0 ? doubtful.length > 0 : doubtful.some(isOnTwoPhones))
  if (doubtful.length > 0) return
  const booked = queryOne<{ count: number; amount: number }>(
    db,
    'SELECT count(*) AS count, coalesce(sum(amount), 0) AS amount FROM customer_credits WHERE ref_type = ? AND ref_id = ?',
    [SURPLUS, invoiceId],
  )!
  if (surplus === 0 && booked.count === 0) return
  if (surplus !== booked.amount) {
    const holder = surplus < booked.amount ? holderOfSurplus(db, invoiceId) : undefined
    const customerId = holder ?? payerOfSurplus(db, invoice, payments)
    postSurplus(context, invoice, { customerId, amount: surplus - booked.amount, count: booked.count })
  }
  requireBillingApp(invoice.app).onSurplus(context, invoice, payments, surplus)
}

/**
 * Phones that know the same write the same rows; one that knew less is put right by the next difference. `where` is
 * a fund or "credit", `count` how many entries the bill has there so far.
 */
export const surplusEntryId = (invoiceId: string, where: string, count: number): string =>
  stableIdFromKey(`bill-surplus|${invoiceId}|${where}|${count}`)

/** Somebody else than whose the bill is, where a phone that took money for it hadn't heard of new residents. */
function payerOfSurplus(
  db: AppDatabase,
  { customer_id }: BillInvoice,
  payments: readonly BillPayment[],
): string {
  const payers = queryAll<{ id: string }>(
    db,
    'SELECT customer_id AS id FROM sales WHERE id IN (SELECT value FROM json_each(?)) AND customer_id IS NOT NULL ORDER BY at DESC, id',
    [JSON.stringify(payments.map(payment => payment.sale_id))],
  ).map(({ id }) => resolveMergedCustomerId(db, id))
  return payers.find(id => id !== resolveMergedCustomerId(db, customer_id)) ?? customer_id
}

const holderOfSurplus = (db: AppDatabase, invoiceId: string): string | undefined =>
  queryOne<{ id: string }>(
    db,
    `SELECT customer_id AS id FROM customer_credits WHERE ref_type = ? AND ref_id = ?
     GROUP BY customer_id HAVING sum(amount) > 0 ORDER BY sum(amount) DESC, customer_id`,
    [SURPLUS, invoiceId],
  )?.id

function postSurplus(
  context: ServiceContext,
  invoice: BillInvoice,
  { customerId, amount, count }: { customerId: string; amount: number; count: number },
): void {
  postCustomerCreditEntry(context, {
    id: surplusEntryId(invoice.id, 'credit', count),
    customerId,
    amount,
    kind: amount > 0 ? 'TOPUP' : 'ADJUST',
    note:
      amount > 0 ? `Kelebihan bayar ${invoice.number}, periksa` : `Batal kelebihan bayar ${invoice.number}`,
    refType: SURPLUS,
    refId: invoice.id,
    mayOverdraw: true,
  })
}

const billTables = [
  'bill_invoices',
  'bill_invoice_lines',
  'bill_payments',
  'customer_credits',
  'vivov_fund_moves',
]

const BILLS_AT_A_TIME = 500

/** After a synchronisation that changed these tables: two phones may have changed or paid one bill. */
export async function settleInvoicesAfterSync(
  context: ServiceContext,
  changedTables: ReadonlySet<string>,
): Promise<void> {
  if (billTables.some(table => changedTables.has(table)))
    await inSlices(context.db, settleAllInvoices(context))
}

/** In steps: after some years there are tens of thousands, and each payment on another phone starts this. */
function* settleAllInvoices(context: ServiceContext): Generator<void> {
  const { db } = context
  const { last } = queryOne<{ last: number }>(
    db,
    'SELECT coalesce(max(rowid), 0) AS last FROM bill_invoices',
  )!
  for (let after = 0; after < last; after += BILLS_AT_A_TIME) {
    for (const id of listUnsettledInvoices(db, after))
      inTransaction(db, () => {
        restoreIssuedLines(db, id)
        settleInvoice(context, id)
      })
    yield
  }
}

/**
 * Bills whose totals aren't those of their lines and payments, whose status doesn't fit the totals, or that
 * ever had a surplus, were in doubt or got the same amount on two phones. A bill without lines is one whose lines are
 * still on their way.
 */
const listUnsettledInvoices = (db: AppDatabase, afterRow: number): string[] =>
  queryAll<{ id: string }>(
    db,
    `SELECT id FROM bill_invoices i
     WHERE rowid > ? AND rowid <= ? AND app = 'VIVOV' AND status <> 'VOID' AND deleted_at IS NULL AND (
       status IN ('ISSUED', 'PART', 'PAID')
         AND status <> CASE WHEN paid_idr >= subtotal_idr THEN 'PAID' WHEN paid_idr > 0 THEN 'PART' ELSE 'ISSUED' END
       OR paid_idr > max(subtotal_idr, 0)
       OR subtotal_idr <> (SELECT coalesce(sum(amount_idr), 0) FROM bill_invoice_lines
         WHERE invoice_id = i.id AND deleted_at IS NULL)
       OR paid_idr <> (SELECT coalesce(sum(amount_idr - coalesce(alloc_json ->> 'excess', 0)), 0) FROM bill_payments
         WHERE invoice_id = i.id AND deleted_at IS NULL)
       OR id IN (SELECT ref_id FROM customer_credits WHERE ref_type = '${SURPLUS}')
       OR EXISTS (SELECT 1 FROM bill_payments WHERE invoice_id = i.id AND deleted_at IS NULL
         GROUP BY amount_idr HAVING count(DISTINCT device_code) > 1)
       OR id IN (SELECT value FROM json_each(?)))
     AND EXISTS (SELECT 1 FROM bill_invoice_lines WHERE invoice_id = i.id)`,
    [afterRow, afterRow + BILLS_AT_A_TIME, JSON.stringify(listDoubtfulBills(db))],
  ).map(({ id }) => id)
