import {
  allowedBillPaymentMethods,
  isPaidFromBalance,
  offeredPaymentMethods,
  saleMethodForBillMethod,
} from '../../billing/payment-methods'
import { ensureServiceVariantForSku } from '../../billing/service-variants'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import type { ServiceContext } from '../../core/service-context'
import { checkoutSaleWithoutStock } from '../../sales/checkout'
import { AppError } from '../../shared/errors'

interface IncomeSale {
  idempotencyKey: string
  /** What is "sold": one service for each `sku`, called `text`. */
  line: { key: string; sku: string; text: string }
  /** Follows the line's text in the sale's note. */
  detail: string | null
  amount: number
  /** One of the bills' methods. */
  method: string
  /** Who paid, where the group knows. */
  customerId?: string
}

/** Money that comes without a bill, as a sale; answers its id. The caller's transaction gives it to a fund. */
export function postIncomeSale(context: ServiceContext, sale: IncomeSale): string {
  const { idempotencyKey, line, detail, amount, method, customerId } = sale
  openDuesAutoShift(context)
  const variantId = ensureServiceVariantForSku(context, line.sku, line.text)
  const note = detail ? `${line.text} · ${detail}` : line.text
  return checkoutSaleWithoutStock(context, {
    idempotencyKey,
    lines: [{ key: line.key, variantId, qtyMilli: 1000, unitPriceOverride: amount, note }],
    payments: [{ method: saleMethodForBillMethod(method), amount }],
    note,
    customerId,
  }).saleId
}

/** What a resident left with the group is no new money. */
export const incomeMethods = (context: ServiceContext) =>
  offeredPaymentMethods(context).filter(method => !isPaidFromBalance(method))

export function requireIncomeMethod(context: ServiceContext, method: string): void {
  if (isPaidFromBalance(method) || !allowedBillPaymentMethods(context).some(allowed => allowed === method))
    throw new AppError('FORBIDDEN', 'Cara bayar ini tidak bisa dipakai')
}
