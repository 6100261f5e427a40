import { requireDuesInvoiceRow } from '../../billing/dues-invoices'
import { isCollectorUser } from '../../billing/payment-methods'
import type { ServiceContext } from '../../core/service-context'
import { groupKindWords } from '../group/group-kind'

/** Whose bill it is. Collectors don't get to the member's own page. */
export function loadBillHouse(context: ServiceContext, invoiceId: string) {
  const { memberId, memberCode, periodLabel } = requireDuesInvoiceRow(context, invoiceId)
  return {
    title: `${groupKindWords(context.db).member} ${memberCode}`,
    periodLabel,
    memberId: isCollectorUser(context) ? undefined : memberId,
  }
}
