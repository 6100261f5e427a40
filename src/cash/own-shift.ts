import type { AppDatabase } from '../core/database'
import { hasPermission, type ServiceContext } from '../core/service-context'
import { isCollectorUser } from '../group/rights'
import { hasUnheardPhone } from '../group/unheard-phones'
import type { BookedCash } from '../shared/cash-count'
import { totalOf } from '../shared/numbers'
import { accountBalance, canLowerOpening, findLocationDrawer, openingIsMissing } from './accounts'
import { cashInBox, foundByClosing, missedByCounts } from './cash-box'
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

/** An officer counts all that lies in the box, or just the cash of the shift. */
export function cashOfShift(context: ServiceContext, shift: Shift): BookedCash {
  const { db } = context
  const ofShift = takenInShift(db, shift)
  const drawer = findLocationDrawer(db, shift.location_id)
  if (isCollectorUser(context) || !drawer) return cashInPocket([ofShift])
  const box = cashInBox(db, shift.location_id, accountBalance(db, drawer.id))
  // Whoever pays more than the shift holds pays out of the box, and may take some of the shift's for it.
  const alone = Math.min(ofShift.taken, box.sum) + ofShift.brought
  return {
    ...box,
    // What a closing has found stands beside the books until it is published, unless they were put right since.
    others: [alone, box.sum + foundByClosing(db, drawer.id)],
    elsewhere: {
      label: 'Ada di tempat lain',
      note: 'Bila hanya sebagian ada di tempat lain, tambahkan bagian itu ke hitungan.',
    },
    openingMissing: openingIsMissing(db)
      ? { canSet: hasPermission(context, 'settings.manage'), missed: missedByCounts(db, drawer.id) }
      : undefined,
    canLowerOpening: canLowerOpening(context, drawer.id),
    unheardPhone: hasUnheardPhone(db),
  }
}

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
    sum: taken + totalOf(brought),
    others: [0, ...brought].map(own => taken + own),
    elsewhere: {
      label: 'Masih saya pegang',
      note:
        'Sudah diserahkan tanpa menekan Setor, atau dibelanjakan? Tambahkan ke hitungan. Belanja dicatat bendahara. ' +
        'Yang masih dipegang tetap tercatat di Kas saya, dan disetor lain kali.',
    },
  }
}
