/*
 * Runs whole sales and voids in a test shop and looks at the rows they leave for session packages,
 * service orders and point rewards. Each test builds its own shop, sells, and then voids with the
 * same reason. What is checked is that a void adds opposite entries or resets links, so that the
 * customer's quota, order or points stand as if the sale had not been made.
 */
import { expect, test } from 'vitest'
import { setAppClock } from '../../core/time'
import { postLoyaltyPoints } from '../../customers/loyalty-points'
import { aShopOfAllTrades } from '../../testing/other-editions'
import { voidSale } from '../corrections/void'

const reason = 'Salah orang'

test('a package becomes a quota, and its void takes back what is left', async () => {
  const { context, add, rows, sell, thing, customer } = await aShopOfAllTrades()
  // The clock is fixed because the sale number and the expiry below contain the date: 10 January
  // plus 30 days is 9 February.
  setAppClock(() => new Date('2025-01-10T02:00:00.000Z'))
  const variantId = thing(100_000, { name: 'Paket Pijat' })
  add('laundry_packages', {
    id: 'p',
    name: 'Pijat',
    unit: 'sesi',
    quota_milli: 5000,
    sale_variant_id: variantId,
  })
  const buy = (qtyMilli: number, customerId?: string) =>
    sell({ customerId, lines: [{ variantId, qtyMilli }] })
  expect(() => buy(1000)).toThrow('Pilih pelanggan untuk menjual Paket Pijat (sesi disimpan per pelanggan)')
  // 1500 is one and a half packages, which can't be granted.
  expect(() => buy(1500, customer())).toThrow('Jumlah paket Pijat harus bilangan bulat')
  const sale = buy(2000, customer())
  const [grant] = rows('laundry_quota_txns')
  // Two packages of 5000 each give one grant of 10,000, not two grants.
  expect(grant).toMatchObject({
    kind: 'GRANT',
    qty_milli: 10_000,
    expires_at: '2025-02-09T02:00:00.000Z',
    note: 'PST-20250110-0001 ×2',
  })

  // One use belongs to the sale that is voided, the other to a different sale.
  const use = { kind: 'USE', grant_id: grant.id, ref_type: 'sale' }
  add(
    'laundry_quota_txns',
    { id: 'own', ...use, qty_milli: -1000, ref_id: sale.id },
    { id: 'later', ...use, qty_milli: -4000, ref_id: 'other' },
  )
  voidSale(context, { saleId: sale.id, reason })
  // The first three rows are the grant and its two uses. The void first gives back the 1000 used
  // by this very sale, then takes 10,000 - 4000 = 6000; what the other sale used stays used.
  expect(rows('laundry_quota_txns').slice(3)).toMatchObject([
    { kind: 'REVERSAL', grant_id: grant.id, qty_milli: 1000, note: 'Void pengambilan' },
    { kind: 'REVERSAL', grant_id: grant.id, qty_milli: -6000, note: 'Void penjualan paket' },
  ])
})

test('an order is reopened from its last payment to its first', async () => {
  const { context, add, rows, sell } = await aShopOfAllTrades()
  const [prepaid, pickUp] = [sell({}), sell({})]
  const order = { number: 'L-1', status: 'PICKED_UP', paid_full_at: 'then', picked_up_at: 'then' }
  add('service_orders', { id: 'o', ...order, prepaid_sale_id: prepaid.id, sale_id: pickUp.id })
  // The payment can't be undone while the pick-up that followed it still stands.
  expect(() => voidSale(context, { saleId: prepaid.id, reason })).toThrow(
    `Batalkan (void) dulu transaksi pengambilan ${pickUp.number} order L-1, baru pembayaran lunasnya`,
  )
  for (const { id } of [pickUp, prepaid]) voidSale(context, { saleId: id, reason })
  expect(rows('service_orders')).toMatchObject([
    { status: 'READY', sale_id: null, picked_up_at: null, prepaid_sale_id: null, paid_full_at: null },
  ])
  // Voiding the payment leaves the order's status alone, so its event has none.
  expect(rows('service_order_events').map(({ status, note }) => [status, note])).toEqual([
    ['READY', 'Penjualan di-void — order kembali ke Siap Diambil'],
    [null, 'Pembayaran lunas di-void — order belum dibayar'],
  ])
})

test('a reward is paid with points, which a void gives back', async () => {
  const { context, add, rows, sell, thing, customer } = await aShopOfAllTrades()
  const [variantId, customerId] = [thing(8000), customer()]
  const stamps = { created_at: 'then', updated_at: 'then' }
  add('loyalty_rewards', {
    id: 'r',
    name: 'Kopi',
    points_cost: 150,
    variant_id: variantId,
    qty_milli: 1000,
    ...stamps,
  })
  postLoyaltyPoints(context, { customerId, points: 400, kind: 'ADJUST', note: 'Awal', refType: 'manual' })
  const redeem = (line: object, by: string | undefined) =>
    sell({ customerId: by, lines: [{ variantId, rewardId: 'r', ...line }] })
  expect(() => redeem({}, undefined)).toThrow('Pilih member untuk menukar hadiah')
  // Three rewards at 150 points cost 450, and the member has 400.
  expect(() => redeem({ qtyMilli: 3000 }, customerId)).toThrow('Poin tidak cukup')
  // The line must sell the variant that the reward names.
  expect(() => redeem({ variantId: thing(90_000) }, customerId)).toThrow('Hadiah tidak tersedia')
  // Two rewards cost 300 points and no money, which leaves 100.
  const sale = redeem({ qtyMilli: 2000 }, customerId)
  const [redemption] = rows('reward_redemptions')
  expect([sale.grand_total, redemption]).toMatchObject([
    0,
    { status: 'COMPLETED', points: 300, qty: 2, qty_milli: 2000 },
  ])
  expect(rows('loyalty_ledger').at(-1)).toMatchObject({
    points: -300,
    note: `${redemption.number} · Kopi ×2`,
  })
  voidSale(context, { saleId: sale.id, reason })
  expect(rows('customers')[0].points).toBe(400)
})
