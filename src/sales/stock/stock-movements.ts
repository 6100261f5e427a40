import { type AppDatabase, insertRow, queryAll, queryOne, updateRows } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import { nowIso } from '../../core/time'
import { roundHalfAwayFromZero } from '../../shared/numbers'
import { refreshVariantCostFromComponents } from './bundles'

export interface StockMovementInput {
  variantId: string
  locationId: string
  type: 'SALE' | 'USAGE' | 'VOID' | 'REFUND' | 'INITIAL'
  /** Above zero adds stock. */
  qtyMilli: number
  /** What one unit of incoming stock cost; without it the average stays. */
  unitCost?: number
  refType?: string
  refId?: string
  reason?: string
  userId?: string
  lotId?: string
  at?: string
}

/**
 * The only writer of stock: notes the movement and keeps the balance, the average cost and the cost price of
 * the variant and of its bundles in step. Whether stock may fall below zero is for the caller to know.
 */
export function applyStockMovement(
  db: AppDatabase,
  movement: StockMovementInput,
): { averageCost: number; balanceMilli: number } {
  const { variantId, locationId, qtyMilli, unitCost } = movement
  const at = movement.at ?? nowIso()
  const level = findStockLevel(db, variantId, locationId)
  const variant = queryOne<{ cost_price: number }>(db, 'SELECT cost_price FROM item_variants WHERE id = ?', [
    variantId,
  ])
  const onHand = level?.on_hand_milli ?? 0
  const costBefore = level?.avg_cost ?? variant?.cost_price ?? 0
  const averageCost =
    unitCost === undefined ? costBefore : movingAverageCost(onHand, costBefore, qtyMilli, unitCost)
  const balanceMilli = onHand + qtyMilli
  insertRow(db, 'stock_movements', {
    id: newId(),
    at,
    variant_id: variantId,
    location_id: locationId,
    type: movement.type,
    qty_milli: qtyMilli,
    unit_cost: unitCost ?? averageCost,
    balance_after_milli: balanceMilli,
    ref_type: movement.refType,
    ref_id: movement.refId,
    reason: movement.reason,
    user_id: movement.userId,
    lot_id: movement.lotId,
    created_at: nowIso(),
  })
  const after = { on_hand_milli: balanceMilli, avg_cost: averageCost, updated_at: at }
  if (level)
    updateRows(db, 'stock_levels', after, 'variant_id = ? AND location_id = ?', [variantId, locationId])
  else insertRow(db, 'stock_levels', { variant_id: variantId, location_id: locationId, ...after })
  if (variant && variant.cost_price !== averageCost) {
    updateRows(db, 'item_variants', { cost_price: averageCost, updated_at: at }, 'id = ?', [variantId])
    refreshBundleCostsForComponent(db, variantId)
  }
  return { averageCost, balanceMilli }
}

/** Incoming stock is averaged with what lies there; where nothing lies, only the new cost counts. */
export function movingAverageCost(
  onHandMilli: number,
  averageCost: number,
  qtyMilli: number,
  unitCost: number,
): number {
  if (qtyMilli < 1) return averageCost
  if (onHandMilli <= 0) return unitCost
  const value = BigInt(onHandMilli) * BigInt(averageCost) + BigInt(qtyMilli) * BigInt(unitCost)
  return roundHalfAwayFromZero(Number(value) / (onHandMilli + qtyMilli))
}

export const findStockLevel = (
  db: AppDatabase,
  variantId: string,
  locationId: string,
): Row<'stock_levels'> | undefined =>
  queryOne(db, 'SELECT * FROM stock_levels WHERE variant_id = ? AND location_id = ?', [variantId, locationId])

/** What one unit costs that leaves the stock of this location. */
export const unitCostAt = (db: AppDatabase, variantId: string, locationId: string): number =>
  findStockLevel(db, variantId, locationId)?.avg_cost ??
  queryOne<{ cost_price: number }>(db, 'SELECT cost_price FROM item_variants WHERE id = ?', [variantId])
    ?.cost_price ??
  0

/** A sale that took no stock gives none back. */
export const hasSaleStockMovements = (db: AppDatabase, saleId: string): boolean =>
  queryOne(db, "SELECT id FROM stock_movements WHERE ref_type = 'sale' AND ref_id = ? LIMIT 1", [saleId]) !==
  undefined

function refreshBundleCostsForComponent(db: AppDatabase, variantId: string): void {
  const bundles = queryAll<{ id: string }>(
    db,
    'SELECT parent_variant_id AS id FROM item_components WHERE component_variant_id = ? AND deleted_at IS NULL GROUP BY parent_variant_id ORDER BY min(rowid)',
    [variantId],
  )
  for (const { id } of bundles) refreshVariantCostFromComponents(db, id)
}
