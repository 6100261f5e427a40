import { editionConfig } from '../core/config'
import type { ServiceContext } from '../core/service-context'
import { loadPaymentSettings } from '../group/payment-settings'
import { isCollectorUser } from '../group/rights'
import { loadDuesSettings } from '../group/settings'
import { newInvalidError } from '../shared/errors'
import { type BillPaymentMethod, type BillSaleMethod, billPaymentMethods } from '../shared/labels/billing'

/** What the signed-in officer may take, in the order in which it is offered. */
export function allowedBillPaymentMethods(context: ServiceContext): BillPaymentMethod[] {
  if (!isCollectorUser(context)) return ['CASH', 'TRANSFER', 'QRIS', 'SALDO']
  const { methods, qrisMethod } = editionConfig.collector
  return loadDuesSettings(context.db).collectorQris ? [...methods, qrisMethod] : [...methods]
}

/** What the forms offer: of these, what is switched on in this phone. A transfer's proof is accepted all the same. */
export function offeredPaymentMethods(context: ServiceContext): BillPaymentMethod[] {
  const { enabledMethods } = loadPaymentSettings(context.db)
  return allowedBillPaymentMethods(context).filter(
    code => isPaidFromBalance(code) || enabledMethods.includes(saleMethodForBillMethod(code)),
  )
}

/** How the sale that records a payment names its method. */
export function saleMethodForBillMethod(code: string): BillSaleMethod {
  const method = billPaymentMethods.find(entry => entry.code === code)
  if (!method) throw newInvalidError('Cara bayar tidak dikenal')
  return method.saleMethod
}

/** Paid from money that the group holds already: no cash comes in. */
export const isPaidFromBalance = (code: string): boolean => code === 'SALDO' || code === 'DEPOSIT'
