import { insertAccountTransaction } from '../../cash/accounts'
import { type AppDatabase, queryOne } from '../../core/database'
import { actIds, stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { groupZoneNoonTimestamp } from '../../group/days'
import { newInvalidError } from '../../shared/errors'
import { periodDateRange, periodLabel, previousPeriodKey } from '../../shared/periods'
import { type DifferenceEntry, differenceEntryId } from '../ledger/cash-book-entries'
import { insertCashLink } from '../ledger/cash-links'
import { fallbackFundId, generalFundId } from '../ledger/funds'
import { goesOnFrom } from './cash-counts'
import {
  type ClosingWork,
  closingIsLocked,
  closingIsPublished,
  listVivovClosings,
  loadVivovClosing,
  vivovClosingId,
} from './closings'
import type { ClosingSnapshot } from './report/snapshot'

/** What the count differs by, as the cash book will show it once the report is published. */
export function closingDifferenceEntries(
  db: AppDatabase,
  period: string,
  { measured = {}, reason = '' }: ClosingWork,
): DifferenceEntry[] {
  const { last } = periodDateRange(period)
  return Object.entries(measured)
    .filter(([, { amount, sum }]) => amount !== sum)
    .map(([accountId, { amount, sum }]) => ({
      kind: 'DIFF',
      id: differenceEntryId(vivovClosingId(db, period), accountId),
      date: last,
      at: groupZoneNoonTimestamp(db, last),
      amount: amount - sum,
      accountId,
      diffFundId: fallbackFundId(db),
      reason,
    }))
}

export function bookCountedDifferences(
  context: ServiceContext,
  report: ClosingSnapshot,
  reason: string,
): void {
  const { db } = context
  const closingId = vivovClosingId(db, report.period)
  const at = groupZoneNoonTimestamp(db, report.to)
  for (const difference of ownDifferences(db, report))
    recordClosingCashDifference(context, { ...difference, closingId, at, reason })
}

/** Only the closing's own: a report also tells what other closings found in its period, and they have booked that. */
function ownDifferences(db: AppDatabase, { period, diff }: ClosingSnapshot) {
  const prefix = differenceEntryId(vivovClosingId(db, period), '')
  const own = diff?.accounts.filter(({ id }) => id.startsWith(prefix)) ?? []
  return own.map(({ id, amount }) => ({ accountId: id.slice(prefix.length), amount }))
}

/** Before a report is stored: another may have been made since its period ended, or since it was sent. */
export function refuseBesideOtherReports(db: AppDatabase, report: ClosingSnapshot): void {
  const { period, to } = report
  const later = listVivovClosings(db).find(
    other => other.period !== period && closingIsLocked(other) && periodDateRange(other.period).last >= to,
  )
  // That one was made from the books as they were: the difference would be missing in it for ever.
  if (later && ownDifferences(db, report).length > 0)
    throw newInvalidError(
      `Laporan ${periodLabel(later.period)} sudah dibuat. Kosongkan "Saldo nyata" di sini (bila sudah dikirim, tekan "Minta perbaiki" dulu), dan catat selisih kas di laporan berikutnya.`,
    )
  const before = loadVivovClosing(db, previousPeriodKey(period))
  const end = before && closingIsPublished(before) ? before.snapshot : undefined
  if (end && !goesOnFrom(report, end))
    throw newInvalidError(
      `Laporan ${end.label} terbit sesudah laporan ini dikirim. Tekan "Minta perbaiki", lalu kirim lagi.`,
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
