/*
 * Answers what the screens around one arisan round ask: its page, the result of a draw, and the
 * question before the pot is handed over. Each answer starts from loadRoundOfArisan, which gives
 * the round together with its arisan, and tells slots through slotViewer, so that names or codes
 * depend on the officer. The page takes its winner, possible winners and draws from loadTurn and
 * leaves parts empty where rights are missing, whereas the payout question begins with a check
 * that can refuse.
 */
import { unpaidRest } from '../../../billing/invoices'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import {
  canManageVivov,
  canSeeFinance,
  canTakeDues,
  requireNotCollectorForOutflow,
} from '../../../group/rights'
import { parseJsonList } from '../../../shared/json'
import { compareNatural } from '../../../shared/text'
import { queryDuesInvoiceRows } from '../../bills/dues-invoices'
import { payerLabel } from '../../bills/kit-invoices'
import {
  isHandedOver,
  listArisanRounds,
  listArisanSlots,
  loadRoundOfArisan,
  type RoundOfArisan,
  roundPeriod,
} from '../arisans'
import { listDepositBills } from '../deposits'
import { planArisanPayout } from '../payouts'
import { readPots } from '../pots'
import { listPayouts, payoutsOfRound } from '../reconcile'
import { arisanRoundDrawView, arisanTurns, isDrawnByHand, listArisanDraws } from '../turns'
import { slotViewer } from './arisan-pages'

export function loadRoundPage(context: ServiceContext, roundId: string) {
  const { db } = context
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  const period = roundPeriod(arisan, round)
  // Billed, settled and collected come from these bills whatever the officer's rights. A bill
  // counts as settled once its rest is 0 or less: with two bills of 50,000 and one paid in full,
  // the page tells 2 billed, 1 settled and 50,000 collected.
  const bills = listDepositBills(db, [period])
  // Without the right to see finance there is no pot, and so neither `spent` nor `late` in the
  // answer.
  const pot = canSeeFinance(context) ? readPots(db, arisan).get(roundId) : undefined
  const canManage = canManageVivov(context)
  const operates = hasPermission(context, 'services.operate')
  return {
    title: `${arisan.name} · Putaran ${round.no}`,
    meetOn: round.meet_on,
    order: arisan.order_mode,
    isDrawnByHand: isDrawnByHand(db, { arisan, round }),
    payout: isHandedOver(round) ? round.payout_idr : undefined,
    /** More than one when two offline phones handed the round over. */
    expenses: canSeeFinance(context)
      ? payoutsOfRound(listPayouts(db), arisan, round).filter(({ voided_at }) => !voided_at)
      : [],
    billed: bills.length,
    settled: bills.filter(bill => unpaidRest(bill) <= 0).length,
    collected: bills.reduce((sum, bill) => sum + bill.paid_idr, 0),
    spent: pot?.spent,
    deposits: operates ? listDeposits(context, period) : [],
    /** For the expense by which the winner gets it. */
    late: pot?.late ? { amount: pot.late, fundId: arisan.fund_id, period } : undefined,
    ...loadTurn(context, { arisan, round }),
    canManage,
    canBill: canManage && operates,
    canTakeMoney: canTakeDues(context),
  }
}

/**
 * The plus before `i.status` doesn't change what matches; in SQLite it keeps that condition from
 * being used with an index, which leaves the search to the period.
 */
const listDeposits = (context: ServiceContext, period: string) =>
  queryDuesInvoiceRows(context, "i.period = ? AND +i.status IN ('ISSUED', 'PART', 'PAID')", [period])
    .sort((a, b) => compareNatural(a.memberCode, b.memberCode))
    .map(({ invoice, memberId, memberCode, name }) => ({
      billId: invoice.id,
      memberId,
      code: memberCode,
      label: payerLabel(memberCode, name),
      amount: invoice.subtotal_idr,
      rest: unpaidRest(invoice),
    }))

function loadTurn(context: ServiceContext, { arisan, round }: RoundOfArisan) {
  const { db } = context
  const shown = slotViewer(context, arisan.id)
  const slots = listArisanSlots(db, arisan.id)
  const turns = arisanTurns(db, arisan)
  // Undefined while the round has no turn. Then `alsoPaidIn` is empty and only slots without a
  // turn can be chosen.
  const winner = turns.get(round.id)
  const rounds = listArisanRounds(db, arisan.id)
  return {
    winner: winner && shown(winner),
    /** The numbers of other rounds that were handed over to the same slot, by another offline phone. */
    alsoPaidIn: rounds.flatMap(({ id, no }) =>
      id !== round.id && winner && turns.get(id)?.id === winner.id ? no : [],
    ),
    /** To whom the turn can be given: a slot without one, or in exchange for a turn that isn't paid yet. */
    choices: slots.flatMap(slot => {
      const its = rounds.find(({ id }) => turns.get(id)?.id === slot.id)
      // A slot with a turn is offered only for an exchange: this round needs a winner to give in
      // return, and the other round must not be handed over. If slot 1 has round 2 and slot 3 has
      // the unpaid round 5, round 2 offers slot 3 with `round` 5; without a winner in round 2,
      // slot 3 is left out.
      if (its && (!winner || its.id === round.id || isHandedOver(its))) return []
      return { ...shown(slot), round: its?.no }
    }),
    draws: listArisanDraws(db, round.id).flatMap(({ id, kind, slot_id, at, reason }) => {
      // A draw whose slot isn't among the arisan's slots is dropped from the list.
      const slot = slots.find(listed => listed.id === slot_id)
      return slot ? { id, kind, at, reason, slot: shown(slot) } : []
    }),
  }
}

/** What the page after a draw shows to everybody in the room. */
export function loadDrawWinner(context: ServiceContext, roundId: string) {
  const { db } = context
  const { arisan, round } = loadRoundOfArisan(db, roundId)
  const { winner } = arisanRoundDrawView(db, roundId)
  // A round can have several entries, also of other kinds. The last DRAW in the list is the one
  // whose candidates are counted, and the count is 0 if no list can be read from it.
  const draw = listArisanDraws(db, roundId).findLast(({ kind }) => kind === 'DRAW')
  return {
    title: `${arisan.name} · Putaran ${round.no}`,
    candidates: parseJsonList(draw?.candidates_json)?.length ?? 0,
    winner: winner && slotViewer(context, arisan.id)(winner),
    officer: context.user.name,
    isPublic: !context.barrierTo('sync'),
  }
}

/** What an officer is asked before the pot is handed over; refuses what the payout would refuse. */
export function loadPayoutQuestion(context: ServiceContext, roundId: string) {
  requireNotCollectorForOutflow(context)
  const ofArisan = loadRoundOfArisan(context.db, roundId)
  // `owed` is taken out by name so that it doesn't reach the screen with the other amounts.
  const { winner, owed, ...amounts } = planArisanPayout(context.db, ofArisan)
  return { winner: slotViewer(context, ofArisan.arisan.id)(winner), ...amounts }
}
