import { cancelBillPayment, cancellingNeedsShift } from '../../billing/cancel-payment'
import {
  isPayable,
  listInvoicePayments,
  requireBillPayment,
  standingPayments,
  unpaidRest,
} from '../../billing/invoices'
import { billPaymentIdFor } from '../../billing/receive-payment'
import { type CashAccount, requireActiveCashAccount, resolvePaymentCashAccountId } from '../../cash/accounts'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { findOpenStaffShift } from '../../cash/shifts'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction } from '../../core/database'
import { newId } from '../../core/ids'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { requireNotCollectorForOutflow } from '../../group/rights'
import { parseBillPeriod } from '../../shared/bill-periods'
import { AppError, newInvalidError, newNotFoundError } from '../../shared/errors'
import { arisanTexts } from '../../shared/labels/arisan'
import { totalOf } from '../../shared/numbers'
import { payMemberInvoices, shareKey } from '../bills/pay-member-invoices'
import { postExpense } from '../cashbook/expenses'
import { type BalanceLine, computeVivovBalances } from '../ledger/balances'
import { insertCashLink, listCashLinks } from '../ledger/cash-links'
import { expenseMoveId, insertFundMove, returnExpenseMove } from '../ledger/fund-moves'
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
import { type DepositBill, depositsByAccount, listDepositBills } from './deposits'
import { HANDOVER, type Pot, readPots, returnLoansOfPot } from './pots'
import { type PayoutRecord, reconcileArisanRounds } from './reconcile'
import { arisanRoundDrawView } from './turns'

export interface PayoutPlan extends Pick<Pot, 'passedOn' | 'spent'> {
  winner: ArisanSlot
  /** The winner's open deposits of every round, which are paid out of the pot. */
  owed: DepositBill[]
  /** What came in for the round, with the winner's own deposit where that is deducted. */
  collected: number
  /** What the group still keeps of it: what was bought counts as that. */
  cut: number
  deducted: number
  /** What the winner gets in hand. */
  envelope: number
  accounts: BalanceLine[]
  /** The one that holds the deposits, from which the pot is paid unless somebody chooses another. */
  accountId: string
}

/** The winner gets what came in for this round, never other people's money; what comes later stays in the fund. */
export function planArisanPayout(db: AppDatabase, { arisan, round }: RoundOfArisan): PayoutPlan {
  requireNotHandedOver(round)
  const { winner } = arisanRoundDrawView(db, round.id)
  if (!winner) throw newInvalidError('Putaran ini belum punya pemenang')
  const bills = listBillsOfArisan(db, arisan)
  const isOwed = (bill: DepositBill) =>
    isPayable(bill) && !bill.isOfFormer && slotMemberIds(winner).includes(bill.memberId)
  const owed = bills.filter(isOwed)
  if (owed.length > 0 && arisan.late_rule === 'TUNDA')
    throw newInvalidError('Pemenang masih punya setoran yang belum dibayar')
  const ofRound = bills.filter(({ period }) => period === roundPeriod(arisan, round))
  const collected = totalOf(ofRound.map(bill => (owed.includes(bill) ? bill.subtotal_idr : bill.paid_idr)))
  const { passedOn, spent, isGone } = readPots(db, arisan).get(round.id)!
  const cut = Math.max(arisan.cut_idr - spent, 0)
  const deducted = totalOf(owed.map(unpaidRest))
  const envelope = collected - passedOn - spent - cut - deducted
  if (isGone || (spent > 0 && envelope < 1)) throw newInvalidError(arisanTexts.potIsGone)
  if (envelope < 1) throw newInvalidError('Belum ada setoran yang masuk')
  const { accounts } = computeVivovBalances(db)
  const accountId = accountOfPot(accounts, depositsByAccount(db, ofRound), envelope)
  return { winner, owed, collected, passedOn, spent, cut, deducted, envelope, accounts, accountId }
}

/** Where most of the deposits came in, of the accounts that can pay: some were emptied by a transfer since. */
function accountOfPot(
  accounts: readonly BalanceLine[],
  deposits: ReadonlyMap<string, number>,
  envelope: number,
): string {
  const received = ({ id }: BalanceLine) => deposits.get(id) ?? 0
  const byDeposits = [...accounts].sort((a, b) => received(b) - received(a))
  return (byDeposits.find(({ balance }) => balance >= envelope) ?? byDeposits[0]).id
}

const listBillsOfArisan = (db: AppDatabase, arisan: Arisan): DepositBill[] =>
  listDepositBills(
    db,
    listArisanRounds(db, arisan.id).map(round => roundPeriod(arisan, round)),
  )

/** Hands the pot over, as an expense of the arisan's fund; answers the expense's id. */
export function payOutArisanRound(
  context: ServiceContext,
  roundId: string,
  chosenAccountId?: string,
): string {
  const { db, user } = context
  requireNotCollectorForOutflow(context)
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  const plan = planArisanPayout(db, { arisan, round })
  const { winner, owed, spent, cut, deducted, envelope } = plan
  const account = requirePayingAccount(db, plan, chosenAccountId)
  const amount = envelope + deducted
  const fundId = arisan.fund_id!
  return inTransaction(db, () => {
    const linkId = newId()
    if (account.type === 'CASH_DRAWER') openDuesAutoShift(context)
    deductDeposits(context, linkId, owed, account)
    const payee = arisanSlotNames(db, arisan.id).get(winner.id)
    const note = `${arisan.name} putaran ${round.no}`
    // The circle has agreed to it beforehand: it needs no receipt and no approval.
    const { id: expenseId } = postExpense(context, {
      accountId: account.id,
      amount,
      category: HANDOVER,
      payee,
      note,
    })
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
        id: expenseMoveId('arisanCut', expenseId),
        fromId: fundId,
        toId: generalId,
        amount: cut,
        reason,
      })
    }
    returnLoansOfPot(context, arisan, `Pinjaman dikembalikan (serah dana ${note})`)
    const record: PayoutRecord = { slotId: winner.id, cut: spent + cut }
    insertAuditLog(db, user.id, 'VIVOV_ARISAN_PAYOUT', 'expenses', {
      entityId: expenseId,
      after: { ...record, round: round.no, amount, deducted },
    })
    reconcileArisanRounds(db)
    return expenseId
  })
}

/** Only of the arisan's own books: elsewhere its pot would be paid from another group's money. */
function requirePayingAccount(
  db: AppDatabase,
  { accounts, accountId }: PayoutPlan,
  chosenId = accountId,
): CashAccount {
  if (!accounts.some(({ id }) => id === chosenId)) throw newInvalidError('Pilih akun kas')
  return requireActiveCashAccount(db, chosenId)
}

const deductionKey = (linkId: string, memberId: string): string => `arisan-potong|${linkId}|${memberId}`

/**
 * The money never leaves the account from which the pot is paid. An open shift must hear of it as cash, since it gives
 * the whole pot.
 */
function deductDeposits(
  context: ServiceContext,
  linkId: string,
  owed: readonly DepositBill[],
  { id: accountId }: CashAccount,
): void {
  const isInShift =
    findOpenStaffShift(context) !== undefined && accountId === resolvePaymentCashAccountId(context.db, 'CASH')
  const how = isInShift ? { method: 'CASH' } : { method: 'TRANSFER', accountId }
  for (const memberId of new Set(owed.map(bill => bill.memberId))) {
    const bills = owed.filter(bill => bill.memberId === memberId)
    payMemberInvoices(context, {
      invoiceIds: bills.map(({ id }) => id),
      amount: totalOf(bills.map(unpaidRest)),
      ...how,
      key: deductionKey(linkId, memberId),
    })
  }
}

const depositsWereDeducted =
  'Setoran pemenang ikut dipotong dari dana ini. Pemilik atau admin bisa membatalkannya.'

const mayUndoDeductions = (context: ServiceContext): boolean => hasPermission(context, 'settings.manage')

/** Part of cancelling an expense: where it was a payout, all that came with it is undone, and the round is open again. */
export function undoArisanPayout(context: ServiceContext, expenseId: string, reason: string): void {
  const { db } = context
  const share = findPotShare(db, expenseId)
  if (!share) return
  const arisan = listArisans(db).find(({ fund_id }) => fund_id === share.fund_id)
  if (!arisan) throw newNotFoundError('Arisan')
  const deductions = standingDeductions(db, arisan, share.id)
  if (deductions.length > 0) {
    if (!mayUndoDeductions(context)) throw new AppError('FORBIDDEN', depositsWereDeducted)
    openDuesAutoShift(context)
  }
  for (const paymentId of deductions) cancelBillPayment(context, paymentId, reason)
  const cutReturned = 'Potongan arisan dikembalikan (serah dana dibatalkan)'
  returnExpenseMove(context, 'arisanCut', expenseId, cutReturned)
  reconcileArisanRounds(db)
}

/**
 * Whether an officer has to open a shift before that: what the winner owed was cash of one that is closed. Who may not undo
 * it would open one in vain.
 */
export function undoingNeedsShift(context: ServiceContext, expenseId: string): boolean {
  const { db } = context
  if (!mayUndoDeductions(context)) return false
  const share = findPotShare(db, expenseId)
  const arisan = share && listArisans(db).find(({ fund_id }) => fund_id === share.fund_id)
  if (!arisan) return false
  return standingDeductions(db, arisan, share.id).some(id =>
    cancellingNeedsShift(context, requireBillPayment(db, id)),
  )
}

/** What the expense took out of an arisan's fund; nothing where it is no payout. */
const findPotShare = (db: AppDatabase, expenseId: string) =>
  listCashLinks(db, 'expense_id', expenseId).find(
    ({ period }) => parseBillPeriod(period ?? '').kind === 'arisan',
  )

const standingDeductions = (db: AppDatabase, arisan: Arisan, linkId: string): string[] =>
  listBillsOfArisan(db, arisan).flatMap(bill => {
    const paymentId = billPaymentIdFor(shareKey(deductionKey(linkId, bill.memberId), bill.id))
    return standingPayments(listInvoicePayments(db, bill.id)).some(({ id }) => id === paymentId)
      ? paymentId
      : []
  })
