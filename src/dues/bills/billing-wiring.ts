/*
 * Plugs the dues into the shared billing through one object of hooks. The planner hook turns a
 * schedule into its number base, its dates and a check on contacts, while the label hooks name
 * lines and sales. Money that comes back or is too much goes to the ledger's functions.
 */
import type { BillingApp } from '../../billing/bill-apps'
import type { BillInvoice } from '../../billing/invoices'
import type { BillSchedulePlanner } from '../../billing/schedules/schedule-planner'
import type { BillSchedule } from '../../billing/schedules/schedule-terms'
import { editionConfig } from '../../core/config'
import { type AppDatabase, queryOne } from '../../core/database'
import { parseBillPeriod } from '../../shared/bill-periods'
import { moveSurplusToDeposits, reverseCashLinksOnVoid } from '../ledger/fund-reversals'
import { arisanName, describeBillPeriod, stripVivovPrefix } from '../ledger/period-labels'

/** How the dues take part in the billing that all kinds of bills have in common. */
export const duesBillingApp: BillingApp = {
  code: 'VIVOV',
  makePlanner: schedulePlannerFromRow,
  saleLineName: saleLineLabel,
  kindLabel: kind => (kind === 'FEE' ? 'Vivov rutin' : kind === 'DONATION' ? 'Sumbangan' : undefined),
  onPaymentVoid: reverseCashLinksOnVoid,
  onSurplus: moveSurplusToDeposits,
}

function schedulePlannerFromRow(db: AppDatabase, schedule: BillSchedule): BillSchedulePlanner {
  // The schedule's `ref_id` is a member's id. The member's current code wins over the number base
  // stored in the schedule, which counts only when the member isn't found.
  const member = queryOne<{ code: string }>(db, 'SELECT code FROM vivov_members WHERE id = ?', [
    schedule.ref_id,
  ])
  return {
    numberBase: member?.code ?? schedule.number_base ?? '',
    startOn: schedule.start_on,
    endOn: schedule.end_on,
    // This stays a function so that the contacts are queried only when a planner asks.
    followsOthers: () =>
      queryOne(
        db,
        "SELECT 1 FROM vivov_member_contacts WHERE member_id = ? AND role = 'UTAMA' AND to_on IS NOT NULL",
        [schedule.ref_id],
      ) !== undefined,
  }
}

/** Sales for campaigns and arisan rounds carry their names; a month's dues go by the kind of line. */
function saleLineLabel(db: AppDatabase, invoice: BillInvoice): string | undefined {
  const { ARISAN, CAMPAIGN } = editionConfig.saleLines
  const period = parseBillPeriod(invoice.period)
  // The replacement is a function because `replace` would read signs such as `$&` in a plain
  // string as patterns, and a name must go in unchanged.
  if (period.kind === 'arisan') return ARISAN.replace('{nama}', () => arisanName(db, period.code))
  if (period.kind !== 'campaign') return undefined
  return CAMPAIGN.replace('{nama}', () => stripVivovPrefix(describeBillPeriod(db, invoice.period)))
}
