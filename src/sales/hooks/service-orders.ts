/*
 * Undoes a voided sale in two places: the orders it paid for or handed over, and the quota entries
 * booked under its id. Orders come first, so a prepayment whose pick-up sale still stands throws
 * before any quota entry is written. Order changes go through changeOrder, which pairs the new
 * columns with an event at the time of the void. Without the quota table, both parts are skipped.
 */
import {
  type AppDatabase,
  hasContractTable,
  insertRow,
  queryAll,
  queryOne,
  updateRows,
} from '../../core/database'
import { newId, stableIdFromKey } from '../../core/ids'
import type { NewRow, Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { insertQuotaEntry, REMAINING_QUOTA } from '../../customers/quotas'
import { newInvalidError } from '../../shared/errors'
import type { SaleHook, VoidedSale } from '../sale-hooks'

/** A void reopens the orders that the sale had paid, and undoes what it did to the quotas of packages. */
export const serviceOrderSaleHook: SaleHook = {
  key: 'service-orders',
  onVoid(context, voided) {
    if (!hasContractTable(context.db, 'laundry_quota_txns')) return
    if (hasContractTable(context.db, 'service_orders')) reopenServiceOrdersOnVoid(context, voided)
    reverseQuotaForSale(context, voided)
  },
}

type Order = Row<'service_orders'>

const notPickedUp = { status: 'READY', sale_id: null, picked_up_at: null }

const findOrder = (
  db: AppDatabase,
  column: 'sale_id' | 'prepaid_sale_id',
  saleId: string,
): Order | undefined =>
  queryOne(db, `SELECT * FROM service_orders WHERE ${column} = ? ORDER BY rowid LIMIT 1`, [saleId])

/**
 * The pick-up goes first. If one sale both prepaid and handed over an order, that step clears its
 * sale_id, and the second step reads the order afresh and finds it READY with no pick-up sale in
 * the way.
 */
function reopenServiceOrdersOnVoid(context: ServiceContext, voided: VoidedSale): void {
  reopenPickedUpOrder(context, voided)
  reopenPrepaidOrder(context, voided)
}

function reopenPickedUpOrder(context: ServiceContext, { at, sale }: VoidedSale): void {
  const order = findOrder(context.db, 'sale_id', sale.id)
  if (order) changeOrder(context, order, notPickedUp, 'Penjualan di-void — order kembali ke Siap Diambil', at)
}

function reopenPrepaidOrder(context: ServiceContext, { at, sale }: VoidedSale): void {
  const { db } = context
  const order = findOrder(db, 'prepaid_sale_id', sale.id)
  if (!order) return
  // A null sale_id matches no row, so an order not yet picked up passes. A pick-up sale that is no
  // longer COMPLETED does not block either, and then a PICKED_UP order goes back to READY too.
  const pickUp = queryOne<{ number: string }>(
    db,
    "SELECT number FROM sales WHERE id = ? AND status = 'COMPLETED'",
    [order.sale_id],
  )
  if (pickUp)
    throw newInvalidError(
      `Batalkan (void) dulu transaksi pengambilan ${pickUp.number} order ${order.number}, baru pembayaran lunasnya`,
    )
  const wasPickedUp = order.status === 'PICKED_UP'
  const changes = { prepaid_sale_id: null, paid_full_at: null, ...(wasPickedUp && notPickedUp) }
  const note = `Pembayaran lunas di-void — order belum dibayar${wasPickedUp ? ' dan kembali ke Siap Diambil' : ''}`
  changeOrder(context, order, changes, note, at)
}

function changeOrder(
  { db, user }: ServiceContext,
  { id }: Order,
  changes: Partial<NewRow<'service_orders'>>,
  note: string,
  at: string,
): void {
  updateRows(db, 'service_orders', { ...changes, updated_at: at }, 'id = ?', [id])
  insertRow(db, 'service_order_events', {
    id: newId(),
    order_id: id,
    at,
    status: changes.status,
    note,
    user_id: user.id,
  })
}

/** Uses first: what the sale used of its own grant is part of what is left of that. */
function reverseQuotaForSale(context: ServiceContext, { at, sale }: VoidedSale): void {
  type Entry = Row<'laundry_quota_txns'> & { remaining: number }
  const entries = (kind: 'USE' | 'GRANT') =>
    queryAll<Entry>(
      context.db,
      `SELECT *, ${REMAINING_QUOTA} AS remaining FROM laundry_quota_txns WHERE kind = ? AND ref_type = 'sale' AND ref_id = ? ORDER BY rowid`,
      [kind, sale.id],
    )
  // Books the quantity with its sign turned. An entry without a grant_id, such as a grant, is its
  // own target. The id derives from the entry, so the same entry gives the same reversal id.
  const reverse = ({ id, customer_id, package_id, grant_id }: Entry, qtyMilli: number, note: string) =>
    insertQuotaEntry(context, at, {
      id: stableIdFromKey(`quota-void|${id}`),
      customer_id,
      package_id,
      kind: 'REVERSAL',
      qty_milli: -qtyMilli,
      grant_id: grant_id ?? id,
      ref_type: 'sale_void',
      ref_id: sale.id,
      note,
    })
  for (const use of entries('USE')) reverse(use, use.qty_milli, 'Void pengambilan')
  // This query runs after the uses are booked back, so it sees them. A grant of 10000 of which
  // this sale used 2000 has 10000 left again by now.
  for (const grant of entries('GRANT'))
    if (grant.remaining > 0) reverse(grant, grant.remaining, 'Void penjualan paket')
}
