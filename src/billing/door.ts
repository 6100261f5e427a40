/*
 * Puts the billing functions into one object, `billing`, each wrapped in `read` or `write`. Apart
 * from the two entries that issue bills, a function is passed on unchanged. Those two chain a pair
 * of steps: they issue first and then hand the issued ids to applyCreditToInvoices, so a caller
 * doesn't have to ask for the credit separately.
 */
import { read, write } from '../app/door'
import { billingWords } from '../dues/group/billing-wiring'
import { billWaText, listDuesBillPeriods, paymentReceiptWaText } from './bill-texts'
import { cancelBillPayment } from './cancel-payment'
import {
  addInvoiceLine,
  keepBothPayments,
  markInvoiceChecked,
  removeInvoiceLine,
  waiveLateFee,
} from './edit-invoice'
import { issueBillInvoice, issueReadyInvoices } from './issue-invoices'
import { listOpenBills, listPeriodBills, loadBill } from './kit-invoices'
import { payMemberInvoices } from './pay-member-invoices'
import { allowedBillPaymentMethods } from './payment-methods'
import { loadDuesPaymentReceipt, writeReceiptPdf } from './payment-receipt'
import { quoteMemberPrepay } from './prepayment'
import { listReminderItems, markReminderSent } from './reminders'
import { generateDueDuesInvoices, markInvoiceSent } from './schedule-runs'
import { applyCreditToInvoices } from './use-credit'

export const billing = {
  words: read(billingWords),
  /** When the home opens, and every hour after. */
  writeDrafts: write(generateDueDuesInvoices),
  periods: read(listDuesBillPeriods),
  ofPeriod: read(listPeriodBills),
  open: read(listOpenBills),
  bill: read(loadBill),

  issue: write((context, id: string) => {
    // Issuing comes first because payments are only taken for a bill that is ISSUED or PART, and a
    // draft is neither. If it throws, no credit is applied.
    issueBillInvoice(context, id)
    applyCreditToInvoices(context, [id])
  }),
  /** Passes over those with something to check. */
  issueAll: write((context, ids: string[]) => {
    // The ids that were skipped don't reach the credit step. Of five ids with two held back by
    // warnings, three get credit and the answer is 3.
    const issued = issueReadyInvoices(context, ids)
    applyCreditToInvoices(context, issued)
    return issued.length
  }),
  text: read(billWaText),
  /** Only once the chat or the share sheet has opened. */
  markSent: write(markInvoiceSent),

  paymentMethods: read(allowedBillPaymentMethods),
  quoteAhead: read(quoteMemberPrepay),
  pay: write(payMemberInvoices),
  cancelPayment: write(cancelBillPayment),
  keepBothPayments: write(keepBothPayments),
  receipt: read(loadDuesPaymentReceipt),
  receiptText: read(paymentReceiptWaText),
  receiptPdf: read(writeReceiptPdf),

  addLine: write(addInvoiceLine),
  removeLine: write(removeInvoiceLine),
  markChecked: write(markInvoiceChecked),
  waiveLateFee: write(waiveLateFee),

  reminders: read(listReminderItems),
  /** Only once the chat or the share sheet has opened. */
  markReminderSent: write(markReminderSent),
}
