import { type SaleHook, saleHookRegistry } from '../sale-hooks'
import { lotSaleHook } from './lots'
import { loyaltyPointsSaleHook } from './loyalty-points'
import { modifierIngredientSaleHook } from './modifier-ingredients'
import { qrRoundSaleHook } from './qr-tables/qr-rounds'
import { serviceMaterialSaleHook } from './service-materials'
import { serviceOrderSaleHook } from './service-orders'
import { sessionPackageSaleHook } from './session-packages'
import { voucherSaleHook } from './vouchers'

/** In the order in which all of them are called. */
const saleHooks: readonly SaleHook[] = [
  loyaltyPointsSaleHook,
  voucherSaleHook,
  modifierIngredientSaleHook,
  serviceOrderSaleHook,
  sessionPackageSaleHook,
  qrRoundSaleHook,
  serviceMaterialSaleHook,
  lotSaleHook,
]

/** Called from above: a hook may price a cart itself, so the engine that asks the hooks can't import them. */
export function registerSaleHooks(): void {
  for (const hook of saleHooks) saleHookRegistry.set(hook.key, hook)
}
