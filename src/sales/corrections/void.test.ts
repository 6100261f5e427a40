/*
 * Tests what a void reverses, which sales refuse it and who may approve it. Each test builds its
 * own shop, makes sales through it, calls the void directly and then reads the table rows. States
 * that would be long to reach, such as a part-paid debt or a closed shift, are written straight
 * into the tables.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../../core/database'
import { customerCreditBalance, postCustomerCreditEntry } from '../../customers/credit'
import { PIN } from '../../testing/group'
import { aShop } from '../../testing/sales'
import { refundSale } from './refund'
import { voidSale } from './void'
import { requestVoidApproval } from './void-requests'

const cash = (amount: number) => [{ method: 'CASH' as const, amount }]
const reason = 'Salah orang'

test('a void gives back all money and credit, once', async () => {
  const shop = await aShop()
  const customerId = shop.customer()
  postCustomerCreditEntry(shop.context, { customerId, amount: 20_000, kind: 'TOPUP', note: 'Titipan' })
  // Pays 80,000 for a price of 60,000, so 20,000 change comes off the cash: the drawer keeps
  // 30,000, beside 10,000 by transfer and 20,000 of credit.
  const sale = shop.receive({
    customerId,
    lines: [{ unitPriceOverride: 60_000 }],
    payments: [
      { method: 'TRANSFER', amount: 10_000 },
      { method: 'STORE_CREDIT', amount: 20_000 },
      { method: 'CASH', amount: 50_000 },
    ],
  })
  expect(voidSale(shop.context, { saleId: sale.id, reason: ` ${reason} ` })).toEqual({ voucherIds: [] })

  // Relies on row order: the two receipts first, then their reversals in the same order. Spent
  // credit puts no row between them, as it is kept in the customer's own ledger.
  const [bankIn, cashIn, bankOut, cashOut] = shop.rows('account_transactions')
  expect([bankOut, cashOut]).toMatchObject([
    { account_id: bankIn.account_id, direction: 'OUT', amount: 10_000, note: `Void ${sale.number}` },
    { account_id: cashIn.account_id, direction: 'OUT', amount: 30_000, ref_type: 'sale_void' },
  ])
  // The top-up of 20,000 was spent to zero by the sale and comes back as one entry of 20,000.
  expect(customerCreditBalance(shop.context, customerId)).toBe(20_000)
  expect(shop.rows('sales')[0]).toMatchObject({
    status: 'VOIDED',
    void_reason: reason,
    voided_by: shop.context.user.id,
  })
  // The status is no longer COMPLETED, which stops both ways in before anything is reversed twice;
  // each has its own message.
  expect(() => voidSale(shop.context, { saleId: sale.id, reason })).toThrow('Transaksi sudah di-void')
  expect(() => requestVoidApproval(shop.context, sale.id, reason)).toThrow('Transaksi ini sudah dibatalkan')
})

test('refuses a void where only a refund or the bill can help', async () => {
  const shop = await aShop()
  const sale = () => shop.receive({ lines: [{ unitPriceOverride: 8000 }], payments: cash(8000) })
  // Gives back a function, because toThrow must make the call itself; the second pair of brackets
  // further down runs the void for real.
  const voiding = (saleId: string) => () => voidSale(shop.context, { saleId, reason })

  const refunded = sale()
  // Index 0 is the right item only while this is the shop's first sale. Quantities count in
  // thousandths, so 1 is a thousandth of a piece: the smallest refund already rules out a void.
  const lines = [{ saleItemId: shop.rows('sale_items')[0].id, qtyMilli: 1, restock: false }]
  refundSale(shop.context, {
    idempotencyKey: 'retur-123',
    saleId: refunded.id,
    lines,
    method: 'CASH',
    reason,
  })
  expect(voiding(refunded.id)).toThrow('Transaksi yang sudah diretur tidak bisa di-void')

  const stamps = { created_at: 'now', updated_at: 'now' }
  const owed = sale()
  const debt = {
    id: 'r',
    number: 'R',
    customer_id: 'c',
    sale_id: owed.id,
    at: 'now',
    amount: 5000,
    ...stamps,
  }
  // A payment of 1 on the debt is enough to refuse. Once it is set back to 0 the same sale can be
  // voided, and its debt is cancelled with the reason in the note.
  insertRow(shop.db, 'receivables', { ...debt, paid_amount: 1 })
  expect(voiding(owed.id)).toThrow('Piutang transaksi ini sudah ada pembayaran')
  execute(shop.db, 'UPDATE receivables SET paid_amount = 0')
  voiding(owed.id)()
  expect(shop.rows('receivables')[0]).toMatchObject({ status: 'CANCELLED', note: `Void: ${reason}` })

  const billed = sale()
  const payment = {
    id: 'pay',
    invoice_id: 'inv',
    number: 'KWT-1',
    amount_idr: 8000,
    method: 'CASH',
    at: 'now',
  }
  insertRow(shop.db, 'bill_payments', { ...payment, sale_id: billed.id, ...stamps })
  expect(voiding(billed.id)).toThrow(expect.objectContaining({ code: 'INVALID', data: { invoiceId: 'inv' } }))

  const old = sale()
  // Closes the shifts of the whole shop, so it has to come last: the earlier cases need theirs
  // open.
  execute(shop.db, "UPDATE shifts SET status = 'CLOSED'")
  expect(voiding(old.id)).toThrow(expect.objectContaining({ code: 'VOID_WINDOW_CLOSED' }))
})

test('a void puts the goods back that the sale took', async () => {
  const shop = await aShop()
  const soap = shop.thing(5000, { item_type: 'STOCKED_GOOD' }, { cost_price: 3000 })
  const part = shop.thing()
  const set = shop.thing(9000, { item_type: 'COMPOSITE' })
  execute(
    shop.db,
    "INSERT INTO item_components (id, parent_variant_id, component_variant_id, qty_milli, created_at, updated_at) VALUES ('c', ?, ?, 1500, 'now', 'now')",
    [set, part],
  )
  // Three soaps at 5000 and two sets at 9000 make the 33,000 paid. Each set holds 1.5 parts, so
  // two sets bring back 3000 thousandths of the part.
  const lines = [
    { variantId: soap, qtyMilli: 3000 },
    { variantId: set, qtyMilli: 2000 },
  ]
  const sale = shop.sell({ lines, payments: cash(33_000) })
  const taken = { id: 'm', at: 'now', variant_id: soap, location_id: 'any', type: 'SALE', qty_milli: -3000 }
  // This one movement marks the sale as having taken stock. It names the soap alone and another
  // location, yet the part returns too and the soap goes to the sale's location: the return is
  // worked out from the sold items.
  insertRow(shop.db, 'stock_movements', { ...taken, ref_type: 'sale', ref_id: sale.id, created_at: 'now' })
  voidSale(shop.context, { saleId: sale.id, reason })
  expect(shop.rows('stock_movements').slice(1)).toMatchObject([
    { variant_id: soap, qty_milli: 3000, unit_cost: 3000, type: 'VOID', location_id: sale.location_id },
    { variant_id: part, qty_milli: 3000, ref_type: 'sale_void' },
  ])
})

test('a cashier voids with a supervisor, or asks the owner once', async () => {
  const shop = await aShop()
  const cashier = shop.as('CASHIER')
  const supervisor = shop.as('SUPERVISOR', 'Hendra').user
  const sale = shop.receive({ lines: [{ unitPriceOverride: 8000 }], payments: cash(8000) })
  expect(() => voidSale(cashier, { saleId: sale.id, reason })).toThrow(
    expect.objectContaining({ code: 'APPROVAL_REQUIRED' }),
  )

  expect(() => requestVoidApproval(cashier, sale.id, 'x'.repeat(301))).toThrow('Alasan wajib diisi')
  requestVoidApproval(cashier, sale.id, reason)
  expect(shop.rows('approval_requests')[0]).toMatchObject({
    kind: 'VOID',
    amount: 8000,
    summary: `Void ${sale.number} Rp 8.000: ${reason}`,
    requested_by: cashier.user.id,
    status: 'PENDING',
  })
  expect(() => requestVoidApproval(cashier, sale.id, reason)).toThrow(
    expect.objectContaining({ code: 'REQUEST_PENDING' }),
  )

  // The waiting request does not stop a void on the spot, and voided_by names the supervisor whose
  // PIN was given, not the cashier.
  voidSale(cashier, { saleId: sale.id, reason, credentials: { username: 'hendra', pin: PIN } })
  expect(shop.rows('sales')[0].voided_by).toBe(supervisor.id)
})
