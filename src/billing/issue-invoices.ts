/*
 * Turns drafts into issued bills, one at a time or as a batch. Both ways end in issueAndLog, which
 * has markIssued write the new state and then logs it. A single bill is issued despite spike or
 * two-phones warnings, while the batch leaves out each bill that has a warning.
 */
import { insertAuditLog } from '../core/audit-log'
import { inTransaction } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError } from '../shared/errors'
import { allocatePaymentsOverLines } from './allocation'
import { requireBillingAppRight } from './bill-apps'
import { belowZeroWarning, invoiceWarnings } from './invoice-warnings'
import {
  type BillInvoice,
  type BillInvoiceLine,
  isBeforeIssue,
  listInvoiceLines,
  listInvoicePayments,
  requireBillInvoice,
  toAllocationLines,
  toAllocationPayments,
  writeInvoiceTotals,
} from './invoices'
import { issuedLinesJson } from './issued-lines'

/** From here on the bill stands, and payments are taken for it. Warnings don't stop an officer who looked at it. */
export function issueBillInvoice(context: ServiceContext, invoiceId: string): void {
  const { db } = context
  const invoice = requireBillInvoice(db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'customers.manage')
  requireIssuable(invoice)
  inTransaction(db, () => issueAndLog(context, invoice, listInvoiceLines(db, invoiceId)))
}

/**
 * Lets only DRAFT and READY through. WAITING_METER is tested first because isBeforeIssue counts it
 * as a draft too.
 */
export function requireIssuable(invoice: BillInvoice): void {
  if (invoice.status === 'WAITING_METER')
    throw newInvalidError('Isi angka meteran dulu sebelum tagihan diterbitkan')
  if (!isBeforeIssue(invoice)) throw newInvalidError('Tagihan ini sudah terbit')
}

/** Issues those that have nothing to check; answers which. */
export function issueReadyInvoices(context: ServiceContext, invoiceIds: readonly string[]): string[] {
  const { db } = context
  // One transaction holds the whole batch, so an error at one bill ends the run for all.
  return inTransaction(db, () =>
    invoiceIds.filter((id, index) => {
      context.progress(index, invoiceIds.length)
      const invoice = requireBillInvoice(db, id)
      // The bill is read afresh for each id, so an id given twice is issued once and skipped the
      // second time.
      if (!isBeforeIssue(invoice)) return false
      const lines = listInvoiceLines(db, id)
      if (invoiceWarnings(invoice, lines).length > 0) return false
      // Asked only for bills about to be issued; a missing right throws instead of skipping the
      // bill.
      requireBillingAppRight(context, invoice.app, 'customers.manage')
      issueAndLog(context, invoice, lines)
      return true
    }),
  )
}

function issueAndLog(context: ServiceContext, invoice: BillInvoice, lines: readonly BillInvoiceLine[]): void {
  markIssued(context, invoice, lines)
  insertAuditLog(context.db, context.user.id, 'BILL_ISSUE', 'bill_invoices', {
    entityId: invoice.id,
    after: { number: invoice.number },
  })
}

/** A bill for which nothing is asked, or that was paid before, is paid at once. */
export function markIssued(
  { db, user }: ServiceContext,
  invoice: BillInvoice,
  lines: readonly BillInvoiceLine[],
): void {
  // The batch has skipped such bills by their warning already; a single bill is stopped here.
  if (invoice.subtotal_idr < 0)
    throw newInvalidError(`${belowZeroWarning.text} ${invoice.number}. Perbaiki dulu.`)
  const payments = toAllocationPayments(listInvoicePayments(db, invoice.id))
  const allocation = allocatePaymentsOverLines(toAllocationLines(lines), payments)
  const issued = {
    status: 'ISSUED',
    issued_at: nowIso(),
    issued_by: user.id,
    issued_lines_json: issuedLinesJson(lines),
  }
  // The status "ISSUED" is only the starting point, and the money decides: 0 due becomes PAID,
  // 40000 paid of 100000 becomes PART.
  writeInvoiceTotals(db, invoice, lines, allocation, issued)
}
