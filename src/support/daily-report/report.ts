/*
 * Turns one day of the books into a plain-text mail. Gathering fixes the day's range once and runs
 * every query over it, the sales queries elsewhere and the cash and order queries here; composing
 * then works on the gathered data alone and touches no database. Each section answers a list of
 * lines, which may be empty, and the composer joins them, so a section brings its own blank line
 * and heading along.
 */
import { type AppDatabase, hasContractTable, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { addDaysToKey, formatLongDateId } from '../../shared/dates'
import { labelOf } from '../../shared/labels/label-of'
import { paymentMethods } from '../../shared/labels/payments'
import { formatRupiahCompact as rupiah } from '../../shared/money'
import { formatQtyMilli } from '../../shared/quantities'
import {
  dailyReportFigures,
  itemSalesForRange,
  paymentsByMethodAndVerification,
  type Range,
} from './sales-figures'

/** The day as the phone's own clock has it. */
function dayRangeUtc(day: string): Range {
  // Without a zone the text is read as local time. At UTC+7, 2025-01-10 runs from
  // 2025-01-09T17:00:00.000Z to 2025-01-10T16:59:59.999Z. The end is the next local midnight less
  // a millisecond, because BETWEEN includes both ends and a day with a clock change doesn't have
  // 24 hours.
  const midnight = (of: string) => new Date(`${of}T00:00`).getTime()
  return [new Date(midnight(day)).toISOString(), new Date(midnight(addDaysToKey(day, 1)) - 1).toISOString()]
}

export function gatherDailyReportData(context: ServiceContext, day: string) {
  const range = dayRangeUtc(day)
  // Queried once and used three times: for the list, the sum to check and the cash sales, which
  // are therefore already without change.
  const payments = paymentsByMethodAndVerification(context, range)
  return {
    day,
    ...dailyReportFigures(context, range),
    payments,
    toCheck: payments.reduce((sum, { toCheck }) => sum + toCheck, 0),
    cashSales: payments.find(({ method }) => method === 'CASH')?.amount ?? 0,
    ...cashFigures(context.db, range),
    ...orderFigures(context.db, range),
    topItems: itemSalesForRange(context, range).slice(0, 5),
  }
}

/**
 * Follows from what is gathered, so a figure added or renamed there reaches the lines below
 * through the type checker.
 */
export type DailyReportData = ReturnType<typeof gatherDailyReportData>

type CashFigure = 'cashIn' | 'cashOut' | 'cashDiff' | 'openShifts' | 'expensesTotal' | 'expensesCount'

function cashFigures(db: AppDatabase, range: Range): Record<CashFigure, number> {
  // The numbered parameters let these pieces be repeated in one statement while the range is bound
  // only once.
  const movements = 'total(amount) FROM cash_movements WHERE at BETWEEN ?1 AND ?2'
  // Takes each shift that overlaps the day. One opened at 20:00 and closed at 02:00 belongs to
  // both days, and so does its difference.
  const shifts = 'FROM shifts WHERE opened_at <= ?2 AND (closed_at IS NULL OR closed_at >= ?1)'
  // Aggregates without GROUP BY give exactly one row, even from empty tables, and total() gives 0
  // where sum() would give NULL; hence the `!` and the plain numbers.
  return queryOne<Record<CashFigure, number>>(
    db,
    `SELECT (SELECT ${movements} AND type = 'IN') AS cashIn, (SELECT ${movements} AND type = 'OUT') AS cashOut,
       (SELECT total(cash_diff) ${shifts} AND status = 'CLOSED') AS cashDiff,
       (SELECT count(*) ${shifts} AND status = 'OPEN') AS openShifts,
       total(amount) AS expensesTotal, count(*) AS expensesCount
     FROM expenses WHERE at BETWEEN ?1 AND ?2 AND voided_at IS NULL AND prive = 0`,
    range,
  )!
}

/**
 * The table may be absent, and then both counts are 0. An order received and picked up on the same
 * day counts once in each.
 */
const orderFigures = (db: AppDatabase, range: Range): { ordersIn: number; ordersPickedUp: number } =>
  hasContractTable(db, 'service_orders')
    ? queryOne(
        db,
        `SELECT count(*) FILTER (WHERE received_at BETWEEN ?1 AND ?2) AS ordersIn,
           count(*) FILTER (WHERE picked_up_at BETWEEN ?1 AND ?2) AS ordersPickedUp FROM service_orders`,
        range,
      )!
    : { ordersIn: 0, ordersPickedUp: 0 }

export function composeDailyReportEmail(
  data: DailyReportData,
  name: string,
): { subject: string; message: string } {
  const day = formatLongDateId(data.day)
  // None of these counts can be negative, so the sum is 0 only if all four are.
  const hadActivity = data.transactions + data.ordersIn + data.ordersPickedUp + data.expensesCount > 0
  const lines = [
    `Laporan harian ${name}`,
    day,
    '',
    ...(hadActivity
      ? [...salesLines(data), ...paymentLines(data), ...cashLines(data), ...topItemLines(data)]
      : ['Tidak ada transaksi, order, atau pengeluaran pada hari ini.']),
    '',
    'Rincian lengkap: aplikasi Lumeka → Shift & Kas → Tutup hari.',
    'E-mail ini dikirim otomatis. Ubah atau matikan di Pengaturan → Laporan Harian.',
  ]
  return { subject: `Laporan ${day} — ${name}`, message: lines.join('\n') }
}

/**
 * Answers a list, so that a line can be spread into its section or vanish without leaving a gap.
 */
const unlessZero = (figure: number, line: string): string[] => (figure === 0 ? [] : [line])

const salesLines = (data: DailyReportData): string[] => [
  `Omzet (penjualan neto): ${rupiah(data.netSales)}`,
  `Jumlah transaksi: ${data.transactions}`,
  ...unlessZero(data.unpaid, `Belum dibayar (piutang): ${rupiah(data.unpaid)}`),
  ...unlessZero(data.refundCount, `Refund: ${data.refundCount}× · ${rupiah(data.refunds)}`),
  ...unlessZero(data.voidCount, `Dibatalkan (void): ${data.voidCount}× · ${rupiah(data.voidTotal)}`),
  ...unlessZero(
    data.ordersIn + data.ordersPickedUp,
    `Order masuk: ${data.ordersIn} · order diambil: ${data.ordersPickedUp}`,
  ),
]

const paymentLines = ({ payments, toCheck }: DailyReportData): string[] => [
  '',
  'Pembayaran',
  ...(payments.length === 0 ? ['- belum ada'] : []),
  ...payments.map(
    ({ method, amount, count }) => `- ${labelOf(paymentMethods, method)}: ${rupiah(amount)} (${count}×)`,
  ),
  ...unlessZero(toCheck, `Perlu dicek (transfer/QRIS belum diverifikasi): ${rupiah(toCheck)}`),
]

/**
 * Cash sales, expenses and the difference are shown even at zero; the other lines only when there
 * is something to tell.
 */
const cashLines = (data: DailyReportData): string[] => [
  '',
  'Kas & pengeluaran',
  `- Penjualan tunai: ${rupiah(data.cashSales)}`,
  ...unlessZero(data.cashIn, `- Kas masuk: ${rupiah(data.cashIn)}`),
  ...unlessZero(data.cashOut, `- Kas keluar: ${rupiah(data.cashOut)}`),
  `- Pengeluaran: ${rupiah(data.expensesTotal)} (${data.expensesCount} catatan)`,
  `- Selisih kas saat tutup shift: ${differenceText(data.cashDiff)}`,
  ...unlessZero(data.openShifts, `PERHATIAN: ${data.openShifts} shift belum ditutup.`),
]

/**
 * The word carries the sign: -5000 becomes "kurang" with the amount 5000, and 5000 becomes
 * "lebih".
 */
const differenceText = (difference: number): string =>
  difference === 0 ? 'tidak ada' : `${difference < 0 ? 'kurang' : 'lebih'} ${rupiah(Math.abs(difference))}`

/**
 * With nothing sold the heading goes too. Quantities are in thousandths: 1800 is written as 1,8.
 */
const topItemLines = ({ topItems }: DailyReportData): string[] =>
  topItems.length === 0
    ? []
    : ['', 'Terlaris', ...topItems.map(({ name, qtyMilli }) => `- ${name}: ${formatQtyMilli(qtyMilli)}`)]
