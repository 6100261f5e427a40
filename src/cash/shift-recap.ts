/*
 * Turns one shift into the lines of a signed paper report. The shift is read first, then the right
 * to see it is checked, then its summary is computed once and handed to small builders that each
 * answer the lines of one section. What the summary lacks, the unverified payments and the single
 * cash movements, is queried here. The row function of the layout is passed to each builder, so
 * that all sections share the paper's width.
 */
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { requireReportsView, type ServiceContext } from '../core/service-context'
import { groupName } from '../group/group-name'
import { preparePaper } from '../printing/paper'
import { newNotFoundError } from '../shared/errors'
import { labelOf } from '../shared/labels/label-of'
import { paymentMethods } from '../shared/labels/payments'
import { formatGroupedInt } from '../shared/money'
import {
  formatReceiptDateTime,
  type Paper,
  type ReceiptLine,
  receiptLayout,
  receiptLine,
  receiptTitle,
} from '../shared/receipt-lines'
import { computeShiftSummary, expectedCash, type ShiftSummary } from './shift-summary'
import type { Shift } from './shifts'

/**
 * The width is known only once the paper is prepared, so the lines are built in a callback that
 * gets the number of columns. An error thrown there, such as for an unknown shift, reaches the
 * caller.
 */
export const shiftRecapPaper = (context: ServiceContext, shiftId: string): Paper =>
  preparePaper(context.db, 'Rekap shift', columns => buildShiftRecapLines(context, shiftId, columns))

/**
 * The name comes from a LEFT JOIN: a shift whose user row is absent still prints, with "-" as the
 * name.
 */
type ShiftWithUser = Shift & { user_name: string | null }

/** The report of a shift that whoever ran it and a supervisor sign. */
export function buildShiftRecapLines(context: ServiceContext, shiftId: string, width: number): ReceiptLine[] {
  const { db, user } = context
  const shift = queryOne<ShiftWithUser>(
    db,
    'SELECT s.*, u.name AS user_name FROM shifts s LEFT JOIN users u ON u.id = s.user_id WHERE s.id = ?',
    [shiftId],
  )
  if (!shift) throw newNotFoundError('Shift')
  // Officers may read their own shift without the right to view reports; for somebody else's it is
  // required. This has to come before any figure is gathered.
  if (shift.user_id !== user.id) requireReportsView(context)
  const summary = computeShiftSummary(db, shift)
  const { row, rule, centered, wrapped } = receiptLayout(width)
  // Built ahead of the list because the section, with its rule and heading, is left out when there
  // are none.
  const movements = movementRows(db, shift, row)
  return [
    ...centered(groupName(db), { bold: true }),
    receiptTitle('REKAP SHIFT'),
    rule,
    row('No', shift.number),
    row('Kasir', shift.user_name ?? '-'),
    row('Buka', formatReceiptDateTime(shift.opened_at)),
    row('Tutup', shift.closed_at ? formatReceiptDateTime(shift.closed_at) : 'masih buka'),
    rule,
    ...salesRows(summary, row),
    rule,
    heading('Per metode bayar'),
    ...methodRows(summary, row),
    ...unverifiedRows(db, shift, row),
    rule,
    heading('Kas laci'),
    ...drawerRows(shift, summary, row),
    ...(movements.length > 0 ? [rule, heading('Kas masuk/keluar'), ...movements] : []),
    ...wrapped(shift.note && `Catatan: ${shift.note}`),
    receiptLine(''),
    row('Kasir', 'Supervisor'),
    receiptLine(''),
    receiptLine(''),
    row('(________)', '(________)'),
  ]
}

const heading = (text: string) => receiptLine(text, { bold: true })

type Row = (label: string, value: string | number, bold?: boolean) => ReceiptLine

/**
 * Discount and debt appear only when there are some, while void and refund print even at zero.
 */
const salesRows = (summary: ShiftSummary, row: Row): ReceiptLine[] => [
  row('Jumlah transaksi', summary.completedCount),
  row('Total penjualan', summary.completedTotal),
  ...(summary.discountTotal > 0 ? [row('Total diskon', summary.discountTotal)] : []),
  ...(summary.dueTotal > 0 ? [row('Belum dibayar', summary.dueTotal)] : []),
  row(`Void (${summary.voidedCount})`, summary.voidedTotal),
  row(`Refund (${summary.refundCount})`, summary.refundTotal),
]

/**
 * Payments fall back to a single "-" line so that their heading never stands alone; refunds bring
 * their own heading and vanish with it.
 */
function methodRows({ paymentsByMethod, refundsByMethod }: ShiftSummary, row: Row): ReceiptLine[] {
  const payments = paymentsByMethod.map(({ method, amount }) => row(`  ${methodLabel(method)}`, amount))
  const refunds = refundsByMethod.map(({ method, count, total }) =>
    row(`  ${methodLabel(method)} (${count})`, minus(total)),
  )
  return [
    ...(payments.length > 0 ? payments : [receiptLine('  -')]),
    ...(refunds.length > 0 ? [heading('Refund per metode'), ...refunds] : []),
  ]
}

const methodLabel = (method: string) => labelOf(paymentMethods, method)

/** Shown even for nothing, so that whoever signs sees which way the money went. */
const minus = (amount: number) => `-${formatGroupedInt(amount)}`

function unverifiedRows(db: AppDatabase, shift: Shift, row: Row): ReceiptLine[] {
  // The count is of sales and the total of payments: one sale with two pending payments of 10,000
  // and 20,000 gives 1 and 30,000. An aggregate without GROUP BY answers one row even when nothing
  // matches, hence the assertion.
  const { count, total } = queryOne<{ count: number; total: number }>(
    db,
    "SELECT count(DISTINCT s.id) AS count, coalesce(sum(p.amount), 0) AS total FROM sales s JOIN payments p ON p.sale_id = s.id WHERE s.shift_id = ? AND s.status = 'COMPLETED' AND p.verification_status = 'PENDING'",
    [shift.id],
  )!
  return count > 0 ? [heading('Belum terverifikasi'), row(`  Perlu cek (${count})`, total)] : []
}

function drawerRows(shift: Shift, summary: ShiftSummary, row: Row): ReceiptLine[] {
  // The figure stored at the close wins, as it is the one the count was compared with; an open
  // shift has none and gets it from the summary. The close first books what is explained as a cash
  // movement, so the lines above lead to the same sum. With 125,000 recorded, 120,000 counted and
  // no difference, an OUT of 5,000 brings both to 120,000.
  const expected = shift.expected_cash ?? expectedCash(summary)
  return [
    row('  Modal awal', summary.openingCash),
    row('  Penjualan tunai', summary.cashSales),
    ...(summary.receivableCash !== 0 ? [row('  Pelunasan piutang', summary.receivableCash)] : []),
    row('  Kas masuk', summary.cashIn),
    row('  Kas keluar', minus(summary.cashOut)),
    row('  Refund tunai', minus(summary.cashRefunds)),
    row('Seharusnya', expected, true),
    ...(shift.counted_cash === null ? [] : countRows(shift.counted_cash, expected, shift.cash_diff, row)),
  ]
}

function countRows(counted: number, expected: number, stored: number | null, row: Row): ReceiptLine[] {
  // A stored 0 is kept, since ?? falls through only on null or undefined. Negative means that cash
  // is missing: 120,000 counted against 125,000 gives -5,000.
  const difference = stored ?? counted - expected
  const label = difference === 0 ? 'Selisih' : difference < 0 ? 'Selisih (kurang)' : 'Selisih (lebih)'
  return [row('Dihitung', counted, true), row(label, difference, true)]
}

/**
 * Movements with the same time keep the order in which they were inserted, through rowid. The sign
 * stands before the reason, so the amount itself is printed without one.
 */
const movementRows = (db: AppDatabase, shift: Shift, row: Row): ReceiptLine[] =>
  queryAll<{ type: string; amount: number; reason: string | null }>(
    db,
    'SELECT type, amount, reason FROM cash_movements WHERE shift_id = ? ORDER BY at, rowid',
    [shift.id],
  ).map(({ type, amount, reason }) => row(`  ${type === 'IN' ? '+' : '-'} ${reason ?? ''}`, amount))
