/*
 * Turns a refund or a void into stock movements that bring the sold goods back. Both entry points
 * describe their document and the quantity, then go through one shared path that splits the line
 * into goods and applies a movement for each. Costs and components come from what the sale line
 * recorded, not from today's bundle. A line that is neither a stocked good nor a composite moves
 * nothing.
 */
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { parseJsonObject } from '../../shared/json'
import { amountForQty } from '../pricing/line-totals'
import type { CostComponent } from './bundles'
import { applyStockMovement, type StockMovementInput } from './stock-movements'

/**
 * What all movements of one return have in common; it is spread over each part.
 */
type Document = Pick<StockMovementInput, 'type' | 'refType' | 'refId' | 'reason' | 'at'>

/** Puts refunded goods back where they were sold. */
export function returnRefundedStock(
  context: ServiceContext,
  sale: Row<'sales'>,
  item: Row<'sale_items'>,
  qtyMilli: number,
  refund: Row<'refunds'>,
): void {
  const document: Document = {
    type: 'REFUND',
    refType: 'refund',
    refId: refund.id,
    reason: refund.reason ?? undefined,
    at: refund.at,
  }
  // The line's refunded quantity serves as what came back earlier, so it must not yet include this
  // refund when this runs. Otherwise the difference for bundles would start too far along.
  returnStock(context, sale, item, item.refunded_qty_milli, qtyMilli, document)
}

/** Puts a whole line of a voided sale back. */
export function returnVoidedStock(
  context: ServiceContext,
  sale: Row<'sales'>,
  item: Row<'sale_items'>,
  reason: string,
  at: string,
): void {
  const document: Document = { type: 'VOID', refType: 'sale_void', refId: sale.id, reason, at }
  // Starts at 0 and takes the full quantity of the line.
  returnStock(context, sale, item, 0, item.qty_milli, document)
}

function returnStock(
  { db, user }: ServiceContext,
  sale: Row<'sales'>,
  item: Row<'sale_items'>,
  returnedBefore: number,
  qtyMilli: number,
  document: Document,
): void {
  // A small return can round to no change for some component, and such a part would only leave an
  // empty movement.
  const parts = returnedGoods(item, returnedBefore, qtyMilli).filter(part => part.qtyMilli !== 0)
  // Each part brings its unitCost, so the goods re-enter the moving average at the cost recorded
  // with the sale. A sale without a location uses the empty string as its key.
  for (const part of parts)
    applyStockMovement(db, { ...part, ...document, locationId: sale.location_id ?? '', userId: user.id })
}

/**
 * Of a bundle its components come back: the difference between the rounded totals before and after, so that
 * several small returns give what one large return would.
 */
function returnedGoods(item: Row<'sale_items'>, returnedBefore: number, qtyMilli: number): CostComponent[] {
  if (item.item_type === 'STOCKED_GOOD')
    return [{ variantId: item.variant_id, unitCost: item.cost_snapshot, qtyMilli }]
  if (item.item_type !== 'COMPOSITE') return []
  // Take 100 thousandths of a component per bundle and two returns of 333. The running totals 33.3
  // and 66.6 round to 33 and 67, so the returns give 33 and then 34. That makes 67, the same as
  // one return of 666, where rounding each return alone would give 66.
  return parseSaleItemComponents(item.components_json).map(component => ({
    variantId: component.variantId,
    unitCost: component.unitCost,
    qtyMilli:
      amountForQty(component.qtyMilli, returnedBefore + qtyMilli) -
      amountForQty(component.qtyMilli, returnedBefore),
  }))
}

function parseSaleItemComponents(json: string | null): CostComponent[] {
  const components = parseJsonObject(json)
  if (!Array.isArray(components)) return []
  // Entries without a text id or a whole quantity are dropped one by one, and the rest still come
  // back. A missing unitCost becomes 0.
  return components
    .filter(isComponent)
    .map(component => ({ ...component, unitCost: component.unitCost ?? 0 }))
}

/**
 * Does not check unitCost although the type promises it, which is why the caller fills it in. The
 * fallback to an empty object lets a null entry fail the test and not throw.
 */
const isComponent = (value: unknown): value is CostComponent => {
  const { variantId, qtyMilli } = (value ?? {}) as Partial<CostComponent>
  return typeof variantId === 'string' && Number.isInteger(qtyMilli)
}
