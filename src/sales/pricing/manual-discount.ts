/*
 * Stops a sale whose typed discounts go beyond the rights of the user. What promotions gave does
 * not count as typed, and the cap is tested line by line, not on the cart.
 */
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { AppError } from '../../shared/errors'
import type { CartPricing } from '../cart'

/** A price typed below zero is a discount too: it takes more off than any cashier may. */
export function checkDiscountRights(context: ServiceContext, pricing: CartPricing, capBps: number): void {
  const { hasManualDiscount, exceedsCap } = assessManualDiscount(pricing, capBps)
  if (hasManualDiscount && !hasPermission(context, 'sales.discount'))
    throw new AppError('FORBIDDEN', 'Anda tidak memiliki hak memberi diskon manual')
  if (exceedsCap && !hasPermission(context, 'sales.discount.unlimited')) {
    throw new AppError(
      'APPROVAL_REQUIRED',
      'Diskon melebihi batas kasir — butuh persetujuan supervisor (lakukan di desktop)',
    )
  }
}

function assessManualDiscount({ lines }: CartPricing, capBps: number) {
  const discounts = lines
    .map(({ totals: { gross, lineDiscount }, automaticDiscount }) => {
      // With a gross of 10,000, an automatic 1,000 and a discount of 3,000, the manual part is
      // 2,000 on a base of 9,000. A price of -500 makes automatic -500, which gives a manual 500
      // on a base of 0 and exceeds any cap.
      const automatic = Math.min(automaticDiscount, gross)
      return { manual: lineDiscount - automatic, base: gross - automatic }
    })
    .filter(({ manual }) => manual > 0)
  // Multiplying both sides avoids a division by a base of 0.
  return {
    hasManualDiscount: discounts.length > 0,
    exceedsCap: discounts.some(({ manual, base }) => manual * 10_000 > capBps * base),
  }
}
