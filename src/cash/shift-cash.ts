import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { type AppDatabase, inTransaction } from '../core/database'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { refuseCollectorOutflow } from '../group/rights'
import { newInvalidError } from '../shared/errors'
import { formatRupiah } from '../shared/money'
import {
  type CashDirection,
  ensureLocationDrawerAccount,
  insertAccountTransaction,
  resolvePaymentCashAccountId,
} from './accounts'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { findOpenStaffShift, insertCashMovement, requireOpenShift, requireShift, type Shift } from './shifts'

export interface CashMovementInput {
  type: CashDirection
  amount: number
  reason: string
}

/** Cash put into the drawer, such as small change, or taken out of it; answers the movement's id. */
export function recordCashMovement(
  context: ServiceContext,
  { type, amount, reason }: CashMovementInput,
): string {
  const { db, user } = context
  requirePermission(context, 'shift.manage')
  if (type === 'OUT') refuseCollectorOutflow(context)
  if (amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  const note = reason.trim()
  if (note === '') throw newInvalidError('Alasan wajib diisi')
  if (type === 'OUT') refuseWhatTheChairApproves(amount)
  return inTransaction(db, () => {
    const shift = requireOpenShift(context, 'NO_OPEN_SHIFT', 'Buka shift terlebih dahulu')
    if (type === 'OUT' && amount > expectedCash(computeShiftSummary(db, shift)))
      throw newInvalidError('Nominal kas keluar melebihi saldo kas di laci')
    const at = nowIso()
    const id = insertCashMovement(context, { shift_id: shift.id, type, amount, reason: note, at })
    const action = type === 'IN' ? 'CASH_IN' : 'CASH_OUT'
    insertAccountTransaction(db, {
      account_id: resolvePaymentCashAccountId(db, 'CASH'),
      at,
      direction: type,
      amount,
      category: action,
      ref_type: 'cash_movement',
      ref_id: id,
      note,
      user_id: user.id,
    })
    insertAuditLog(db, user.id, action, 'cash_movements', {
      entityId: id,
      after: { type, amount, reason: note },
    })
    return id
  })
}

/** Such a sum is an expense, which the chair approves. */
function refuseWhatTheChairApproves(amount: number): void {
  const { approvalAtIdr } = editionConfig.defaults
  if (amount >= approvalAtIdr)
    throw newInvalidError(
      `Kas keluar mulai ${formatRupiah(approvalAtIdr)} perlu disetujui Ketua. Catat lewat "Uang keluar" di tab Kas.`,
    )
}

/**
 * The shift, when it holds so much cash. What it doesn't hold comes from earlier days, which were counted already:
 * taken from the shift, it would leave less than nothing, and the next count would book the money again.
 */
export const shiftHolding = (db: AppDatabase, shift: Shift | undefined, cash: number): Shift | undefined =>
  shift && cash <= expectedCash(computeShiftSummary(db, shift)) ? shift : undefined

/**
 * Lets the user's open shift know that cash left its drawer with an account transaction. Answers the shift, or nothing
 * when the money touches no drawer of his, or is more than his shift holds and so comes from earlier days.
 */
export function takeCashFromShift(
  context: ServiceContext,
  accountId: string,
  movement: { amount: number; reason: string; at: string },
): string | undefined {
  const { db } = context
  const shift = shiftHolding(db, findOpenStaffShift(context), movement.amount)
  if (!shift || ensureLocationDrawerAccount(db, shift.location_id) !== accountId) return undefined
  insertCashMovement(context, { ...movement, type: 'OUT', shift_id: shift.id })
  return shift.id
}

/**
 * Runs what takes cash out of a shift whether it holds that much or not, as a void does. What the shift lacks has come
 * from earlier days: a movement brings it in, so that the shift never expects less than nothing.
 */
export function takingBackFromShift(
  context: ServiceContext,
  shiftId: string,
  { id, reason, at }: { id: string; reason: string; at: string },
  takeBack: () => void,
): void {
  const { db } = context
  const shift = requireShift(db, shiftId)
  const held = () => expectedCash(computeShiftSummary(db, shift))
  const least = Math.min(0, held())
  takeBack()
  const amount = least - held()
  if (amount <= 0) return
  const movement = { id, amount, at, reason: `${reason} (dari kas hari sebelumnya)` }
  insertCashMovement(context, { ...movement, type: 'IN', shift_id: shiftId })
}
