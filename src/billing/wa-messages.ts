import type { ServiceContext } from '../core/service-context'
import { billWaText, paymentReceiptWaText } from './bill-texts'
import { requireDuesInvoiceRow } from './dues-invoices'
import { requireBillPayment } from './invoices'

/** A text and the number that it goes to; without one the officer chooses the chat by hand. */
export interface WaMessage {
  phone: string | null
  text: string
}

export const billMessage = (context: ServiceContext, invoiceId: string): WaMessage => ({
  phone: requireDuesInvoiceRow(context, invoiceId).phone,
  text: billWaText(context, invoiceId),
})

export const receiptMessage = (context: ServiceContext, paymentId: string): WaMessage => ({
  phone: requireDuesInvoiceRow(context, requireBillPayment(context.db, paymentId).invoice_id).phone,
  text: paymentReceiptWaText(context, paymentId),
})
