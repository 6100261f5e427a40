import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { writeShiftClose } from '../../../cash/shift-close'
import { computeShiftSummary, expectedCash } from '../../../cash/shift-summary'
import type { Shift } from '../../../cash/shifts'
import { type AppDatabase, inTransaction, queryOne } from '../../../core/database'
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
  const shift = oldestOpenShift(db, userId)
  return (
    shift && {
      openedAt: shift.opened_at,
      amountIdr: expectedCash(computeShiftSummary(db, shift)),
      paymentCount: countCashReceipts(db, shift.id),
    }
  )
}

/** The officer gives the cash to the treasurer: both count it, and what is missing or too much goes into the books. */
export function handOverCash(context: ServiceContext, countedCash: number, note = ''): Shift {
  const { db, user } = context
  if (countedCash < 0) throw newInvalidError('Uang dihitung tidak boleh negatif')
  return inTransaction(db, () => {
    const shift = oldestOpenShift(db, user.id)
    if (!shift) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada tunai yang dipegang')
    const { auditAction, handOverNote } = vivovCashModeConfig(db)
    return writeShiftClose(context, shift, {
      auditAction,
      countedCash,
      noteLines: [handOverNote, note],
      differenceLabel: 'Selisih setoran',
    })
  })
}

const oldestOpenShift = (db: AppDatabase, userId: string): Shift | undefined =>
  queryOne<Shift>(
    db,
    `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN' AND ${inTheseBooks(db, 'location_id')} ORDER BY opened_at, id LIMIT 1`,
    [userId],
  )

const countCashReceipts = (db: AppDatabase, shiftId: string): number =>
  queryOne<{ count: number }>(
    db,
    `SELECT (SELECT count(*) FROM sales s WHERE s.shift_id = ?1 AND s.status = 'COMPLETED'
               AND EXISTS (SELECT 1 FROM payments p WHERE p.sale_id = s.id AND p.method = 'CASH'))
          + (SELECT count(*) FROM cash_movements WHERE shift_id = ?1 AND type = 'IN') AS count`,
    [shiftId],
  )!.count
