import { type AppDatabase, queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { parseBillPeriod } from '../../shared/bill-periods'
import { expenseCategoryLabel } from '../../shared/labels/cashbook'
import { totalOf } from '../../shared/numbers'
import { fundBalance } from '../ledger/balances'
import { findExpenseMove, returnExpenseMove } from '../ledger/fund-moves'
import { type Arisan, type ArisanRound, isHandedOver, listArisanRounds, roundPeriod } from './arisans'
import { listDepositBills } from './deposits'
import { listPayouts } from './reconcile'

/** What an expense is for that hands a pot over. */
export const HANDOVER = expenseCategoryLabel('SERAH_ARISAN')

/** What an arisan's fund holds of one round. */
export interface Pot {
  /** What its winner got by expenses that name it. It stays with them when their payout is cancelled. */
  passedOn: number
  /** What went into other expenses. */
  spent: number
  /** An open pot was handed over by an expense that the round doesn't know. */
  isGone: boolean
  /** What the fund still holds for the winner of a pot that was handed over. */
  late: number
}

/**
 * By the round's id. Most expenses name no round, so they are read as people mean them: what was bought comes out of the
 * next pot that is handed over, what was handed over by hand out of the first ones. Either counts only as far as the
 * fund lacks it: a circle can have other money there.
 */
export function readPots(db: AppDatabase, arisan: Arisan): Map<string, Pot> {
  const outlays = listOutlays(db, arisan)
  const pots = listRoundMoney(db, arisan, outlays)
  const open = pots.filter(({ round }) => !isHandedOver(round))
  const held = fundBalance(db, arisan.fund_id!) - totalOf(outlays.map(({ loan }) => loan))
  const missing = (due: number, kind: OutlayKind) =>
    Math.max(Math.min(amountOf(outlays, kind, null), due - held), 0)
  const bought = missing(dueOf(pots), 'BOUGHT')
  const byHand = missing(dueOf(open) - bought, 'BY_HAND')
  const late = held - (dueOf(open) - bought - byHand)
  takeFromFirst(open, byHand, bought)
  leaveToLast(
    pots.filter(({ round }) => isHandedOver(round)),
    late,
  )
  return new Map(pots.map(pot => [pot.round.id, pot]))
}

interface RoundMoney extends Pot {
  round: ArisanRound
  /** What the fund owes its winner. */
  due: number
}

const dueOf = (pots: readonly RoundMoney[]): number => totalOf(pots.map(({ due }) => due))

function listRoundMoney(db: AppDatabase, arisan: Arisan, outlays: readonly Outlay[]): RoundMoney[] {
  const rounds = listArisanRounds(db, arisan.id)
  const periods = rounds.map(round => roundPeriod(arisan, round))
  const bills = listDepositBills(db, periods)
  return rounds.map((round, place) => {
    const period = periods[place]
    const collected = totalOf(bills.map(bill => (bill.period === period ? bill.paid_idr : 0)))
    const passedOn = amountOf(outlays, 'PASSED_ON', period)
    // What was cancelled after the payout is the winner's again.
    const spent = Math.min(round.cut_idr, amountOf(outlays, 'BOUGHT', period))
    const kept = Math.max(Math.min(round.cut_idr, arisan.cut_idr), spent)
    const due = Math.max(collected - passedOn - round.payout_idr - kept, 0)
    return { round, passedOn, due, spent, isGone: false, late: 0 }
  })
}

function takeFromFirst(open: readonly RoundMoney[], byHand: number, bought: number): void {
  for (const pot of open) {
    const gone = Math.min(pot.due, byHand)
    byHand -= gone
    pot.isGone = gone > pot.due - gone
    pot.spent = Math.min(pot.due - gone, bought)
    bought -= pot.spent
  }
}

function leaveToLast(handedOver: readonly RoundMoney[], held: number): void {
  for (const pot of [...handedOver].reverse()) {
    pot.late = Math.max(Math.min(pot.due, held), 0)
    held -= pot.late
  }
}

type OutlayKind = 'PASSED_ON' | 'BY_HAND' | 'BOUGHT'

/** An expense from the arisan's fund that is no payout. */
interface Outlay {
  id: string
  kind: OutlayKind
  amount: number
  /** Of the round that has paid for it; none as long as an open one must. */
  period: string | null
  /** What the general fund still lends for it: the deposits hadn't come in yet. */
  loan: number
}

const amountOf = (outlays: readonly Outlay[], kind: OutlayKind, period: string | null): number =>
  totalOf(outlays.map(outlay => (outlay.kind === kind && outlay.period === period ? outlay.amount : 0)))

function listOutlays(db: AppDatabase, arisan: Arisan): Outlay[] {
  const handedOver = new Set(
    listArisanRounds(db, arisan.id)
      .filter(isHandedOver)
      .map(round => roundPeriod(arisan, round)),
  )
  const payouts = listPayouts(db).filter(({ fund_id }) => fund_id === arisan.fund_id)
  const expenses = queryAll<{ id: string; at: string; purpose: string; amount: number; period: string }>(
    db,
    `SELECT e.id, e.at, e.category AS purpose, -l.amount_idr AS amount, l.period
     FROM expenses e CROSS JOIN vivov_cash_links l ON l.expense_id = e.id
     WHERE e.voided_at IS NULL AND l.fund_id = ? AND l.fee_code IS NULL AND l.deleted_at IS NULL`,
    [arisan.fund_id],
  )
  const openLoan = (expenseId: string) => findExpenseMove(db, 'loan', expenseId)?.amount_idr ?? 0
  return expenses.map(({ id, at, purpose, amount, period }) => {
    if (parseBillPeriod(period).kind === 'arisan') return { id, kind: 'PASSED_ON', amount, period, loan: 0 }
    if (purpose === HANDOVER) return { id, kind: 'BY_HAND', amount, period: null, loan: openLoan(id) }
    // Also a payout that was cancelled: made anew, it pays for the same.
    const next = payouts.find(payout => payout.at > at)?.period ?? ''
    return handedOver.has(next)
      ? { id, kind: 'BOUGHT', amount, period: next, loan: 0 }
      : { id, kind: 'BOUGHT', amount, period: null, loan: openLoan(id) }
  })
}

/** The pot that is handed over pays for what was bought before its deposits came in. */
export function returnLoansOfPot(context: ServiceContext, arisan: Arisan, reason: string): void {
  for (const { id, loan } of listOutlays(context.db, arisan))
    if (loan > 0) returnExpenseMove(context, 'loan', id, reason)
}
