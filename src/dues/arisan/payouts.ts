import { cancelBillPayment } from '../../billing/cancel-payment'
import { isPayable, listInvoicePayments, standingPayments, unpaidRest } from '../../billing/invoices'
import { billPaymentIdFor } from '../../billing/receive-payment'
import { resolvePaymentCashAccountId } from '../../cash/accounts'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction } from '../../core/database'
import { newId, stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { parseBillPeriod } from '../../shared/bill-periods'
import { newInvalidError, newNotFoundError } from '../../shared/errors'
import { payMemberInvoices, shareKey } from '../bills/pay-member-invoices'
import { postExpense } from '../cashbook/expenses'
import { insertCashLink, listCashLinks } from '../ledger/cash-links'
import { insertFundMove, returnFundMove } from '../ledger/fund-moves'
import { generalFundId } from '../ledger/funds'
import {
  type Arisan,
  type ArisanSlot,
  arisanFeeCode,
  arisanSlotNames,
  listArisanRounds,
  listArisans,
  loadRoundOfArisan,
  type RoundOfArisan,
  requireNotHandedOver,
  roundPeriod,
  slotMemberIds,
} from './arisans'
import { type DepositBill, listDepositBills } from './deposits'
import { type PayoutRecord, reconcileArisanRounds } from './reconcile'
import { arisanRoundDrawView } from './turns'

const CATEGORY = 'Serah dana arisan'

export interface PayoutPlan {
  winner: ArisanSlot
  /** The winner's open deposits of every round, which are paid out of the pot. */
  owed: DepositBill[]
  /** What came in for the round, with the winner's own deposit where that is deducted. */
  collected: number
  cut: number
  deducted: number
  /** What the winner gets in hand. */
  envelope: number
}

/** The winner gets what came in for this round, never other people's money; what comes later stays in the fund. */
export function planArisanPayout(db: AppDatabase, { arisan, round }: RoundOfArisan): PayoutPlan {
  requireNotHandedOver(round)
  const { winner } = arisanRoundDrawView(db, round.id)
  if (!winner) throw newInvalidError('Putaran ini belum punya pemenang')
  const bills = listBillsOfArisan(db, arisan)
  const owed = bills.filter(bill => isPayable(bill) && slotMemberIds(winner).includes(bill.memberId))
  if (owed.length > 0 && arisan.late_rule === 'TUNDA')
    throw newInvalidError('Pemenang masih punya setoran yang belum dibayar')
  const ofRound = bills.filter(({ period }) => period === roundPeriod(arisan, round))
  const collected = sum(ofRound.map(bill => (owed.includes(bill) ? bill.subtotal_idr : bill.paid_idr)))
  const deducted = sum(owed.map(unpaidRest))
  const envelope = collected - arisan.cut_idr - deducted
  if (envelope < 1) throw newInvalidError('Belum ada setoran yang masuk')
  return { winner, owed, collected, cut: arisan.cut_idr, deducted, envelope }
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0)

const listBillsOfArisan = (db: AppDatabase, arisan: Arisan): DepositBill[] =>
  listDepositBills(
    db,
    listArisanRounds(db, arisan.id).map(round => roundPeriod(arisan, round)),
  )

/** Hands the pot over in cash, as an expense of the arisan's fund; answers the expense's id. */
export function payOutArisanRound(context: ServiceContext, roundId: string): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  const { winner, owed, collected, cut, deducted } = planArisanPayout(db, { arisan, round })
  const amount = collected - cut
  const fundId = arisan.fund_id!
  return inTransaction(db, () => {
    const linkId = newId()
    openDuesAutoShift(context)
    deductDeposits(context, linkId, owed)
    const payee = arisanSlotNames(db, arisan.id).get(winner.id)
    const accountId = resolvePaymentCashAccountId(db, 'CASH')
    const note = `${arisan.name} putaran ${round.no}`
    // The circle has agreed to it beforehand: it needs no receipt and no approval.
    const { id: expenseId } = postExpense(context, { accountId, amount, category: CATEGORY, payee, note })
    const share = {
      id: linkId,
      expenseId,
      fundId,
      feeCode: arisanFeeCode(arisan),
      period: roundPeriod(arisan, round),
    }
    insertCashLink(context, { ...share, amount: -amount })
    const generalId = generalFundId(db)
    if (cut > 0 && generalId && generalId !== fundId) {
      const reason = `Potongan ${arisan.name} putaran ${round.no}`
      insertFundMove(context, {
        id: cutMoveId(expenseId),
        fromId: fundId,
        toId: generalId,
        amount: cut,
        reason,
      })
    }
    const record: PayoutRecord = { slotId: winner.id, cut }
    insertAuditLog(db, user.id, 'VIVOV_ARISAN_PAYOUT', 'expenses', {
      entityId: expenseId,
      after: { ...record, round: round.no, amount, deducted },
    })
    reconcileArisanRounds(db)
    return expenseId
  })
}

const deductionKey = (linkId: string, memberId: string): string => `arisan-potong|${linkId}|${memberId}`

const cutMoveId = (expenseId: string): string => stableIdFromKey(`vivov-arisan-cut|${expenseId}`)

function deductDeposits(context: ServiceContext, linkId: string, owed: readonly DepositBill[]): void {
  for (const memberId of new Set(owed.map(bill => bill.memberId))) {
    const bills = owed.filter(bill => bill.memberId === memberId)
    payMemberInvoices(context, {
      invoiceIds: bills.map(({ id }) => id),
      amount: sum(bills.map(unpaidRest)),
      method: 'CASH',
      key: deductionKey(linkId, memberId),
    })
  }
}

/** Part of cancelling an expense: where it was a payout, all that came with it is undone, and the round is open again. */
export function undoArisanPayout(context: ServiceContext, expenseId: string, reason: string): void {
  const { db } = context
  const share = listCashLinks(db, 'expense_id', expenseId).find(
    ({ period }) => parseBillPeriod(period ?? '').kind === 'arisan',
  )
  if (!share) return
  const arisan = listArisans(db).find(({ fund_id }) => fund_id === share.fund_id)
  if (!arisan) throw newNotFoundError('Arisan')
  const deductions = standingDeductions(db, arisan, share.id)
  if (deductions.length > 0) openDuesAutoShift(context)
  for (const paymentId of deductions) cancelBillPayment(context, paymentId, reason)
  returnFundMove(context, cutMoveId(expenseId), {
    id: stableIdFromKey(`vivov-arisan-cut-back|${expenseId}`),
    reason: 'Potongan arisan dikembalikan (serah dana dibatalkan)',
  })
  reconcileArisanRounds(db)
}

const standingDeductions = (db: AppDatabase, arisan: Arisan, linkId: string): string[] =>
  listBillsOfArisan(db, arisan).flatMap(bill => {
    const paymentId = billPaymentIdFor(shareKey(deductionKey(linkId, bill.memberId), bill.id))
    return standingPayments(listInvoicePayments(db, bill.id)).some(({ id }) => id === paymentId)
      ? paymentId
      : []
  })
