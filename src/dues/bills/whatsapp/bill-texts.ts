import { type BillInvoice, listInvoiceLines, requireBillPayment, unpaidRest } from '../../../billing/invoices'
import type { AppDatabase } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { payingLinkById, publicReportLink } from '../../../group/resident-links'
import { todayKeyInZone } from '../../../group/settings'
import { isMonthPeriodCode, parseBillPeriod } from '../../../shared/bill-periods'
import { formatDateLong } from '../../../shared/dates'
import { formatRupiah } from '../../../shared/money'
import { periodDateRange } from '../../../shared/periods'
import { lowerFirst } from '../../../shared/text'
import { findCampaign } from '../../ledger/period-labels'
import { addressedName } from '../../members/members'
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
  return renderWaText(db, 'campaignBill', { ...values, ...campaignWaValues(campaign) })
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
  { invoice, memberId, memberCode, name, former, periodLabel }: DuesInvoiceRow,
): WaValues {
  const rest = unpaidRest(invoice)
  return {
    nama: addressedName(memberCode, name),
    rumah: memberCode,
    periode: periodLabel,
    masa: `${isMonthPeriodCode(invoice.period) ? 'bulan' : 'untuk'} ${periodLabel}`,
    rincian: billLinesText(db, invoice),
    total: formatRupiah(rest >= 1 ? rest : invoice.subtotal_idr),
    jatuh_tempo: formatDateLong(dayToPayBy(db, invoice)),
    // The page shows whoever lives there now: its address is not for who left.
    tautan: former ? undefined : payingLinkById(db, memberId),
    kas_tautan: publicReportLink(db),
  }
}

/** Many bills and all reminders go out after the due day: nobody can pay by a day that is over. */
function dayToPayBy(db: AppDatabase, { due_on }: BillInvoice): string {
  const today = todayKeyInZone(db)
  return due_on < today ? periodDateRange(today.slice(0, 7)).last : due_on
}

/** With what was paid already, so that the lines add up to the total below them. */
function billLinesText(db: AppDatabase, invoice: BillInvoice): string {
  const lines = listInvoiceLines(db, invoice.id)
    .filter(line => line.amount_idr !== 0)
    .map(line => `- ${line.label} ${formatRupiah(line.amount_idr)}`)
  if (invoice.paid_idr > 0 && unpaidRest(invoice) > 0)
    lines.push(`- Sudah dibayar ${formatRupiah(-invoice.paid_idr)}`)
  return lines.join('\n')
}

/** The texts say "mengumpulkan {vivov_khusus} untuk {untuk_apa}". */
export const campaignWaValues = ({ name, purpose }: { name: string; purpose: string | null }): WaValues => ({
  vivov_khusus: name,
  untuk_apa: purposeBehindUntuk(name, purpose ?? ''),
})

/** "Untuk lomba" loses its "untuk"; "Santunan untuk keluarga" its "Santunan" too, where the name says that already. */
export function purposeBehindUntuk(name: string, purpose: string): string {
  const sentence = purpose.trim().replace(/\.$/, '')
  const [, what = '', whom] = /^(.*?)\buntuk\s+(.*)$/is.exec(sentence) ?? []
  return lowerFirst(whom && name.toLowerCase().includes(what.trim().toLowerCase()) ? whom : sentence)
}
