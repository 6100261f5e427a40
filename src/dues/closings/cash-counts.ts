import { accountBalance, findLocationDrawer, listChangesSince } from '../../cash/accounts'
import { sumsInBox } from '../../cash/cash-box'
import { listPockets } from '../../cash/pockets'
import { type AppDatabase, queryOne } from '../../core/database'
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
  const { db, user } = context
  const locationId = requireStoreLocationId(db)
  const drawer = findLocationDrawer(db, locationId)
  const periodEnd = startOfDay(db, addDaysToKey(report.to, 1))
  return computeVivovBalances(db).accounts.map(({ id, name, balance }) => {
    const sumsOf = (sum: number, before?: string) =>
      id === drawer?.id ? sumsInBox(sum, listPockets(db, drawer, locationId, before), user.id) : [sum]
    const then = sumsOf(balanceAtEnd(report, id), periodEnd)
    const now = sumsOf(balance)

    /**
     * An amount that nobody changes keeps the difference that was found, until the books explain it. They may have
     * learnt more of the period or of the time of the count, or hold just that amount now. Or what was forgotten has
     * been recorded.
     */
    const explainedSince = ({ amount, sum, at, beginning = beginningOf(db, id) }: MeasuredAmount) => {
      const found = sum + beginningOf(db, id) - beginning
      return {
        amount,
        sums: [
          found,
          ...then,
          ...sumsOf(accountBalance(db, id, at), at),
          ...now.filter(one => one === amount),
          ...(isRecordedSince(db, id, at, amount - found) ? [amount] : []),
        ],
      }
    }
    const before = measured[id]
    return { id, name, sums: [...then, ...now], saved: before && explainedSince(before) }
  })
}

/**
 * Whether just this difference was recorded after the count: as one entry, or as several of its kind, one after another.
 * Other money may have come and gone between them.
 */
function isRecordedSince(db: AppDatabase, accountId: string, at: string, difference: number): boolean {
  const reached = [0]
  for (const amount of listChangesSince(db, accountId, at))
    if (Math.sign(amount) === Math.sign(difference)) reached.push(reached.at(-1)! + amount)
  return reached.some(sum => reached.includes(sum + difference))
}

export const balanceAtEnd = ({ closing }: ClosingSnapshot, accountId: string): number =>
  closing.accounts.find(({ id }) => id === accountId)?.amount ?? 0

/** Whether a report opens with what the other ended with. */
export const goesOnFrom = ({ opening }: ClosingSnapshot, before: ClosingSnapshot): boolean =>
  opening.accounts.every(({ id, amount }) => amount === balanceAtEnd(before, id))

/** What the account held before the group used the program: until the first report that may change, also by another phone. */
const beginningOf = (db: AppDatabase, accountId: string): number =>
  queryOne<{ amount: number }>(
    db,
    `SELECT opening_balance + (SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0)
       FROM account_transactions WHERE ref_type = 'vivov_import' AND account_id = ?1) AS amount
     FROM cash_accounts WHERE id = ?1`,
    [accountId],
  )?.amount ?? 0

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
    const at = before?.amount === amount ? before.at : now
    return [id, { amount, sum: amount - diff, at, beginning: beginningOf(context.db, id) }]
  })
  return { differences, measured: Object.fromEntries(measured) }
}
