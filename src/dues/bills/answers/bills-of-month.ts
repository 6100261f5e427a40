import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canManageVivov } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { billingWords } from '../billing-wiring'
import { listPeriodBills } from '../kit-invoices'
import { listDuesBillPeriods } from '../whatsapp/bill-texts'

/**
 * The bills of one month, with what was billed and paid. Without a choice it is the present month: payments in
 * advance leave bills in months to come, which aren't what an officer looks for.
 */
export function loadBillsOfMonth(context: ServiceContext, month = todayKeyInZone(context.db).slice(0, 7)) {
  const bills = listPeriodBills(context, month)
  return {
    month,
    months: listDuesBillPeriods(context),
    bills,
    billed: sum(bills.map(bill => (bill.status === 'VOID' ? 0 : bill.subtotal))),
    paid: sum(bills.map(bill => bill.paid)),
    words: billingWords(context),
    canManage: canManageVivov(context),
    canTakePayment: hasPermission(context, 'sales.checkout'),
  }
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0)
