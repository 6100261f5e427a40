/*
 * Builds the cart for the unpaid items of a table's order, ready for pricing. The items become
 * cart lines first; these are priced once to learn their net sum, and the service charge worked
 * out from it is added as a line of its own. The result therefore depends on prices at the moment
 * of the call. It writes no sale, and an order without unpaid items is refused.
 */
import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import { basisPointsOf } from '../../../shared/numbers'
import type { CartLineInput } from '../../cart'
import { priceCart } from '../../pricing/pricing'
import { parseModifierOptions } from '../modifier-options'
import { SERVICE_CHARGE_KEY } from './bill-parts'
import { ensureServiceChargeVariant } from './fnb-settings'

export interface FnbBillCart {
  /** Under the ids of the order's items; the service charge last. */
  lines: CartLineInput[]
  /**
   * Holds the service charge's key if the cart has that line, and is empty otherwise.
   */
  excludedKeys: ReadonlySet<string>
  customerId?: string
}

/** What a table has yet to pay. The service charge is a share of that, after discounts and before tax. */
export function buildFnbBillCart(context: ServiceContext, orderId: string): FnbBillCart {
  const { db } = context
  const order = queryOne<Row<'fnb_orders'>>(db, 'SELECT * FROM fnb_orders WHERE id = ?', [orderId])
  if (!order) throw newNotFoundError('Pesanan')
  const items = unpaidOrderItems(db, orderId)
  if (items.length === 0) throw newInvalidError('Tidak ada item yang belum dibayar pada bill ini')
  const customerId = order.customer_id ?? undefined
  const lines = cartLinesOf(db, items)
  // Prices the items without the service line, so the charge is never a share of itself. As a
  // function, it runs only for orders that have a charge.
  const netOf = () =>
    priceCart(context, lines, { customerId }).lines.reduce((sum, line) => sum + line.totals.net, 0)
  // 500 basis points of a net 80,000 give 4000.
  const charge = order.service_charge_bps > 0 ? basisPointsOf(netOf(), order.service_charge_bps) : 0
  // A charge that rounds to nothing adds no line.
  if (charge <= 0) return { lines, customerId, excludedKeys: new Set() }
  // One piece whose price is the whole charge.
  const service = {
    key: SERVICE_CHARGE_KEY,
    variantId: ensureServiceChargeVariant(db),
    qtyMilli: 1000,
    unitPriceOverride: charge,
  }
  return { lines: [...lines, service], customerId, excludedKeys: new Set([SERVICE_CHARGE_KEY]) }
}

/**
 * IS NOT also keeps items whose status is null, which a plain inequality would drop.
 */
export const unpaidOrderItems = (db: AppDatabase, orderId: string): Row<'fnb_order_items'>[] =>
  queryAll(
    db,
    "SELECT * FROM fnb_order_items WHERE order_id = ? AND status IS NOT 'VOID' AND sale_id IS NULL ORDER BY created_at, rowid",
    [orderId],
  )

/** Options have today's prices; where one was deleted since, those of the order stand. */
function cartLinesOf(db: AppDatabase, items: readonly Row<'fnb_order_items'>[]): CartLineInput[] {
  // Keeps the order of the items, since the lines below find their options by index.
  const choices = items.map(item => parseModifierOptions(item.modifiers_json))
  // One query serves all lines; the ids travel as a single JSON value, however many there are.
  const live = queryAll<{ id: string }>(
    db,
    'SELECT id FROM modifier_options WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL',
    [JSON.stringify(choices.flat().map(({ optionId }) => optionId))],
  ).map(({ id }) => id)
  return items.map((item, i) => {
    // One deleted option moves the whole line to stored prices: 3000 and 2000 become a total of
    // 5000. A line without options keeps an empty list of ids.
    const modifierOptionIds = choices[i].map(({ optionId }) => optionId)
    return {
      key: item.id,
      variantId: item.variant_id,
      qtyMilli: item.qty_milli,
      variantUnitId: item.uom_id ?? undefined,
      note: item.note ?? undefined,
      ...(modifierOptionIds.every(id => live.includes(id))
        ? { modifierOptionIds }
        : { modifierTotal: choices[i].reduce((sum, { priceDelta }) => sum + priceDelta, 0) }),
    }
  })
}
