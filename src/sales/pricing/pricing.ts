/*
 * Turns the lines of a cart into prices, discounts, tax and a total. Hooks are asked first, since
 * their unit prices go into the pricing of a line and their promotions compete with the stored
 * ones. Each line then gets at most one promotion, and the hooks' adjustments share what is left
 * of it. A map of discounts by line key collects all this and must be complete before the totals
 * are computed, so keys have to be unique within a cart.
 */
import type { ServiceContext } from '../../core/service-context'
import { appClock } from '../../core/time'
import { requireBusinessProfile } from '../../group/business-profile'
import { newInvalidError } from '../../shared/errors'
import { proportion } from '../../shared/numbers'
import type { AppliedAdjustment, CartLineInput, CartPricing, PricedLine, SaleCart } from '../cart'
import { listSaleHooks, type PricingPrefetch } from '../sale-hooks'
import { type CatalogPrice, loadCartCatalog, priceLine } from './catalog-prices'
import { amountForQty, computeLineTotals, type LineTotals } from './line-totals'
import { type BestPromotion, loadActivePromotions, type Promotion, pickBestPromotions } from './promotions'

export interface PricingOptions {
  customerId?: string
  now?: Date
  /** Lines that no promotion and no hook may discount, by their keys. */
  excludedKeys?: ReadonlySet<string>
  /** Whether the total follows the profile's rounding of cash. */
  rounded?: boolean
}

/** What a cart comes to for this customer at this moment. Writes nothing, so previews may call it too. */
export function priceCart(
  context: ServiceContext,
  inputs: readonly CartLineInput[],
  { customerId, now = appClock(), excludedKeys = new Set(), rounded = true }: PricingOptions = {},
): CartPricing {
  const profile = requireBusinessProfile(context.db)
  // Runs before any hook or catalog query, so these can count on at least a thousandth of a unit
  // on each line.
  if (inputs.some(line => line.qtyMilli < 1)) throw newInvalidError('Jumlah barang harus lebih dari 0')
  const cart = toSaleCart(inputs, customerId)
  const prefetch = prefetchFromHooks(context, cart, now)
  const catalog = loadCartCatalog(context.db, cart)
  const prices = inputs.map(line => priceLine(catalog, line, prefetch.unitPrices.get(line.key)))

  // Excluded lines are still priced and totalled; they are only kept from promotions and
  // adjustments. Hooks do see them in the cart.
  const open = prices.filter(price => !excludedKeys.has(price.line.key))
  const best = bestPromotions(context, open, prefetch.promotions, now)
  // A separate map, because adjustByHooks adds to it in place while best keeps what the promotion
  // alone took.
  const discounts = new Map([...best].map(([key, { amount }]) => [key, amount]))
  const adjustments = adjustByHooks(context, cart, now, open, discounts)

  const taxInclusive = profile.tax_inclusive === 1
  const { lines, ...totals } = computeLineTotals(
    prices.map(({ line, unitPrice, taxable }) => ({
      key: line.key,
      unitPrice,
      qtyMilli: line.qtyMilli,
      taxable,
      discount: discounts.get(line.key) ?? 0,
    })),
    rounded ? profile.rounding_unit : 0,
    { rateBps: profile.tax_rate_bps, inclusive: taxInclusive },
  )
  // Totals are matched to prices by position, so both lists must keep the order of the inputs.
  return {
    ...totals,
    lines: prices.map((price, i) =>
      pricedLine(price, lines[i], best.get(price.line.key), discounts, prefetch.notes),
    ),
    taxInclusive,
    appliedPromotionIds: [...new Set([...best.values()].map(({ promotion }) => promotion.id))],
    adjustments,
  }
}

/** The cart as hooks see it: a ready price of all modifiers stands for the single options. */
export const toSaleCart = (inputs: readonly CartLineInput[], customerId?: string): SaleCart => ({
  lines: inputs.map(({ modifierTotal, unitPriceOverride, ...line }) =>
    modifierTotal === undefined ? line : { ...line, modifierOptionIds: [] },
  ),
  customerId,
})

/** What all hooks offer together; a later hook wins over an earlier one. */
function prefetchFromHooks(context: ServiceContext, cart: SaleCart, now: Date) {
  const offers = listSaleHooks()
    .map(hook => hook.pricingPrefetch?.(context, { cart, now }))
    .filter((offer): offer is PricingPrefetch => offer !== undefined)
  // A Map keeps the last value of a repeated key, which is how later hooks win. Promotions are
  // gathered, not replaced.
  return {
    unitPrices: new Map(offers.flatMap(offer => [...(offer.unitPrices ?? [])])),
    notes: new Map(offers.flatMap(offer => [...(offer.notes ?? [])])),
    promotions: offers.flatMap(offer => offer.promotions ?? []),
  }
}

function bestPromotions(
  context: ServiceContext,
  prices: readonly CatalogPrice[],
  offered: readonly Promotion[],
  now: Date,
): Map<string, BestPromotion> {
  if (prices.length === 0) return new Map()
  // Promotions count in base units, so the price of a sold unit is brought back to one: a dozen at
  // 9,600 with a factor of 12,000 becomes 800. The quantity taken here is already the one in base
  // units.
  const lines = prices.map(({ line, unit, unitPrice, qtyMilli, categoryId }) => ({
    key: line.key,
    variantId: line.variantId,
    categoryId,
    unitPrice: unit ? proportion(unitPrice, 1000, unit.factor_milli) : unitPrice,
    qtyMilli,
  }))
  // Stored promotions stand before offered ones, so they win when both take off the same.
  return pickBestPromotions(lines, [...loadActivePromotions(context), ...offered], now)
}

/** Adds to `discounts` what the hooks take off, each at most what the earlier ones left of a line. */
function adjustByHooks(
  context: ServiceContext,
  cart: SaleCart,
  now: Date,
  prices: readonly CatalogPrice[],
  discounts: Map<string, number>,
): AppliedAdjustment[] {
  const applied: AppliedAdjustment[] = []
  for (const hook of listSaleHooks()) {
    if (!hook.priceAdjustment) continue
    // Built anew for each hook, so that it sees what the hooks before it took.
    const lines = prices.map(({ line, unitPrice }) => {
      const gross = amountForQty(unitPrice, line.qtyMilli)
      const alreadyDiscounted = Math.min(discounts.get(line.key) ?? 0, gross)
      return { key: line.key, variantId: line.variantId, gross, alreadyDiscounted }
    })
    const adjustment = hook.priceAdjustment(context, { cart, now, lines })
    if (!adjustment) continue
    let amount = 0
    for (const { key, gross, alreadyDiscounted } of lines) {
      // With a gross of 900 and 800 already off, a hook that asks for 500 gets 100. A negative
      // amount or a missing key gives 0.
      const granted = Math.max(0, Math.min(gross - alreadyDiscounted, adjustment.amounts.get(key) ?? 0))
      discounts.set(key, (discounts.get(key) ?? 0) + granted)
      amount += granted
    }
    // A hook that answered is listed even if nothing was left for it.
    applied.push({ label: adjustment.label, amount })
  }
  return applied
}

/**
 * Two quantities go out: qtyMilli in base units, and enteredQtyMilli in the unit sold, which is
 * the one that unitPrice belongs to. The automatic discount holds promotion and hooks together,
 * and the line's own note comes before a hook's.
 */
const pricedLine = (
  { line, itemType, name, sku, costPrice, basePrice, unitPrice, qtyMilli, modifiers, unit }: CatalogPrice,
  totals: LineTotals,
  best: BestPromotion | undefined,
  discounts: ReadonlyMap<string, number>,
  notes: ReadonlyMap<string, string>,
): PricedLine => ({
  key: line.key,
  variantId: line.variantId,
  itemType,
  name,
  sku,
  totals,
  promotionId: best?.promotion.id,
  promotionName: best?.promotion.name,
  note: line.note ?? notes.get(line.key),
  qtyMilli,
  enteredQtyMilli: line.qtyMilli,
  basePrice,
  unitPrice,
  costPrice,
  automaticDiscount: discounts.get(line.key) ?? 0,
  modifiers,
  unitCode: unit?.code,
  unitFactorMilli: unit?.factor_milli,
})
