import { type AppDatabase, queryOne } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { localDateOf } from '../../../group/days'
import { canSeeFinance } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { formatDateLong } from '../../../shared/dates'
import { AppError, newInvalidError } from '../../../shared/errors'
import {
  periodDateRange,
  periodKeyOf,
  periodKindOfKey,
  periodLabel,
  previousPeriodKey,
} from '../../../shared/periods'
import { listExpensesAwaitingApproval } from '../../cashbook/expense-records'
import { listSummedEntries } from '../../ledger/cash-book'
import { onTheseAccounts } from '../../ledger/funds'
import { closingDifferenceEntries } from '../cash-differences'
import { type ClosingWork, closingIsLocked, latestPublishedPeriod, loadVivovClosing } from '../closings'
import { assembleClosingSnapshot } from './assemble'
import { gatherClosingReportInputs } from './gather'
import type { ClosingReview, ClosingSnapshot } from './snapshot'

/** As it was sent to the chair, or published; until then as the books stand, without what was counted. */
export function loadClosingReport(context: ServiceContext, period: string): ClosingSnapshot {
  requireFinanceViewer(context)
  const closing = loadVivovClosing(context.db, period)
  return closing?.snapshot && closingIsLocked(closing) ? closing.snapshot : reportOfTheBooks(context, period)
}

/** For the members' meeting. It is never stored, so the entries of its sums aren't named. */
export function yearlyCashReport(context: ServiceContext, year: number): ClosingSnapshot {
  requireFinanceViewer(context)
  const input = gatherClosingReportInputs(context, String(year).padStart(4, '0'), listSummedEntries)
  return { ...assembleClosingSnapshot(input), ids: [] }
}

export const reportOfTheBooks = (context: ServiceContext, period: string): ClosingSnapshot =>
  assembleClosingSnapshot(gatherClosingReportInputs(context, period))

function requireFinanceViewer(context: ServiceContext): void {
  if (!canSeeFinance(context)) throw new AppError('FORBIDDEN', 'Laporan kas hanya untuk pengurus')
}

/** The report to be stored: it ends with the money that was counted. */
export function buildClosingSnapshot(
  context: ServiceContext,
  period: string,
  work: ClosingWork,
  review: ClosingReview,
): ClosingSnapshot {
  requireClosable(context.db, period)
  const input = gatherClosingReportInputs(context, period)
  const differences = closingDifferenceEntries(context.db, period, work)
  const report = assembleClosingSnapshot({ ...input, entries: [...input.entries, ...differences] })
  return { ...report, review, ids: [...input.readOpeningIds(), ...report.ids].sort() }
}

function requireClosable(db: AppDatabase, period: string): void {
  const { last } = periodDateRange(period)
  const today = todayKeyInZone(db)
  if (last >= today)
    throw newInvalidError(
      `${periodLabel(period)} belum selesai. Tutup buku sesudah tanggal ${formatDateLong(last)}.`,
    )
  const first = reportToBeginWith(db, period)
  if (first) throw newInvalidError(first)
  const waiting = listExpensesAwaitingApproval(db).filter(({ at }) => localDateOf(db, at) <= last).length
  if (waiting > 0)
    throw newInvalidError(
      `Ada ${waiting} uang keluar menunggu persetujuan Ketua. Minta Ketua menyetujui dulu.`,
    )
}

/**
 * Each report waits for the one before it: a first one of an old book's early days would have all its years closed one by
 * one. Behind a later report they stand alone. Answers what to do before, if the period is one of these.
 */
export function reportToBeginWith(db: AppDatabase, period: string): string | undefined {
  const kind = periodKindOfKey(period)
  if (latestPublishedPeriod(db, kind)) return undefined
  const { at } = queryOne<{ at: string | null }>(
    db,
    `SELECT max(at) AS at FROM account_transactions WHERE ref_type = 'vivov_import' AND ${onTheseAccounts(db)}`,
  )!
  const lastOfBook = at ? periodKeyOf(localDateOf(db, at), kind) : period
  const first = [lastOfBook, previousPeriodKey(periodKeyOf(todayKeyInZone(db), kind))].sort()[0]
  return period < first ? `Tutup buku ${periodLabel(first)} dulu` : undefined
}
