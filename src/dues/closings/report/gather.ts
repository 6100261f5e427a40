import { GIVEN_BACK } from '../../../billing/invoices'
import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { startOfDay } from '../../../group/days'
import { duesTitle, groupKindWords, inTheseBooks } from '../../../group/group-kind'
import { groupName } from '../../../group/group-name'
import { addDaysToKey } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { nextPeriodKey, periodDateRange, periodKindOfKey, periodLabel } from '../../../shared/periods'
import { listVivovCampaigns } from '../../community/campaigns/campaigns'
import { campaignMoneyBefore } from '../../community/campaigns/progress'
import type { BookSums } from '../../ledger/balance-sums'
import { sumsUpTo } from '../../ledger/balances'
import { listReportEntries, type listSummedEntries } from '../../ledger/cash-book'
import { toldIds } from '../../ledger/cash-book-entries'
import { listActiveFunds, listBookCashAccounts } from '../../ledger/funds'
import { goesOnFrom } from '../cash-counts'
import { findWaitingFirstReport, listVivovClosings, type VivovClosing } from '../closings'
import type { ClosingReportInput } from './assemble'
import type { CampaignLine, ClosingSnapshot, MembersBlock, ReportBalanceLine } from './snapshot'

export interface GatheredInput extends ClosingReportInput {
  /** The entries that a group's first report takes into its opening balances. It reads the whole book. */
  readOpeningIds: () => string[]
}

export function gatherClosingReportInputs(
  context: ServiceContext,
  period: string,
  listEntries: typeof listSummedEntries = listReportEntries,
): GatheredInput {
  const { db } = context
  const isMonth = periodKindOfKey(period) === 'BULAN'
  return {
    group: groupName(db),
    period,
    accounts: listBookCashAccounts(db),
    funds: listActiveFunds(db),
    ...readBook(db, period, listEntries),
    members: isMonth ? closingMembersSummary(context, period) : null,
    reliefs: isMonth ? countApprovedReliefsInClosingMonth(db, period) : 0,
    campaigns: closingCampaignSummaries(context, period),
  }
}

/** A report goes on from the one before it; the first of its kind from the book itself. */
function readBook(
  db: AppDatabase,
  period: string,
  listEntries: typeof listSummedEntries,
): Pick<GatheredInput, 'opening' | 'entries' | 'readOpeningIds'> {
  const { first, last } = periodDateRange(period)
  // Both would tell the same difference of the cash.
  const waiting = findWaitingFirstReport(db, periodKindOfKey(period))
  if (waiting && waiting !== period) throw newInvalidError(`Tutup buku ${periodLabel(waiting)} dulu`)
  const published = listVivovClosings(db, { kind: periodKindOfKey(period), publishedOnly: true })
  // A later report names this period's entries too, where it was the group's first.
  const earlier = published.filter(closing => closing.period < period)
  const isOvertaken = published.some(closing => closing.period > period)
  const previous = findReportBefore(earlier[0], period, isOvertaken)
  if (previous) {
    const entries = listReportEntries(db, { last }, toldUpTo(earlier))
    return { opening: snapshotClosingBalances(previous), entries, readOpeningIds: () => [] }
  }
  const dayBefore = addDaysToKey(first, -1)
  return {
    opening: sumsUpTo(db, dayBefore),
    entries: listEntries(db, { first, last }),
    readOpeningIds: () => toldIds(listReportEntries(db, { last: dayBefore })),
  }
}

/**
 * The entries that the latest report and those before it have told. What was closed only after it, though it is of an
 * earlier period, may tell money that is missing in it.
 */
function toldUpTo(latestFirst: readonly VivovClosing[]): string[] {
  const reports = latestFirst.flatMap(({ snapshot }) => snapshot ?? [])
  const first = reports.findIndex(
    (report, place) =>
      opensFromTheBook(report) || (reports[place + 1] && !goesOnFrom(report, reports[place + 1])),
  )
  return reports.slice(0, first < 0 ? undefined : first + 1).flatMap(({ ids }) => ids)
}

/**
 * Such a report also names the entries of its opening balances, which it doesn't tell one by one. One that knew of none
 * is told by those balances alone.
 */
function opensFromTheBook({ ids, in: moneyIn, out, moves, transfers, diff }: ClosingSnapshot): boolean {
  const received = moneyIn.groups.reduce((sum, { count }) => sum + count, 0)
  const told = received + out.items.length + moves.length + transfers.length + (diff?.accounts.length ?? 0)
  return ids.length > told
}

/** Once a group has begun to close its books it skips no period. Those that a later report has overtaken stand alone. */
function findReportBefore(
  latest: VivovClosing | undefined,
  period: string,
  isOvertaken: boolean,
): ClosingSnapshot | undefined {
  if (!latest?.snapshot) return undefined
  const next = nextPeriodKey(latest.period)
  if (next === period) return latest.snapshot
  if (isOvertaken) return undefined
  throw newInvalidError(`Tutup buku ${periodLabel(next)} dulu`)
}

function snapshotClosingBalances({ closing }: ClosingSnapshot): BookSums {
  const sums = (lines: readonly ReportBalanceLine[]) => new Map(lines.map(({ id, amount }) => [id, amount]))
  return { accounts: sums(closing.accounts), funds: sums(closing.funds) }
}

/** By the stored status: a bill that was paid in advance is paid, and one that was sent is unpaid. */
function closingMembersSummary(context: ServiceContext, month: string): MembersBlock | null {
  if (!hasPermission(context, 'services.operate')) return null
  const { db } = context
  const { paid, part, unpaid } = queryOne<Record<'paid' | 'part' | 'unpaid', number>>(
    db,
    `SELECT count(*) FILTER (WHERE i.status = 'PAID') AS paid, count(*) FILTER (WHERE i.status = 'PART') AS part,
       count(*) FILTER (WHERE i.status = 'ISSUED') AS unpaid
     FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id JOIN vivov_members m ON m.id = s.ref_id
     WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND i.period = ? AND ${inTheseBooks(db, 'i.location_id')}
       AND NOT ${GIVEN_BACK}`,
    [month],
  )!
  const of = paid + part + unpaid
  const word = groupKindWords(db).member.toLowerCase()
  return of > 0 ? { group: duesTitle(db), paid, part, unpaid, of, word } : null
}

const countApprovedReliefsInClosingMonth = (db: AppDatabase, month: string): number =>
  queryOne<{ count: number }>(
    db,
    `SELECT count(*) AS count FROM vivov_reliefs r JOIN vivov_members m ON m.id = r.member_id
     WHERE r.deleted_at IS NULL AND r.status = 'DISETUJUI' AND ${inTheseBooks(db, 'm.location_id')}
       AND ?1 BETWEEN coalesce(r.from_period, ?1) AND coalesce(r.until_period, ?1)`,
    [month],
  )!.count

/** Those that ran in the period, with what had come in by its end. One that was cancelled shows while it holds money. */
function closingCampaignSummaries({ db }: ServiceContext, period: string): CampaignLine[] {
  const { first, last } = periodDateRange(period)
  const end = startOfDay(db, addDaysToKey(last, 1))
  const ran = queryAll<{ id: string }>(
    db,
    'SELECT id FROM vivov_campaigns WHERE created_at < ? AND (closed_at IS NULL OR closed_at >= ?)',
    [end, startOfDay(db, first)],
  ).map(({ id }) => id)
  return listVivovCampaigns(db)
    .filter(({ id }) => ran.includes(id))
    .map(campaign => ({ ...campaign, collected: campaignMoneyBefore(db, campaign, end) }))
    .filter(({ status, collected }) => status !== 'BATAL' || collected > 0)
    .map(({ name, collected, targetIdr }) => ({ name, collected, target: targetIdr }))
}
