/*
 * Runs refunds against a test shop and reads the stored rows back. The cases cover splitting
 * amounts without loss, rounding, refusals, debts, shifts and repeated keys, approval, bills and
 * stock. Sales are often adjusted by direct SQL afterwards to reach a state that the checkout
 * helper doesn't produce. Refund requests come from one builder that gives a fresh key unless a
 * test sets its own.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { customerCreditBalance } from '../../customers/credit'
import { saveDuesBillingSettings } from '../../group/billing-settings'
import { PIN } from '../../testing/group'
import { aShop } from '../../testing/sales'
import { type RefundRequest, refundSale } from './refund'

const cash = (amount: number) => [{ method: 'CASH' as const, amount }]

/**
 * Numbers the keys, so that two requests built one after the other are two refunds and not a
 * repeat of the first.
 */
let refunds = 0
const returning = (
  sale: Row<'sales'>,
  lines: [saleItemId: string, qtyMilli: number][],
  request: Partial<RefundRequest> = {},
): RefundRequest => ({
  idempotencyKey: `retur-no-${++refunds}`,
  saleId: sale.id,
  lines: lines.map(([saleItemId, qtyMilli]) => ({ saleItemId, qtyMilli, restock: true })),
  method: 'CASH',
  reason: 'Salah catat',
  ...request,
})

test('several refunds of a line give back exactly what it cost', async () => {
  const shop = await aShop()
  // 3000 thousandths at 3333 cost 9999. The updates below raise the stored total to 10000, which
  // doesn't divide evenly by three.
  const sale = shop.receive({ lines: [{ qtyMilli: 3000, unitPriceOverride: 3333 }], payments: cash(9999) })
  execute(shop.db, 'UPDATE sale_items SET total = 10000')
  execute(shop.db, 'UPDATE sales SET grand_total = 10000')
  const [item] = shop.rows('sale_items')
  // The request is built inside the function, so each call has a new key and is carried out anew.
  const refundOne = () => refundSale(shop.context, returning(sale, [[item.id, 1000]])).payout
  // The first two refunds take a third of 10000, rounded to 3333. The third finishes the line and
  // gets 10000 - 6666 = 3334.
  expect([refundOne(), refundOne(), refundOne()]).toEqual([3333, 3333, 3334])
  expect(refundOne).toThrow('Jumlah retur Iuran melebihi sisa (0)')
  // A fully refunded sale stays completed; only its refunded total grows.
  expect(shop.rows('sales')[0]).toMatchObject({ refunded_total: 10_000, status: 'COMPLETED' })
  // The incoming amount is still 9999, because the payment was booked before the totals were
  // raised.
  expect(shop.rows('account_transactions').map(row => [row.direction, row.amount])).toEqual([
    ['IN', 9999],
    ['OUT', 3333],
    ['OUT', 3333],
    ['OUT', 3334],
  ])
})

test('the last refund takes the rounding of the whole sale with it', async () => {
  const shop = await aShop()
  // The lines add up to 10600, which this unit rounds to 11000. The extra 400 belongs to no line.
  execute(shop.db, 'UPDATE business_profile SET rounding_unit = 1000')
  const lines = [{ unitPriceOverride: 5300 }, { unitPriceOverride: 5300 }]
  const sale = shop.sell({ lines, payments: cash(11_000) })
  const [first, second] = shop.rows('sale_items')
  // The other line is still open, so this refund gives the line's own price and leaves the
  // rounding alone.
  expect(refundSale(shop.context, returning(sale, [[first.id, 1000]])).total).toBe(5300)
  // Now nothing remains afterwards: 11000 - 5300 = 5700, which is the line's 5300 plus the 400 of
  // rounding.
  expect(refundSale(shop.context, returning(sale, [[second.id, 1000]])).total).toBe(5700)
})

// Each row gives a name, the lines to return, changes to an otherwise valid request and a part of
// the expected message. The reason " x " is three characters long but trims to one. The quantity
// 1501 is one thousandth more than the 1500 sold, which the message shows as 1.5.
test.each<[string, (item: string) => [string, number][], Partial<RefundRequest>, string]>([
  ['a short reason', item => [[item, 1000]], { reason: ' x ' }, 'Alasan retur wajib diisi'],
  ['no lines', () => [], {}, 'Pilih barang yang dikembalikan'],
  [
    'a way that nobody can pay back',
    item => [[item, 1000]],
    { method: 'QRIS' as 'CASH' },
    'Cara pengembalian',
  ],
  ['a short key', item => [[item, 1000]], { idempotencyKey: '1234567' }, 'Kunci retur tidak valid'],
  ['nothing of a line', item => [[item, 0]], {}, 'Jumlah retur harus lebih dari 0'],
  [
    'a line twice',
    item => [
      [item, 1],
      [item, 1],
    ],
    {},
    'tercantum lebih dari sekali',
  ],
  ['another sale’s line', () => [['other', 1000]], {}, 'Barang transaksi tidak ditemukan'],
  ['more than was sold', item => [[item, 1501]], {}, 'Jumlah retur Iuran melebihi sisa (1.5)'],
  [
    'credit for nobody',
    item => [[item, 1]],
    { method: 'STORE_CREDIT' },
    'hanya untuk transaksi yang memiliki pelanggan',
  ],
])('refuses %s', async (_, lines, request, message) => {
  const shop = await aShop()
  // Sold without a customer, which the case for store credit depends on.
  const sale = shop.receive({ lines: [{ qtyMilli: 1500, unitPriceOverride: 1000 }], payments: cash(1500) })
  const item = shop.rows('sale_items')[0].id
  expect(() => refundSale(shop.context, returning(sale, lines(item), request))).toThrow(message)
  // Some cases fail before the transaction starts and others within it; in both, no refund may
  // remain.
  expect(shop.rows('refunds')).toEqual([])
})

test('an open debt shrinks before any money is paid out', async () => {
  const shop = await aShop()
  const customerId = shop.customer()
  const sale = shop.receive({ customerId, lines: [{ unitPriceOverride: 50_000 }], payments: cash(50_000) })
  // Status and paid amount are left to the table's defaults. The refund plan finds only open
  // debts, so the test depends on the row starting as open.
  const debt = { id: 'r', number: 'R', customer_id: customerId, sale_id: sale.id, at: 'now', amount: 15_000 }
  insertRow(shop.db, 'receivables', { ...debt, created_at: 'now', updated_at: 'now' })
  // Brings the sale in line with the debt that was inserted by hand.
  execute(shop.db, "UPDATE sales SET payment_status = 'PARTIAL', due_amount = 15000")
  const [item] = shop.rows('sale_items')

  // 200 of 1000 at 50000 is worth 10000. The debt of 15000 takes all of it, so no credit reaches
  // the customer.
  const small = refundSale(shop.context, returning(sale, [[item.id, 200]], { method: 'STORE_CREDIT' }))
  expect(small).toMatchObject({ total: 10_000, receivableCredit: 10_000, payout: 0 })
  // The debt is now 15000 - 10000 = 5000, less than the sale's total, so the sale counts as partly
  // paid.
  expect(shop.rows('sales')[0]).toMatchObject({ due_amount: 5000, payment_status: 'PARTIAL' })

  // The same quantity again is worth 10000, but only 5000 is still owed; the rest is paid out.
  const large = refundSale(shop.context, returning(sale, [[item.id, 200]], { method: 'STORE_CREDIT' }))
  expect(large).toMatchObject({ total: 10_000, receivableCredit: 5000, payout: 5000 })
  expect(shop.rows('receivables')[0]).toMatchObject({ amount: 0, status: 'PAID' })
  // The second note names the 5000 taken off the debt, not the refund's total of 10000.
  expect(shop.rows('receivable_notes')[1].note).toBe(`Dikurangi retur ${large.number} sebesar 5000`)
  expect(shop.rows('sales')[0]).toMatchObject({
    due_amount: 0,
    payment_status: 'PAID',
    refunded_total: 20_000,
  })
  // Only the payout of the second refund became store credit.
  expect(customerCreditBalance(shop.context, customerId)).toBe(5000)
})

test('cash goes back out of an open shift; a repeated key pays nothing again', async () => {
  const shop = await aShop()
  const sale = shop.receive({ lines: [{ unitPriceOverride: 8000 }], payments: cash(8000) })
  const [item] = shop.rows('sale_items')
  execute(shop.db, "UPDATE shifts SET status = 'CLOSED'")
  // With automatic cash shifts off, the refund can't open a shift for itself and has to refuse.
  saveDuesBillingSettings(shop.context, { autoCash: false })
  const request = returning(sale, [[item.id, 1000]])
  expect(() => refundSale(shop.context, request)).toThrow('Refund tunai memerlukan shift yang terbuka')

  // The refused attempt stored nothing, so its key is still free. A transfer needs no open shift.
  const refund = refundSale(shop.context, { ...request, method: 'TRANSFER' })
  // This request asks for cash again, yet gets the stored transfer refund: the key is answered
  // before method and shift are looked at.
  expect(refundSale(shop.context, request)).toEqual(refund)
  expect(shop.rows('refunds')).toHaveLength(1)
  // The key is bound to its sale, so using it for another one is an error and not a repeat.
  expect(() => refundSale(shop.context, { ...request, saleId: 'other' })).toThrow(
    'sudah dipakai untuk transaksi lain',
  )
})

test('a cashier needs a supervisor', async () => {
  const shop = await aShop()
  const cashier = shop.as('CASHIER')
  const supervisor = shop.as('SUPERVISOR', 'Hendra').user
  const sale = shop.receive({ lines: [{ unitPriceOverride: 8000 }], payments: cash(8000) })
  const [item] = shop.rows('sale_items')
  const request = returning(sale, [[item.id, 1000]], { method: 'TRANSFER' })
  // The same request goes through below once credentials are added, as the refusal left its key
  // unused.
  expect(() => refundSale(cashier, request)).toThrow(expect.objectContaining({ code: 'APPROVAL_REQUIRED' }))
  refundSale(cashier, { ...request, credentials: { username: 'hendra', pin: PIN } })
  // The refund names both people: the cashier who entered it and the supervisor who approved it.
  expect(shop.rows('refunds')[0]).toMatchObject({ user_id: cashier.user.id, approved_by: supervisor.id })
})

test('the sale of a paid bill is refunded only by correcting the bill', async () => {
  const shop = await aShop()
  const sale = shop.receive({ lines: [{ unitPriceOverride: 8000 }], payments: cash(8000) })
  const [item] = shop.rows('sale_items')
  const stamps = { created_at: 'now', updated_at: 'now' }
  const payment = { invoice_id: 'inv', number: 'KWT-1', method: 'CASH', at: 'now', ...stamps }
  // Linking this row to the sale is what makes the sale belong to a bill.
  insertRow(shop.db, 'bill_payments', { ...payment, id: 'pay', amount_idr: 8000, sale_id: sale.id })
  // An approver is passed in, which skips the supervisor check but must not get round the bill.
  const refund = (idempotencyKey: string) =>
    refundSale(shop.context, returning(sale, [[item.id, 500]], { idempotencyKey }), shop.context.user.id)
  // The error carries the invoice's id besides its message.
  expect(() => refund('from-the-list')).toThrow(
    expect.objectContaining({ code: 'INVALID', data: { invoiceId: 'inv' } }),
  )
  // This key is the one derived from the payment's id, so the refusal lets it pass. Half of 8000
  // is paid back.
  expect(refund('bill-void|pay').payout).toBe(4000)

  // The correction has no sale of its own and names the payment it cancels. From then on the bill
  // no longer holds the sale, and the key refused above works for the other half.
  const correction = { ...payment, id: 'undo', number: 'KWT-2', amount_idr: -8000 }
  insertRow(shop.db, 'bill_payments', { ...correction, alloc_json: '{"voids":"pay"}' })
  expect(refund('from-the-list').payout).toBe(4000)
})

test('goods go back into stock only when the sale took them out', async () => {
  const shop = await aShop()
  const part = shop.thing()
  const soap = shop.thing(5000, { item_type: 'STOCKED_GOOD' }, { cost_price: 3000 })
  const set = shop.thing(9000, { item_type: 'COMPOSITE' })
  // One bundle takes a single thousandth of the part, the smallest quantity there is, to bring out
  // rounding when half a bundle is returned.
  execute(
    shop.db,
    "INSERT INTO item_components (id, parent_variant_id, component_variant_id, qty_milli, created_at, updated_at) VALUES ('c', ?, ?, 1, 'now', 'now')",
    [set, part],
  )
  const lines = [{ variantId: soap }, { variantId: set }]
  // Two equal sales: the first is refunded as it is, the second after a stock movement was added
  // to it.
  const [dry, sale] = [1, 2].map(() => shop.sell({ lines, payments: cash(14_000) }))
  const itemsOf = ({ id }: Row<'sales'>) => shop.rows('sale_items').filter(item => item.sale_id === id)
  refundSale(
    shop.context,
    returning(
      dry,
      itemsOf(dry).map(item => [item.id, 1000]),
    ),
  )
  // The requests ask for restocking, but this sale has no stock movements, so nothing goes back
  // and the refund lines are stored with restock off.
  expect(shop.rows('stock_movements')).toEqual([])
  expect(shop.rows('refund_items').map(item => item.restock)).toEqual([0, 0])

  const taken = { id: 'm', at: 'now', variant_id: soap, location_id: sale.location_id!, type: 'SALE' }
  // One movement for the soap marks the whole sale as having taken stock, so the bundle's part is
  // returned as well.
  insertRow(shop.db, 'stock_movements', {
    ...taken,
    qty_milli: -1000,
    ref_type: 'sale',
    ref_id: sale.id,
    created_at: 'now',
  })
  const [soapLine, setLine] = itemsOf(sale)
  const half = (item: Row<'sale_items'>) => refundSale(shop.context, returning(sale, [[item.id, 500]]))
  // The soap is returned by half, the bundle in two halves.
  for (const item of [soapLine, setLine, setLine]) half(item)
  // Half of one thousandth is one, and the second half nothing: together what a whole refund gives.
  expect(
    shop
      .rows('stock_movements')
      .slice(1)
      .map(row => [row.variant_id, row.type, row.qty_milli]),
  ).toEqual([
    [soap, 'REFUND', 500],
    [part, 'REFUND', 1],
  ])
})
