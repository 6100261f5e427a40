import type { ServiceContext } from '../../../core/service-context'
import { groupKindWords } from '../../../group/group-kind'
import { isCollectorUser } from '../../../group/rights'
import { requireDuesInvoiceRow } from '../../bills/dues-invoices'

/** Whose bill it is. Collectors don't get to the member's own page. */
export function loadBillHouse(context: ServiceContext, invoiceId: string) {
  const { memberId, memberCode, periodLabel } = requireDuesInvoiceRow(context, invoiceId)
  return {
    title: `${groupKindWords(context.db).member} ${memberCode}`,
    periodLabel,
    memberId: isCollectorUser(context) ? undefined : memberId,
  }
}
