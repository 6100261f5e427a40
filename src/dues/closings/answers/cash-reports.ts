import type { AppDatabase } from '../../../core/database'
import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canSeeFinance } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { periodKeyOf, previousPeriodKey } from '../../../shared/periods'
import { closingPeriodKind, nextClosingDue } from '../../cashbook/answers/cash-tab'
import { firstMoneyDay } from '../../ledger/first-money'
import { listVivovClosings } from '../closings'
import { yearlyCashReport } from '../report/reports'
import { closingState, orRefusal } from './closing-state'

/** Those that have ended since the first money, and any other that was begun: the newest first. */
export function loadReportPeriods(context: ServiceContext) {
  const { db } = context
  const today = todayKeyInZone(db)
  const closings = new Map(listVivovClosings(db).map(closing => [closing.period, closing]))
  const due = nextClosingDue(context)
  const periods = [...new Set([...endedPeriods(db, today, due), ...closings.keys()])].sort().reverse()
  return {
    periods: periods.map(period => ({
      period,
      isDue: period === due,
      isBegun: closings.has(period),
      ...closingState(closings.get(period)),
    })),
    /** With which the yearly report begins, for those who may read it. */
    thisYear: canSeeFinance(context) ? Number(today.slice(0, 4)) : undefined,
  }
}

/** The last one also before any money has come in, and the one that is due also after a report without any. */
function endedPeriods(db: AppDatabase, today: string, due: string | undefined): string[] {
  const kind = closingPeriodKind(db)
  const periods = [previousPeriodKey(periodKeyOf(today, kind))]
  const first = periodKeyOf(firstMoneyDay(db) ?? today, kind)
  while (periods.at(-1)! > first) periods.push(previousPeriodKey(periods.at(-1)!))
  return due ? [...periods, due] : periods
}

export const loadYearSummary = (context: ServiceContext, year: number) => ({
  year,
  canExport: hasPermission(context, 'settings.manage'),
  ...orRefusal(() => {
    const { months = [], in: moneyIn, out, closing } = yearlyCashReport(context, year)
    return { months, moneyIn: moneyIn.total, moneyOut: out.total, closing: closing.total }
  }),
})
