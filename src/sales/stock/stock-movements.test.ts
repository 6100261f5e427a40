/*
 * Runs a series of stock movements against a test shop and checks that the results, the movement
 * rows, the stock level and a bundle's cost price agree. The steps build on each other, so their
 * order matters. A separate test checks the averaging alone with large numbers.
 */
import { expect, test } from 'vitest'
import { execute, queryAll, queryOne } from '../../core/database'
import { aShop } from '../../testing/sales'
import { applyStockMovement, movingAverageCost } from './stock-movements'

test('a movement keeps balance, average cost and the costs of bundles in step', async () => {
  const { db, thing, rows } = await aShop()
  const soap = thing(0, { item_type: 'STOCKED_GOOD' }, { cost_price: 500 })
  const set = thing(0, { item_type: 'COMPOSITE' })
  // The same component is entered twice, so the set must cost two soaps.
  for (const id of ['c1', 'c2'])
    execute(
      db,
      "INSERT INTO item_components (id, parent_variant_id, component_variant_id, qty_milli, created_at, updated_at) VALUES (?, ?, ?, 1000, '', '')",
      [id, set, soap],
    )
  const move = (qtyMilli: number, unitCost?: number) =>
    applyStockMovement(db, { variantId: soap, locationId: 'L', type: 'INITIAL', qtyMilli, unitCost })

  // No stock level exists yet, so the average starts from the variant's cost price of 500.
  expect(move(-1000)).toEqual({ averageCost: 500, balanceMilli: -1000 })
  // With -1000 on hand there is nothing to average with, and the new cost replaces the old one.
  expect(move(2000, 10_000)).toEqual({ averageCost: 10_000, balanceMilli: 1000 })
  // Equal amounts at 10000 and 10001 average to 10000.5, which rounds up to 10001.
  expect(move(1000, 10_001)).toEqual({ averageCost: 10_001, balanceMilli: 2000 })
  expect(move(-500)).toEqual({ averageCost: 10_001, balanceMilli: 1500 })

  // A movement keeps the unit cost it was given, or the average if it had none, as in the first
  // and last rows.
  expect(rows('stock_movements').map(row => [row.unit_cost, row.balance_after_milli])).toEqual([
    [500, -1000],
    [10_000, 1000],
    [10_001, 2000],
    [10_001, 1500],
  ])
  // One row for four movements: the first inserts the level and the later ones update it.
  expect(queryAll(db, 'SELECT on_hand_milli, avg_cost FROM stock_levels')).toEqual([
    { on_hand_milli: 1500, avg_cost: 10_001 },
  ])
  // Twice the soap's final 10001.
  expect(queryOne(db, 'SELECT cost_price FROM item_variants WHERE id = ?', [set])).toEqual({
    cost_price: 20_002,
  })
})

test('the average is exact where numbers are not', () => {
  // Each product is about 10^16, beyond the 2^53 up to which a number holds every integer. The
  // exact average is 10000000.5, rounded up.
  expect(movingAverageCost(1_000_000_000, 10_000_000, 1_000_000_000, 10_000_001)).toBe(10_000_001)
})
