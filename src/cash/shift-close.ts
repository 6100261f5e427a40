import { insertAuditLog } from '../core/audit-log'
import { inTransaction, updateRows } from '../core/database'
import { actIds } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newInvalidError } from '../shared/errors'
import type { AuditAction } from '../shared/labels/activity'
import { insertAccountTransaction, resolvePaymentCashAccountId } from './accounts'
import { countBounds } from './count-bounds'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { insertCashMovement, requireOpenShift, requireShift, type Shift } from './shifts'

/** Closes the user's shift with the cash that was counted in the drawer. */
export function closeOwnShift(context: ServiceContext, countedCash: number, note = ''): Shift {
  requirePermission(context, 'shift.manage')
  if (countedCash < 0) throw newInvalidError('Uang dihitung tidak boleh negatif')
  return inTransaction(context.db, () => {
    const shift = requireOpenShift(context, 'NO_OPEN_SHIFT', 'Tidak ada shift yang terbuka')
    noteWhatTheBooksExplain(context, shift, countedCash)
    return writeShiftClose(context, shift, { auditAction: 'CLOSE', countedCash, noteLines: [note] })
  })
}

/** Moves the expected cash toward the count as far as the books explain it, so that only the rest is booked. */
function noteWhatTheBooksExplain(context: ServiceContext, shift: Shift, countedCash: number): void {
  const expected = expectedCash(computeShiftSummary(context.db, shift))
  const { least, most } = countBounds(context, shift, expected)
  const explained = Math.min(Math.max(countedCash, least), most) - expected
  if (explained === 0) return
  insertCashMovement(context, {
    id: idsOfClose(shift)('cash_movements'),
    shift_id: shift.id,
    type: explained > 0 ? 'IN' : 'OUT',
    amount: Math.abs(explained),
    reason: 'Sudah tercatat di buku kas',
    at: nowIso(),
  })
}

/** Counted on two phones that are offline, a shift still counts once. */
const idsOfClose = (shift: Shift) => actIds(`shift-close|${shift.id}`)

interface ShiftClose {
  auditAction: AuditAction
  /** Left out when nobody counted: the drawer then holds what it should. */
  countedCash?: number
  /** Added to the shift's note. */
  noteLines: readonly string[]
  /** What a difference is called in the cash book. */
  differenceLabel?: string
}

/** Closes an open shift and books what the count found too little or too much. Part of the caller's transaction. */
export function writeShiftClose(
  context: ServiceContext,
  shift: Shift,
  { auditAction, countedCash, noteLines, differenceLabel = 'Selisih kas' }: ShiftClose,
): Shift {
  const { db, user } = context
  const expected = expectedCash(computeShiftSummary(db, shift))
  const counted = countedCash ?? expected
  const now = nowIso()
  const changes = {
    status: 'CLOSED',
    closed_at: now,
    expected_cash: expected,
    counted_cash: counted,
    cash_diff: counted - expected,
    note: [shift.note, ...noteLines.map(line => line.trim())].filter(Boolean).join('\n') || null,
    updated_at: now,
  }
  updateRows(db, 'shifts', changes, 'id = ?', [shift.id])
  if (counted !== expected) bookDifference(context, shift, counted - expected, now, differenceLabel)
  insertAuditLog(db, user.id, auditAction, 'shifts', {
    entityId: shift.id,
    before: { status: 'OPEN' },
    after: changes,
  })
  return requireShift(db, shift.id)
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
