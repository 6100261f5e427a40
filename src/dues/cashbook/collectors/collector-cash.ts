import { vivovCashModeConfig } from '../../../cash/auto-shifts'
import { cashInPocket, type TakenInShift, takenInShift } from '../../../cash/own-shift'
import { writeShiftClose } from '../../../cash/shift-close'
import { insertCashMovement, isAutoDailyDrawer, type Shift } from '../../../cash/shifts'
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { groupKindWords, inTheseBooks } from '../../../group/group-kind'
import {
  type BookedCash,
  type DifferenceCause,
  readCount,
  requireDifference,
} from '../../../shared/cash-count'
import { AppError, newInvalidError } from '../../../shared/errors'
import { totalOf } from '../../../shared/numbers'

/** The cash that an officer carries since the last handover. */
export interface CollectorCash {
  openedAt: string
  /** What he owes. */
  amountIdr: number
  /** That, with small change of his own beside it. */
  booked: BookedCash
  paymentCount: number
  /** Of those payments, what he no longer carries. */
  givenOut: number
}

/** None while the officer has no open shift: then every rupiah has been handed over. */
export function cashInHand(context: ServiceContext, userId = context.user.id): CollectorCash | undefined {
  const { db } = context
  const shifts = shiftsInHand(db, userId)
  if (shifts.length === 0) return undefined
  return {
    openedAt: shifts[0].shift.opened_at,
    amountIdr: totalOf(shifts.map(({ taken }) => taken)),
    booked: cashInPocket(shifts),
    paymentCount: totalOf(shifts.map(({ shift }) => countCashReceipts(db, shift.id))),
    givenOut: totalOf(shifts.map(shift => shift.givenOut)),
  }
}

/**
 * For whoever cancels a payment whose cash a collector still carries: it leaves his shift, so he is the one to note it
 * anew. After a part was handed over, he carries it as long as he has that much.
 */
export function stillCarriedNote(context: ServiceContext, saleId: string | null): string | undefined {
  const { db, user } = context
  const taken = queryOne<{ userId: string; name: string; cash: number }>(
    db,
    `SELECT u.id AS userId, u.name, sum(p.amount) AS cash
     FROM payments p JOIN sales s ON s.id = p.sale_id JOIN shifts h ON h.id = s.shift_id
       JOIN users u ON u.id = h.user_id JOIN roles r ON r.id = u.role_id
     WHERE p.sale_id = ? AND p.method = 'CASH' AND h.status = 'OPEN' AND r.system_role = ? AND u.id <> ? GROUP BY u.id`,
    [saleId, editionConfig.collector.role, user.id],
  )
  if (!taken || taken.cash > (cashInHand(context, taken.userId)?.amountIdr ?? 0)) return undefined
  const { name } = taken
  const member = groupKindWords(db).member.toLowerCase()
  return `Uangnya masih dipegang ${name}. Salah ${member}? Minta ${name} mencatat ${member} yang benar, supaya setorannya pas.`
}

/** The audit log tells it from cash that leaves a shift because a payment was cancelled. */
const HANDOVER = 'VIVOV_CASH_HANDOVER'

/** Since he handed over a part, or else since the first payment that still stands. */
export const carriesCashSince = (db: AppDatabase, userId: string): string | null =>
  queryOne<{ at: string | null }>(
    db,
    `WITH open AS (SELECT id FROM shifts WHERE user_id = ? AND status = 'OPEN')
     SELECT coalesce(
       (SELECT max(m.at) FROM cash_movements m JOIN audit_logs a ON a.entity = 'cash_movements' AND a.entity_id = m.id
        WHERE m.shift_id IN open AND a.action = '${HANDOVER}'),
       (SELECT min(s.at) FROM sales s JOIN payments p ON p.sale_id = s.id
        WHERE s.shift_id IN open AND s.status = 'COMPLETED' AND p.method = 'CASH'
          AND NOT EXISTS (SELECT 1 FROM refunds WHERE sale_id = s.id))) AS at`,
    [userId],
  )!.at

/**
 * The officer gives the cash to the treasurer: both count it, and what is missing or too much goes into the books. What he
 * still carries stays in his shift.
 * The count fills the later shifts first, so that a difference falls to the oldest, which is answered.
 */
export function handOverCash(
  context: ServiceContext,
  countedCash: number,
  note = '',
  cause?: DifferenceCause,
): Shift {
  const { db, user } = context
  if (countedCash < 0) throw newInvalidError('Uang dihitung tidak boleh negatif')
  const { auditAction, handOverNote } = vivovCashModeConfig(db)
  const close = { auditAction, noteLines: [handOverNote, note], differenceLabel: 'Selisih setoran' }
  return inTransaction(db, () => {
    const shifts = shiftsInHand(db, user.id)
    const [oldest, ...later] = shifts
    if (!oldest) throw new AppError('NO_OPEN_SHIFT', 'Tidak ada tunai yang dipegang')
    const reading = readCount(cashInPocket(shifts), countedCash, cause)
    const rest = { cash: countedCash, difference: requireDifference(reading, 'setoran') }
    const owed = totalOf(shifts.map(({ taken }) => taken))
    if (reading.cause === 'ELSEWHERE' && countedCash < owed) {
      handOverPart(context, shifts, countedCash, [handOverNote, note.trim()].filter(Boolean).join(': '))
      return oldest.shift
    }
    for (const { shift, taken } of later) {
      const cash = Math.min(rest.cash, taken)
      const count = { cash, difference: cash - taken }
      writeShiftClose(context, shift, { ...close, count })
      rest.cash -= count.cash
      rest.difference -= count.difference
    }
    return writeShiftClose(context, oldest.shift, { ...close, count: rest })
  })
}

/** Takes what he gives out of his shifts, which stay open with the rest. */
function handOverPart(
  context: ServiceContext,
  shifts: readonly TakenInShift[],
  countedCash: number,
  reason: string,
): void {
  if (countedCash === 0) throw newInvalidError('Belum ada uang yang disetor')
  let left = countedCash
  for (const { shift, taken } of shifts) {
    const amount = Math.min(left, taken)
    if (amount <= 0) continue
    const movement = { shift_id: shift.id, type: 'OUT', amount, reason, at: nowIso() } as const
    const entityId = insertCashMovement(context, movement)
    const after = { amount, reason }
    insertAuditLog(context.db, context.user.id, HANDOVER, 'cash_movements', { entityId, after })
    left -= amount
  }
}

/**
 * The oldest first. Two offline phones each open a shift, but the officer has one pocket. A daily drawer is never
 * added to another: it opens with the cash of the day before.
 */
const shiftsInHand = (db: AppDatabase, userId: string): TakenInShift[] =>
  queryAll<Shift>(
    db,
    `SELECT * FROM shifts WHERE user_id = ? AND status = 'OPEN' AND ${inTheseBooks(db, 'location_id')} ORDER BY opened_at, id`,
    [userId],
  )
    .filter((shift, place) => place === 0 || !isAutoDailyDrawer(shift))
    .map(shift => takenInShift(db, shift))

const countCashReceipts = (db: AppDatabase, shiftId: string): number =>
  queryOne<{ count: number }>(
    db,
    `SELECT (SELECT count(*) FROM sales s WHERE s.shift_id = ?1 AND s.status = 'COMPLETED'
               AND EXISTS (SELECT 1 FROM payments p WHERE p.sale_id = s.id AND p.method = 'CASH'))
          + (SELECT count(*) FROM cash_movements WHERE shift_id = ?1 AND type = 'IN') AS count`,
    [shiftId],
  )!.count
