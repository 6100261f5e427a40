/*
 * Builds the payload from a real database and looks at it after a round trip through JSON, which
 * drops undefined values as sending would. The first test checks how little is told of an outlet
 * that isn't public, the second how an item's price is chosen among several.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../core/database'
import { anOutlet, stamps } from '../testing'
import { buildPublicProfilePayload } from './payload'

const NOW = '2025-01-10T02:00:00.000Z'

test.each([{ type: 'WAREHOUSE' }, { active: 0 }, { archived_at: NOW }])(
  'of an outlet that is listed but %j only the id leaves the phone',
  async columns => {
    // The first outlet stays public beside the second, so the two can be compared in one payload.
    const { db, save, addOutlet } = await anOutlet()
    save()
    addOutlet({ public_listed: 1, ...columns })
    const { outlets } = JSON.parse(JSON.stringify(buildPublicProfilePayload(db, NOW)))
    // One for each column of the list. A null survives JSON but undefined doesn't, so a column
    // that the row lacks would lower the count.
    expect(Object.keys(outlets[0].profile)).toHaveLength(45)
    expect(Object.keys(outlets[1])).toEqual(['locationId', 'updatedAt', 'listed'])
  },
)

test('prices are those of this outlet at this moment, in the chosen order', async () => {
  const { db, id, save, thing } = await anOutlet()
  save()
  const shown = (name: string, sort: number | null) =>
    thing(15_000, { name, archived: 0, public_price: 1, public_sort: sort }, { id: name, name: ' Besar ' })
  // Created against their order: sizes gets place 0, own 1, changed 2 and off 3.
  for (const [sort, name] of ['off', 'changed', 'own', 'sizes'].entries()) shown(name, 3 - sort)
  for (let n = 0; n < 20; n++) shown(`unsorted ${n}`, null)
  insertRow(db, 'item_variants', {
    id: 'small',
    item_id: 'item-sizes',
    name: 'Kecil',
    sell_price: 12_000,
    ...stamps,
  })
  // Switches off the item at place 3, so the unsorted ones follow "changed" directly.
  insertRow(db, 'outlet_services', {
    id: `off:${id}`,
    variant_id: 'off',
    location_id: id,
    available: 0,
    ...stamps,
  })
  // The outlet's own price beats the scheduled price of 1 below.
  insertRow(db, 'location_prices', { id: 'own', variant_id: 'own', location_id: id, price: 9000, ...stamps })
  // For "changed", 2 began earlier, 4 is for another outlet and 5 begins a second too late. 7000
  // and 3 began together, and 7000 wins because it names this outlet, though 3 was inserted after
  // it.
  const changes: [string, number, string, string?][] = [
    ['own', 1, NOW],
    ['changed', 2, stamps.created_at],
    ['changed', 7000, NOW, `["${id}"]`],
    ['changed', 3, NOW],
    ['changed', 4, NOW, '["other"]'],
    ['changed', 5, '2025-01-10T02:00:01.000Z'],
  ]
  for (const [variant_id, price, starts_at, location_ids_json] of changes)
    insertRow(db, 'price_changes', {
      id: `${price}`,
      variant_id,
      price,
      starts_at,
      location_ids_json,
      ...stamps,
    })

  const { prices } = JSON.parse(JSON.stringify(buildPublicProfilePayload(db, NOW))).outlets[0]
  // Three sorted items and twenty unsorted make 23, so the last three fall away.
  expect(prices).toHaveLength(20)
  expect(prices.slice(0, 4)).toMatchObject([
    {
      name: 'sizes',
      price: 12_000,
      variants: [
        { name: 'Besar', price: 15_000 },
        { name: 'Kecil', price: 12_000 },
      ],
    },
    { name: 'own', price: 9000, variants: [] },
    { name: 'changed', price: 7000 },
    { name: 'unsorted 0', price: 15_000 },
  ])
})
