import { type AppDatabase, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import type { BookedCash } from '../shared/cash-count'
import { totalOf } from '../shared/numbers'
import { accountBalance, type CashAccount, findLocationDrawer } from './accounts'
import { cashWithCollectors } from './cash-box'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { findOpenStaffShift, isAutoDailyDrawer, type Shift } from './shifts'

/** The user's own open shift, as the screen about it shows it. */
export function loadOwnShift(context: ServiceContext) {
  const shift = findOpenStaffShift(context)
  if (!shift) return null
  const summary = computeShiftSummary(context.db, shift)
  return {
    shift,
    summary,
    expectedCash: expectedCash(summary),
    booked: cashOfShift(context, shift),
    canTakeOut: !isCollectorUser(context),
  }
}

/** An officer counts the cash of the shift, or all that lies in the box. */
export function cashOfShift(context: ServiceContext, shift: Shift): BookedCash {
  const { db } = context
  if (isCollectorUser(context)) return cashInPocket([takenInShift(db, shift)])
  const expected = expectedCash(computeShiftSummary(db, shift))
  const drawer = findLocationDrawer(db, shift.location_id)
  return {
    sums: drawer ? [expected, ...cashInBox(db, drawer, shift.location_id)] : [expected],
    elsewhere: {
      label: 'Ada di tempat lain',
      note: 'Bila hanya sebagian ada di tempat lain, tambahkan bagian itu ke hitungan.',
    },
  }
}

/** What a closing has found stands beside the books until it is published, unless they were put right since. */
function cashInBox(db: AppDatabase, drawer: CashAccount, locationId: string): number[] {
  const booked = accountBalance(db, drawer.id) - cashWithCollectors(db, locationId)
  return [booked, booked + foundByClosing(db, drawer)]
}

/**
 * What the last count of a closing found too much in the drawer, or too little: it is booked when the report is
 * published. Behind a later report nothing is booked any more.
 */
const foundByClosing = (db: AppDatabase, drawer: CashAccount): number =>
  queryOne<{ amount: number }>(
    db,
    `SELECT m.value ->> 'amount' - m.value ->> 'sum' AS amount
     FROM vivov_closings c, json_each(iif(json_valid(c.actual_json), c.actual_json, '{}'), '$.measured') m
     WHERE c.status <> 'TERBIT' AND c.deleted_at IS NULL AND m.key = ?
       AND NOT EXISTS (SELECT 1 FROM vivov_closings later WHERE later.location_id = c.location_id AND later.kind = c.kind
         AND later.period > c.period AND later.status = 'TERBIT' AND later.deleted_at IS NULL)
     ORDER BY m.value ->> 'at' DESC LIMIT 1`,
    [drawer.id],
  )?.amount ?? 0

/** Cash that came into a shift, and what its officer brought along: that stands on no account. */
export interface TakenInShift {
  shift: Shift
  taken: number
  brought: number
  /** Came in, and has left again. */
  givenOut: number
}

/** A daily drawer opens with the group's cash of the day before. */
export function takenInShift(db: AppDatabase, shift: Shift): TakenInShift {
  const summary = computeShiftSummary(db, shift)
  const brought = isAutoDailyDrawer(shift) ? 0 : summary.openingCash
  return { shift, taken: expectedCash(summary) - brought, brought, givenOut: summary.cashOut }
}

/** A collector owes what he took in. What he brought along he may hand over with it, or keep. */
export function cashInPocket(shifts: readonly TakenInShift[]): BookedCash {
  const taken = totalOf(shifts.map(shift => shift.taken))
  const brought = shifts.map(shift => shift.brought)
  return {
    sums: [0, totalOf(brought), ...brought].map(own => taken + own),
    elsewhere: {
      label: 'Masih saya pegang',
      note: 'Yang masih dipegang tetap tercatat di Kas saya, dan disetor lain kali.',
    },
  }
}
