import { accountBalance, insertAccountTransaction } from '../../cash/accounts'
import { carriedByCollectors, loadCashBox } from '../../cash/count-bounds'
import { type AppDatabase, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { actIds, stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { groupZoneNoonTimestamp, startOfDay } from '../../group/days'
import { type AccountToCount, type CountedBalances, countedDifferences } from '../../shared/cash-count'
import { addDaysToKey } from '../../shared/dates'
import { newInvalidError } from '../../shared/errors'
import { periodLabel } from '../../shared/periods'
import { computeVivovBalances } from '../ledger/balances'
import { type DifferenceEntry, differenceEntryId } from '../ledger/cash-book-entries'
import { insertCashLink } from '../ledger/cash-links'
import { fallbackFundId, generalFundId } from '../ledger/funds'
import { type ClosingWork, latestPublishedPeriod, type MeasuredAmount, vivovClosingId } from './closings'
import type { ClosingSnapshot } from './report/snapshot'

/**
 * The accounts to be counted, with the sums that the books can name for each: what lay there on the period's last day,
 * or what lies there now; in the box with and without what others carry. `report` is without what was counted.
 *
 * An amount that nobody changes keeps the difference that was found, until the books explain it: by what they have
 * learnt since of the period or of the time of the count, or because just that amount lies there now.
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
    const earlier = (sum: number, at: string) =>
      isBox ? [sum, sum - carriedByCollectors(db, locationId, at)] : [sum]
    const then = earlier(balanceAtEnd(report, id), periodEnd)
    const now = isBox ? box.sums : [balance]
    const before = measured[id]
    const saved = before && {
      amount: before.amount,
      sums: [
        before.sum,
        ...then,
        ...earlier(accountBalance(db, id, before.at), before.at),
        ...now.filter(sum => sum === before.amount),
      ],
    }
    return { id, name, sums: [...then, ...now], saved }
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

/** What the count differs by, as the cash book will show it once the report is published. */
export function closingDifferenceEntries(
  context: ServiceContext,
  report: ClosingSnapshot,
  work: ClosingWork,
): DifferenceEntry[] {
  const { db } = context
  const { period, to } = report
  return measureCount(context, report, work, work.actual ?? {}).differences.map(({ id, diff }) => ({
    kind: 'DIFF',
    id: differenceEntryId(vivovClosingId(db, period), id),
    date: to,
    at: groupZoneNoonTimestamp(db, to),
    amount: diff,
    accountId: id,
    diffFundId: fallbackFundId(db),
    reason: work.reason ?? '',
  }))
}

/** Only the closing's own: a report also tells what other closings found in its period, and they have booked that. */
export function bookCountedDifferences(
  context: ServiceContext,
  report: ClosingSnapshot,
  reason: string,
): void {
  const { db } = context
  const closingId = vivovClosingId(db, report.period)
  const prefix = differenceEntryId(closingId, '')
  const own = report.diff?.accounts.filter(({ id }) => id.startsWith(prefix)) ?? []
  if (own.length > 0) refuseBehindLaterReport(db, report)
  const at = groupZoneNoonTimestamp(db, report.to)
  for (const { id, amount } of own)
    recordClosingCashDifference(context, {
      closingId,
      accountId: id.slice(prefix.length),
      amount,
      at,
      reason,
    })
}

/** The later report began from the books as they were: the difference would be missing in it for ever. */
function refuseBehindLaterReport(db: AppDatabase, { period, kind }: ClosingSnapshot): void {
  const latest = latestPublishedPeriod(db, kind)
  if (latest && latest > period)
    throw newInvalidError(
      `Laporan ${periodLabel(latest)} sudah terbit. Catat selisih kas di laporan berikutnya.`,
    )
}

interface CashDifference {
  closingId: string
  accountId: string
  /** Below 0 where money was missing. */
  amount: number
  at: string
  reason: string
}

/** Two phones that publish offline write the same rows; those of the other phone may be here before its report. */
function recordClosingCashDifference(context: ServiceContext, difference: CashDifference): void {
  const { db, user } = context
  const { closingId, accountId, amount, at, reason } = difference
  const key = `vivov-diff|${closingId}|${accountId}`
  const id = actIds(key)('account_transactions')
  if (queryOne(db, 'SELECT 1 FROM account_transactions WHERE id = ?', [id])) return
  insertAccountTransaction(db, {
    id,
    account_id: accountId,
    at,
    direction: amount > 0 ? 'IN' : 'OUT',
    amount: Math.abs(amount),
    category: amount > 0 ? 'OTHER_IN' : 'OTHER_OUT',
    ref_type: 'vivov_close_diff',
    ref_id: closingId,
    note: `Selisih kas: ${reason}`,
    user_id: user.id,
  })
  const fundId = generalFundId(db)
  if (fundId)
    insertCashLink(context, {
      id: stableIdFromKey(key),
      fundId,
      amount,
      feeCode: 'SELISIH',
      period: closingId,
      at,
    })
}
