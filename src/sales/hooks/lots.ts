/*
 * Keeps account of which stock lots a sold line was taken from. A sale takes from the usable lots
 * in order of expiry, and a refund or void gives quantities back to the same lots. Both directions
 * go through takeInOrder, which splits a quantity over lots, and moveToLine, which changes the lot
 * and adds a row for the line. The sum of those rows per lot is what the line still holds, so
 * returns are worked out from it.
 */
import { insertAuditLog } from '../../core/audit-log'
import {
  type AppDatabase,
  execute,
  hasContractTable,
  insertRow,
  queryAll,
  queryOne,
} from '../../core/database'
import { newId } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { formatYmdKey } from '../../shared/dates'
import { formatMilliQty } from '../../shared/numbers'
import type { SaleHook, SoldLine } from '../sale-hooks'

/** Notes which lots supplied a line, those that expire first before the others. It moves no stock. */
export const lotSaleHook: SaleHook = {
  key: 'pet-lots',
  onSaleLine: allocateLineLots,
  // Goods that don't go back on the shelf don't go back to their lot either.
  onRefundLine({ db }, { at, qtyMilli, restock, item }) {
    if (restock) returnLotAllocations(db, item.id, qtyMilli, at)
  },
  onVoid({ db }, { at, items }) {
    // Leaves out what was refunded before: of 5000 sold with 2000 refunded, the void returns 3000.
    for (const item of items) returnLotAllocations(db, item.id, item.qty_milli - item.refunded_qty_milli, at)
  },
}

interface LotQuantity {
  lotId: string
  qtyMilli: number
}

/** What no lot covers is sold all the same. */
function allocateLineLots(
  { db, user }: ServiceContext,
  { at, line, locationId, saleItemId }: SoldLine,
): void {
  const { variantId } = line
  if (!isLotTracked(db, variantId)) return
  // The day is that of the sale, not of the moment this runs. With lots of 2000 and 5000 and 3000
  // wanted, the first gives 2000, the second 1000, and the rest is 0.
  const { taken, rest } = takeInOrder(
    usableLotsFefo(db, variantId, locationId, formatYmdKey(new Date(at))),
    line.qtyMilli,
  )
  for (const part of taken) moveToLine(db, saleItemId, part, at)
  if (rest === 0) return
  // The uncovered part has no lot row, so this entry is what records it.
  insertAuditLog(db, user.id, 'LOT_SHORTAGE', 'sale_items', {
    entityId: saleItemId,
    after: { variantId, unallocatedMilli: rest },
    note: `${line.name}: ${formatMilliQty(rest)} tidak tercakup lot`,
  })
}

/**
 * The table is looked for first, so a database without lots answers no before the second query
 * runs.
 */
const isLotTracked = (db: AppDatabase, variantId: string): boolean =>
  hasContractTable(db, 'stock_lots') &&
  queryOne(
    db,
    "SELECT 1 FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ? AND i.item_type = 'STOCKED_GOOD' AND i.track_lot = 1",
    [variantId],
  ) !== undefined

/** A lot is still sold on the day on which it expires. */
const usableLotsFefo = (db: AppDatabase, variantId: string, locationId: string, day: string): LotQuantity[] =>
  queryAll(
    db,
    `SELECT id AS lotId, qty_milli AS qtyMilli FROM stock_lots
     WHERE variant_id = ? AND location_id = ? AND qty_milli > 0 AND deleted_at IS NULL
       AND (coalesce(expires_at, '') = '' OR expires_at >= ?)
     ORDER BY coalesce(expires_at, '') = '', expires_at, created_at, id`,
    [variantId, locationId, day],
  )

/** The lot that was taken from first is filled first. */
function returnLotAllocations(db: AppDatabase, saleItemId: string, qtyMilli: number, at: string): void {
  if (!hasContractTable(db, 'sale_item_lots')) return
  // Takes from what the line still holds, so a lot never gets back more than it gave. If the line
  // took 2000 from one lot and 1000 from the next, a return of 2500 gives them 2000 and 500.
  for (const part of takeInOrder(netLotAllocations(db, saleItemId), qtyMilli).taken)
    moveToLine(db, saleItemId, { ...part, qtyMilli: -part.qtyMilli }, at)
}

/**
 * Returns are negative rows, so a lot that has everything back sums to zero and drops out.
 */
const netLotAllocations = (db: AppDatabase, saleItemId: string): LotQuantity[] =>
  queryAll(
    db,
    `SELECT lot_id AS lotId, sum(qty_milli) AS qtyMilli FROM sale_item_lots WHERE sale_item_id = ?
     GROUP BY lot_id HAVING sum(qty_milli) > 0 ORDER BY min(created_at), min(rowid)`,
    [saleItemId],
  )

function takeInOrder(lots: readonly LotQuantity[], wanted: number): { taken: LotQuantity[]; rest: number } {
  // Counts down across the lots, so their order decides who gives; lots reached after it hits zero
  // are left out.
  let rest = wanted
  const taken = lots.flatMap(({ lotId, qtyMilli: there }) => {
    const qtyMilli = Math.min(there, rest)
    rest -= qtyMilli
    return qtyMilli > 0 ? { lotId, qtyMilli } : []
  })
  return { taken, rest }
}

/** Less than zero goes back to the lot. */
function moveToLine(db: AppDatabase, saleItemId: string, { lotId, qtyMilli }: LotQuantity, at: string): void {
  execute(
    db,
    'UPDATE stock_lots SET qty_milli = qty_milli - ?, updated_at = ?, version = version + 1 WHERE id = ?',
    [qtyMilli, nowIso(), lotId],
  )
  // Rows are added and never changed. This one bears the time of the sale or return, while the lot
  // above bears the present time.
  insertRow(db, 'sale_item_lots', {
    id: newId(),
    sale_item_id: saleItemId,
    lot_id: lotId,
    qty_milli: qtyMilli,
    created_at: at,
  })
}
