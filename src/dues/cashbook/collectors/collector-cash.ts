import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { writeShiftClose } from '../../../cash/shift-close'
import { computeShiftSummary, expectedCash } from '../../../cash/shift-summary'
import { isAutoDailyDrawer, type Shift } from '../../../cash/shifts'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { inTheseBooks } from '../../../group/group-kind'
import { AppError, newInvalidError } from '../../../shared/errors'

/** The cash that an officer carries since the last handover. */
export interface CollectorCash {
  openedAt: string
  amountIdr: number
  paymentCount: number
}

/** None while the officer has no open shift: then every rupiah has been handed over. */
export function cashInHand(context: ServiceContext, userId = context.user.id): CollectorCash | undefined {
  const { db } = context
  const shifts = shiftsInHand(db, userId)
  if (shifts.length === 0) return undefined
  return {
    openedAt: shifts[0].opened_at,
    amountIdr: shifts.reduce((sum, shift) => sum + expectedCash(computeShiftSummary(db, shift)), 0),
    paymentCount: shifts.reduce((sum, shift) => sum + countCashReceipts(db, shift.id), 0),
  }
}

/**
 * The officer gives the cash to the treasurer: both count it, and what is missing or too much goes into the books.
 * The count fills the later shifts first, so that a difference falls to the oldest, which is answered.
 */
export function handOverCash(context: ServiceContext, countedCash: number, note = ''): Shift {
  const { db, user } = context
  if (countedCash < 0) throw newInvalidError('Uang dihitung tidak boleh negatif')
  const { auditAction, handOverNote } = vivovCashModeConfig(db)
  const close = { auditAction, noteLines: [handOverNote, note], differenceLabel: 'Selisih setoran' }
  return inTransaction(db, () => {
    const [oldest, ...later] = shiftsInHand(db, user.id)
    if (!oldest) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada tunai yang dipegang')
    let rest = countedCash
    for (const shift of later) {
      const share = Math.min(rest, expectedCash(computeShiftSummary(db, shift)))
      writeShiftClose(context, shift, { ...close, countedCash: share })
      rest -= share
    }
    return writeShiftClose(context, oldest, { ...close, countedCash: rest })
  })
}

/**
 * The oldest first. Two offline phones each open a shift, but the officer has one pocket. A daily drawer is never
 * added to another: it opens with the cash of the day before.
 */
const shiftsInHand = (db: AppDatabase, userId: string): Shift[] =>
  queryAll<Shift>(
    db,
    `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN' AND ${inTheseBooks(db, 'location_id')} ORDER BY opened_at, id`,
    [userId],
  ).filter((shift, place) => place === 0 || !isAutoDailyDrawer(shift))

const countCashReceipts = (db: AppDatabase, shiftId: string): number =>
  queryOne<{ count: number }>(
    db,
    `SELECT (SELECT count(*) FROM sales s WHERE s.shift_id = ?1 AND s.status = 'COMPLETED'
               AND EXISTS (SELECT 1 FROM payments p WHERE p.sale_id = s.id AND p.method = 'CASH'))
          + (SELECT count(*) FROM cash_movements WHERE shift_id = ?1 AND type = 'IN') AS count`,
    [shiftId],
  )!.count
