/*
 * Makes the ingredients of chosen options follow the line they were sold with. Before the sale,
 * the needs of the whole cart are compared with the stock; for each sold line they are then taken
 * out and their cost is added to the line; refunds and voids put them back. All of these get their
 * quantities from modifierComponentNeeds, so what is checked, taken and returned is worked out by
 * one rule. Selling uses the options of the priced line, returning those stored with the sold
 * item.
 */
import { type AppDatabase, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { requireBusinessProfile } from '../../group/business-profile'
import { AppError } from '../../shared/errors'
import { formatMilliQty } from '../../shared/numbers'
import type { CartPricing, ModifierOption } from '../cart'
import { amountForQty } from '../pricing/line-totals'
import type { SaleHook, SoldLine } from '../sale-hooks'
import {
  applyStockMovement,
  findStockLevel,
  hasSaleStockMovements,
  type StockMovementInput,
  unitCostAt,
} from '../stock/stock-movements'
import { stockHooksEnabled } from '../stock/stock-switch'
import { addSaleItemExtraCost } from './extra-cost'
import { parseModifierOptions } from './modifier-options'

/** An option such as extra cheese takes its ingredient from the stock, and adds its cost to the line's. */
export const modifierIngredientSaleHook: SaleHook = {
  key: 'fnb.modifier-ingredients',
  checkPricedCart: checkModifierIngredientStock,
  onSaleLine: consumeModifierIngredients,
  onRefundLine(context, { at, qtyMilli, refundId, restock, sale, item }) {
    // Ingredients return only together with goods that are put back in stock.
    if (restock)
      returnIngredients(context, sale, item, qtyMilli, {
        type: 'REFUND',
        refType: 'refund',
        refId: refundId,
        at,
      })
  },
  onVoid(context, { at, items, sale }) {
    // A sale made while stock didn't move took nothing out, so giving back would create stock from
    // nothing.
    if (!hasSaleStockMovements(context.db, sale.id)) return
    for (const item of items)
      returnIngredients(context, sale, item, item.qty_milli, {
        type: 'VOID',
        refType: 'sale_void',
        refId: sale.id,
        at,
      })
  },
}

const modifierComponentNeeds = (options: readonly ModifierOption[], lineQtyMilli: number) =>
  options.flatMap(({ name, componentVariantId: variantId, componentQtyMilli }) => {
    // The option's quantity is for one piece: 250 on a line of 2000 needs 500. Options without an
    // ingredient, or whose need rounds to zero, drop out.
    const qtyMilli = amountForQty(componentQtyMilli, lineQtyMilli)
    return variantId && qtyMilli > 0 ? { name, variantId, qtyMilli } : []
  })

function checkModifierIngredientStock(
  { db }: ServiceContext,
  { pricing, locationId }: { pricing: CartPricing; locationId: string },
): void {
  // Where stock may fall below zero, or doesn't move, there is nothing to refuse.
  if (!stockHooksEnabled || requireBusinessProfile(db).allow_negative_stock === 1) return
  // Summed over all lines, because two lines that need 300 each would both pass alone against a
  // stock of 500.
  const needs = new Map<string, number>()
  for (const line of pricing.lines)
    for (const { variantId, qtyMilli } of modifierComponentNeeds(line.modifiers, line.qtyMilli))
      needs.set(variantId, (needs.get(variantId) ?? 0) + qtyMilli)
  const short = [...needs].flatMap(([variantId, need]) => {
    // An ingredient without a stock record counts as zero on hand.
    const onHand = findStockLevel(db, variantId, locationId)?.on_hand_milli ?? 0
    return onHand < need ? `${itemNameOf(db, variantId)} (sisa ${formatMilliQty(onHand)})` : []
  })
  // Collects all short ingredients first, so that one message names them all.
  if (short.length > 0)
    throw new AppError('INSUFFICIENT_STOCK', `Stok bahan tidak cukup: ${short.join(', ')}`)
}

/**
 * Falls back to the id, so the message can be built even if the item isn't found.
 */
const itemNameOf = (db: AppDatabase, variantId: string): string =>
  queryOne<{ name: string }>(
    db,
    'SELECT i.name FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ?',
    [variantId],
  )?.name ?? variantId

/** The cost counts also where no stock may move. */
function consumeModifierIngredients({ db, user }: ServiceContext, sold: SoldLine): void {
  const { at, line, locationId, saleId } = sold
  let cost = 0
  for (const { name, variantId, qtyMilli } of modifierComponentNeeds(line.modifiers, line.qtyMilli)) {
    // The unit cost is read before the movement below is applied.
    cost += amountForQty(unitCostAt(db, variantId, locationId), qtyMilli)
    if (!stockHooksEnabled) continue
    applyStockMovement(db, {
      variantId,
      locationId,
      type: 'SALE',
      qtyMilli: -qtyMilli,
      refType: 'sale',
      refId: saleId,
      reason: `Modifier: ${name} (${line.name})`,
      userId: user.id,
      at,
    })
  }
  // This is the cost for the whole line, which the callee turns into a cost per piece: 600 on a
  // line of 2000 adds 300.
  addSaleItemExtraCost(db, sold, cost)
}

function returnIngredients(
  { db, user }: ServiceContext,
  sale: Row<'sales'>,
  item: Row<'sale_items'>,
  qtyMilli: number,
  document: Pick<StockMovementInput, 'type' | 'refType' | 'refId' | 'at'>,
): void {
  const place = { locationId: sale.location_id ?? '', userId: user.id }
  // The quantity stays positive here, where the sale made it negative. The name serves just for
  // the reason and isn't part of the movement's other fields.
  for (const { name, ...need } of modifierComponentNeeds(parseModifierOptions(item.modifiers_json), qtyMilli))
    applyStockMovement(db, { ...need, ...document, ...place, reason: `Modifier: ${name}` })
}
