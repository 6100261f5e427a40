/*
 * Runs sales and voids in a test shop and checks the bill that they leave in the guest's online
 * order. Each test starts with the same table of two items, changes rows to set up its case, and
 * pays for one item at a time. The stored bill is broken JSON at first, so it can be parsed only
 * after a sale has written it.
 */
import { expect, test } from 'vitest'
import { execute } from '../../../core/database'
import { getSetting, putSetting } from '../../../core/settings'
import { aShopOfAllTrades } from '../../../testing/other-editions'
import { voidSale } from '../../corrections/void'
import { SERVICE_CHARGE_KEY } from './bill-parts'

/** A guest has ordered A for 30.000 and B for 60.000; the service charge is a tenth. */
async function aTable() {
  const shop = await aShopOfAllTrades()
  const { db, add, thing } = shop
  add('fnb_orders', { id: 'table', service_charge_bps: 1000 })
  add('online_orders', {
    id: 'guest',
    number: 'W-7',
    channel: 'QR_TABLE',
    status: 'SERVED',
    fnb_order_id: 'table',
    bill_json: '{',
  })
  // Each item has the id of its variant, which lets `pay` find the variant from the first letter
  // of the key: 'B2' sells B.
  for (const [id, price] of Object.entries({ A: 30_000, B: 60_000 })) {
    add('fnb_order_items', { id, order_id: 'table', variant_id: thing(price, {}, { id }), qty_milli: 1000 })
    add('online_order_items', { id: `online-${id}`, order_id: 'guest', fnb_item_id: id })
  }
  return {
    ...shop,
    /** As the cashier's program does it: the items get their sale afterwards. */
    pay(key: string, charge: number) {
      const sale = shop.sell({
        lines: [
          { key, variantId: key[0] },
          { key: SERVICE_CHARGE_KEY, unitPriceOverride: charge },
        ],
      })
      // The bill has been written by now, while the item still looked unpaid in its table.
      execute(db, 'UPDATE fnb_order_items SET sale_id = ? WHERE id = ?', [sale.id, key])
      return sale
    },
    bill: () => JSON.parse(shop.rows('online_orders')[0].bill_json!),
  }
}

test("a guest's bill shows what was paid, what is open and what was voided", async () => {
  const { db, context, rows, pay, bill } = await aTable()
  putSetting(db, 'fnb', { printTickets: false }, 'then')
  const sale = pay('A', 3000)
  // A costs 30.000 and a charge of 3.000, which makes the receipt 33.000. B is open at 60.000 and
  // a tenth of that, 66.000 in all. Both charges add up to 9.000.
  expect(bill()).toMatchObject({
    total: 99_000,
    serviceCharge: 9000,
    paid: false,
    receipts: [{ total: 33_000, number: 'PST-20250110-0001', lineIds: ['online-A'] }],
    open: { total: 66_000 },
    lines: [
      { id: 'online-A', paid: true },
      { id: 'online-B', total: 60_000 },
    ],
  })
  // The first sale made the variant for the service charge. Saving its id also moved
  // `printTickets` from the shared settings to those of the device.
  expect([getSetting(db, 'fnb'), getSetting(db, 'fnb.device')]).toEqual([
    { serviceChargeVariantId: rows('item_variants').at(-1)!.id },
    { printTickets: false },
  ])

  voidSale(context, { saleId: sale.id, reason: 'Salah meja' })
  // The receipt's 33.000 leave the total at once, but A isn't added to the open part, which stays
  // at 66.000.
  expect(bill()).toMatchObject({
    total: 66_000,
    receipts: [],
    voidedReceipts: [{ saleId: sale.id, total: 33_000 }],
  })
  expect(JSON.parse(rows('online_orders')[0].history_json!)).toMatchObject([
    { status: 'SERVED', note: 'Struk PST-20250110-0001 dibatalkan kasir' },
  ])
  pay('B', 6000)
  // The voided receipt outlasts the next sale's rewrite of the bill.
  expect(bill()).toMatchObject({
    total: 66_000,
    paid: true,
    open: null,
    voidedReceipts: [{ saleId: sale.id }],
  })
})

test("a portion that the cashier split off stays the guest's, at the price of its deleted option", async () => {
  const { db, add, pay, bill } = await aTable()
  const modifiers_json = JSON.stringify([{ optionId: 'gone', priceDelta: 5000 }])
  const portion = { order_id: 'table', variant_id: 'B', qty_milli: 1000, modifiers_json }
  execute(db, "UPDATE fnb_order_items SET modifiers_json = ? WHERE id = 'B'", [modifiers_json])
  add(
    'fnb_order_items',
    { id: 'B2', ...portion, note: 'pedas · QR W-7' },
    { id: 'B3', ...portion, note: 'tamu lain' },
  )
  pay('B3', 0)
  // The note of B3 names no guest's order and equals no linked item's note. Its sale therefore
  // leaves the bill unwritten, and '{' can't be parsed.
  expect(() => bill()).toThrow()
  pay('B2', 0)
  // B2 was sold at 60.000, without the option, and B is open at 65.000 with it: together 125.000.
  // The merged line takes its unit price from the receipt, which comes first, and isn't paid while
  // B is open.
  expect(bill().lines).toEqual([
    { id: 'online-B', unitPrice: 60_000, qtyMilli: 2000, discount: 0, total: 125_000 },
    { id: 'online-A', unitPrice: 30_000, qtyMilli: 1000, discount: 0, total: 30_000 },
  ])
})

test('the next sale notices a void of another device, and keeps open what can no longer be priced', async () => {
  const { db, add, pay, bill } = await aTable()
  add('fnb_order_items', { id: 'A2', order_id: 'table', variant_id: 'A', qty_milli: 1000, note: 'QR W-7' })
  const first = pay('A', 3000)
  // The row is changed directly, so that no void hook runs here, as when the void was made
  // elsewhere.
  execute(db, "UPDATE sales SET status = 'VOIDED'")
  execute(db, "UPDATE item_variants SET deleted_at = 'then' WHERE id = 'B'")
  const second = pay('A2', 3000)
  // B can't be priced any more, so the open part of the first sale's bill is used. It held
  // online-A for A2 and online-B; the second receipt takes out online-A.
  expect(bill()).toMatchObject({
    paid: false,
    receipts: [{ saleId: second.id }],
    voidedReceipts: [{ saleId: first.id }],
    open: { lines: [{ id: 'online-B' }] },
  })
})

test('discounts are named by their promotion', async () => {
  const { add, pay, bill } = await aTable()
  add('promotions', {
    id: 'p',
    name: 'Jumat',
    type: 'PERCENT_OFF',
    scope: 'ALL',
    value: 1000,
    created_at: 'then',
    updated_at: 'then',
  })
  pay('A', 0)
  // A tenth of A is 3.000 on the receipt and a tenth of B 6.000 in the open part; the same label
  // makes them one entry.
  expect(bill()).toMatchObject({
    subtotal: 90_000,
    discount: 9000,
    discounts: [{ label: 'Jumat', amount: 9000 }],
  })
})
