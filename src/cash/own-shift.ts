import { editionConfig } from '../core/config'
import type { AppDatabase } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import type { BookSum } from '../shared/cash-count'
import type { CashAccount } from './accounts'
import { loadCashBox, movedBesideShifts, sumAmounts } from './cash-box'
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
 * The sums that the books can name for a count of the user's own shift: what the shift should hold, with anything that
 * came into the box or left it meanwhile; or the whole box.
 */
export function sumsOfShift(context: ServiceContext, shift: Shift): BookSum[] {
  const { db } = context
  if (isCollectorUser(context)) return sumsInPocket([takenInShift(db, shift)])
  const expected = expectedCash(computeShiftSummary(db, shift))
  const box = loadCashBox(context, shift.location_id)
  if (!box) return [expected]
  const least = expected - movedBesideShifts(db, shift, box.drawer, 'OUT')
  const cameIn = handedOverSince(db, shift) + movedBesideShifts(db, shift, box.drawer, 'IN')
  // Whoever opened with nothing has not counted what lay in the box.
  const most = Math.max(expected, shift.opening_cash === 0 ? box.own : expected + cameIn)
  const sumsWith = (found: number) => [
    { least: least + found, most: most + found },
    ...box.sums.map(sum => sum + found),
  ]
  return [...sumsWith(0), ...sumsWith(foundByClosings(db, box.drawer))]
}

/** What the count of a closing found too much in the drawer, or too little: it is booked when the report is published. */
const foundByClosings = (db: AppDatabase, drawer: CashAccount): number =>
  sumAmounts(
    db,
    `SELECT sum(m.value ->> 'amount' - m.value ->> 'sum') AS amount
     FROM vivov_closings c, json_each(iif(json_valid(c.actual_json), c.actual_json, '{}'), '$.measured') m
     WHERE c.status <> 'TERBIT' AND c.deleted_at IS NULL AND m.key = ?`,
    [drawer.id],
  )

const handedOverSince = (db: AppDatabase, { location_id, opened_at }: Shift): number =>
  sumAmounts(
    db,
    'SELECT sum(counted_cash) AS amount FROM shifts WHERE location_id = ? AND closed_at >= ? AND instr(note, ?) > 0',
    [location_id, opened_at, editionConfig.cash.handOverNote],
  )
