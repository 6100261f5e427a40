import { type AppDatabase, queryOne } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { startOfDay } from '../../../group/days'
import { currentGroupKind, inTheseBooks } from '../../../group/group-kind'
import { canManageVivov, canSeeFinance } from '../../../group/rights'
import { presentMonth, todayKeyInZone } from '../../../group/settings'
import { addDaysToKey } from '../../../shared/dates'
import { groupKindEntry } from '../../../shared/group-kinds'
import {
  nextPeriodKey,
  type PeriodKind,
  periodDateRange,
  periodKeyOf,
  previousPeriodKey,
} from '../../../shared/periods'
import { compareByCodeUnits } from '../../../shared/text'
import { closingNews } from '../../closings/answers/closing-state'
import {
  findWaitingFirstReport,
  latestPublishedPeriod,
  listUnpublishedClosings,
  loadVivovClosing,
} from '../../closings/closings'
import { computeVivovBalances } from '../../ledger/balances'
import { listCashBookEntries, withoutUndone } from '../../ledger/cash-book'
import type { CashBookEntry } from '../../ledger/cash-book-entries'
import { onTheseAccounts } from '../../ledger/funds'
import { beginningTakenBackAt } from '../../ledger/opening-changes'
import { listExpensesAwaitingApproval } from '../expense-records'
import { oldBookImportBlock } from '../old-book/import-old-book'
import { hasPublishedClosing } from '../opening-balances'

/** All that the tab "Kas" shows for a month, by default the present one; nothing for whoever may not see money. */
export function loadCashTab(context: ServiceContext, chosenMonth?: string) {
  if (!canSeeFinance(context)) return null
  const { db } = context
  const month = chosenMonth ?? presentMonth(db)
  const entries = cashBookMonthEntries(db, month)
  const told = withoutUndone(db, periodDateRange(month), entries)
  const balances = computeVivovBalances(db)
  const canManageMoney = canManageVivov(context)
  return {
    month,
    balances,
    /** Of funds and accounts, for the entries that name both sides. */
    names: Object.fromEntries([...balances.funds, ...balances.accounts].map(({ id, name }) => [id, name])),
    ...loadClosingDue(context),
    beginningIsTakenBack: beginningIsTakenBack(db),
    waitingExpenses: listExpensesAwaitingApproval(db),
    entries,
    /** As a report of the month names it: what was undone stands among the entries alone. */
    moneyIn: sumOfKind(told, 'IN'),
    moneyOut: sumOfKind(told, 'OUT'),
    canManageMoney,
    canTakeMoney: canManageMoney && hasPermission(context, 'sales.checkout'),
    canSetOpening: hasPermission(context, 'settings.manage') && !hasPublishedClosing(db),
    canImportOldBook: canManageMoney && !oldBookImportBlock(db),
  }
}

/** Told until the next report, as its count brings in what the books lack. */
export function beginningIsTakenBack(db: AppDatabase): boolean {
  const period = beginningTakenBackAt(db, requireStoreLocationId(db))
  return period !== undefined && (latestPublishedPeriod(db, closingPeriodKind(db)) ?? '') <= period
}

/** The newest first, also within a day: whoever has just recorded money looks for it at the top. */
const cashBookMonthEntries = (db: AppDatabase, month: string): CashBookEntry[] =>
  listCashBookEntries(db, periodDateRange(month))
    .reverse()
    .sort((a, b) => compareByCodeUnits(b.at, a.at))

const sumOfKind = (entries: readonly CashBookEntry[], kind: 'IN' | 'OUT'): number =>
  entries.reduce((sum, entry) => (entry.kind === kind ? sum + entry.amount : sum), 0)

export function loadClosingDue(context: ServiceContext) {
  const closingDue = nextClosingDue(context)
  return { closingDue, closingNews: closingDue && closingNews(loadVivovClosing(context.db, closingDue)) }
}

/**
 * The period whose books should be closed now, if one should: none that was over before they began. Then one whose
 * report was begun and stayed behind a later one.
 */
export function nextClosingDue(context: ServiceContext): string | undefined {
  if (!canSeeFinance(context)) return undefined
  const { db } = context
  const kind = closingPeriodKind(db)
  const today = todayKeyInZone(db)
  const latest = latestPublishedPeriod(db, kind)
  const due = latest
    ? nextPeriodKey(latest)
    : (findWaitingFirstReport(db, kind) ?? previousPeriodKey(periodKeyOf(today, kind)))
  const { last } = periodDateRange(due)
  if (last < today && (latest || hasMoneyMoved(db, last))) return due
  return listUnpublishedClosings(db, kind).find(closingNews)?.period
}

export const closingPeriodKind = (db: AppDatabase): PeriodKind => groupKindEntry(currentGroupKind(db)).closing

/** Whether the cash book has any entry up to the end of that day. */
const hasMoneyMoved = (db: AppDatabase, upTo: string): boolean =>
  queryOne(
    db,
    `SELECT 1 WHERE EXISTS (SELECT 1 FROM account_transactions WHERE at < ?1 AND ${onTheseAccounts(db)})
       OR EXISTS (SELECT 1 FROM vivov_fund_moves m JOIN vivov_funds f ON f.id IN (m.from_fund_id, m.to_fund_id)
         WHERE m.at < ?1 AND m.deleted_at IS NULL AND ${inTheseBooks(db, 'f.location_id')})`,
    [startOfDay(db, addDaysToKey(upTo, 1))],
  ) !== undefined
