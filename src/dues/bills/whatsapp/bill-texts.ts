import { listInvoiceLines, requireBillPayment, unpaidRest } from '../../../billing/invoices'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { memberLinkById, publicReportLink } from '../../../group/resident-links'
import { isMonthPeriodCode, parseBillPeriod } from '../../../shared/bill-periods'
import { formatDateLong } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { findCampaign } from '../../ledger/period-labels'
import { unnamedPayer } from '../../members/members'
import { type DuesInvoiceRow, requireDuesInvoiceRow } from '../dues-invoices'
import { loadDuesPaymentReceipt, receiptText } from '../payment-receipt'
import { groupWaValues, renderWaTemplate, renderWaText, type WaValues, waTemplate } from './wa-templates'

/** The WhatsApp text with which a bill goes to its payer. */
export function billWaText(context: ServiceContext, invoiceId: string): string {
  const { db } = context
  const row = requireDuesInvoiceRow(context, invoiceId)
  const values = { ...groupWaValues(context), ...billWaValues(db, row) }
  if (row.invoice.subtotal_idr <= 0) return renderWaTemplate(waTemplate(db, 'nothingOwed'), values)
  const period = parseBillPeriod(row.invoice.period)
  const campaign = period.kind === 'campaign' ? findCampaign(db, period.code) : undefined
  if (!campaign) return renderWaText(db, 'bill', values)
  return renderWaText(db, 'campaignBill', {
    ...values,
    vivov_khusus: campaign.name,
    untuk_apa: stripUntukPrefix(campaign.purpose ?? ''),
  })
}

export function reminderWaText(context: ServiceContext, invoiceId: string): string {
  const { db } = context
  const row = requireDuesInvoiceRow(context, invoiceId)
  return renderWaText(db, 'reminder', { ...groupWaValues(context), ...billWaValues(db, row) })
}

/** Thanks for a payment, with its receipt. */
export function paymentReceiptWaText(context: ServiceContext, paymentId: string): string {
  const { db } = context
  const payment = requireBillPayment(db, paymentId)
  const row = requireDuesInvoiceRow(context, payment.invoice_id)
  const thanks = renderWaText(db, 'receipt', {
    ...groupWaValues(context),
    ...billWaValues(db, row),
    total: formatRupiah(payment.amount_idr),
    rincian: isMonthPeriodCode(row.invoice.period) ? `vivov ${row.periodLabel}` : row.periodLabel,
  })
  return `${thanks}\n\n${receiptText(loadDuesPaymentReceipt(context, paymentId))}`
}

/** What a text says of one bill. */
function billWaValues(
  db: AppDatabase,
  { invoice, memberId, memberCode, name, periodLabel }: DuesInvoiceRow,
): WaValues {
  const rest = unpaidRest(invoice)
  return {
    nama: name && name !== unnamedPayer ? name : 'Bapak/Ibu',
    rumah: memberCode,
    periode: periodLabel,
    rincian: billLinesText(db, invoice.id),
    total: formatRupiah(rest >= 1 ? rest : invoice.subtotal_idr),
    jatuh_tempo: formatDateLong(invoice.due_on),
    tautan: memberLinkById(db, memberId),
    kas_tautan: publicReportLink(db),
  }
}

const billLinesText = (db: AppDatabase, invoiceId: string): string =>
  listInvoiceLines(db, invoiceId)
    .filter(line => line.amount_idr !== 0)
    .map(line => `- ${line.label} ${formatRupiah(line.amount_idr)}`)
    .join('\n')

/** "Untuk lomba" stands behind "untuk" in the texts. */
export function stripUntukPrefix(purpose: string): string {
  const rest = purpose.trim().replace(/^untuk\s+/i, '')
  return rest.charAt(0).toLowerCase() + rest.slice(1)
}
