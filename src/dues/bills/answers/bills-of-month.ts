import type { ServiceContext } from '../../../core/service-context'
import { canManageVivov, canTakeDues } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { totalOf } from '../../../shared/numbers'
import { formatPeriodLabel } from '../../../shared/periods'
import { loadCampaignsCard } from '../../community/campaigns/answers/campaign-pages'
import { listBilledFees, turnFrom } from '../../members/fees/fees'
import { isBeginning, startOfGroup } from '../../members/fees/group-start'
import { billingWords, draftNote, nextFeesNote } from '../bill-words'
import { isMonthBilled, listDuesBillPeriods } from '../dues-invoices'
import { listPeriodBills } from '../kit-invoices'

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
    whyEmpty: bills.length === 0 ? whyEmpty(context, month) : undefined,
    canManage: canManageVivov(context),
    canTakePayment: canTakeDues(context),
  }
}

/** Of a month without bills: when they come. Who overlooked the first month in the set-up learns it here. */
function whyEmpty(context: ServiceContext, month: string): string {
  const { db } = context
  const note = draftNote(db)
  const start = startOfGroup(db)
  if (month >= start) return note ?? nextFeesNote(db, month)
  const when = note ? `Mulai ditagih ${formatPeriodLabel(start)}.` : nextFeesNote(db, start)
  // The yearly fee of January is no reason to begin in December.
  const couldBegin = listBilledFees(db).some(fee => turnFrom({ ...fee, startPeriod: null }, month) === month)
  const canChange = couldBegin && canManageVivov(context) && isBeginning(db)
  return `${when}${canChange ? ' Bisa diubah di Pengaturan, "Atur kelompok".' : ''}`
}
