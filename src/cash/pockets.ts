import type { AppDatabase } from '../core/database'
import { totalOf } from '../shared/numbers'
import type { CashAccount } from './accounts'
import { listMovesBesideShifts } from './beside-shifts'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { isAutoDailyDrawer, type Shift } from './shifts'
import { listUncountedShifts } from './uncounted-shifts'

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

/** What an officer carries of the drawer's cash. */
export interface Pocket {
  officer: string
  isCollectors: boolean
  taken: number
  /** Small change that he took out of the box. */
  brought: number
}

/**
 * The pockets of all officers, now or before an instant. Nobody knows how much of the cash that he never counted an
 * officer has put into the box. So they are answered several times over: with the cash of open shifts, then with that of
 * one more earlier day each.
 */
export function listPockets(
  db: AppDatabase,
  drawer: CashAccount,
  locationId: string,
  before?: string,
): Pocket[][] {
  const shifts = listUncountedShifts(db, locationId, before)
  const paid = listMovesBesideShifts(db, drawer, 'OUT', shifts.at(-1)?.opened_at ?? '~', before)
  const officers = [...new Set(shifts.map(shift => shift.user_id))]
  const days = ['~', ...shifts.filter(shift => !shift.is_open).map(shift => shift.opened_at)]
  return days.map(day =>
    officers.map(officer => {
      const his = shifts.filter(shift => shift.user_id === officer)
      const kept = his.filter(shift => shift.is_open || shift.opened_at >= day)
      const since = kept.at(-1)?.opened_at ?? '~'
      const paidSince = paid.filter(({ user_id, at }) => user_id === officer && at >= since)
      // What the later of these shifts lacked came out of the earlier.
      const lacked = kept.slice(0, -1).map(shift => shift.from_earlier)
      return {
        officer,
        isCollectors: his[0].is_collectors === 1,
        taken:
          totalOf(kept.map(shift => shift.taken)) -
          totalOf(lacked) -
          totalOf(paidSince.map(({ amount }) => amount)),
        brought: totalOf(kept.map(shift => shift.brought)),
      }
    }),
  )
}
