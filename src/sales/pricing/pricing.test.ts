/*
 * Checks what priceCart makes of carts in a shop whose soap has prices by place, quantity,
 * customer group and unit. aSoapShop inserts those rows for each test and gives back a price
 * helper with a default line of key a, so a test names only what differs. Hooks live in a registry
 * that the tests share, so withHook takes each one out again when its test ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { execute, insertRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { addOtherEditionTables } from '../../testing/other-editions'
import { aShop } from '../../testing/sales'
import type { CartLineInput } from '../cart'
import { type SaleHook, saleHookRegistry } from '../sale-hooks'
import { type PricingOptions, priceCart } from './pricing'

const stamps = { created_at: 'now', updated_at: 'now' }

/** Soap at 1,000, in this shop 900; from 12 pieces 800, for the shop's friends 700. */
async function aSoapShop() {
  const shop = await aShop()
  const { db } = shop
  const soap = shop.thing(1000, { name: 'Sabun' }, { id: 'soap' })
  insertRow(db, 'location_prices', {
    id: 'l',
    variant_id: soap,
    location_id: requireStoreLocationId(db),
    price: 900,
    ...stamps,
  })
  // Quantities are in thousandths, so 12_000 is twelve pieces. This tier names no customer group
  // and so holds without a customer.
  insertRow(db, 'price_tiers', { id: 't1', variant_id: soap, min_qty_milli: 12_000, price: 800, ...stamps })
  insertRow(db, 'price_tiers', {
    id: 't2',
    variant_id: soap,
    customer_group: 'friends',
    price: 700,
    ...stamps,
  })
  insertRow(db, 'units', { id: 'dozen', name: 'Lusin', code: 'LSN', ...stamps })
  // Three ways to sell twelve at once: dozen has no price of its own and takes twelve times the
  // piece price, cheap has one, and bought is marked not for sale and must be refused.
  const unit = { variant_id: soap, unit_id: 'dozen', factor_milli: 12_000, ...stamps }
  insertRow(db, 'variant_units', { id: 'dozen', ...unit })
  insertRow(db, 'variant_units', { id: 'cheap', sell_price: 9000, ...unit })
  insertRow(db, 'variant_units', { id: 'bought', for_sale: 0, ...unit })
  const friend = shop.customer({ customer_group: 'friends' })
  const price = (line: Partial<CartLineInput>, options?: PricingOptions) =>
    priceCart(shop.context, [{ key: 'a', variantId: soap, qtyMilli: 1000, ...line }], options)
  return { ...shop, soap, friend, price }
}

test('the price follows place, quantity, group and unit', async () => {
  const { price, friend } = await aSoapShop()
  const unitPrice = (line: Partial<CartLineInput>, customerId?: string) =>
    price(line, { customerId }).lines[0].unitPrice
  expect(unitPrice({})).toBe(900)
  expect(unitPrice({ qtyMilli: 12_000 })).toBe(800)
  expect(unitPrice({}, friend)).toBe(700)
  // A dozen holds twelve pieces, so one dozen earns the price of twelve.
  expect(unitPrice({ variantUnitId: 'dozen' })).toBe(9600)
  expect(unitPrice({ variantUnitId: 'cheap' })).toBe(9000)
  // An override replaces the price of 900, and the modifiers are added on top: 50 + 7 = 57.
  expect(unitPrice({ unitPriceOverride: 50, modifierTotal: 7 })).toBe(57)
  // Two dozen are 24 pieces at 800, so 2 × 9,600 = 19,200. The base price leaves out the quantity
  // tier: 900 × 12 = 10,800 per dozen.
  expect(price({ variantUnitId: 'dozen', qtyMilli: 2000 })).toMatchObject({
    grandTotal: 19_200,
    lines: [{ name: 'Sabun', qtyMilli: 24_000, enteredQtyMilli: 2000, basePrice: 10_800, unitCode: 'LSN' }],
  })
})

// The first line breaks two rules at once, with an amount of 0 and an unknown product. It expects
// the message about the amount, because priceCart checks quantities before it loads the catalog.
test.each<[Partial<CartLineInput>, string]>([
  [{ qtyMilli: 0, variantId: 'nothing' }, 'Jumlah barang harus lebih dari 0'],
  [{ variantId: 'nothing' }, 'Produk tidak ditemukan di katalog'],
  [{ variantUnitId: 'bought' }, 'Satuan jual tidak ditemukan untuk produk ini'],
  [{ variantUnitId: 'dozen', qtyMilli: 1500 }, 'Jumlah LSN harus bilangan bulat'],
  [{ modifierOptionIds: ['extra'] }, 'Pilihan tambahan (modifier) tidak ditemukan'],
])('refuses %o', async (line, message) => {
  const { price } = await aSoapShop()
  expect(() => price(line)).toThrow(message)
})

function withHook(hook: SaleHook): void {
  saleHookRegistry.set(hook.key, hook)
  onTestFinished(() => void saleHookRegistry.delete(hook.key))
}

// The soap costs 900 and the promotion takes 600. Of the 300 left, voucher gets its 200, greedy
// only 100 of its 500, and negative counts as 0 instead of raising the price. The promotion for
// another location would take 800, more than the first, so the result also shows that it was left
// out.
test('promotions and hooks share what a line costs, and leave excluded lines alone', async () => {
  const { db, price } = await aSoapShop()
  insertRow(db, 'promotions', { id: 'p', name: 'Diskon', type: 'AMOUNT_OFF', value: 600, ...stamps })
  const elsewhere = { location_ids_json: '["elsewhere"]', ...stamps }
  insertRow(db, 'promotions', { id: 'q', name: 'Jauh', type: 'AMOUNT_OFF', value: 800, ...elsewhere })
  const asks = (key: string, amount: number): SaleHook => ({
    key,
    priceAdjustment: () => ({ label: key, amounts: new Map([['a', amount]]) }),
  })
  withHook(asks('voucher', 200))
  withHook(asks('greedy', 500))
  withHook(asks('negative', -5))
  expect(price({})).toMatchObject({
    grandTotal: 0,
    discountTotal: 900,
    appliedPromotionIds: ['p'],
    adjustments: [
      { label: 'voucher', amount: 200 },
      { label: 'greedy', amount: 100 },
      { label: 'negative', amount: 0 },
    ],
  })
  expect(price({}, { excludedKeys: new Set(['a']) })).toMatchObject({
    grandTotal: 900,
    appliedPromotionIds: [],
  })
})

test('a hook’s price stands for the catalog’s, and its note for none', async () => {
  const { price } = await aSoapShop()
  withHook({
    key: 'test',
    pricingPrefetch: () => ({ unitPrices: new Map([['a', 10]]), notes: new Map([['a', 'Hadiah']]) }),
  })
  // The hook's 10 replaces the override and the modifiers together, which would otherwise make 57.
  expect(price({ unitPriceOverride: 50, modifierTotal: 7 }).lines[0]).toMatchObject({
    unitPrice: 10,
    note: 'Hadiah',
  })
  expect(price({ note: 'Wangi' }).lines[0].note).toBe('Wangi')
})

test('a tier’s discount is for goods, not for dues', async () => {
  const { db, context, friend, soap, thing } = await aSoapShop()
  const tier = { key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 10_000, discountBps: 500 }
  const settings = JSON.stringify({ enabled: true, tiers: [tier] })
  execute(db, "INSERT INTO settings (key, value_json, updated_at) VALUES ('loyalty', ?, '')", [settings])
  execute(db, "UPDATE customers SET tier = 'GOLD'")
  // Only the soap is marked as not archived, so the line of the second product shows that the tier
  // gives such goods no discount.
  execute(db, "UPDATE items SET archived = 0 WHERE id = 'item-soap'")
  const archived = thing(1000)
  const lines = [
    { key: 'goods', variantId: soap, qtyMilli: 1000 },
    { key: 'old', variantId: archived, qtyMilli: 1000 },
  ]
  // Only the key of the soap's line changes between the first two calls: under fee:1 the same soap
  // counts as dues and gets no discount.
  const promotionsOf = (key: string, customerId?: string) =>
    priceCart(context, [{ ...lines[0], key }, lines[1]], { customerId }).lines.map(line => line.promotionName)
  expect(promotionsOf('goods', friend)).toEqual(['Diskon member Gold', undefined])
  expect(promotionsOf('fee:1', friend)).toEqual([undefined, undefined])
  expect(promotionsOf('goods')).toEqual([undefined, undefined])
})

test('options such as an extra shot raise the price, where a group sells food', async () => {
  const { db, context, soap } = await aSoapShop()
  addOtherEditionTables(db)
  insertRow(db, 'modifier_groups', { id: 'g', name: 'Wangi' })
  insertRow(db, 'modifier_options', { id: 'o', group_id: 'g', name: 'Melati', price_delta: 50 })
  // The same option twice counts twice: 900 + 50 + 50 = 1,000 a piece, and 2,000 for two.
  const line = { key: 'a', variantId: soap, qtyMilli: 2000, modifierOptionIds: ['o', 'o'] }
  expect(priceCart(context, [line])).toMatchObject({
    grandTotal: 2000,
    lines: [{ unitPrice: 1000, modifiers: [{ groupName: 'Wangi', name: 'Melati' }, { optionId: 'o' }] }],
  })
  // A ready modifier total takes the place of the options: 900 + 5 = 905, and no option is listed.
  expect(priceCart(context, [{ ...line, modifierTotal: 5 }]).lines[0]).toMatchObject({
    unitPrice: 905,
    modifiers: [],
  })
})
