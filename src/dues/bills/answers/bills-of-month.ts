import { hasPermission, type ServiceContext } from '../../../core/service-context'
import { canManageVivov } from '../../../group/rights'
import { billingWords } from '../billing-wiring'
import { listPeriodBills } from '../kit-invoices'
import { listDuesBillPeriods } from '../whatsapp/bill-texts'

/** The bills of one month, without a choice the newest, with what was billed and paid. */
export function loadBillsOfMonth(context: ServiceContext, chosenMonth?: string) {
  const months = listDuesBillPeriods(context)
  const month = chosenMonth ?? months[0]
  const bills = listPeriodBills(context, month)
  return {
    month,
    months,
    bills,
    billed: sum(bills.map(bill => (bill.status === 'VOID' ? 0 : bill.subtotal))),
    paid: sum(bills.map(bill => bill.paid)),
    words: billingWords(context),
    canManage: canManageVivov(context),
    canTakePayment: hasPermission(context, 'sales.checkout'),
  }
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0)
