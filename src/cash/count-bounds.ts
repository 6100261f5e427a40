import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import { type CashAccount, findLocationDrawer } from './accounts'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { findOpenStaffShift, type Shift } from './shifts'

/*
 * A treasurer has one box. In it lie the cash of her shift, that of earlier days and what collectors handed over, and
 * she pays from all of it. The books know that money already: a count that finds it must not book it again.
 */

/** Every count from the one to the other is explained by the books. */
export interface CountBounds {
  least: number
  most: number
}

/** The user's own open shift, as the screen about it shows it. */
export function loadOwnShift(context: ServiceContext) {
  const shift = findOpenStaffShift(context)
  if (!shift) return null
  const summary = computeShiftSummary(context.db, shift)
  const expected = expectedCash(summary)
  return {
    shift,
    summary,
    expectedCash: expected,
    bounds: countBounds(context, shift, expected),
    canTakeOut: !isCollectorUser(context),
  }
}

/** A collector carries nothing but what he took in. */
export function countBounds(context: ServiceContext, shift: Shift, expected: number): CountBounds {
  const { db } = context
  const drawer = findLocationDrawer(db, shift.location_id)
  if (!drawer || isCollectorUser(context)) return { least: expected, most: expected }
  const inTheBox =
    shift.opening_cash === 0
      ? balanceOf(db, drawer) - takenByOtherShifts(db, shift)
      : expected + handedOverSince(db, shift) + transferredInSince(db, shift, drawer)
  return { least: expected - paidBesideShifts(db, shift, drawer), most: Math.max(inTheBox, expected) }
}

const sum = (db: AppDatabase, sql: string, values: string[]): number =>
  queryOne<{ amount: number | null }>(db, sql, values)!.amount ?? 0

const balanceOf = (db: AppDatabase, drawer: CashAccount): number =>
  drawer.opening_balance +
  sum(
    db,
    "SELECT sum(iif(direction = 'IN', amount, -amount)) AS amount FROM account_transactions WHERE account_id = ?",
    [drawer.id],
  )

/** On the account already, but still in somebody else's pocket. What she took on a second phone is in her box. */
const takenByOtherShifts = (db: AppDatabase, { user_id, location_id }: Shift): number =>
  queryAll<Shift>(db, "SELECT * FROM shifts WHERE status = 'OPEN' AND location_id = ? AND user_id <> ?", [
    location_id,
    user_id,
  ])
    .map(other => computeShiftSummary(db, other))
    .reduce((total, summary) => total + expectedCash(summary) - summary.openingCash, 0)

const handedOverSince = (db: AppDatabase, { location_id, opened_at }: Shift): number =>
  sum(
    db,
    'SELECT sum(counted_cash) AS amount FROM shifts WHERE location_id = ? AND closed_at >= ? AND instr(note, ?) > 0',
    [location_id, opened_at, editionConfig.cash.handOverNote],
  )

const transferredInSince = (db: AppDatabase, { opened_at }: Shift, drawer: CashAccount): number =>
  sum(
    db,
    `SELECT sum(amount) AS amount FROM account_transactions
     WHERE account_id = ? AND at >= ? AND direction = 'IN' AND category = 'TRANSFER'`,
    [drawer.id, opened_at],
  )

/**
 * What left the account since the shift opened, and that no shift gave. A shift gives through a cash movement of the
 * same instant, a refund that names it, a voided sale or its own count. An expense that was cancelled never left.
 */
const paidBesideShifts = (db: AppDatabase, { opened_at }: Shift, drawer: CashAccount): number =>
  sum(
    db,
    `SELECT sum(t.amount) AS amount FROM account_transactions t
     WHERE t.account_id = ? AND t.at >= ? AND t.direction = 'OUT'
       AND coalesce(t.ref_type, '') NOT IN ('sale_void', 'shift_close')
       AND NOT EXISTS (SELECT 1 FROM cash_movements m WHERE m.type = 'OUT' AND m.at = t.at AND m.amount = t.amount)
       AND NOT EXISTS (SELECT 1 FROM refunds r WHERE r.id = t.ref_id AND r.shift_id IS NOT NULL)
       AND NOT EXISTS (SELECT 1 FROM expenses e WHERE e.id = t.ref_id AND e.voided_at IS NOT NULL)`,
    [drawer.id, opened_at],
  )
