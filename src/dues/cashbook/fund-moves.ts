import type { ApprovalCredentials } from '../../access/approvals'
import { insertAuditLog } from '../../core/audit-log'
import { insertRow, inTransaction } from '../../core/database'
import { newId } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { fundBalance } from '../ledger/balances'
import { listActiveFunds } from '../ledger/funds'
import { requireChairApproval } from './chair-approval'

interface NewFundMove {
  /** A fixed one where two phones may make the same move. */
  id?: string
  fromId: string
  toId: string
  amount: number
  reason: string
  approvedBy?: string | null
}

/** Passes a share from one fund to another; no money changes its place. */
export function insertFundMove(
  { db, user }: ServiceContext,
  { id = newId(), fromId, toId, amount, reason, approvedBy }: NewFundMove,
): string {
  const now = nowIso()
  insertRow(db, 'vivov_fund_moves', {
    id,
    from_fund_id: fromId,
    to_fund_id: toId,
    amount_idr: amount,
    reason,
    approved_by: approvedBy,
    user_id: user.id,
    device_code: activeDeviceCode(db),
    at: now,
    created_at: now,
    updated_at: now,
  })
  return id
}

export interface FundMoveInput {
  fromId: string
  toId: string
  amount: number
  reason: string
  /** The chair's, where the fund that gives holds too little. */
  credentials?: ApprovalCredentials
}

export function moveBetweenFunds(
  context: ServiceContext,
  { fromId, toId, amount, reason: typedReason, credentials }: FundMoveInput,
): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const funds = listActiveFunds(db)
  if (![fromId, toId].every(id => funds.some(fund => fund.id === id))) throw newInvalidError('Pilih pos dana')
  const approvedBy =
    fundBalance(db, fromId) < amount
      ? requireChairApproval(context, 'Pindah lebih dari saldo', user.id, credentials)
      : null
  const reason = typedReason.trim()
  if (amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  if (fromId === toId) throw newInvalidError('Pos dana asal dan tujuan harus berbeda')
  if (reason.length < 3) throw newInvalidError('Tulis alasan pindah pos dana')
  return inTransaction(db, () => {
    const id = insertFundMove(context, { fromId, toId, amount, reason, approvedBy })
    insertAuditLog(db, user.id, 'VIVOV_FUND_MOVE', 'vivov_fund_moves', {
      entityId: id,
      after: { from: fromId, to: toId, amount, approvedBy },
    })
    return id
  })
}
