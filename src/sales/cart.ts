import type { LineTotals, PricingTotals } from './pricing/line-totals'

/** What somebody wants to pay for, and what it comes to. */

export interface CartLine {
  /** Names the line within its cart: discounts and notes find it by this. */
  key: string
  variantId: string
  /** Thousandths of the unit in which the line is sold. */
  qtyMilli: number
  modifierOptionIds?: readonly string[]
  /** The selling unit, such as a box of twelve; the base unit when absent. */
  variantUnitId?: string
  note?: string
  /** The reward as which the customer gets the line, for points in place of money. */
  rewardId?: string
}

export interface CartLineInput extends CartLine {
  /** A ready price of all modifiers per unit, in place of the options. */
  modifierTotal?: number
  /** Takes the place of the catalog's price. */
  unitPriceOverride?: number
}

export interface SaleCart {
  lines: readonly CartLine[]
  customerId?: string
}

export interface ModifierOption {
  optionId: string
  groupName: string
  name: string
  priceDelta: number
  componentVariantId: string | null
  componentQtyMilli: number
}

export interface PricedLine {
  key: string
  variantId: string
  itemType: string
  name: string
  sku: string | null
  totals: LineTotals
  promotionId?: string
  promotionName?: string
  note?: string
  /** In base units. */
  qtyMilli: number
  /** As entered, in selling units. */
  enteredQtyMilli: number
  basePrice: number
  unitPrice: number
  costPrice: number
  /** What promotions and hooks take off, which no cashier answers for. */
  automaticDiscount: number
  modifiers: readonly ModifierOption[]
  unitCode?: string
  unitFactorMilli?: number
}

export interface CartPricing extends Omit<PricingTotals, 'lines'> {
  lines: readonly PricedLine[]
  taxInclusive: boolean
  appliedPromotionIds: readonly string[]
  adjustments: readonly AppliedAdjustment[]
}

export interface AppliedAdjustment {
  label: string
  amount: number
}
