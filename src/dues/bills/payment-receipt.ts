/*
 * Builds the receipt of one dues payment and renders it as plain text, as lines for a receipt
 * printer or as a PDF. loadDuesPaymentReceipt gathers everything into one BillPaymentReceipt, and
 * its lookup of the bill is also where access is checked. The printer and PDF forms load the
 * receipt themselves from the payment's id, while receiptText takes one already loaded. Nothing is
 * stored, so a receipt made again later shows the present labels, names and open rest.
 */
import {
  type BillPayment,
  listInvoiceLines,
  readPaymentAllocation,
  requireBillPayment,
  unpaidRest,
} from '../../billing/invoices'
import { editionConfig, productConfig } from '../../core/config'
import { type AppDatabase, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { getSetting } from '../../core/settings'
import { listDoubtfulBills } from '../../customers/credit'
import { buildTextPdf } from '../../documents/pdf/text-pdf'
import { requireBusinessProfile } from '../../group/business-profile'
import { businessAddressLine, groupName } from '../../group/group-name'
import { loadDuesSettings } from '../../group/settings'
import { appendMadeWithCredit } from '../../printing/invite-footer'
import { preparePaper } from '../../printing/paper'
import { dateKeyInZone, formatDateLong } from '../../shared/dates'
import { billPaymentMethodLabel, lineKindLabel } from '../../shared/labels/billing'
import { formatRupiah, formatRupiahCompact } from '../../shared/money'
import {
  type Paper,
  type ReceiptLine,
  receiptLayout,
  receiptLine,
  receiptTitle,
} from '../../shared/receipt-lines'
import { unnamedPayer } from '../members/members'
import { requireDuesInvoiceRow } from './dues-invoices'
import { payerLabel } from './kit-invoices'

/** What a payer gets in hand for a payment, printed, as a text or as a PDF. */
export interface BillPaymentReceipt {
  /**
   * Of the payment, not of the bill, which has its own below.
   */
  number: string
  businessName: string
  /**
   * The member's code, followed by the name if it is known and the officer may see names.
   */
  payer: string
  invoiceNumber: string
  period: string
  /**
   * A date key in the group's time zone; the printed forms write it out, the text form leaves it
   * as it is.
   */
  paidOn: string
  methodLabel: string
  receiver: string
  amount: number
  /** What is open of the bill now, not at the time of the payment. */
  remaining: number
  /**
   * What the payment covered line by line, with any excess as the last entry.
   */
  parts: { label: string; amount: number }[]
  /**
   * Left undefined when the amount needs no note, and each form then skips the line.
   */
  stampDutyNote?: string
  madeWith?: string
}

/** Only for those who may see the bill: a collector's blocks hold for its receipts too. */
export function loadDuesPaymentReceipt(context: ServiceContext, paymentId: string): BillPaymentReceipt {
  const { db } = context
  // Read first because it names the bill. The lookup of that bill then refuses an officer without
  // the permission, or one whose blocks don't include the house, before anything of the receipt is
  // put together.
  const payment = requireBillPayment(db, paymentId)
  const { invoice, memberCode, name, periodLabel } = requireDuesInvoiceRow(context, payment.invoice_id)
  const { zone, madeWith } = loadDuesSettings(db)
  const { receipt } = productConfig.billing
  // The placeholder for a missing name is turned into an empty one, so the payer reads "A-2"
  // alone. The day depends on the zone: a payment at 18:30 UTC on 10 January is dated 11 January
  // at UTC+7. The stamp duty note needs an amount above the threshold; one exactly equal to it
  // gets none.
  return {
    number: payment.number,
    businessName: groupName(db),
    payer: payerLabel(memberCode, name === unnamedPayer ? '' : name),
    invoiceNumber: invoice.number,
    period: periodLabel,
    paidOn: dateKeyInZone(new Date(payment.at), zone),
    methodLabel: billPaymentMethodLabel(payment.method),
    receiver: userName(db, payment.confirmed_by ?? payment.user_id),
    amount: payment.amount_idr,
    remaining: unpaidRest(invoice),
    parts: receiptParts(db, payment),
    stampDutyNote: payment.amount_idr > stampDutyThreshold(db) ? receipt.stampDutyNote : undefined,
    madeWith: madeWith ? editionConfig.madeWith : undefined,
  }
}

/**
 * Empty for a null id too, since no row equals NULL in SQL, and for a user who is no longer in the
 * table.
 */
export const userName = (db: AppDatabase, id: string | null): string =>
  queryOne<{ name: string }>(db, 'SELECT name FROM users WHERE id = ?', [id])?.name ?? ''

/** A line that was removed since goes by its kind. */
function receiptParts(db: AppDatabase, payment: BillPayment): BillPaymentReceipt['parts'] {
  // A payment whose allocation lacks parts or excess counts as having none.
  const { parts = [], excess = 0 } = readPaymentAllocation(payment)
  // Labels come from the bill's lines as they are now, so a line renamed after the payment appears
  // under its new label.
  const labels = new Map(listInvoiceLines(db, payment.invoice_id).map(line => [line.id, line.label]))
  const paid = parts.map(({ line, kind, amount }) => ({
    label: labels.get(line) ?? lineKindLabel(kind),
    amount,
  }))
  // Of 100,000 paid on a bill of 50,000, the parts cover 50,000 and the other 50,000 follows as an
  // entry of its own.
  if (excess <= 0) return paid
  // The words that the excess became credit are left out for a bill on the doubtful list, so that
  // the payer isn't promised a balance. This is looked up at each call, not kept with the payment.
  const isCredit = !listDoubtfulBills(db).includes(payment.invoice_id)
  return [...paid, { label: `Kelebihan bayar${isCredit ? ' (jadi saldo)' : ''}`, amount: excess }]
}

function stampDutyThreshold(db: AppDatabase): number {
  const { setting, defaultSettings } = productConfig.billing
  // The setting may be absent or hold something other than a number; both fall back to the
  // default. A stored 0 is a number and counts, and then every payment above 0 carries the note.
  const stored = getSetting<{ stampDutyThresholdIdr?: unknown } | null>(db, setting)?.stampDutyThresholdIdr
  return typeof stored === 'number' ? stored : defaultSettings.stampDutyThresholdIdr
}

/**
 * Only undefined lines are dropped, so an absent note or credit leaves no gap, while an empty
 * receiver still prints its label.
 */
export const receiptText = (receipt: BillPaymentReceipt): string =>
  [
    receipt.businessName,
    `KUITANSI ${receipt.number}`,
    `Tanggal ${receipt.paidOn}`,
    `Diterima dari ${receipt.payer}`,
    `Tagihan ${receipt.invoiceNumber} (periode ${receipt.period})`,
    ...receipt.parts.map(({ label, amount }) => `${label}: ${formatRupiahCompact(amount)}`),
    `Jumlah ${formatRupiahCompact(receipt.amount)} (${receipt.methodLabel})`,
    `Sisa tagihan ${formatRupiahCompact(receipt.remaining)}`,
    `Penerima ${receipt.receiver}`,
    receipt.stampDutyNote,
    receipt.madeWith,
  ]
    .filter(line => line !== undefined)
    .join('\n')

export function receiptPaper(context: ServiceContext, paymentId: string): Paper {
  const receipt = loadDuesPaymentReceipt(context, paymentId)
  // The group's own footer isn't part of the receipt object, so it is read here, and the text form
  // goes without it.
  const footer = requireBusinessProfile(context.db).receipt_footer
  // The lines are built in a callback because the number of columns comes from preparePaper.
  return preparePaper(context.db, 'Kuitansi', columns => buildKuitansiLines(receipt, columns, footer))
}

function buildKuitansiLines(
  receipt: BillPaymentReceipt,
  columns: number,
  footer: string | null,
): ReceiptLine[] {
  // These helpers are bound to the paper's width. Those that may give several lines or none are
  // spread into the list; row gives a single one.
  const { row, pair, centered, wrapped, rule } = receiptLayout(columns)
  // Collected ahead of the list, so that the rule above it is printed only when there is something
  // to close with.
  const closing = [...centered(footer), ...centered(receipt.madeWith)]
  return [
    ...centered(receipt.businessName, { bold: true }),
    receiptTitle('KUITANSI'),
    ...centered(receipt.number),
    rule,
    ...pair('Tanggal', formatDateLong(receipt.paidOn)),
    ...pair('Diterima dari', receipt.payer),
    ...pair('Tagihan', `${receipt.invoiceNumber} (${receipt.period})`),
    rule,
    ...receipt.parts.map(({ label, amount }) => row(label, formatRupiah(amount))),
    row('Jumlah', formatRupiah(receipt.amount), true),
    row('Cara bayar', receipt.methodLabel),
    row('Sisa tagihan', formatRupiah(receipt.remaining)),
    ...pair('Penerima', receipt.receiver),
    ...(receipt.stampDutyNote ? [receiptLine(''), ...wrapped(receipt.stampDutyNote)] : []),
    ...(closing.length > 0 ? [rule, ...closing] : []),
  ]
}

/** On half a sheet. */
export function writeReceiptPdf(context: ServiceContext, paymentId: string): Uint8Array<ArrayBuffer> {
  const receipt = loadDuesPaymentReceipt(context, paymentId)
  // Payer, period and stamp duty note may wrap because their length isn't bounded; amounts stand
  // in the right column, with the parts indented above their total.
  return buildTextPdf({
    heading: receipt.businessName,
    headingDetail: businessAddressLine(context.db),
    title: `KUITANSI ${receipt.number}`,
    subtitle: `Tanggal ${formatDateLong(receipt.paidOn)}`,
    lines: [
      { leftText: `Diterima dari ${receipt.payer}`, wraps: true },
      { leftText: `Untuk ${receipt.period} (tagihan ${receipt.invoiceNumber})`, wraps: true },
      { rule: true },
      ...receipt.parts.map(({ label, amount }) => ({
        leftText: label,
        rightText: formatRupiah(amount),
        indent: 2,
      })),
      { rule: true },
      {
        leftText: `Jumlah (${receipt.methodLabel})`,
        rightText: formatRupiah(receipt.amount),
        bold: true,
      },
      { leftText: 'Sisa tagihan', rightText: formatRupiah(receipt.remaining) },
      ...(receipt.stampDutyNote ? [{ leftText: receipt.stampDutyNote, wraps: true }] : []),
    ],
    signers: [`Penerima: ${receipt.receiver}`],
    footer: appendMadeWithCredit(context, receipt.madeWith),
    compact: true,
  })
}
