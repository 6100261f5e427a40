import { insertAccountTransaction } from '../../cash/accounts'
import { type AppDatabase, queryOne } from '../../core/database'
import { actIds, stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { groupZoneNoonTimestamp } from '../../group/days'
import { newInvalidError } from '../../shared/errors'
import { periodLabel } from '../../shared/periods'
import { type DifferenceEntry, differenceEntryId } from '../ledger/cash-book-entries'
import { insertCashLink } from '../ledger/cash-links'
import { fallbackFundId, generalFundId } from '../ledger/funds'
import { measureCount } from './cash-counts'
import { type ClosingWork, latestPublishedPeriod, vivovClosingId } from './closings'
import type { ClosingSnapshot } from './report/snapshot'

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
