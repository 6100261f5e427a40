import { productConfig } from '../core/config'
import { type AppDatabase, insertRow, queryAll, queryOne, updateRows } from '../core/database'
import { nextDocumentNumber } from '../core/document-numbers'
import { stableIdFromKey } from '../core/ids'
import type { NewRow, Row, TableName } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { activeDeviceCode } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { newNotFoundError } from '../shared/errors'
import { asJsonObject, parseJsonObject } from '../shared/json'
import {
  type AllocationLine,
  type AllocationPayment,
  allocatePaymentsOverLines,
  type PaymentAllocation,
} from './allocation'

/*
 * What one payer owes for one period of a schedule: the bill, its lines and the payments made against it.
 * "WAITING_METER" is a bill with a line whose meter hasn't been read; what screens show for each status is
 * worked out from the row.
 */
export type BillInvoice = Row<'bill_invoices'>
export type BillInvoiceLine = Row<'bill_invoice_lines'>
export type BillPayment = Row<'bill_payments'>

const beforeIssue = ['DRAFT', 'WAITING_METER', 'READY']

/** Until it is issued, a bill follows its schedule; afterwards it stands. */
export const isBeforeIssue = ({ status }: Pick<BillInvoice, 'status'>): boolean =>
  beforeIssue.includes(status)

/** The same for SQL: `status IN ${BEFORE_ISSUE}`. */
export const BEFORE_ISSUE = `('${beforeIssue.join("', '")}')`

/** Payments are only taken for these. */
export const isPayable = ({ status }: Pick<BillInvoice, 'status'>): boolean =>
  status === 'ISSUED' || status === 'PART'

/** An SQL condition on the bills `i`: made because somebody paid months ahead. */
export const MADE_AHEAD = `EXISTS (SELECT 1 FROM bill_invoice_lines ahead WHERE ahead.invoice_id = i.id
  AND ahead.deleted_at IS NULL AND ahead.detail_json LIKE '%"prepaid":true%')`

/**
 * An SQL condition on the bills `i` and their schedule `s`: who was billed still was the main contact when the month began.
 * The contacts alone tell it of all moves: older versions left the schedule's beginning as it was.
 */
const LIVED_THERE = `EXISTS (SELECT 1 FROM vivov_member_contacts k LEFT JOIN customers c ON c.id = k.customer_id
  WHERE k.member_id = s.ref_id AND k.role = 'UTAMA' AND k.deleted_at IS NULL
    AND coalesce(k.to_on, '9') > i.period AND i.customer_id IN (k.customer_id, c.merged_into))`

/**
 * An SQL condition on the bills `i`: paid ahead, and given back as a whole before the month began, or to somebody who had
 * left by then, whether others have moved in or not. It owes nothing. Its month can be paid ahead again, and else is billed
 * when its time comes, by the terms of then. Each run asks this of all unpaid bills, so what is quickly told comes first.
 */
export const GIVEN_BACK = `(i.status = 'ISSUED' AND i.paid_idr = 0 AND i.issued_at < i.period
  AND ((SELECT max(at) FROM bill_payments WHERE invoice_id = i.id AND deleted_at IS NULL) < i.period
    OR EXISTS (SELECT 1 FROM bill_schedules s WHERE s.id = i.schedule_id
      AND (i.period_from > s.end_on OR (i.customer_id <> s.customer_id AND NOT ${LIVED_THERE}))))
  AND ${MADE_AHEAD})`

export const unpaidRest = ({ subtotal_idr, paid_idr }: BillInvoice): number => subtotal_idr - paid_idr

/** Two phones that bill the same period write the same bill. */
export const scheduleInvoiceId = (scheduleId: string, period: string): string =>
  stableIdFromKey(`bill-inv|${scheduleId}|${period}`)

/** `number` counts the lines of one code from 1. */
export const invoiceLineId = (invoiceId: string, code: string, number: number): string =>
  stableIdFromKey(`bill-line|${invoiceId}|${code}|${number}`)

export function requireBillInvoice(db: AppDatabase, id: string): BillInvoice {
  const invoice = queryOne<BillInvoice>(
    db,
    'SELECT * FROM bill_invoices WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!invoice) throw newNotFoundError('Tagihan')
  return invoice
}

export function requireBillPayment(db: AppDatabase, id: string): BillPayment {
  const payment = queryOne<BillPayment>(
    db,
    'SELECT * FROM bill_payments WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!payment) throw newNotFoundError('Pembayaran')
  return payment
}

export const listInvoiceLines = (db: AppDatabase, invoiceId: string): BillInvoiceLine[] =>
  queryAll(
    db,
    'SELECT * FROM bill_invoice_lines WHERE invoice_id = ? AND deleted_at IS NULL ORDER BY sort, rowid',
    [invoiceId],
  )

/**
 * In the order in which they were recorded. A correction stands behind the payment that it cancels, also where the
 * clock was set back or another phone's goes behind: before it, there would be nothing yet to take back.
 */
export const listInvoicePayments = (db: AppDatabase, invoiceId: string): BillPayment[] =>
  queryAll(
    db,
    `SELECT * FROM bill_payments p WHERE invoice_id = ? AND deleted_at IS NULL
     ORDER BY max(at, CASE WHEN amount_idr < 0 THEN coalesce((SELECT cancelled.at FROM bill_payments cancelled
       WHERE cancelled.id = p.alloc_json ->> 'voids'), '') ELSE '' END), amount_idr < 0, rowid`,
    [invoiceId],
  )

/** How a payment was spread, kept with the payment as JSON. */
export interface StoredAllocation {
  parts?: { line: string; kind: string; amount: number }[]
  /** What no line needed and became the payer's credit; negative on a correction. */
  excess?: number
  /** On a correction: the payment that it cancels. */
  voids?: string
  /** An officer confirmed that this payment is no double of another. */
  keptTwice?: boolean
}

export function readPaymentAllocation({ alloc_json }: Pick<BillPayment, 'alloc_json'>): StoredAllocation {
  return asJsonObject(parseJsonObject(alloc_json))
}

export const paymentExcess = (payment: Pick<BillPayment, 'alloc_json'>): number =>
  readPaymentAllocation(payment).excess ?? 0

export const toAllocationLines = (lines: readonly BillInvoiceLine[]): AllocationLine[] =>
  lines.map(({ kind, amount_idr }) => ({ kind, amountIdr: amount_idr }))

export const toAllocationPayments = (payments: readonly BillPayment[]): AllocationPayment[] =>
  payments.map(payment => ({
    id: payment.id,
    amountIdr: payment.amount_idr,
    excessIdr: paymentExcess(payment),
    at: payment.at,
  }))

/** Writes a payment, or the correction of one, under the next receipt number; answers the number. */
export function insertBillPayment(
  { db, user }: ServiceContext,
  payment: Pick<
    NewRow<'bill_payments'>,
    'id' | 'invoice_id' | 'amount_idr' | 'method' | 'sale_id' | 'reason' | 'at'
  >,
  allocation: StoredAllocation,
): string {
  const number = nextDocumentNumber(db, productConfig.billing.receipt.prefix)
  insertRow(db, 'bill_payments', {
    ...payment,
    number,
    alloc_json: JSON.stringify(allocation),
    confirmed_by: user.id,
    user_id: user.id,
    device_code: activeDeviceCode(db),
    created_at: payment.at,
    updated_at: payment.at,
  })
  return number
}

/** The payments that corrections among them cancel. */
export const voidedPaymentIds = (payments: readonly BillPayment[]): Set<string> =>
  new Set(payments.flatMap(payment => readPaymentAllocation(payment).voids ?? []))

/** Without those that were cancelled, and their corrections. */
export function standingPayments(payments: readonly BillPayment[]): BillPayment[] {
  const cancelled = voidedPaymentIds(payments)
  return payments.filter(({ id, amount_idr }) => amount_idr > 0 && !cancelled.has(id))
}

/** Brings a bill's totals and status in line with its lines and payments: after every change of either. */
export function recomputeInvoiceTotals(db: AppDatabase, invoiceId: string): void {
  const invoice = queryOne<BillInvoice>(db, 'SELECT * FROM bill_invoices WHERE id = ?', [invoiceId])
  if (!invoice) return
  const lines = listInvoiceLines(db, invoiceId)
  const payments = toAllocationPayments(listInvoicePayments(db, invoiceId))
  writeInvoiceTotals(db, invoice, lines, allocatePaymentsOverLines(toAllocationLines(lines), payments))
}

/** Writes a bill's totals from payments that are spread already, with other changes of it. Answers its status. */
export function writeInvoiceTotals(
  db: AppDatabase,
  invoice: BillInvoice,
  lines: readonly BillInvoiceLine[],
  allocation: PaymentAllocation,
  changes: Partial<BillInvoice> = {},
): string {
  const status = statusByMoney({ ...invoice, ...changes }, allocation)
  updateIfChanged(db, 'bill_invoices', invoice, {
    ...changes,
    subtotal_idr: sumOfLines(lines),
    paid_idr: allocation.paidIdr,
    late_fee_idr: sumOfLines(lines.filter(line => line.kind === 'LATE_FEE')),
    status,
  })
  return status
}

const sumOfLines = (lines: readonly BillInvoiceLine[]): number =>
  lines.reduce((sum, line) => sum + line.amount_idr, 0)

/** A draft that holds money was given back and planned anew here, while another phone took its payment: it stands. */
function statusByMoney(invoice: BillInvoice, { dueIdr, paidIdr }: PaymentAllocation): string {
  if ((isBeforeIssue(invoice) && paidIdr < 1) || invoice.status === 'VOID') return invoice.status
  if (paidIdr >= dueIdr) return 'PAID'
  return paidIdr >= 1 ? 'PART' : 'ISSUED'
}

/**
 * Writes only what differs. Bills are worked out again every hour and after every exchange with other phones:
 * were unchanged rows written, the phones would send them to each other for ever.
 */
export function updateIfChanged<T extends TableName>(
  db: AppDatabase,
  table: T,
  row: Row<T> & { id: string },
  values: Partial<NewRow<T>>,
): void {
  const stored = row as Record<string, unknown>
  if (Object.entries(values).every(([column, value]) => value === stored[column])) return
  updateRows(db, table, { ...values, updated_at: nowIso() } as Partial<NewRow<T>>, 'id = ?', [row.id])
}
