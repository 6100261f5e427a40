/*
 * Builds a group that can also sell, and hands back helpers that fill its catalog, add customers
 * and make sales. The helpers share the `db` and `context` of `aGroup`, one `dues` variant and a
 * counter for idempotency keys. `receive` and `sell` complete a partial request through `filled`,
 * run the checkout and read the stored row back with `saleOf`.
 */
import { execute, insertRow, queryAll, queryOne } from '../core/database'
import { newId } from '../core/ids'
import type { NewRow, Row, TableName } from '../core/schema/rows'
import type { CartLineInput } from '../sales/cart'
import { type CheckoutRequest, checkoutSale, checkoutSaleWithoutStock } from '../sales/checkout'
import { aGroup } from './group'

const STAMP = '2025-01-01T00:00:00.000Z'

/** A group that also sells things, at the location "pst", with the owner's shift open. */
export async function aShop({ openShift = true } = {}) {
  const group = await aGroup()
  const { db, context } = group
  // Without a WHERE this sets the code of every location in the database.
  execute(db, "UPDATE locations SET code = 'pst'")
  if (openShift) {
    const shift = {
      id: 'shift',
      number: 'S-1',
      user_id: context.user.id,
      location_id: 'any',
      opened_at: STAMP,
    }
    insertRow(db, 'shifts', { ...shift, created_at: STAMP, updated_at: STAMP })
  }

  /** Puts a thing into the catalog; answers its variant's id. */
  function thing(
    price = 0,
    item: Partial<NewRow<'items'>> = {},
    variant: Partial<NewRow<'item_variants'>> = {},
  ) {
    // The item's id follows from the variant's: passing `variant.id` as 'v1' gives the item
    // 'item-v1'.
    const id = variant.id ?? newId()
    const stamps = { created_at: STAMP, updated_at: STAMP }
    const itemId = `item-${id}`
    // The caller's fields come last and win over the defaults. Whoever overrides `item.id` must
    // pass the same value as `variant.item_id`, or the variant points to another id.
    insertRow(db, 'items', {
      id: itemId,
      name: 'Iuran',
      item_type: 'SERVICE',
      archived: 1,
      taxable: 0,
      ...stamps,
      ...item,
    })
    insertRow(db, 'item_variants', {
      id,
      item_id: itemId,
      sell_price: price,
      is_default: 1,
      ...stamps,
      ...variant,
    })
    return id
  }

  const dues = thing()
  let sales = 0
  // Without `lines` a sale has one line, `line-1`, with 1000 thousandths of `dues`, that is one
  // piece. Keys run k-1, k-2 and so on, but `request` is spread after them, so a test can repeat a
  // key on purpose.
  const filled = ({ lines = [{}], ...request }: SaleInTest): CheckoutRequest => ({
    idempotencyKey: `k-${++sales}`,
    payments: [],
    ...request,
    lines: lines.map((line, i) => ({ key: `line-${i + 1}`, variantId: dues, qtyMilli: 1000, ...line })),
  })

  return {
    ...group,
    thing,
    customer(row: Partial<NewRow<'customers'>> = {}): string {
      const id = row.id ?? newId()
      // `id` stands after `...row`, so the stored id is the returned one even if `row` holds an
      // undefined `id`.
      insertRow(db, 'customers', { name: 'Bu Rina', created_at: STAMP, updated_at: STAMP, ...row, id })
      return id
    },
    /** Records dues or other agreed income; answers the sale. */
    receive: (request: SaleInTest) =>
      saleOf(checkoutSaleWithoutStock(request.by ?? context, filled(request)).saleId),
    /** Sells as a shop does, with promotions, rounding and stock. */
    sell: (request: SaleInTest) => saleOf(checkoutSale(request.by ?? context, filled(request)).saleId),
    rows: <T extends TableName>(table: T) => queryAll<Row<T>>(db, `SELECT * FROM "${table}" ORDER BY rowid`),
  }

  function saleOf(id: string): Row<'sales'> {
    return queryOne<Row<'sales'>>(db, 'SELECT * FROM sales WHERE id = ?', [id])!
  }
}

/**
 * `by` makes the sale in another context than the group's own.
 */
type SaleInTest = Partial<Omit<CheckoutRequest, 'lines'>> & {
  lines?: Partial<CartLineInput>[]
  by?: Awaited<ReturnType<typeof aGroup>>['context']
}
