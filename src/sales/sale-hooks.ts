import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import type { CartPricing, PricedLine, SaleCart } from './cart'
import type { Promotion } from './pricing/promotions'

/**
 * Takes part in every sale, so that the sale engine needs to know nothing of loyalty, ingredients or lots.
 * All of it runs in the transaction of the sale: a hook that throws stops the sale, refund or void.
 */
export interface SaleHook {
  readonly key: string
  /** Offers prices, notes and promotions before anything is priced. */
  pricingPrefetch?(context: ServiceContext, pricing: PricingMoment): PricingPrefetch | undefined
  /** Asks for discounts after the promotions were chosen; gets no more than is left of a line. */
  priceAdjustment?(
    context: ServiceContext,
    pricing: PricingMoment & { lines: readonly AdjustmentLine[] },
  ): PriceAdjustment | undefined
  /** The last word before anything is written: refuses by throwing. */
  checkPricedCart?(
    context: ServiceContext,
    sale: { cart: SaleCart; pricing: CartPricing; locationId: string },
  ): void
  /** After each line was written. */
  onSaleLine?(context: ServiceContext, sold: SoldLine): void
  afterSale?(context: ServiceContext, sale: FinishedSale): void
  /** After each returned line was written. */
  onRefundLine?(context: ServiceContext, returned: ReturnedLine): void
  onVoid?(context: ServiceContext, voided: VoidedSale): void
}

export interface PricingMoment {
  cart: SaleCart
  now: Date
}

export interface PricingPrefetch {
  unitPrices?: ReadonlyMap<string, number>
  notes?: ReadonlyMap<string, string>
  promotions?: readonly Promotion[]
}

export interface AdjustmentLine {
  key: string
  variantId: string
  gross: number
  alreadyDiscounted: number
}

export interface PriceAdjustment {
  label: string
  /** By the line's key. */
  amounts: ReadonlyMap<string, number>
}

export interface SoldLine {
  at: string
  line: PricedLine
  locationId: string
  saleId: string
  saleItemId: string
  saleNumber: string
}

export interface FinishedSale {
  at: string
  cart: SaleCart
  pricing: CartPricing
  saleId: string
  saleNumber: string
}

export interface ReturnedLine {
  at: string
  qtyMilli: number
  refundId: string
  restock: boolean
  sale: Row<'sales'>
  item: Row<'sale_items'>
}

export interface VoidedSale {
  at: string
  items: readonly Row<'sale_items'>[]
  /** As it was before the void. */
  sale: Row<'sales'>
}

/** By their keys, in the order in which all of them are called. Filled at start-up: see hooks/all-hooks.ts. */
export const saleHookRegistry = new Map<string, SaleHook>()

export const listSaleHooks = (): SaleHook[] => [...saleHookRegistry.values()]
