/*
 * Shifts money from one active fund to another without touching a cash account, and asks for the
 * chair's consent when the giving fund holds less than the amount. The checks come first; the move
 * and its audit entry are then written in one transaction.
 */
import type { ApprovalCredentials } from '../../access/approvals'
import { insertAuditLog } from '../../core/audit-log'
import { inTransaction } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { newInvalidError } from '../../shared/errors'
import { rejectUnbrokenNik } from '../../shared/nik'
import { fundBalance } from '../ledger/balances'
import { insertFundMove } from '../ledger/fund-moves'
import { listActiveFunds } from '../ledger/funds'
import { requireChairApproval } from './chair-approval'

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
  // Funds out of use are refused on either side, just like unknown ids.
  if (![fromId, toId].every(id => funds.some(fund => fund.id === id))) throw newInvalidError('Pilih pos dana')
  // A fund can be emptied without consent: 30,000 out of 30,000 passes, 30,001 doesn't. Once the
  // chair agrees, the balance may go below zero.
  const approvedBy =
    fundBalance(db, fromId) < amount
      ? requireChairApproval(context, 'Pindah lebih dari saldo', user.id, credentials)
      : null
  // Trimmed before it is measured, so blanks can't fill up the three letters.
  const reason = typedReason.trim()
  if (amount < 1) throw newInvalidError('Nominal harus lebih dari 0')
  if (fromId === toId) throw newInvalidError('Pos dana asal dan tujuan harus berbeda')
  if (reason.length < 3) throw newInvalidError('Tulis alasan pindah pos dana')
  rejectUnbrokenNik(reason)
  return inTransaction(db, () => {
    const id = insertFundMove(context, { fromId, toId, amount, reason, approvedBy })
    insertAuditLog(db, user.id, 'VIVOV_FUND_MOVE', 'vivov_fund_moves', {
      entityId: id,
      after: { from: fromId, to: toId, amount, approvedBy },
    })
    return id
  })
}
