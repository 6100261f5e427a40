/*
 * Changes bills and their payments by hand: adds and removes lines, confirms suspicious drafts,
 * keeps two equal payments and waives late fees. Each change loads the bill, asks for the right in
 * the bill's app and checks the rules before it opens a transaction that writes the change
 * together with its audit entry. Changes of lines also go through markInvoiceEdited and then
 * settleInvoice, in that order. Whatever lowers a total passes refuseTotalBelowPaid first.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne, updateRows } from '../core/database'
import { newId } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { activeDeviceCode } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { newInvalidError, newNotFoundError } from '../shared/errors'
import { parseJsonList } from '../shared/json'
import { billLineKinds } from '../shared/labels/billing'
import { formatRupiah } from '../shared/money'
import { isDiscountKind } from './allocation'
import { requireBillingAppRight } from './bill-apps'
import { belowZeroWarning } from './invoice-warnings'
import {
  type BillInvoice,
  type BillInvoiceLine,
  isBeforeIssue,
  readPaymentAllocation,
  requireBillInvoice,
  requireBillPayment,
} from './invoices'
import { requireIssuable } from './issue-invoices'
import { lateFeeWaivers } from './late-fees'
import { softDelete } from './schedules/planned-invoices'
import { settleInvoice } from './settle-invoice'

/** An extra charge or a discount that an officer adds to a bill. */
export interface HandMadeLine {
  /**
   * Must be one of billLineKinds; it also decides which sign the amount has to have.
   */
  kind: string
  code: string
  label: string
  /** Below zero for a discount or correction. */
  amountIdr: number
  /**
   * Goes into the audit log only; the stored line doesn't carry it.
   */
  note: string
}

/**
 * Answers the id of the new line. The checks run before the transaction, so a refused line leaves
 * no trace.
 */
export function addInvoiceLine(context: ServiceContext, invoiceId: string, line: HandMadeLine): string {
  const { db, user } = context
  const invoice = requireManagedInvoice(context, invoiceId)
  requireOpenForEdits(invoice)
  const { kind, code, amountIdr, note } = line
  const label = line.label.trim()
  if (!billLineKinds.some(entry => entry.code === kind)) throw newInvalidError('Jenis baris tidak dikenal')
  // The kind decides the sign: a discount of 5000 and a charge of -5000 are both refused, and so
  // is zero for either.
  if (isDiscountKind(kind) ? amountIdr >= 0 : amountIdr <= 0)
    throw newInvalidError('Nominal baris tidak valid')
  if (label === '' || label.length > 120) throw newInvalidError('Nama baris wajib diisi (maksimal 120 huruf)')
  refuseTotalBelowPaid(invoice, amountIdr)

  return inTransaction(db, () => {
    const id = newId()
    const now = nowIso()
    // The source "MANUAL" is what later lets removeInvoiceLine take the line away again.
    insertRow(db, 'bill_invoice_lines', {
      id,
      invoice_id: invoiceId,
      kind,
      code,
      label,
      unit_price_idr: amountIdr,
      amount_idr: amountIdr,
      source: 'MANUAL',
      sort: nextLineSort(db, invoiceId),
      created_at: now,
      updated_at: now,
    })
    markInvoiceEdited(db, invoice)
    // Runs after the line is stored, since the bill has to be settled with the new line in it.
    settleInvoice(context, invoice.id)
    insertAuditLog(db, user.id, 'BILL_LINE_ADD', 'bill_invoices', {
      entityId: invoiceId,
      after: { kind, label, amount: amountIdr },
      note,
    })
    return id
  })
}

/** Removed lines keep their place. */
const nextLineSort = (db: AppDatabase, invoiceId: string): number =>
  queryOne<{ n: number }>(
    db,
    'SELECT coalesce(max(sort), 0) + 1 AS n FROM bill_invoice_lines WHERE invoice_id = ?',
    [invoiceId],
  )!.n

/**
 * Lines removed before aren't found, so a second removal of the same line fails instead of being
 * logged twice.
 */
export function removeInvoiceLine(context: ServiceContext, lineId: string, reason: string): void {
  const { db, user } = context
  const line = queryOne<BillInvoiceLine>(
    db,
    'SELECT * FROM bill_invoice_lines WHERE id = ? AND deleted_at IS NULL',
    [lineId],
  )
  if (!line) throw newNotFoundError('Baris tagihan')
  const invoice = requireManagedInvoice(context, line.invoice_id)
  if (line.source !== 'MANUAL')
    throw newInvalidError('Baris ini dihitung otomatis. Ubah kontrak atau angka meterannya.')
  if (!isOpenForRemoval(invoice)) throw newClosedBillError()
  // Removing a line changes the total by the opposite of its amount: without a charge of 20000 the
  // bill falls by 20000, without a discount of -20000 it rises, which is never refused here.
  refuseTotalBelowPaid(invoice, -line.amount_idr)
  inTransaction(db, () => {
    softDelete(db, 'bill_invoice_lines', lineId)
    markInvoiceEdited(db, invoice)
    settleInvoice(context, invoice.id)
    insertAuditLog(db, user.id, 'BILL_LINE_REMOVE', 'bill_invoices', {
      entityId: invoice.id,
      before: { kind: line.kind, label: line.label, amount: line.amount_idr },
      note: reason,
    })
  })
}

/** Remembers which phones changed a bill, and counts the versions of one that its payer has already. */
function markInvoiceEdited(db: AppDatabase, invoice: BillInvoice): void {
  // A phone without a code is noted as an empty string, which readers of this list filter out. The
  // set keeps each phone once, and sorting makes the text the same whichever phone came first.
  const devices = new Set(parseJsonList(invoice.edited_devices_json)).add(activeDeviceCode(db) ?? '')
  const edited = {
    edited_devices_json: JSON.stringify([...devices].sort()),
    rev: isBeforeIssue(invoice) ? undefined : invoice.rev + 1,
    updated_at: nowIso(),
  }
  updateRows(db, 'bill_invoices', edited, 'id = ?', [invoice.id])
}

/** An officer looked at what the program found suspicious. */
export function markInvoiceChecked(context: ServiceContext, invoiceId: string): void {
  // "READY" makes invoiceWarnings leave out spikes and the two-phones warning. Bills that wait for
  // a meter or are issued already are refused by requireIssuable.
  const { db, user } = context
  const invoice = requireManagedInvoice(context, invoiceId)
  requireIssuable(invoice)
  inTransaction(db, () => {
    // Emptying the list makes later edits collect phones afresh. The audit entry below still names
    // the old ones, because it reads the bill as loaded before this update.
    const checked = { status: 'READY', edited_devices_json: null, updated_at: nowIso() }
    updateRows(db, 'bill_invoices', checked, 'id = ?', [invoiceId])
    insertAuditLog(db, user.id, 'BILL_CHECKED', 'bill_invoices', {
      entityId: invoiceId,
      before: { devices: (parseJsonList(invoice.edited_devices_json) ?? []).filter(code => code !== '') },
    })
  })
}

/** Two equal payments close together are both real: the warning stops, and what the bill doesn't need is credit. */
export function keepBothPayments(context: ServiceContext, paymentId: string): void {
  const { db, user } = context
  const payment = requireBillPayment(db, paymentId)
  const invoice = requireManagedInvoice(context, payment.invoice_id)
  inTransaction(db, () => {
    // The spread keeps what the allocation already holds, such as its parts and excess. Marking
    // one payment of a pair is enough: listPossibleDuplicatePayments drops it, so it can't form a
    // pair with any other.
    const kept = {
      alloc_json: JSON.stringify({ ...readPaymentAllocation(payment), keptTwice: true }),
      updated_at: nowIso(),
    }
    updateRows(db, 'bill_payments', kept, 'id = ?', [paymentId])
    settleInvoice(context, invoice.id)
    insertAuditLog(db, user.id, 'BILL_PAY_KEEP_TWICE', 'bill_invoices', {
      entityId: invoice.id,
      after: { payment: payment.number },
    })
  })
}

/** Forgives late fees up to an amount: the next payment works out what is left of them. */
export function waiveLateFee(
  context: ServiceContext,
  invoiceId: string,
  amount: number,
  reason: string,
): void {
  // Needs "settings.manage", a different right from the other changes here, so it doesn't go
  // through requireManagedInvoice.
  const { db, user } = context
  const invoice = requireBillInvoice(db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'settings.manage')
  const note = reason.trim()
  if (amount < 1) throw newInvalidError('Nominal tidak valid')
  if (note === '') throw newInvalidError('Alasan wajib diisi')
  // The total can fall by no more than the late fee on the bill: waiving 50000 of a fee of 10000
  // is checked as -10000.
  refuseTotalBelowPaid(invoice, -Math.min(amount, invoice.late_fee_idr))
  inTransaction(db, () => {
    const at = nowIso()
    // Waivers add up in a list, and the full amount is stored even where it exceeds today's fee.
    const waivers = [...lateFeeWaivers(invoice), { amount, reason: note, by: user.id, at }]
    const waived = { late_fee_waived_json: JSON.stringify(waivers), updated_at: at }
    updateRows(db, 'bill_invoices', waived, 'id = ?', [invoiceId])
    insertAuditLog(db, user.id, 'BILL_LATE_WAIVE', 'bill_invoices', {
      entityId: invoiceId,
      after: { amount },
      note,
    })
  })
}

/**
 * The bill is loaded first because the right is asked for the app that it belongs to.
 */
function requireManagedInvoice(context: ServiceContext, invoiceId: string): BillInvoice {
  const invoice = requireBillInvoice(context.db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'customers.manage')
  return invoice
}

/**
 * Stricter than isOpenForRemoval: a bill that a discount brought to zero is PAID and takes no new
 * line, though that discount can still be removed.
 */
function requireOpenForEdits({ status }: BillInvoice): void {
  if (status === 'PAID' || status === 'VOID') throw newClosedBillError()
}

/** A discount of the whole bill, on the wrong one, must be able to go again: nobody has paid anything yet. */
export const isOpenForRemoval = ({ status, paid_idr }: BillInvoice): boolean =>
  status === 'PAID' ? paid_idr === 0 : status !== 'VOID'

const newClosedBillError = () => newInvalidError('Tagihan ini sudah lunas atau dibatalkan')

/**
 * A receipt that was handed out must still add up. And a zero too many in a discount would mark the bill as paid,
 * which can't be corrected any more.
 */
function refuseTotalBelowPaid({ subtotal_idr, paid_idr }: BillInvoice, change: number): void {
  // With a subtotal of 150000 and 100000 paid, a change of -50000 just passes and -60000 is
  // refused. With nothing paid the limit is zero, so a discount may cancel the whole bill but not
  // go below it.
  if (change >= 0 || subtotal_idr + change >= paid_idr) return
  throw newInvalidError(
    paid_idr > 0
      ? `Tagihan tidak boleh kurang dari yang sudah dibayar (${formatRupiah(paid_idr)}). Pemilik atau admin harus membatalkan pembayarannya dulu.`
      : belowZeroWarning.text,
  )
}
