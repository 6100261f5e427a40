import {
  listInvoicePayments,
  requireBillInvoice,
  requireBillPayment,
  standingPayments,
} from '../../../billing/invoices'
import type { ServiceContext } from '../../../core/service-context'
import { requireDuesInvoiceRow } from '../dues-invoices'
import { billWaText, paymentReceiptWaText, reminderWaText } from './bill-texts'

/** A text and the number that it goes to; without one the officer chooses the chat by hand. */
export interface WaMessage {
  phone: string | null
  text: string
}

const messageToPayer = (context: ServiceContext, invoiceId: string, text: string): WaMessage => ({
  phone: requireDuesInvoiceRow(context, invoiceId).phone,
  text,
})

/** A bill that its payer's credit covered asks for no money: its receipt goes out in its place. */
export function billMessage(context: ServiceContext, invoiceId: string): WaMessage {
  const { db } = context
  const isPaid = requireBillInvoice(db, invoiceId).status === 'PAID'
  const payment = isPaid && standingPayments(listInvoicePayments(db, invoiceId)).at(-1)
  const text = payment ? paymentReceiptWaText(context, payment.id) : billWaText(context, invoiceId)
  return messageToPayer(context, invoiceId, text)
}

export const reminderMessage = (context: ServiceContext, invoiceId: string): WaMessage =>
  messageToPayer(context, invoiceId, reminderWaText(context, invoiceId))

export const receiptMessage = (context: ServiceContext, paymentId: string): WaMessage => {
  const { invoice_id } = requireBillPayment(context.db, paymentId)
  return messageToPayer(context, invoice_id, paymentReceiptWaText(context, paymentId))
}
