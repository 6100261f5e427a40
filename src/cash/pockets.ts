import type { AppDatabase } from '../core/database'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { isAutoDailyDrawer, type Shift } from './shifts'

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

export const totalOf = (amounts: readonly number[]): number =>
  amounts.reduce((total, amount) => total + amount, 0)
