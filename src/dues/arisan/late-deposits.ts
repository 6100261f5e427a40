import { type AppDatabase, queryAll } from '../../core/database'
import { fundBalance } from '../ledger/balances'
import { type Arisan, type ArisanRound, isHandedOver, listArisanRounds, roundPeriod } from './arisans'
import { listDepositBills } from './deposits'

/**
 * What came in for a round after its pot was handed over is its winner's. Answers what the fund still holds of it, by
 * the round's id.
 */
export function lateDepositsByRound(db: AppDatabase, arisan: Arisan): Map<string, number> {
  const periodOf = (round: ArisanRound) => roundPeriod(arisan, round)
  const rounds = listArisanRounds(db, arisan.id)
  const collected = new Map<string, number>()
  for (const { period, paid_idr } of listDepositBills(db, rounds.map(periodOf)))
    collected.set(period, (collected.get(period) ?? 0) + paid_idr)
  const collectedFor = (round: ArisanRound) => collected.get(periodOf(round)) ?? 0
  const passedOn = passedOnByPeriod(db, arisan)

  let rest = fundBalance(db, arisan.fund_id!)
  for (const round of rounds)
    if (!isHandedOver(round)) rest -= collectedFor(round) - (passedOn.get(periodOf(round)) ?? 0)
  const late = new Map<string, number>()
  // Money that went out without naming its round was most likely that of the first winners.
  for (const round of rounds.filter(isHandedOver).reverse()) {
    const atPayout = round.payout_idr + round.cut_idr
    const open = collectedFor(round) - atPayout - (passedOn.get(periodOf(round)) ?? 0)
    const held = Math.min(open, rest)
    if (held <= 0) continue
    late.set(round.id, held)
    rest -= held
  }
  return late
}

/**
 * What winners got by expenses that name their round, other than the payouts themselves. It stays with them when their
 * payout is cancelled.
 */
export const passedOnByPeriod = (db: AppDatabase, { fund_id }: Arisan): Map<string, number> =>
  new Map(
    queryAll<{ period: string; amount: number }>(
      db,
      `SELECT l.period, -sum(l.amount_idr) AS amount
       FROM expenses e CROSS JOIN vivov_cash_links l ON l.expense_id = e.id
       WHERE e.voided_at IS NULL AND l.fund_id = ? AND l.fee_code IS NULL AND l.deleted_at IS NULL GROUP BY l.period`,
      [fund_id],
    ).map(({ period, amount }) => [period, amount]),
  )
