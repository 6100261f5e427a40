import { editionConfig } from '../core/config'
import { type AppDatabase, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import type { BookSum } from '../shared/cash-count'
import { totalOf } from '../shared/numbers'
import type { CashAccount, CashDirection } from './accounts'
import { listMovesBesideShifts } from './beside-shifts'
import { loadCashBox } from './cash-box'
import { sumsInPocket, takenInShift } from './pockets'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { findOpenStaffShift, type Shift } from './shifts'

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

/**
 * What a count of the user's own shift may find: what the shift should hold, give or take what moved beside it; that,
 * with the uncounted cash of earlier days; or the whole box.
 */
export function sumsOfShift(context: ServiceContext, shift: Shift): BookSum[] {
  const { db } = context
  if (isCollectorUser(context)) return sumsInPocket([takenInShift(db, shift)])
  const expected = expectedCash(computeShiftSummary(db, shift))
  const box = loadCashBox(context, shift.location_id)
  if (!box) return [expected]
  const movedBeside = (direction: CashDirection) =>
    totalOf(listMovesBesideShifts(db, box.drawer, direction, shift.opened_at).map(({ amount }) => amount))
  const least = expected - movedBeside('OUT')
  const cameIn = handedOverSince(db, shift) + movedBeside('IN')
  // Whoever opened with nothing has not counted what lay in the box.
  const most = Math.max(expected, shift.opening_cash === 0 ? box.own : expected + cameIn)
  const carried = box.pockets
    .flatMap(pockets => pockets.filter(({ officer }) => officer === shift.user_id))
    .map(({ taken, brought }) => taken + brought)
  const sumsWith = (found: number) => [
    { least: least + found, most: most + found },
    ...[...box.sums, ...carried].map(sum => sum + found),
  ]
  return [0, ...foundByClosings(db, box.drawer)].flatMap(sumsWith)
}

/**
 * What the counts of closings found too much in the drawer, or too little: it is booked when their reports are published.
 * Two of them have found the same. Behind a later report nothing is booked any more.
 */
const foundByClosings = (db: AppDatabase, drawer: CashAccount): number[] =>
  queryAll<{ amount: number }>(
    db,
    `SELECT m.value ->> 'amount' - m.value ->> 'sum' AS amount
     FROM vivov_closings c, json_each(iif(json_valid(c.actual_json), c.actual_json, '{}'), '$.measured') m
     WHERE c.status <> 'TERBIT' AND c.deleted_at IS NULL AND m.key = ?
       AND NOT EXISTS (SELECT 1 FROM vivov_closings later WHERE later.location_id = c.location_id AND later.kind = c.kind
         AND later.period > c.period AND later.status = 'TERBIT' AND later.deleted_at IS NULL)`,
    [drawer.id],
  ).map(({ amount }) => amount)

const handedOverSince = (db: AppDatabase, { location_id, opened_at }: Shift): number =>
  queryOne<{ amount: number }>(
    db,
    'SELECT coalesce(sum(counted_cash), 0) AS amount FROM shifts WHERE location_id = ? AND closed_at >= ? AND instr(note, ?) > 0',
    [location_id, opened_at, editionConfig.cash.handOverNote],
  )!.amount
