import { insertAuditLog } from '../core/audit-log'
import { inTransaction, updateRows } from '../core/database'
import { actIds } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { isCollectorUser } from '../group/rights'
import { type DifferenceCause, readCount, requireDifference } from '../shared/cash-count'
import { newInvalidError } from '../shared/errors'
import type { AuditAction } from '../shared/labels/activity'
import { insertAccountTransaction, resolvePaymentCashAccountId } from './accounts'
import { cashOfShift } from './own-shift'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { insertCashMovement, requireOpenShift, requireShift, type Shift } from './shifts'

/** Closes the user's shift with the cash that was counted in the drawer. */
export function closeOwnShift(
  context: ServiceContext,
  countedCash: number,
  note = '',
  cause?: DifferenceCause,
): Shift {
  requirePermission(context, 'shift.manage')
  if (countedCash < 0) throw newInvalidError('Uang dihitung tidak boleh negatif')
  return inTransaction(context.db, () => {
    const shift = requireOpenShift(context, 'NO_OPEN_SHIFT', 'Tidak ada shift yang terbuka')
    const reading = readCount(cashOfShift(context, shift), countedCash, cause)
    const count = { cash: countedCash, difference: requireDifference(reading, 'uang di laci') }
    return writeShiftClose(context, shift, { auditAction: 'CLOSE', count, noteLines: [note] })
  })
}

interface ShiftClose {
  auditAction: AuditAction
  /** Left out when nobody counted: the drawer then holds what it should. */
  count?: {
    cash: number
    /** What of it the books can't explain. */
    difference: number
  }
  /** Added to the shift's note. */
  noteLines: readonly string[]
  /** What a difference is called in the cash book. */
  differenceLabel?: string
}

/** Closes an open shift and books what the count found too little or too much. Part of the caller's transaction. */
export function writeShiftClose(
  context: ServiceContext,
  shift: Shift,
  { auditAction, count, noteLines, differenceLabel = 'Selisih kas' }: ShiftClose,
): Shift {
  const { db, user } = context
  const recorded = expectedCash(computeShiftSummary(db, shift))
  const { cash, difference } = count ?? { cash: recorded, difference: 0 }
  const now = nowIso()
  noteWhatIsNoDifference(context, shift, cash - difference - recorded, now)
  const changes = {
    status: 'CLOSED',
    closed_at: now,
    expected_cash: cash - difference,
    counted_cash: cash,
    cash_diff: difference,
    note: [shift.note, ...noteLines.map(line => line.trim())].filter(Boolean).join('\n') || null,
    updated_at: now,
  }
  updateRows(db, 'shifts', changes, 'id = ?', [shift.id])
  if (difference !== 0) bookDifference(context, shift, difference, now, differenceLabel)
  insertAuditLog(db, user.id, auditAction, 'shifts', {
    entityId: shift.id,
    before: { status: 'OPEN' },
    after: changes,
  })
  return requireShift(db, shift.id)
}

/** Counted on two phones that are offline, a shift still counts once. */
const idsOfClose = (shift: Shift) => actIds(`shift-close|${shift.id}`)

/** Moves what the shift should hold to what was counted, so that only the difference is left. */
function noteWhatIsNoDifference(context: ServiceContext, shift: Shift, explained: number, at: string): void {
  if (explained === 0) return
  insertCashMovement(context, {
    id: idsOfClose(shift)('cash_movements'),
    shift_id: shift.id,
    type: explained > 0 ? 'IN' : 'OUT',
    amount: Math.abs(explained),
    reason: isCollectorUser(context) ? 'Modal awal penagih' : 'Di luar shift ini',
    at,
  })
}

function bookDifference(
  { db, user }: ServiceContext,
  shift: Shift,
  difference: number,
  at: string,
  label: string,
): void {
  const short = difference < 0
  insertAccountTransaction(db, {
    id: idsOfClose(shift)('account_transactions'),
    account_id: resolvePaymentCashAccountId(db, 'CASH'),
    at,
    direction: short ? 'OUT' : 'IN',
    amount: Math.abs(difference),
    category: short ? 'OTHER_OUT' : 'OTHER_IN',
    ref_type: 'shift_close',
    ref_id: shift.id,
    note: `${label} ${shift.number} ${short ? '(kurang)' : '(lebih)'}`,
    user_id: user.id,
  })
}
