import { type BillInvoice, isPayable, requireBillInvoice, unpaidRest } from '../../billing/invoices'
import { issueBillInvoice, issueReadyInvoices } from '../../billing/issue-invoices'
import { type BillPaymentResult, receiveInvoicePayment } from '../../billing/receive-payment'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { inTransaction, updateRows } from '../../core/database'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { freeCreditBalance, isAutoCreditUseEnabled } from '../../customers/credit'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { unlessRefused } from '../../shared/errors'
import { allocateBillPaymentToFunds } from '../ledger/fund-shares'
import { requireDuesInvoiceRow } from './dues-invoices'

/** Issues a bill and pays it from its payer's credit, as far as that goes. */
export function issueBill(context: ServiceContext, invoiceId: string): void {
  inTransaction(context.db, () => {
    issueBillInvoice(context, invoiceId)
    applyCreditToInvoices(context, [invoiceId])
  })
}

/** Issues the bills that have nothing to check, and pays them from their payers' credit; answers which. */
export function issueReadyBills(context: ServiceContext, invoiceIds: readonly string[]): string[] {
  requireVivovManage(context)
  return inTransaction(context.db, () => {
    const issued = issueReadyInvoices(context, invoiceIds)
    applyCreditToInvoices(context, issued)
    return issued
  })
}

/** Pays newly issued bills from what their payers have left over with the group, as far as it goes. */
export function applyCreditToInvoices(
  context: ServiceContext,
  invoiceIds: readonly string[],
): BillPaymentResult[] {
  if (!isAutoCreditUseEnabled(context.db) || !hasPermission(context, 'sales.checkout')) return []
  return invoiceIds.flatMap(id => payFromCredit(context, requireBillInvoice(context.db, id)) ?? [])
}

/** A bill that can't be paid this way stays open for its payer; the others go on. */
function payFromCredit(context: ServiceContext, invoice: BillInvoice): BillPaymentResult | undefined {
  if (!isPayable(invoice)) return
  const amount = Math.min(freeCreditBalance(context, invoice.customer_id), unpaidRest(invoice))
  if (amount < 1) return
  return unlessRefused(
    () => inTransaction(context.db, () => payInvoiceFromDeposit(context, invoice.id, amount)),
    undefined,
  )
}

/**
 * Pays a bill from what its payer has left over with the group, in the caller's transaction. The bill alone makes
 * the key: two phones that both do it record one payment.
 */
function payInvoiceFromDeposit(
  context: ServiceContext,
  invoiceId: string,
  amount: number,
): BillPaymentResult {
  openDuesAutoShift(context)
  const result = receiveInvoicePayment(context, invoiceId, {
    amount,
    method: 'SALDO',
    key: `vivov-saldo|${invoiceId}`,
    paidOn: todayKeyInZone(context.db),
    reason: 'Saldo dipakai otomatis',
  })
  allocateBillPaymentToFunds(context, invoiceId, result)
  return result
}

/** Notes that the payer got the bill, so that the group's other phones don't send it again. */
export function markInvoiceSent(context: ServiceContext, invoiceId: string): void {
  const { db } = context
  const { invoice } = requireDuesInvoiceRow(context, invoiceId)
  const now = nowIso()
  const sent = { sent_at: now, sent_by_device: activeDeviceCode(db) ?? '', updated_at: now }
  updateRows(db, 'bill_invoices', sent, 'id = ?', [invoice.id])
}
