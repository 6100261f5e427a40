import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canSeeFinance } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { periodKeyOf, previousPeriodKey } from '../../../shared/periods'
import { closingPeriodKind, nextClosingDue } from '../../cashbook/answers/cash-tab'
import { listVivovClosings } from '../closings'
import { yearlyCashReport } from '../report/reports'
import { closingState, orRefusal } from './closing-state'

/** The periods that were closed, the one that is due, and the last that has ended: the newest first. */
export function loadReportPeriods(context: ServiceContext) {
  const { db } = context
  const today = todayKeyInZone(db)
  const closings = new Map(listVivovClosings(db).map(closing => [closing.period, closing]))
  const due = nextClosingDue(context)
  const lastEnded = previousPeriodKey(periodKeyOf(today, closingPeriodKind(db)))
  const periods = [...new Set([due ?? lastEnded, ...closings.keys(), lastEnded])].sort().reverse()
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

export const loadYearSummary = (context: ServiceContext, year: number) => ({
  year,
  canExport: hasPermission(context, 'settings.manage'),
  ...orRefusal(() => {
    const { months = [], in: moneyIn, out, closing } = yearlyCashReport(context, year)
    return { months, moneyIn: moneyIn.total, moneyOut: out.total, closing: closing.total }
  }),
})
