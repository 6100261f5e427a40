/*
 * Works out what a shift took in and paid out, and from that what its drawer should hold. Nothing
 * is stored: each call sums the sales, payments, cash movements and refunds that carry the shift's
 * id, plus debt payments, which are matched by officer and time. The same summary serves the
 * close, which compares the count with it, and the printed report.
 */
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { dailyDrawerFiguresByLocation } from './daily-drawers'
import { isAutoDailyDrawer, type Shift } from './shifts'

/** What happened in a shift, in whole rupiah. */
export interface ShiftSummary {
  /**
   * Not necessarily the row's opening_cash: a daily drawer gets its opening from the drawer
   * figures.
   */
  openingCash: number
  /** Less the change that was given. */
  cashSales: number
  cashIn: number
  cashOut: number
  /** What customers who owed paid in cash. */
  receivableCash: number
  /** The largest amount first; cash less the change. */
  paymentsByMethod: { method: string; amount: number; count: number }[]
  completedCount: number
  completedTotal: number
  discountTotal: number
  /**
   * Left owing on completed sales; it is not part of the expected cash.
   */
  dueTotal: number
  voidedCount: number
  voidedTotal: number
  /** Paid out of the drawer; what only lowered a debt is not. */
  cashRefunds: number
  refundCount: number
  /**
   * The full value of refunds by any method, including what only lowered a debt, so it can exceed
   * what left the drawer.
   */
  refundTotal: number
  refundsByMethod: { method: string; total: number; count: number }[]
}

/** What the drawer should hold. */
export const expectedCash = (summary: ShiftSummary): number =>
  summary.openingCash +
  summary.cashSales +
  summary.receivableCash +
  summary.cashIn -
  summary.cashOut -
  summary.cashRefunds

export function computeShiftSummary(db: AppDatabase, shift: Shift): ShiftSummary {
  // The change is recorded on the sales but has to come off the payments, so the sales are summed
  // first. Taking it out here also keeps it from being spread into the summary.
  const { change, ...sales } = summarizeSales(db, shift.id)
  const paymentsByMethod = sumPayments(db, shift.id, change)
  return {
    ...openingFigures(db, shift),
    ...sales,
    ...sumMovements(db, shift.id),
    ...summarizeRefunds(db, shift.id),
    paymentsByMethod,
    cashSales: paymentsByMethod.find(({ method }) => method === 'CASH')?.amount ?? 0,
  }
}

/** A daily drawer opens with what lay in it the evening before, whatever its row says. */
function openingFigures(db: AppDatabase, shift: Shift): Pick<ShiftSummary, 'openingCash' | 'receivableCash'> {
  // An ordinary shift, or a daily drawer without figures, falls through to the shift's own row.
  const drawer = isAutoDailyDrawer(shift) && dailyDrawerFiguresByLocation(db, shift.location_id).get(shift.id)
  return drawer
    ? { openingCash: drawer.opening, receivableCash: drawer.receivableCash }
    : { openingCash: shift.opening_cash, receivableCash: sumReceivableCash(db, shift) }
}

function summarizeSales(db: AppDatabase, shiftId: string) {
  // A status without sales has no group, and a sum over nothing but NULL is NULL; the ?? 0 below
  // covers both. Statuses other than the two looked up are not counted.
  const groups = queryAll<Record<'n' | 'total' | 'discount' | 'change' | 'due', number> & { status: string }>(
    db,
    'SELECT status, count(*) AS n, sum(grand_total) AS total, sum(discount_total) AS discount, sum(change_amount) AS change, sum(due_amount) AS due FROM sales WHERE shift_id = ? GROUP BY status',
    [shiftId],
  )
  const completed = groups.find(group => group.status === 'COMPLETED')
  const voided = groups.find(group => group.status === 'VOIDED')
  return {
    completedCount: completed?.n ?? 0,
    completedTotal: completed?.total ?? 0,
    discountTotal: completed?.discount ?? 0,
    dueTotal: completed?.due ?? 0,
    voidedCount: voided?.n ?? 0,
    voidedTotal: voided?.total ?? 0,
    change: completed?.change ?? 0,
  }
}

function sumPayments(db: AppDatabase, shiftId: string, change: number): ShiftSummary['paymentsByMethod'] {
  // A sale paid in two parts by the same method counts once, though both amounts are added.
  const payments = queryAll<ShiftSummary['paymentsByMethod'][number]>(
    db,
    "SELECT p.method, sum(p.amount) AS amount, count(DISTINCT p.sale_id) AS count FROM sales s JOIN payments p ON p.sale_id = s.id WHERE s.shift_id = ? AND s.status = 'COMPLETED' GROUP BY p.method",
    [shiftId],
  )
  // Change is handed back in cash, so no other method is reduced. For a sale of 50,000 paid with
  // 30,000 by transfer and 50,000 in cash, the change of 30,000 leaves 20,000 of cash.
  for (const payment of payments) if (payment.method === 'CASH') payment.amount -= change
  // Sorting has to wait until the change is off: in that example cash drops from first place to
  // second.
  return payments.sort((a, b) => b.amount - a.amount)
}

function sumMovements(db: AppDatabase, shiftId: string): Pick<ShiftSummary, 'cashIn' | 'cashOut'> {
  const sums = queryAll<{ type: string; amount: number }>(
    db,
    'SELECT type, sum(amount) AS amount FROM cash_movements WHERE shift_id = ? GROUP BY type',
    [shiftId],
  )
  const sumOf = (type: string) => sums.find(sum => sum.type === type)?.amount ?? 0
  return { cashIn: sumOf('IN'), cashOut: sumOf('OUT') }
}

/** These payments name no shift: whoever took them, and when, stands in for it. */
function sumReceivableCash(db: AppDatabase, { user_id, opened_at, closed_at }: Shift): number {
  // Both ends of the time span count. While the shift is open closed_at is null, and comparing
  // p.at with itself lifts the upper limit. The account type keeps out debts that were paid into
  // another account.
  const sum = queryOne<{ amount: number }>(
    db,
    "SELECT coalesce(sum(p.amount), 0) AS amount FROM receivable_payments p JOIN cash_accounts a ON a.id = p.account_id WHERE a.type = 'CASH_DRAWER' AND p.user_id = ? AND p.at >= ? AND p.at <= coalesce(?, p.at)",
    [user_id, opened_at, closed_at],
  )
  return sum!.amount
}

function summarizeRefunds(db: AppDatabase, shiftId: string) {
  // A refund of 10,000 of which 4,000 lowered a debt pays out 6,000. The order goes by the summed
  // total, largest first.
  const refunds = queryAll<{ method: string; count: number; total: number; paidOut: number }>(
    db,
    'SELECT method, count(*) AS count, sum(total) AS total, sum(total - receivable_credit) AS paidOut FROM refunds WHERE shift_id = ? GROUP BY method ORDER BY total DESC',
    [shiftId],
  )
  return {
    cashRefunds: refunds.find(({ method }) => method === 'CASH')?.paidOut ?? 0,
    refundCount: refunds.reduce((sum, { count }) => sum + count, 0),
    refundTotal: refunds.reduce((sum, { total }) => sum + total, 0),
    refundsByMethod: refunds.map(({ method, count, total }) => ({ method, count, total })),
  }
}
