/*
 * Checks which prices are shown publicly and which items are proposed as best sellers, against a
 * catalog and sales made for each test. The price list is saved repeatedly, because each save has
 * to undo the one before; the sales stay as they are while the clock moves past them.
 */
import { expect, test } from 'vitest'
import { moveClock } from '../testing/group'
import { listPublicPriceCandidates, savePublicPriceList, topSellingItemIds } from './public-prices'
import { anOutlet } from './testing'

test('the first twenty different items are shown in their order; the others lose their place', async () => {
  const { as, context, thing, rows } = await anOutlet()
  // Reversed, so that the chosen order differs from that of creation.
  const ids = Array.from(
    { length: 25 },
    (_, n) => `item-${thing(1000, { name: `B${n}`, archived: 0 })}`,
  ).reverse()
  const shown = () => listPublicPriceCandidates(context).flatMap(item => (item.shown ? item.id : []))

  // Of 26 ids the first is a repeat and takes no place; of the 25 others, twenty are kept.
  expect(savePublicPriceList(context, [ids[0], ...ids])).toBe(20)
  expect(shown()).toEqual(ids.slice(0, 20))
  savePublicPriceList(context, [ids[24], ids[3]])
  expect(shown()).toEqual([ids[24], ids[3]])
  expect(rows('items').filter(item => item.public_sort !== null)).toHaveLength(2)
  expect(() => savePublicPriceList(as('CASHIER'), [])).toThrow('tidak memiliki akses')
})

test('best sellers are counted by sales of the last thirty days; without any, the catalog’s first stand in', async () => {
  const { context, thing, receive } = await anOutlet()
  for (const name of ['f', 'E', 'd', 'C', 'b', 'A']) thing(1000, { name, archived: 0 }, { id: name })
  const top = () => topSellingItemIds(context).map(id => id.slice(5))
  // One call makes one sale, however many lines it has.
  const sell = (...ids: string[]) =>
    receive({
      lines: ids.map(variantId => ({ variantId })),
      payments: [{ method: 'CASH', amount: 1000 * ids.length }],
    })

  // Three lines of E in one sale count once. So f leads with two sales, and d and E, with one
  // each, follow by name.
  sell('E', 'E', 'E', 'f')
  sell('f', 'd')
  expect(top()).toEqual(['f', 'd', 'E'])
  // Thirty days back from here is 11 January, after the sales. The names then sort without regard
  // to case, and f, the sixth, is cut off.
  moveClock('2025-02-10')
  expect(top()).toEqual(['A', 'b', 'C', 'd', 'E'])
})
