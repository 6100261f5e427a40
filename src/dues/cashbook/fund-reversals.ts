import type { BillInvoice, BillPayment } from '../../billing/invoices'
import { actIds } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { insertCashLink, listCashLinks, netCashLinksByFundAndCode } from './cash-links'
import { reverseDepositOnVoid } from './deposits'

/**
 * Takes back from the funds what a bill payment gave them, and from the accounts what its payer had left over.
 * Part of cancelling the payment; safe to run again.
 */
export function reverseCashLinksOnVoid(
  context: ServiceContext,
  payment: BillPayment,
  { period }: BillInvoice,
): void {
  reverseDepositOnVoid(context, payment)
  const { sale_id: saleId } = payment
  if (!saleId) return
  const ids = actIds(`fund-shares-void|${payment.id}`)
  for (const portion of netCashLinksByFundAndCode(listCashLinks(context.db, 'sale_id', saleId))) {
    const id = ids('vivov_cash_links')
    insertCashLink(context, { ...portion, amount: -portion.amount, id, saleId, period })
  }
}
