/*
 * Runs the repairs that follow a sync and the preparation that precedes a push.
 * refreshVivovAfterSync gets the names of the tables that changed and goes through its steps in a
 * fixed order, skipping several of them when none of their tables is named. The steps hand each
 * other no results and meet only in the database, where a later one finds what an earlier one
 * wrote.
 */
import { draftDueBillsInBackground } from '../../billing/schedules/schedule-runs'
import { settleInvoicesAfterSync } from '../../billing/settle-invoice'
import { takeBackUnheardDifferences } from '../../cash/differences/unheard-differences'
import { closeShiftsOfLeavers } from '../../cash/leavers'
import { type AppDatabase, inTransaction } from '../../core/database'
import { findDefaultLocationId, inBooksOf, requireStoreLocationId } from '../../core/device-location'
import type { TableName } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { arisanGroupLocationId } from '../../group/group-kind'
import { ensureMemberTrackCodes, ensureReportCode, refreshMemberLinkInfo } from '../../group/link-info'
import { reconcileArisanRounds } from '../arisan/reconcile'
import { balanceOpeningShares } from '../cashbook/opening-balances'
import { settleCounts } from './counts-met'
import { moveReturnsAfterSales, settleHandovers } from './handovers-met'
import { giveBillsToNewcomers } from './newcomers-bills'
import { followResidents } from './residents'

/** Puts right what two phones that were offline can have done to the books; each step can be taken again. */
export async function refreshVivovAfterSync(
  context: ServiceContext,
  tables: ReadonlySet<string>,
): Promise<void> {
  // True as soon as one of the names is in the set. Handovers and counts are settled without
  // asking this, whatever tables came in.
  const changed = (...names: TableName[]) => names.some(name => tables.has(name))
  settleHandovers(context)
  if (changed('sales', 'refunds')) moveReturnsAfterSales(context.db)
  if (changed('users', 'shifts', 'sales', 'cash_movements')) closeShiftsOfLeavers(context)
  if (changed('shifts', 'account_transactions')) takeBackUnheardDifferences(context)
  settleCounts(context)
  if (changed('vivov_members', 'vivov_member_contacts', 'bill_schedules')) followResidents(context.db)
  if (changed('bill_invoices', 'vivov_member_contacts')) giveBillsToNewcomers(context.db)
  // Awaited, so the steps below start from invoices that are already settled.
  await settleInvoicesAfterSync(context, tables)
  // Balances the shares once for each set of books. Without an arisan group both entries are null
  // and the Set folds them into one, so the work is not done twice.
  if (changed('cash_accounts', 'vivov_cash_links'))
    for (const group of new Set([null, arisanGroupLocationId(context.db) ?? null]))
      inBooksOf(context.db, group, () => balanceOpeningShares(context))
  if (changed('vivov_arisan_draws', 'vivov_arisan_rounds', 'vivov_cash_links', 'expenses'))
    reconcileArisanRounds(context.db)
  if (changed('bill_schedules', 'bill_schedule_terms', 'vivov_members'))
    await draftDueBillsInBackground(context)
}

/** What the residents' pages need leaves with the push. */
export function refreshLinkInfoBeforePush(db: AppDatabase): void {
  // One transaction, so the codes and the link information are written together or not at all.
  inTransaction(db, () => {
    ensureMemberTrackCodes(db)
    ensureReportCode(db)
    // It names the location: phones at different ones would overwrite each other for ever.
    if (requireStoreLocationId(db) === findDefaultLocationId(db)) refreshMemberLinkInfo(db)
  })
}
