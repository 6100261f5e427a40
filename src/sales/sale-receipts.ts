/*
 * Turns a stored sale or refund into receipt lines for a given paper width, and wraps them as
 * papers to print or share. The two paper functions check the permission and hand preparePaper a
 * callback, which builds the lines once the number of columns is known and adds the invite footer
 * for the channel. The builders read the document, check that its outlet is in the user's scope,
 * and then join blocks of lines made by small helpers that share one layout. Optional blocks come
 * as arrays, so that an empty one vanishes when spread.
 */
import { ensureDocumentInUserScope } from '../access/outlet-scope'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { loadSyncSettings } from '../core/sync-settings'
import { requireBusinessProfile } from '../group/business-profile'
import { groupName } from '../group/group-name'
import { appendInviteFooter } from '../printing/invite-footer'
import { preparePaper } from '../printing/paper'
import { newNotFoundError } from '../shared/errors'
import { labelOf } from '../shared/labels/label-of'
import { paymentMethods } from '../shared/labels/payments'
import { formatGroupedInt } from '../shared/money'
import { proportion } from '../shared/numbers'
import { formatRefundQty, type SoldUnit } from '../shared/quantities'
import {
  formatReceiptDateTime,
  type Paper,
  type ReceiptLine,
  receiptLayout,
  receiptTitle,
} from '../shared/receipt-lines'

const COPY_BANNER = '*** SALINAN ***'
const VOID_BANNER = '*** DIBATALKAN ***'

/** A copy of a sale's receipt, to be printed or shared. */
export function saleReceiptPaper(context: ServiceContext, saleId: string): Paper {
  // buildSaleReceipt checks the outlet but not this permission, so it has to be asked for here.
  requirePermission(context, 'sales.view')
  return preparePaper(context.db, 'Struk', (columns, channel) => {
    const lines = buildSaleReceipt(context, saleId, columns, { showDevice: true, copy: true })
    return appendInviteFooter(context, lines, channel, columns)
  })
}

export function refundNotePaper(context: ServiceContext, refundId: string, copy: boolean): Paper {
  requirePermission(context, 'sales.view')
  return preparePaper(context.db, 'Nota retur', (columns, channel) =>
    appendInviteFooter(context, buildRefundNote(context, refundId, columns, copy), channel, columns),
  )
}

/**
 * Taken from the function itself, so that the helpers below follow any change to the layout.
 */
type Layout = ReturnType<typeof receiptLayout>
type NamedSale = Row<'sales'> & { user_name: string | null; customer_name: string | null }

/**
 * With no options it gives the first receipt, without the copy banner and the device name. Throws
 * when the sale is unknown or the user's scope doesn't cover its outlet.
 */
export function buildSaleReceipt(
  { db, user }: ServiceContext,
  saleId: string,
  columns: number,
  { showDevice = false, copy = false } = {},
): ReceiptLine[] {
  // LEFT JOINs keep a sale that has no customer or whose user isn't found; an inner join would
  // make it look like a missing sale.
  const sale = queryOne<NamedSale>(
    db,
    `SELECT s.*, u.name AS user_name, c.name AS customer_name FROM sales s
     LEFT JOIN users u ON u.id = s.user_id LEFT JOIN customers c ON c.id = s.customer_id WHERE s.id = ?`,
    [saleId],
  )
  if (!sale) throw newNotFoundError('Transaksi')
  // Needs the location from the row, so it comes after the query, but before any line is built.
  ensureDocumentInUserScope(db, user.id, sale.location_id)
  const profile = requireBusinessProfile(db)
  const layout = receiptLayout(columns)
  const { row, pair, centered, rule } = layout
  return [
    ...centered(groupName(db), { bold: true }),
    ...[profile.address, profile.phone, profile.receipt_header].flatMap(text => centered(text)),
    ...centered(sale.status === 'VOIDED' ? VOID_BANNER : null),
    ...centered(copy ? COPY_BANNER : null),
    rule,
    row('No', sale.number),
    row('Waktu', formatReceiptDateTime(sale.at)),
    row('Kasir', sale.user_name ?? '-'),
    ...pair('Pelanggan', sale.customer_name),
    ...pair('Perangkat', showDevice ? loadSyncSettings(db).deviceName : null),
    rule,
    ...listSoldItems(db, saleId).flatMap(item => soldItemLines(item, layout)),
    rule,
    ...totalRows(sale, profile.tax_label, layout),
    ...paymentRows(db, sale, layout),
    ...(profile.receipt_footer ? [rule, ...centered(profile.receipt_footer)] : []),
  ]
}

/**
 * The unit columns come from LEFT JOINs, hence fractional can be null.
 */
export type SoldItem = Row<'sale_items'> & SoldUnit & { fractional: number | null }

/** The lines of a sale in their order, each with the unit in which its article is counted. */
export const listSoldItems = (db: AppDatabase, saleId: string): SoldItem[] =>
  queryAll(
    db,
    `SELECT s.*, u.code AS unit_code, u.fractional FROM sale_items s LEFT JOIN item_variants v ON v.id = s.variant_id
     LEFT JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id WHERE s.sale_id = ? ORDER BY s.rowid`,
    [saleId],
  )

/**
 * A note that begins with the article's name takes the place of the name, so "Kopi" with the note
 * "Kopi, less sugar" prints the note alone. Any other note stands below the quantity.
 */
function soldItemLines(item: SoldItem, { row, wrapped }: Layout): ReceiptLine[] {
  const { name_snapshot: name, note, qty_milli, uom_factor_milli, unit_price } = item
  const noteNamesIt = note?.startsWith(name)
  const quantity = `  ${formatRefundQty(item, qty_milli)} x ${formatGroupedInt(unit_price)}`
  return [
    ...wrapped(noteNamesIt ? note : name),
    row(quantity, proportion(unit_price, qty_milli, uom_factor_milli || 1000)), // the price of a box counts by boxes
    ...wrapped(noteNamesIt ? null : note),
  ]
}

/**
 * The discount is stored as a positive number and turned negative for print. Inclusive tax gets
 * the "Termasuk" label, because it is already part of the prices above it.
 */
function totalRows(sale: Row<'sales'>, taxLabel: string, { row, rowUnlessZero }: Layout): ReceiptLine[] {
  const adjustments = [
    ...rowUnlessZero('Diskon', -sale.discount_total),
    ...rowUnlessZero(sale.tax_inclusive ? `Termasuk ${taxLabel}` : taxLabel, sale.tax_total),
    ...rowUnlessZero('Pembulatan', sale.rounding_adjustment),
  ]
  // Without adjustments the subtotal would merely repeat the total, so it is left out.
  const subtotal = adjustments.length > 0 ? [row('Subtotal', sale.subtotal)] : []
  return [...subtotal, ...adjustments, row('Total', sale.grand_total, true)]
}

/**
 * Lists payments in the order in which they were written, with the amount handed over; change,
 * debt and earlier refunds follow where they aren't zero.
 */
const paymentRows = (db: AppDatabase, sale: Row<'sales'>, { row, rowUnlessZero }: Layout): ReceiptLine[] => [
  ...queryAll<Row<'payments'>>(db, 'SELECT * FROM payments WHERE sale_id = ? ORDER BY rowid', [sale.id]).map(
    ({ method, amount }) => row(labelOf(paymentMethods, method), amount),
  ),
  ...rowUnlessZero('Kembali', sale.change_amount),
  ...rowUnlessZero('Belum dibayar', sale.due_amount),
  ...rowUnlessZero('Sudah diretur', sale.refunded_total),
]

/**
 * The number and the location are the sale's: a refund is checked against the outlet of the sale
 * it belongs to.
 */
type NamedRefund = Row<'refunds'> & {
  user_name: string | null
  sale_number: string
  location_id: string | null
}

export function buildRefundNote(
  { db, user }: ServiceContext,
  refundId: string,
  columns: number,
  copy = false,
): ReceiptLine[] {
  // The inner join on sales is deliberate in effect: a refund without its sale can't be shown, and
  // ends as not found. The user may be missing.
  const refund = queryOne<NamedRefund>(
    db,
    `SELECT r.*, u.name AS user_name, s.number AS sale_number, s.location_id FROM refunds r
     JOIN sales s ON s.id = r.sale_id LEFT JOIN users u ON u.id = r.user_id WHERE r.id = ?`,
    [refundId],
  )
  if (!refund) throw newNotFoundError('Retur')
  ensureDocumentInUserScope(db, user.id, refund.location_id)
  const layout = receiptLayout(columns)
  const { row, rowUnlessZero, centered, wrapped, rule } = layout
  return [
    ...centered(groupName(db), { bold: true }),
    receiptTitle('NOTA RETUR'),
    ...centered(copy ? COPY_BANNER : null),
    rule,
    row('No', refund.number),
    row('Waktu', formatReceiptDateTime(refund.at)),
    row('Struk', refund.sale_number),
    row('Kasir', refund.user_name ?? '-'),
    rule,
    ...returnedItemLines(db, refund, layout),
    rule,
    row('Total retur', refund.total, true),
    ...rowUnlessZero('Memotong piutang', refund.receivable_credit),
    ...paidBackRows(refund, layout),
    ...wrapped(refund.reason && `Alasan: ${refund.reason}`),
  ]
}

/** "Saldo pelanggan" leaves the amount no room on narrow paper: it then stands on a line of its own. */
function paidBackRows(
  { method, total, receivable_credit }: Row<'refunds'>,
  { row, wrapped }: Layout,
): ReceiptLine[] {
  // What went against the customer's debt was never paid out: a refund of 50,000 with 30,000 of it
  // credited leaves a payout of 20,000. At zero the row is dropped, since no money changed hands.
  const payout = total - receivable_credit
  if (payout === 0) return []
  const label = `Dikembalikan (${labelOf(paymentMethods, method)})`
  const line = row(label, payout)
  // If the row had to shorten the label, its text no longer starts with the full one; the label is
  // then wrapped and the amount follows in a row with an empty label.
  return line.text.startsWith(label) ? [line] : [...wrapped(label), row('', payout)]
}

function returnedItemLines(db: AppDatabase, refund: Row<'refunds'>, { row, wrapped }: Layout): ReceiptLine[] {
  // Refund rows carry neither name nor unit, so both come from the sold lines, looked up by id.
  const sold = new Map(listSoldItems(db, refund.sale_id).map(item => [item.id, item]))
  const returned = queryAll<Row<'refund_items'>>(
    db,
    'SELECT * FROM refund_items WHERE refund_id = ? ORDER BY rowid',
    [refund.id],
  )
  return returned.flatMap(({ sale_item_id, qty_milli, amount }) => {
    const item = sold.get(sale_item_id)
    // A returned line whose sold line isn't found adds nothing to the note; the total is taken
    // from the refund and isn't affected.
    return item ? [...wrapped(item.name_snapshot), row(`  ${formatRefundQty(item, qty_milli)}`, amount)] : []
  })
}
