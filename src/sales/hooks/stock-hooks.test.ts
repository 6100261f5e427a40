/*
 * Runs whole sales, refunds and voids against a test shop and checks what they leave in the stock,
 * lot, cash and appointment tables. The helpers build on one another: aStockedShop adds stock and
 * readers for its movements, and the kitchen, lot and salon shops each add what one group of tests
 * needs. Quantities are in thousandths and a unit cost is for 1000 of them, so the expected costs
 * follow from the numbers in the helpers.
 */
import { expect, test } from 'vitest'
import { execute } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { putSetting } from '../../core/settings'
import { aShopOfAllTrades } from '../../testing/other-editions'
import { refundSale } from '../corrections/refund'
import { voidSale } from '../corrections/void'
import { applyStockMovement } from '../stock/stock-movements'

const reason = 'Salah pesan'

async function aStockedShop() {
  const shop = await aShopOfAllTrades()
  const locationId = requireStoreLocationId(shop.db)
  return {
    ...shop,
    locationId,
    // Books the opening stock as an INITIAL movement, which moved() leaves out, so the tests see
    // just what sales, refunds and voids did.
    stock(name: string, qtyMilli: number, unitCost: number) {
      const variantId = shop.thing(0, { name, item_type: 'STOCKED_GOOD' }, { id: name })
      applyStockMovement(shop.db, { variantId, locationId, type: 'INITIAL', qtyMilli, unitCost })
      return variantId
    },
    moved: () =>
      shop
        .rows('stock_movements')
        .flatMap(row => (row.type === 'INITIAL' ? [] : [[row.type, row.qty_milli, row.reason]])),
    // Returns part of the newest sale item, so call it before another sale is made. The key counts
    // the refunds so far, which gives a second return its own key instead of repeating the first.
    giveBack(saleId: string, qtyMilli: number, restock: boolean) {
      const lines = [{ saleItemId: shop.rows('sale_items').at(-1)!.id, qtyMilli, restock }]
      const idempotencyKey = `refund-${shop.rows('refunds').length}`
      refundSale(shop.context, { idempotencyKey, saleId, lines, method: 'CASH', reason })
    },
  }
}

/**
 * One toast takes 30 thousandths of cheese at 10,000 for 1000, which makes 300 of cost. The
 * parameter sets how much cheese there is at the start.
 */
async function aKitchen(cheeseMilli: number) {
  const shop = await aStockedShop()
  const cheese = { component_variant_id: shop.stock('Keju', cheeseMilli, 10_000), component_qty_milli: 30 }
  shop.add('modifier_groups', { id: 'g', name: 'Taburan' })
  shop.add('modifier_options', { id: 'o', group_id: 'g', name: 'Keju', ...cheese })
  const variantId = shop.thing(15_000, { name: 'Roti', item_type: 'NON_STOCKED' })
  return {
    ...shop,
    toast: (units: number) => ({ variantId, qtyMilli: units * 1000, modifierOptionIds: ['o'] }),
  }
}

test('an option takes its ingredient and adds its cost; what is restocked or voided comes back', async () => {
  const shop = await aKitchen(1000)
  const sale = shop.sell({ lines: [shop.toast(3)] })
  // Three toasts cost 3 × 300 = 900, while the snapshot on the item holds the cost of one.
  expect([sale.cost_total, shop.rows('sale_items')[0].cost_snapshot]).toEqual([900, 300])
  shop.giveBack(sale.id, 1000, true)
  // The return without restocking leaves no movement: one REFUND of 30 follows, not two.
  shop.giveBack(sale.id, 1000, false)
  voidSale(shop.context, { saleId: shop.sell({ lines: [shop.toast(2)] }).id, reason })
  expect(shop.moved()).toEqual([
    ['SALE', -90, 'Modifier: Keju (Roti)'],
    ['REFUND', 30, 'Modifier: Keju'],
    ['SALE', -60, 'Modifier: Keju (Roti)'],
    ['VOID', 60, 'Modifier: Keju'],
  ])
})

test('all lines together need their ingredient, unless the sale moves no stock', async () => {
  const shop = await aKitchen(50)
  execute(shop.db, 'UPDATE business_profile SET allow_negative_stock = 0')
  // Either line alone would fit, as 30 is within the 50 in stock. Together they need 60, so a
  // check line by line would let this sale pass.
  const lines = [shop.toast(1), shop.toast(1)]
  expect(() => shop.sell({ lines })).toThrow('Stok bahan tidak cukup: Keju (sisa 0.05)')
  // The same lines go through by way of receive, with no movement on the sale or on its void. The
  // cost is still counted: 2 × 300 = 600.
  const sale = shop.receive({ lines, payments: [{ method: 'CASH', amount: 30_000 }] })
  voidSale(shop.context, { saleId: sale.id, reason })
  expect([sale.cost_total, shop.moved()]).toEqual([600, []])
})

/**
 * The lots are added out of the order of their dates, so a test can tell supply by expiry from
 * supply by row order. The sale of 8000 takes 2000 from A and 5000 from B. C gives nothing
 * although it holds 9000, and that leaves 1000 without a lot.
 */
async function aShopWithLots() {
  const shop = await aStockedShop()
  const variantId = shop.thing(1000, { name: 'Pakan', item_type: 'STOCKED_GOOD', track_lot: 1 })
  const place = { variant_id: variantId, location_id: shop.locationId }
  shop.add(
    'stock_lots',
    { id: 'B', ...place, qty_milli: 5000, expires_at: '' },
    { id: 'A', ...place, qty_milli: 2000, expires_at: '2025-01-10' },
    { id: 'C', ...place, qty_milli: 9000, expires_at: '2025-01-09' },
  )
  const taken = () => shop.rows('sale_item_lots').map(row => `${row.lot_id} ${row.qty_milli}`)
  return { ...shop, variantId, taken, sale: shop.sell({ lines: [{ variantId, qtyMilli: 8000 }] }) }
}

test('lots supply a line as they expire, and a void fills them again', async () => {
  const { context, rows, sale, taken } = await aShopWithLots()
  // The shortage does not stop the sale. It is logged with the 1000 that no lot covered.
  expect(rows('audit_logs').filter(row => row.action === 'LOT_SHORTAGE')).toMatchObject([
    { note: 'Pakan: 1 tidak tercakup lot', after_json: expect.stringContaining('"unallocatedMilli":1000') },
  ])
  voidSale(context, { saleId: sale.id, reason })
  // The void adds negative rows and keeps the first two, so the rows for a lot add up to what the
  // sale still holds of it.
  expect(taken()).toEqual(['A 2000', 'B 5000', 'A -2000', 'B -5000'])
  // Read in the order the lots were added: B, A, C, each back at its first quantity.
  expect(rows('stock_lots').map(lot => lot.qty_milli)).toEqual([5000, 2000, 9000])
})

test('restocked returns fill first the lot that was taken from first', async () => {
  const { db, locationId, variantId, sale, taken, giveBack } = await aShopWithLots()
  // A second movement under the same sale id. It adds no lot rows, since the rows after the first
  // two are those of the returns.
  applyStockMovement(db, {
    variantId,
    locationId,
    type: 'SALE',
    qtyMilli: -8000,
    refType: 'sale',
    refId: sale.id,
  })
  giveBack(sale.id, 1000, false)
  giveBack(sale.id, 3000, true)
  giveBack(sale.id, 1000, true)
  // The first return is not restocked and touches no lot. The 3000 fills A with its 2000 and puts
  // 1000 in B, and the last 1000 goes to B as well because A has had all of its share back.
  expect(taken().slice(2)).toEqual(['A -2000', 'B -1000', 'B -1000'])
})

/**
 * One treatment uses 250 of a cream that costs 20,000 for 1000, which makes 5,000. The lines sell
 * two, so a sale costs 10,000 and uses 500.
 */
async function aSalon() {
  const shop = await aStockedShop()
  const variantId = shop.thing(50_000, { name: 'Creambath' })
  putSetting(shop.db, 'care', { serviceTypes: ['SALON'] }, 'now')
  const material_variant_id = shop.stock('Krim', 1000, 20_000)
  shop.add('service_materials', {
    id: 'm',
    service_variant_id: variantId,
    material_variant_id,
    qty_milli: 250,
  })
  return { ...shop, lines: [{ variantId, qtyMilli: 2000 }] }
}

// Three sales, but one pair of movements. The received sale uses no material, nor does the one
// made with materialUsage off. The void runs while the setting is off and still returns the 500
// that its sale had used.
test('a service uses its materials where the shop wants it, and never for dues', async () => {
  const { lines, ...shop } = await aSalon()
  const sale = shop.sell({ lines })
  expect(sale.cost_total).toBe(10_000)
  shop.receive({ lines, payments: [{ method: 'CASH', amount: 100_000 }] })
  putSetting(shop.db, 'care', { serviceTypes: ['SALON'], materialUsage: false }, 'now')
  shop.sell({ lines })
  voidSale(shop.context, { saleId: sale.id, reason })
  expect(shop.moved()).toEqual([
    ['USAGE', -500, `Pemakaian bahan ${sale.number}`],
    ['USAGE', 500, `Batal pemakaian bahan ${sale.number}`],
  ])
})

// A DONE appointment goes back to IN_SERVICE and loses its done_at. A NO_SHOW keeps both its
// status and its time. Either one lets go of the sale.
test.each([
  ['DONE', { status: 'IN_SERVICE', done_at: null }],
  ['NO_SHOW', { status: 'NO_SHOW', done_at: 'then' }],
])('a void gives the tip back and frees the appointment that was %s', async (status, after) => {
  const { lines, context, add, rows, sell } = await aSalon()
  const saleId = sell({ lines }).id
  const tip = { sale_id: saleId, amount: 10_000, method: 'CASH' }
  // The second tip was voided before. It must not be paid out again, which the single OUT movement
  // and its unchanged version show below.
  add('sale_tips', { id: 'tip', ...tip }, { id: 'old', ...tip, voided_at: 'then' })
  // The sale's own booking serves as a template for the tip's, so the columns not named here hold
  // valid values.
  const [booked] = rows('account_transactions')
  add('account_transactions', { ...booked, id: 'tx', amount: 10_000, ref_type: 'sale_tip', ref_id: 'tip' })
  add('appointments', { id: 'a', status, sale_id: saleId, done_at: 'then' })
  voidSale(context, { saleId, reason })
  expect(rows('cash_movements').filter(row => row.type === 'OUT')).toMatchObject([
    { amount: 10_000, shift_id: 'shift' },
  ])
  expect(rows('account_transactions').at(-1)).toMatchObject({
    direction: 'OUT',
    amount: 10_000,
    ref_type: 'sale_tip_void',
  })
  expect(rows('sale_tips').map(row => row.version)).toEqual([2, 1])
  expect(rows('appointments')).toMatchObject([{ ...after, sale_id: null }])
})
