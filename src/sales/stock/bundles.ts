/*
 * Works out what a bundle costs from its components and stores that as the bundle's own cost
 * price. Components are read first, then the cost prices of their variants in one further query,
 * and the two are joined in memory. Quantities are in thousandths of a unit, so the sum is divided
 * by 1000 at the end. Nothing is cached: each call reads the database again.
 */
import { type AppDatabase, queryAll, queryOne, sqlPlaceholders, updateRows } from '../../core/database'
import { nowIso } from '../../core/time'
import { roundHalfAwayFromZero } from '../../shared/numbers'

/** A bundle sells several variants as one; its cost is that of its components. */

interface ComponentLine {
  componentVariantId: string
  /** For one bundle. */
  qtyMilli: number
}

/** As a sold line keeps it. */
export interface CostComponent {
  variantId: string
  qtyMilli: number
  /**
   * The price of a whole unit, that is of 1000 in qtyMilli.
   */
  unitCost: number
}

/** The live components of each bundle; a bundle without any is absent. */
function loadComponentsByParentVariant(
  db: AppDatabase,
  parentIds: readonly string[],
): Map<string, ComponentLine[]> {
  const components = new Map<string, ComponentLine[]>()
  if (parentIds.length === 0) return components
  // The order by rowid gives each bundle's components a steady sequence.
  const rows = queryAll<{ parent_variant_id: string; component_variant_id: string; qty_milli: number }>(
    db,
    `SELECT parent_variant_id, component_variant_id, qty_milli FROM item_components WHERE parent_variant_id IN (${sqlPlaceholders(parentIds)}) AND deleted_at IS NULL ORDER BY rowid`,
    parentIds,
  )
  for (const row of rows) {
    // Rows are gathered, not merged: a component listed twice for a bundle stays two lines, and
    // both count towards the cost.
    const lines = components.get(row.parent_variant_id) ?? []
    lines.push({ componentVariantId: row.component_variant_id, qtyMilli: row.qty_milli })
    components.set(row.parent_variant_id, lines)
  }
  return components
}

/** The components of bundles, with today's costs. */
export function loadComponentCosts(
  db: AppDatabase,
  parentIds: readonly string[],
): Map<string, CostComponent[]> {
  const components = loadComponentsByParentVariant(db, parentIds)
  // The lines of all bundles are flattened so that one query fetches every cost, however many
  // bundles are asked for.
  const costs = variantCosts(db, [...components.values()].flat())
  // A component whose variant is not found costs 0 and does not fail the whole bundle.
  const withCost = ({ componentVariantId, qtyMilli }: ComponentLine): CostComponent => ({
    variantId: componentVariantId,
    qtyMilli,
    unitCost: costs.get(componentVariantId) ?? 0,
  })
  return new Map([...components].map(([parentId, lines]) => [parentId, lines.map(withCost)]))
}

/**
 * Rounds once, after adding up. Two lines of 500 thousandths at 333 each make 333000 / 1000 = 333;
 * rounding each 166.5 by itself would give 334. No components give 0.
 */
export const componentCost = (components: readonly CostComponent[]): number =>
  roundHalfAwayFromZero(
    components.reduce((sum, { unitCost, qtyMilli }) => sum + unitCost * qtyMilli, 0) / 1000,
  )

/** Brings a bundle's own cost price up to that of its components, and answers it. */
export function refreshVariantCostFromComponents(db: AppDatabase, bundleId: string): number {
  // A bundle without live components is absent from the map, so its cost becomes 0.
  const cost = componentCost(loadComponentCosts(db, [bundleId]).get(bundleId) ?? [])
  const bundle = queryOne<{ cost_price: number }>(db, 'SELECT cost_price FROM item_variants WHERE id = ?', [
    bundleId,
  ])
  // Writes only on a real change, so updated_at does not move when the cost is the same. An
  // unknown id writes nothing, yet the computed cost is still answered.
  if (bundle && bundle.cost_price !== cost)
    updateRows(db, 'item_variants', { cost_price: cost, updated_at: nowIso() }, 'id = ?', [bundleId])
  return cost
}

function variantCosts(db: AppDatabase, components: readonly ComponentLine[]): Map<string, number> {
  // Bundles often share components, so each id is asked for once.
  const ids = [...new Set(components.map(component => component.componentVariantId))]
  if (ids.length === 0) return new Map()
  const rows = queryAll<{ id: string; cost_price: number }>(
    db,
    `SELECT id, cost_price FROM item_variants WHERE id IN (${sqlPlaceholders(ids)})`,
    ids,
  )
  return new Map(rows.map(row => [row.id, row.cost_price]))
}
