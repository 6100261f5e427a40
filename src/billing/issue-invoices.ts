import { insertAuditLog } from '../core/audit-log'
import { inTransaction, updateRows } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError } from '../shared/errors'
import { requireBillingAppRight } from './bill-apps'
import { invoiceWarnings } from './dues-invoices'
import { isBeforeIssue, listInvoiceLines, recomputeInvoiceTotals, requireBillInvoice } from './invoices'

/** From here on the bill stands, and payments are taken for it. Warnings don't stop an officer who looked at it. */
export function issueBillInvoice(context: ServiceContext, invoiceId: string): void {
  const { db, user } = context
  const invoice = requireBillInvoice(db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'customers.manage')
  if (invoice.status === 'WAITING_METER')
    throw newInvalidError('Isi angka meteran dulu sebelum tagihan diterbitkan')
  if (!isBeforeIssue(invoice)) throw newInvalidError('Tagihan ini sudah terbit')
  inTransaction(db, () => {
    const now = nowIso()
    const issued = { status: 'ISSUED', issued_at: now, issued_by: user.id, updated_at: now }
    updateRows(db, 'bill_invoices', issued, 'id = ?', [invoiceId])
    recomputeInvoiceTotals(db, invoiceId)
    insertAuditLog(db, user.id, 'BILL_ISSUE', 'bill_invoices', {
      entityId: invoiceId,
      after: { number: invoice.number },
    })
  })
}

/** Issues those that have nothing to check; answers which. */
export function issueReadyInvoices(context: ServiceContext, invoiceIds: readonly string[]): string[] {
  const { db } = context
  return inTransaction(db, () =>
    invoiceIds.filter((id, index) => {
      context.progress(index, invoiceIds.length)
      const invoice = requireBillInvoice(db, id)
      if (!isBeforeIssue(invoice) || invoiceWarnings(invoice, listInvoiceLines(db, id)).length > 0)
        return false
      issueBillInvoice(context, id)
      return true
    }),
  )
}
