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
  const ids = actIds(`fund-shares-void|${payment.id}`)
  for (const saleId of [payment.sale_id, payment.id]) {
    if (!saleId) continue
    for (const portion of netCashLinksByFundAndCode(listCashLinks(context.db, 'sale_id', saleId))) {
      const id = ids('vivov_cash_links')
      insertCashLink(context, { ...portion, amount: -portion.amount, id, saleId, period })
    }
  }
}

/**
 * Takes back from the funds a part of a payment that its bill doesn't need any more, the last shares first. No money
 * leaves an account: the links stand under the payment itself, so that the cash book shows a move to the deposits.
 */
export function returnSharesToPayer(
  context: ServiceContext,
  payment: BillPayment,
  { period }: BillInvoice,
  amount: number,
  key: string,
): void {
  const links = [payment.sale_id, payment.id].flatMap(id =>
    id ? listCashLinks(context.db, 'sale_id', id) : [],
  )
  const ids = actIds(key)
  let rest = amount
  for (const portion of netCashLinksByFundAndCode(links).reverse()) {
    const taken = Math.min(portion.amount, rest)
    if (taken <= 0) continue
    rest -= taken
    const id = ids('vivov_cash_links')
    insertCashLink(context, { ...portion, amount: -taken, id, saleId: payment.id, period })
  }
}
