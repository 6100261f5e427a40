/*
 * Checks how points follow a sale: earned when it is paid, taken back by a void or in shares by
 * refunds, and given back when a reward's sale is undone. aLoyalShop builds a shop with loyalty
 * settings that each test can override, and a customer whose balance can be read at any step. The
 * expected numbers rest on those settings, so a change of a default there changes them too.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../core/database'
import { putSetting } from '../../core/settings'
import { postCustomerCreditEntry } from '../../customers/credit'
import { loyaltyPointsBalance } from '../../customers/loyalty-points'
import { aShop } from '../../testing/sales'
import { refundSale } from '../corrections/refund'
import { voidSale } from '../corrections/void'

const reason = 'Salah catat'
const stamps = { created_at: '', updated_at: '' }

async function aLoyalShop(settings: object = {}) {
  const shop = await aShop()
  // The tier asks for no spending, so a new customer is Gold at once and earns 1.25 times the
  // points.
  const tiers = [{ key: 'GOLD', name: 'Gold', minSpendYear: 0, multiplierBps: 12_500 }]
  putSetting(shop.db, 'loyalty', { enabled: true, tiers, ...settings }, '')
  const customerId = shop.customer()
  return { ...shop, customerId, points: () => loyaltyPointsBalance(shop.context, customerId) }
}

test('points are earned on money that is new, and a void takes them back', async () => {
  const shop = await aLoyalShop()
  const { customerId, context } = shop
  postCustomerCreditEntry(context, { customerId, amount: 15_000, kind: 'TOPUP', note: '' })
  const card = shop.thing(20_000, {}, { sku: 'SYS-GIFTCARD' })
  // The total is 95,000. Less the gift card of 20,000 and the 15,000 paid from credit, 60,000
  // counts: 7.5 points, cut to 7.
  const sale = shop.sell({
    customerId,
    lines: [{ unitPriceOverride: 75_000 }, { variantId: card }],
    payments: [
      { method: 'STORE_CREDIT', amount: 15_000 },
      { method: 'CASH', amount: 80_000 },
    ],
  })
  // 60,000 at 1.25 points for each 10,000.
  expect(shop.rows('loyalty_ledger')[0]).toMatchObject({
    points: 7,
    kind: 'EARN',
    note: `${sale.number} · Rp60.000 · Gold ×1.25`,
  })
  voidSale(context, { saleId: sale.id, reason })
  expect(shop.points()).toBe(0)
})

test('a small sale earns nothing', async () => {
  // One rupiah more than the sale below.
  const shop = await aLoyalShop({ minSpend: 50_001 })
  const payments = [{ method: 'CASH' as const, amount: 50_000 }]
  shop.sell({ customerId: shop.customerId, lines: [{ unitPriceOverride: 50_000 }], payments })
  expect(shop.points()).toBe(0)
})

test('refunds take back the share of what came back, never more than was earned', async () => {
  // Without tiers the rate is plain: 200,000 at one point for each 2000 gives 100.
  const shop = await aLoyalShop({ tiers: [], earnPerRupiah: 2000 })
  const payments = [{ method: 'CASH' as const, amount: 200_000 }]
  const sale = shop.sell({ customerId: shop.customerId, lines: [{ unitPriceOverride: 200_000 }], payments })
  const [{ id: saleItemId }] = shop.rows('sale_items')
  // The quantity is part of the key, so each call with another quantity is a refund of its own.
  const refund = (qtyMilli: number) => {
    const lines = [{ saleItemId, qtyMilli, restock: false }]
    refundSale(shop.context, {
      idempotencyKey: `retur-no-${qtyMilli}`,
      saleId: sale.id,
      lines,
      method: 'CASH',
      reason,
    })
    return shop.points()
  }
  // The calls run from left to right. The first refund returns 50,000 and takes 25 points. After
  // the second, 199,800 has come back, whose share of 99.9 rounds to 100, so 75 more go. The last
  // finds nothing left to take.
  expect([shop.points(), refund(250), refund(749), refund(1)]).toEqual([100, 75, 0, 0])
})

test('rewards that another device redeemed are undone with their sale', async () => {
  // With loyalty off the sales earn nothing, so the balance shows the returned points alone. It
  // also shows that undoing a reward doesn't depend on the setting.
  const shop = await aLoyalShop({ enabled: false })
  const { db, context, customerId } = shop
  const present = shop.thing(0)
  const sell = (id: string) => {
    const sale = shop.sell({ customerId, lines: [{ variantId: present, qtyMilli: 2000 }] })
    // Written straight into the table, as a redemption that didn't come from this shop's own sale.
    // No points were deducted here, so giving them back raises the balance from 0.
    insertRow(db, 'reward_redemptions', {
      id,
      number: id,
      reward_id: 'r',
      customer_id: customerId,
      reward_name: 'Kopi',
      type: 'FREE_PRODUCT',
      points: 300,
      sale_id: sale.id,
      variant_id: present,
      qty_milli: 2000,
      at: '',
      ...stamps,
    })
    return sale
  }
  const voided = sell('voided')
  const voucher = { id: 'v', code: 'V', source: 'REWARD', kind: 'AMOUNT', status: 'USED', ...stamps }
  insertRow(db, 'loyalty_vouchers', { ...voucher, used_sale_id: voided.id, used_at: '' })
  // The void names the vouchers it made usable again, so that the caller can release their claims.
  expect(voidSale(context, { saleId: voided.id, reason })).toEqual({ voucherIds: ['v'] })
  expect(shop.points()).toBe(300)
  expect(shop.rows('loyalty_vouchers')[0]).toMatchObject({
    status: 'ACTIVE',
    used_sale_id: null,
    used_at: null,
  })

  const refunded = sell('returned')
  const item = shop.rows('sale_items').find(({ sale_id }) => sale_id === refunded.id)!
  // The balance starts at the 300 from the void. Each refund returns one of two pieces and with it
  // half of the 300 points.
  for (const [idempotencyKey, points] of [
    ['retur-01', 450],
    ['retur-02', 600],
  ] as const) {
    const lines = [{ saleItemId: item.id, qtyMilli: 1000, restock: false }]
    refundSale(context, { idempotencyKey, saleId: refunded.id, lines, method: 'CASH', reason })
    expect(shop.points()).toBe(points)
  }
  // A void and a full refund leave different final states.
  expect(shop.rows('reward_redemptions').map(({ status }) => status)).toEqual(['VOIDED', 'RETURNED'])
})
