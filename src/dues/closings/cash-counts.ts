import { accountBalance } from '../../cash/accounts'
import { carriedByCollectors, loadCashBox } from '../../cash/cash-box'
import { requireStoreLocationId } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { startOfDay } from '../../group/days'
import { type AccountToCount, type CountedBalances, countedDifferences } from '../../shared/cash-count'
import { addDaysToKey } from '../../shared/dates'
import { computeVivovBalances } from '../ledger/balances'
import type { ClosingWork, MeasuredAmount } from './closings'
import type { ClosingSnapshot } from './report/snapshot'

/**
 * The accounts to be counted, with the sums that the books can name for each: what lay there on the period's last day,
 * or what lies there now; in the box with and without what others carry. `report` is without what was counted.
 */
export function accountsToCount(
  context: ServiceContext,
  report: ClosingSnapshot,
  { measured = {} }: ClosingWork = {},
): AccountToCount[] {
  const { db } = context
  const locationId = requireStoreLocationId(db)
  const box = loadCashBox(context, locationId)
  const periodEnd = startOfDay(db, addDaysToKey(report.to, 1))
  return computeVivovBalances(db).accounts.map(({ id, name, balance }) => {
    const isBox = id === box?.drawer.id
    const sumsAt = (instant: string, sum: number) =>
      isBox ? [sum, sum - carriedByCollectors(db, locationId, instant)] : [sum]
    const then = sumsAt(periodEnd, balanceAtEnd(report, id))
    const now = isBox ? box.sums : [balance]

    /**
     * An amount that nobody changes keeps the difference that was found, until the books explain it: by what they have
     * learnt since of the period or of the time of the count, or because just that amount lies there now.
     */
    const explainedSince = ({ amount, sum, at }: MeasuredAmount) => ({
      amount,
      sums: [sum, ...then, ...sumsAt(at, accountBalance(db, id, at)), ...now.filter(one => one === amount)],
    })
    const before = measured[id]
    return { id, name, sums: [...then, ...now], saved: before && explainedSince(before) }
  })
}

const balanceAtEnd = ({ closing }: ClosingSnapshot, accountId: string): number =>
  closing.accounts.find(({ id }) => id === accountId)?.amount ?? 0

/** What a count differs by, and what the closing notes of it. */
export function measureCount(
  context: ServiceContext,
  report: ClosingSnapshot,
  work: ClosingWork | undefined,
  counted: CountedBalances,
) {
  const differences = countedDifferences(accountsToCount(context, report, work), counted)
  const now = nowIso()
  const measured = Object.entries(counted).map(([id, amount]): [string, MeasuredAmount] => {
    const diff = differences.find(line => line.id === id)?.diff ?? 0
    const before = work?.measured?.[id]
    return [id, { amount, sum: amount - diff, at: before?.amount === amount ? before.at : now }]
  })
  return { differences, measured: Object.fromEntries(measured) }
}
