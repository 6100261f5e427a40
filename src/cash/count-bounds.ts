import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import type { SqlParameter } from '../platform/sqlite'
import type { BookSum } from '../shared/cash-count'
import { accountBalance, type CashAccount, type CashDirection, findLocationDrawer } from './accounts'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { findOpenStaffShift, isAutoDailyDrawer, type Shift } from './shifts'

/*
 * A treasurer has one box. In it lie the cash of her shift, that of earlier days and what collectors handed over, and
 * she pays from all of it. The books know that money already: a count that finds it must not book it again.
 */

/** The user's own open shift, as the screen about it shows it. */
export function loadOwnShift(context: ServiceContext) {
  const shift = findOpenStaffShift(context)
  if (!shift) return null
  const summary = computeShiftSummary(context.db, shift)
  return {
    shift,
    summary,
    expectedCash: expectedCash(summary),
    sums: sumsOfShift(context, shift),
    canTakeOut: !isCollectorUser(context),
  }
}

/** The sums that the books can name for a count of the user's own shift. */
export function sumsOfShift(context: ServiceContext, shift: Shift): BookSum[] {
  const { db } = context
  if (isCollectorUser(context)) return sumsInPocket([takenInShift(db, shift)])
  const expected = expectedCash(computeShiftSummary(db, shift))
  const box = loadCashBox(context, shift.location_id)
  if (!box) return [expected]
  const { drawer, own, sums } = box
  const most =
    shift.opening_cash === 0
      ? own
      : expected + handedOverSince(db, shift) + movedBesideShifts(db, shift, drawer, 'IN')
  const least = expected - movedBesideShifts(db, shift, drawer, 'OUT')
  const found = foundByClosings(db, drawer)
  return [0, found].flatMap(more => [
    { least: least + more, most: Math.max(most, expected) + more },
    ...sums.map(sum => sum + more),
  ])
}

/** What the count of a closing found too much in the drawer, or too little: it is booked when the report is published. */
const foundByClosings = (db: AppDatabase, drawer: CashAccount): number =>
  sum(
    db,
    `SELECT sum(m.value ->> 'amount' - m.value ->> 'sum') AS amount
     FROM vivov_closings c, json_each(iif(json_valid(c.actual_json), c.actual_json, '{}'), '$.measured') m
     WHERE c.status <> 'TERBIT' AND c.deleted_at IS NULL AND m.key = ?`,
    [drawer.id],
  )

/** Cash that came into a shift, and what its officer brought along: that stands on no account. */
export interface TakenInShift {
  shift: Shift
  taken: number
  brought: number
}

/** A daily drawer opens with the group's cash of the day before. */
export function takenInShift(db: AppDatabase, shift: Shift): TakenInShift {
  const summary = computeShiftSummary(db, shift)
  const brought = isAutoDailyDrawer(shift) ? 0 : summary.openingCash
  return { shift, taken: expectedCash(summary) - brought, brought }
}

/** A collector owes what he took in. What he brought along he may hand over with it, or keep. */
export function sumsInPocket(shifts: readonly TakenInShift[]): number[] {
  const taken = totalOf(shifts.map(shift => shift.taken))
  const brought = shifts.map(shift => shift.brought)
  return [0, totalOf(brought), ...brought].map(own => taken + own)
}

const totalOf = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0)

/** The location's drawer by the books. */
export interface CashBox {
  drawer: CashAccount
  /** What lies in it when the other officers keep what they took in pockets of their own. */
  own: number
  /**
   * That, also when they took the change with which they began out of it; what lies in it when they put everything
   * there; and all, should even the collectors' cash lie on the table.
   */
  sums: number[]
}

export function loadCashBox({ db, user }: ServiceContext, locationId: string): CashBox | undefined {
  const drawer = findLocationDrawer(db, locationId)
  if (!drawer) return undefined
  const all = accountBalance(db, drawer.id)
  const shared = all - carriedByCollectors(db, locationId)
  const pockets = queryAll<Shift>(
    db,
    `SELECT * FROM shifts WHERE user_id NOT IN (${COLLECTORS}) AND status = 'OPEN' AND location_id = ?2 AND user_id <> ?3`,
    [editionConfig.collector.role, locationId, user.id],
  )
    .filter(shift => !isAutoDailyDrawer(shift))
    .map(shift => {
      const { taken, brought } = takenInShift(db, shift)
      return { brought, kept: taken - movedBesideShifts(db, shift, drawer, 'OUT', shift.user_id) }
    })
  const without = (amounts: number[]) => shared - totalOf(amounts.filter(amount => amount > 0))
  const own = without(pockets.map(({ kept }) => kept))
  const ownWithoutChange = without(pockets.map(({ brought, kept }) => brought + kept))
  return { drawer, own, sums: [own, ownWithoutChange, shared, all] }
}

const sum = (db: AppDatabase, sql: string, values: SqlParameter[]): number =>
  queryOne<{ amount: number | null }>(db, sql, values)!.amount ?? 0

const COLLECTORS = 'SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id WHERE r.system_role = ?1'

/** What collectors carry, or carried before an instant: on the drawer's account already, but not yet in the box. */
export const carriedByCollectors = (db: AppDatabase, locationId: string, before = '~'): number =>
  sum(
    db,
    `WITH carried AS (
       SELECT id FROM shifts WHERE location_id = ?2 AND (status = 'OPEN' OR closed_at >= ?3) AND user_id IN (${COLLECTORS}))
     SELECT sum(amount) AS amount FROM (
       SELECT p.amount FROM sales s JOIN payments p ON p.sale_id = s.id
         WHERE s.shift_id IN carried AND s.at < ?3 AND s.status = 'COMPLETED' AND p.method = 'CASH'
       UNION ALL SELECT -change_amount FROM sales WHERE shift_id IN carried AND at < ?3 AND status = 'COMPLETED'
       UNION ALL SELECT iif(type = 'IN', amount, -amount) FROM cash_movements WHERE shift_id IN carried AND at < ?3
       UNION ALL SELECT receivable_credit - total FROM refunds
         WHERE shift_id IN carried AND at < ?3 AND method = 'CASH')`,
    [editionConfig.collector.role, locationId, before],
  )

const handedOverSince = (db: AppDatabase, { location_id, opened_at }: Shift): number =>
  sum(
    db,
    'SELECT sum(counted_cash) AS amount FROM shifts WHERE location_id = ? AND closed_at >= ? AND instr(note, ?) > 0',
    [location_id, opened_at, editionConfig.cash.handOverNote],
  )

/**
 * What came to the account since the shift opened, or left it, through no shift. A shift takes and gives through its
 * sales, a cash movement of the same instant, a refund that names it, or its own count. An expense that was recorded
 * since and cancelled never left. What a closing has found is dated on the last day of its month.
 */
const movedBesideShifts = (
  db: AppDatabase,
  { opened_at }: Shift,
  drawer: CashAccount,
  direction: CashDirection,
  by: string | null = null,
): number =>
  sum(
    db,
    `SELECT sum(t.amount) AS amount FROM account_transactions t
     WHERE t.account_id = ?1 AND t.direction = ?3 AND t.user_id IS coalesce(?4, t.user_id)
       AND (t.at >= ?2 OR (t.created_at >= ?2 AND t.ref_type = 'vivov_close_diff'))
       AND coalesce(t.ref_type, '') NOT IN ('sale', 'sale_void', 'shift_close')
       AND (t.at, t.amount) NOT IN (SELECT at, amount FROM cash_movements WHERE type = ?3 AND at >= ?2)
       AND NOT EXISTS (SELECT 1 FROM refunds r WHERE r.id = t.ref_id AND r.shift_id IS NOT NULL)
       AND NOT EXISTS (SELECT 1 FROM expenses e WHERE e.id = t.ref_id AND e.voided_at IS NOT NULL AND e.at >= ?2)`,
    [drawer.id, opened_at, direction, by],
  )
