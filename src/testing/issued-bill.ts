import { buildScheduleInvoice } from '../billing/schedules/special-invoices'
import type { ServiceContext } from '../core/service-context'
import { issueBill } from '../dues/bills/issue-bills'
import { getVivovMember } from '../dues/members/members'
import { todayKeyInZone } from '../group/settings'

/** A bill for something outside the monthly plan, issued today, which takes what credit its payer has. */
export function anIssuedBill(
  context: ServiceContext,
  memberId: string,
  { period, amount }: { period: string; amount: number },
): string {
  const { scheduleId } = getVivovMember(context.db, memberId)
  const id = buildScheduleInvoice(context, scheduleId!, {
    period,
    dueOn: todayKeyInZone(context.db),
    lines: [{ kind: 'FEE', code: 'FEE:kas', label: 'Kas', amountIdr: amount }],
  })!
  issueBill(context, id)
  return id
}
