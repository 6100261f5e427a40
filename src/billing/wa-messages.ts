/*
 * Pairs each text about a bill with the phone number on that bill's row, ready for a chat. Bills
 * and reminders start from the invoice, a receipt from a payment; all three end in one helper, and
 * nothing is sent here.
 */
import type { ServiceContext } from '../core/service-context'
import { billWaText, paymentReceiptWaText, reminderWaText } from './bill-texts'
import { requireDuesInvoiceRow } from './dues-invoices'
import { requireBillPayment } from './invoices'

/** A text and the number that it goes to; without one the officer chooses the chat by hand. */
export interface WaMessage {
  phone: string | null
  text: string
}

const messageToPayer = (context: ServiceContext, invoiceId: string, text: string): WaMessage => ({
  phone: requireDuesInvoiceRow(context, invoiceId).phone,
  text,
})

export const billMessage = (context: ServiceContext, invoiceId: string): WaMessage =>
  messageToPayer(context, invoiceId, billWaText(context, invoiceId))

export const reminderMessage = (context: ServiceContext, invoiceId: string): WaMessage =>
  messageToPayer(context, invoiceId, reminderWaText(context, invoiceId))

export const receiptMessage = (context: ServiceContext, paymentId: string): WaMessage => {
  // The number hangs on the invoice, so the payment is first traced to it; the text still tells of
  // this one payment.
  const { invoice_id } = requireBillPayment(context.db, paymentId)
  return messageToPayer(context, invoice_id, paymentReceiptWaText(context, paymentId))
}
