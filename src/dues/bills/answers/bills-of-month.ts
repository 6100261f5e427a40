import type { ServiceContext } from '../../../core/service-context'
import { canManageVivov, canTakeDues } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { isPreIssueBillStatus } from '../../../shared/labels/billing'
import { totalOf } from '../../../shared/numbers'
import { loadCampaignsCard } from '../../community/campaigns/answers/campaign-pages'
import { readUnbilledClasses } from '../../members/fees/unbilled-classes'
import { billingWords, draftNote, nextFeesNote } from '../bill-words'
import { isMonthBilled, listDuesBillPeriods } from '../dues-invoices'
import { listPeriodBills } from '../kit-invoices'
import { beginningNote, missingPricesNote, nobodyBilledNote } from '../waiting-bills'

/** The bills of one month, without a choice the newest that is being billed, with what was billed and paid. */
export function loadBillsOfMonth(context: ServiceContext, chosenMonth?: string) {
  const months = listDuesBillPeriods(context)
  // That a house has paid months ahead must not take the tab away from everybody else's bills.
  const month =
    chosenMonth ?? months.find(month => month <= presentMonth(context.db) || isMonthBilled(context, month))!
  const bills = listPeriodBills(context, month)
  return {
    month,
    months,
    bills,
    billed: totalOf(bills.map(bill => (bill.status === 'VOID' ? 0 : bill.subtotal))),
    paid: totalOf(bills.map(bill => bill.paid)),
    campaigns: loadCampaignsCard(context),
    words: billingWords(context),
    /** When they come, or why none will. */
    whyEmpty:
      bills.length === 0
        ? (nobodyBilledNote(context) ??
          beginningNote(context, month) ??
          draftNote(context.db) ??
          nextFeesNote(context.db, month))
        : undefined,
    /** Who gets none, as long as that can be mended before the others go out. */
    missingPrices: bills.some(({ status }) => isPreIssueBillStatus(status))
      ? missingPricesNote(readUnbilledClasses(context.db))
      : undefined,
    canManage: canManageVivov(context),
    canTakePayment: canTakeDues(context),
  }
}
