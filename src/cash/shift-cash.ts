import { insertAuditLog } from '../core/audit-log'
import { editionConfig } from '../core/config'
import { inTransaction } from '../core/database'
import { newId, stableIdFromKey } from '../core/ids'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { refuseCollectorOutflow } from '../group/rights'
import { largestSum } from '../shared/cash-count'
import { newInvalidError } from '../shared/errors'
import { formatRupiah } from '../shared/money'
import {
  type CashDirection,
  ensureLocationDrawerAccount,
  insertAccountTransaction,
  resolvePaymentCashAccountId,
} from './accounts'
import { cashOfShift } from './own-shift'
import { computeShiftSummary, expectedCash } from './shift-summary'
import {
  findOpenStaffShift,
  insertCashMovement,
  isAutoDailyDrawer,
  requireOpenShift,
  requireShift,
  type Shift,
} from './shifts'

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
    if (type === 'OUT' && amount > largestSum(cashOfShift(context, shift)))
      throw newInvalidError('Nominal kas keluar melebihi saldo kas di laci')
    const at = nowIso()
    const id = newId()
    takingBackFromShift(context, shift, { recordId: id, reason: note, at }, () =>
      insertCashMovement(context, { id, shift_id: shift.id, type, amount, reason: note, at }),
    )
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
 * Lets the user's open shift know that cash left its drawer with an account transaction. Answers the shift, or nothing
 * when the money touches no drawer of his, or is more than his shift holds and so comes from earlier days.
 */
export function takeCashFromShift(
  context: ServiceContext,
  accountId: string,
  movement: { amount: number; reason: string; at: string },
): string | undefined {
  const { db } = context
  const shift = findOpenStaffShift(context)
  if (!shift || movement.amount > expectedCash(computeShiftSummary(db, shift))) return undefined
  if (ensureLocationDrawerAccount(db, shift.location_id) !== accountId) return undefined
  insertCashMovement(context, { ...movement, type: 'OUT', shift_id: shift.id })
  return shift.id
}

/** In the reason of a movement that brings cash of earlier days into a shift. */
const fromEarlierDays = 'dari kas hari sebelumnya'

/**
 * Runs what takes cash back out of a shift, whether it holds that much or not. What the shift lacks has come from
 * earlier days: a movement brings it in, so that the shift never expects less than the change with which it began.
 * Without a shift all of it does. `recordId` names what is taken back.
 */
export function takingBackFromShift(
  context: ServiceContext,
  shift: Pick<Shift, 'id'> | undefined,
  { recordId, reason, at }: { recordId: string; reason: string; at: string },
  takeBack: () => void,
): void {
  if (!shift) {
    takeBack()
    return
  }
  const { db } = context
  const stored = requireShift(db, shift.id)
  const held = () => expectedCash(computeShiftSummary(db, stored))
  const before = held()
  takeBack()
  const after = held()
  if (after >= Math.min(0, before)) return
  const change = isAutoDailyDrawer(stored) ? 0 : stored.opening_cash
  const amount = Math.min(change, before) - after
  insertCashMovement(context, {
    id: shortfallId(recordId),
    shift_id: shift.id,
    type: 'IN',
    amount,
    reason: `${reason} (${fromEarlierDays})`,
    at,
  })
}

/** Of the movement that brings in what a shift lacked when the record was taken back. */
export const shortfallId = (recordId: string): string => stableIdFromKey(`void-shortfall|${recordId}`)
