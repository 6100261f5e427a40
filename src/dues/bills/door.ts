import { read, write } from '../../app/door'
import { cancelBillPayment } from '../../billing/cancel-payment'
import {
  addInvoiceLine,
  keepBothPayments,
  markInvoiceChecked,
  removeInvoiceLine,
  waiveLateFee,
} from '../../billing/edit-invoice'
import { draftDueBillsInBackground } from '../../billing/schedules/schedule-runs'
import { loadBillDetail } from './answers/bill-detail'
import { loadBillsOfMonth } from './answers/bills-of-month'
import { loadDoubtfulBills } from './answers/doubtful-bills'
import { loadPayerList, loadPaymentForm, takePayment } from './answers/payment-form'
import { loadUnpaidBills } from './answers/unpaid-bills'
import { issueBill, issueReadyBills, markInvoiceSent } from './issue-bills'
import { listBillsById } from './kit-invoices'
import { receiptPaper, writeReceiptPdf } from './payment-receipt'
import { markReminderSent } from './reminders'
import { billMessage, receiptMessage, reminderMessage } from './whatsapp/wa-messages'

export const bills = {
  /** When the home opens, and every hour after. */
  writeDrafts: write(draftDueBillsInBackground),
  ofMonth: read(loadBillsOfMonth),
  detail: read(loadBillDetail),
  /** What a list of bills holds when it was made a moment ago. */
  byId: read(listBillsById),
  doubtful: read(loadDoubtfulBills),

  issue: write(issueBill),
  issueAll: write(issueReadyBills),
  message: read(billMessage),
  /** Only once the chat or the share sheet has opened. */
  markSent: write(markInvoiceSent),

  owingPayers: read(loadPayerList),
  paymentForm: read(loadPaymentForm),
  pay: write(takePayment),
  cancelPayment: write(cancelBillPayment),
  keepBothPayments: write(keepBothPayments),
  receiptMessage: read(receiptMessage),
  receiptPaper: read(receiptPaper),
  receiptPdf: read(writeReceiptPdf),

  addLine: write(addInvoiceLine),
  removeLine: write(removeInvoiceLine),
  markChecked: write(markInvoiceChecked),
  waiveLateFee: write(waiveLateFee),

  unpaid: read(loadUnpaidBills),
  reminderMessage: read(reminderMessage),
  /** Only once the chat or the share sheet has opened. */
  markReminderSent: write(markReminderSent),
}
