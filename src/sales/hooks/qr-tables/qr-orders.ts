import { type AppDatabase, queryAll, queryOne } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { newNotFoundError } from '../../../shared/errors'
import type { OnlineOrder } from './qr-bill'

/*
 * What guests order by a table's QR code is an online order, whose items are copied into the table's own order.
 * The cashier sells those.
 */

type TableItem = Row<'fnb_order_items'>

const LISTED = '(SELECT value FROM json_each(?1))'

/** The guests' orders that these items of a table may belong to. */
export function qrOrdersForItems(db: AppDatabase, itemIds: readonly string[]): OnlineOrder[] {
  const concerned = queryAll<{ id: string }>(
    db,
    `SELECT order_id AS id FROM online_order_items WHERE fnb_item_id IN ${LISTED}
     UNION SELECT id FROM online_orders WHERE fnb_order_id IN (SELECT order_id FROM fnb_order_items WHERE id IN ${LISTED})`,
    [JSON.stringify(itemIds)],
  )
  return concerned.flatMap(({ id }) => {
    const order = queryOne<OnlineOrder>(db, 'SELECT * FROM online_orders WHERE id = ?', [id])
    if (!order) throw newNotFoundError('Pesanan online')
    return order.channel === 'QR_TABLE' ? order : []
  })
}

const signatureOf = (item: TableItem) => `${item.variant_id}|${item.uom_id ?? ''}|${item.modifiers_json}`

/** The order's online item for each item of the table that is its own, also those that the cashier split off. */
export function matchQrOrderItems(db: AppDatabase, order: OnlineOrder): Map<string, string> {
  const named = queryAll<{ id: string; itemId: string }>(
    db,
    'SELECT id, fnb_item_id AS itemId FROM online_order_items WHERE order_id = ? AND fnb_item_id IS NOT NULL ORDER BY id',
    [order.id],
  )
  const itemMap = new Map(named.map(({ id, itemId }) => [itemId, id]))
  const linked = queryAll<TableItem>(db, `SELECT * FROM fnb_order_items WHERE id IN ${LISTED}`, [
    JSON.stringify([...itemMap.keys()]),
  ])
  const unnamed = queryAll<TableItem>(
    db,
    `SELECT * FROM fnb_order_items i WHERE order_id IN ${LISTED} AND NOT EXISTS (SELECT 1 FROM online_order_items WHERE fnb_item_id = i.id)`,
    [JSON.stringify(linked.map(item => item.order_id))],
  )
  const isMarked = ({ note }: TableItem) =>
    note !== null &&
    (note.split(' · ').some(part => part.trim() === `QR ${order.number}`) ||
      linked.some(item => item.note === note))
  for (const item of unnamed.filter(isMarked)) {
    const alike = linked.filter(other => signatureOf(other) === signatureOf(item))
    const source = alike.find(({ note }) => note === item.note) ?? alike.at(0)
    if (source) itemMap.set(item.id, itemMap.get(source.id)!)
  }
  return itemMap
}
