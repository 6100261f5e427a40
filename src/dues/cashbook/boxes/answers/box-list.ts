/*
 * Answers what the box screens show: the counts with what their corrections make of them, and what
 * the signed-in officer may do. The sums are all taken from a single read of the counts.
 */
import type { AppDatabase } from '../../../../core/database'
import { hasPermission, type ServiceContext } from '../../../../core/service-context'
import { canManageVivov, canSeeFinance } from '../../../../group/rights'
import { todayKeyInZone } from '../../../../group/settings'
import { periodKeyOf, previousPeriodKey } from '../../../../shared/periods'
import { listActiveFunds } from '../../../ledger/funds'
import { correctedAmount, listBoxCounts } from '../box-counts'

export function loadBoxList(context: ServiceContext) {
  const counts = listBoxCounts(context.db)
  // A correction can't itself be corrected, so its own correctedIdr is just its signed difference.
  return {
    counts: counts.map(count => ({ ...count, correctedIdr: correctedAmount(counts, count) })),
    canCount: canManageVivov(context) && hasPermission(context, 'sales.checkout'),
    /** For those who may read its report. */
    lastWeek: canSeeFinance(context) ? lastWeekKey(context.db) : undefined,
  }
}

export type ListedBoxCount = ReturnType<typeof loadBoxList>['counts'][number]

/**
 * Shared by the list and the weekly text, so that both speak of the same week.
 */
export const lastWeekKey = (db: AppDatabase): string =>
  previousPeriodKey(periodKeyOf(todayKeyInZone(db), 'PEKAN'))

export const loadBoxFunds = ({ db }: ServiceContext) =>
  listActiveFunds(db).map(({ id, name }) => ({ id, name }))
