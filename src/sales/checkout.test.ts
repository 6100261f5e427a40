/*
 * Checks what taking money writes and what it refuses, against a new test shop in each test. Sales
 * go in through shop.receive, which takes an agreed price as it stands, or shop.sell, which
 * applies promotions and rounding. The tests then read the tables directly, so they also pin row
 * counts, ids and links between rows, not just the returned sale.
 */
import { expect, test } from 'vitest'
import { openDuesAutoShift } from '../cash/auto-shifts'
import { computeShiftSummary, expectedCash } from '../cash/shift-summary'
import { findOpenStaffShift } from '../cash/shifts'
import { execute } from '../core/database'
import { aShop } from '../testing/sales'
import { stockHooksEnabled } from './stock/stock-switch'

const fifty = [{ unitPriceOverride: 50_000 }]

// 80,000 is handed over for 50,000. The change of 30,000 comes out of the cash, so the drawer
// keeps 50,000 - 30,000 = 20,000 while the bank gets its full 30,000.
test('the first money of the day opens a shift and lands where it was paid', async () => {
  const shop = await aShop({ openShift: false })
  expect(openDuesAutoShift(shop.context)).toBe('OPEN')
  const sale = shop.receive({
    lines: fifty,
    payments: [
      { method: 'TRANSFER', amount: 30_000 },
      { method: 'CASH', amount: 50_000 },
    ],
  })
  const shift = findOpenStaffShift(shop.context)!
  expect(shift.number).toBe('PST-20250110-0001')
  expect(sale).toMatchObject({
    number: 'PST-20250110-0001',
    shift_id: shift.id,
    grand_total: 50_000,
    paid_total: 50_000,
    change_amount: 30_000,
    due_amount: 0,
  })
  // A payment row keeps the amount handed over, here 50,000 in cash; only the account entry is net
  // of change. The transfer awaits verification, and cash has no such status.
  expect(shop.rows('payments').map(payment => [payment.amount, payment.verification_status])).toEqual([
    [30_000, 'PENDING'],
    [50_000, null],
  ])
  // Maps account ids to their types, so the entries can be checked without knowing the ids.
  const accounts = new Map(shop.rows('cash_accounts').map(account => [account.id, account.type]))
  expect(
    shop
      .rows('account_transactions')
      .map(row => [accounts.get(row.account_id), row.direction, row.amount, row.note]),
  ).toEqual([
    ['BANK', 'IN', 30_000, 'PST-20250110-0001 (TRANSFER)'],
    ['CASH_DRAWER', 'IN', 20_000, 'PST-20250110-0001 (CASH)'],
  ])
  // The transfer must not count towards the cash expected in the drawer.
  expect(expectedCash(computeShiftSummary(shop.db, shift))).toBe(20_000)
})

test('a refused payment leaves nothing behind', async () => {
  const shop = await aShop()
  const rina = shop.customer()
  // Returns a function rather than paying at once, because toThrow has to make the call itself.
  const pay = (method: 'CASH' | 'TRANSFER' | 'STORE_CREDIT', amount: number, customerId?: string) => () =>
    shop.receive({ lines: fifty, payments: [{ method, amount }], customerId })
  // Setting up the shop may have logged entries already, so the log is compared by length and not
  // with an empty list.
  const before = shop.rows('audit_logs').length
  const refused = (payment: () => unknown, code: string, message: string) =>
    expect(payment).toThrow(expect.objectContaining({ code, message }))

  refused(pay('TRANSFER', 60_000), 'INVALID', 'Pembayaran non-tunai tidak boleh melebihi total belanja')
  // 50,000 - 48,500 leaves 1,500 missing.
  refused(pay('CASH', 48_500), 'PAYMENT_INSUFFICIENT', 'Pembayaran kurang 1.500')
  refused(pay('STORE_CREDIT', 50_000), 'INVALID', 'Pilih pelanggan untuk membayar dengan saldo pelanggan')
  refused(pay('STORE_CREDIT', 50_000, rina), 'INSUFFICIENT_CREDIT', 'Saldo pelanggan tidak cukup (sisa Rp 0)')
  refused(pay('CASH', 50_000, 'nobody'), 'NOT_FOUND', 'Pelanggan tidak ditemukan')
  // Comes after the other refusals because the shop has no bank account from here on. The cash
  // sale at the end doesn't need one.
  execute(shop.db, "DELETE FROM cash_accounts WHERE type = 'BANK'")
  refused(pay('TRANSFER', 50_000), 'SETUP_REQUIRED', 'Akun kas untuk metode TRANSFER belum diatur')

  for (const table of [
    'sales',
    'sale_items',
    'payments',
    'account_transactions',
    'customer_credits',
  ] as const)
    expect(shop.rows(table)).toEqual([])
  expect(shop.rows('audit_logs')).toHaveLength(before)
  // An import is a live binding, so this reads the switch as the refused payments left it.
  expect(stockHooksEnabled).toBe(true)
  // The number still ends in 0001: the refusals used none up.
  expect(pay('CASH', 50_000)().number).toBe('PST-20250110-0001')
})

test('a repeated key answers with its sale, whatever has changed since', async () => {
  const shop = await aShop()
  const first = shop.receive({
    idempotencyKey: 'form-1',
    lines: fifty,
    payments: [{ method: 'CASH', amount: 50_000 }],
  })
  // With the shift closed, a new sale would be refused. The repeated key still gets its first
  // sale, even with a different price, so the key is looked up before the shift is checked.
  execute(shop.db, "UPDATE shifts SET status = 'CLOSED'")
  expect(shop.receive({ idempotencyKey: 'form-1', lines: [{ unitPriceOverride: 7 }] }).id).toBe(first.id)
  // A new key proves that the shift really is closed.
  expect(() => shop.receive({ idempotencyKey: 'form-2' })).toThrow('Buka shift terlebih dahulu')
  expect(shop.rows('sales')).toHaveLength(1)
})

test('the same act on two phones that are offline writes the same rows', async () => {
  const request = {
    idempotencyKey: 'vivov-saldo|inv-7',
    lines: [{ unitPriceOverride: 30_000 }, { unitPriceOverride: 20_000 }],
    payments: [
      { method: 'TRANSFER' as const, amount: 10_000 },
      { method: 'CASH' as const, amount: 40_000 },
    ],
  }
  const tables = ['sales', 'sale_items', 'payments', 'account_transactions'] as const
  // Each call makes a shop of its own, so the two runs share no rows. Only ids are compared, table
  // by table; an id drawn at random would make the lists differ.
  const write = async () => {
    const phone = await aShop()
    phone.receive(request)
    return tables.map(table => phone.rows(table).map(row => row.id))
  }
  expect(await write()).toEqual(await write())
})

test('dues are taken as agreed: neither rounded nor made cheaper by a promotion', async () => {
  const shop = await aShop()
  execute(shop.db, 'UPDATE business_profile SET rounding_unit = 500')
  execute(
    shop.db,
    "INSERT INTO promotions (id, name, type, value, created_at, updated_at) VALUES ('p', 'Diskon', 'PERCENT_OFF', 1000, 'now', 'now')",
  )
  // 12,300 is no multiple of 500, so rounding would show in the total.
  const request = {
    lines: [{ unitPriceOverride: 12_300 }],
    payments: [{ method: 'CASH' as const, amount: 12_300 }],
  }
  expect(shop.receive(request)).toMatchObject({ grand_total: 12_300, discount_total: 0, change_amount: 0 })
  // The shop's own price: 12,300 less 10 %, rounded to 500.
  expect(shop.sell(request)).toMatchObject({ grand_total: 11_000, discount_total: 1230, change_amount: 1300 })
  // Only the second sale used the promotion; the dues left its count alone.
  expect(shop.rows('promotions')[0].usage_count).toBe(1)
})

test('who may not take money is turned away before anything is looked up', async () => {
  // No shift is open either, so the FORBIDDEN code shows that the permission is checked before the
  // shift.
  const shop = await aShop({ openShift: false })
  const { context } = shop
  const by = { ...context, user: { ...context.user, permissions: new Set<string>() } }
  expect(() => shop.receive({ by })).toThrow(expect.objectContaining({ code: 'FORBIDDEN' }))
})

test('a price below zero is a discount beyond every cashier', async () => {
  const shop = await aShop()
  const { context } = shop
  const withRights = (...rights: string[]) => ({
    ...context,
    user: { ...context.user, permissions: new Set(['sales.checkout', ...rights]) },
  })
  // The two lines add up to 0, so the total alone gives nothing away; the negative line has to be
  // noticed by itself. The right to discount gets past the first refusal but not the limit, and
  // only the unlimited right lets the sale through.
  const lines = [{ unitPriceOverride: -500 }, { unitPriceOverride: 500 }]
  expect(() => shop.sell({ lines, by: withRights() })).toThrow('hak memberi diskon manual')
  expect(() => shop.sell({ lines, by: withRights('sales.discount') })).toThrow('Diskon melebihi batas kasir')
  expect(shop.sell({ lines, by: withRights('sales.discount', 'sales.discount.unlimited') }).grand_total).toBe(
    0,
  )
})

test('credit pays as one entry, and never reaches a cash account', async () => {
  const shop = await aShop()
  const customerId = shop.customer()
  const credit = {
    id: 'c',
    customer_id: customerId,
    at: 'now',
    amount: 60_000,
    kind: 'TOPUP',
    created_at: 'now',
  }
  // Object.values follows the order in which the fields were written, so that order must match the
  // column list.
  execute(
    shop.db,
    'INSERT INTO customer_credits (id, customer_id, at, amount, kind, created_at) VALUES (?, ?, ?, ?, ?, ?)',
    Object.values(credit),
  )
  // Two payments of 25,000 become one entry of -50,000, which the balance of 60,000 covers. It
  // sits at index 1 because the top-up is the first row. The cash payment of 0 is dropped, leaving
  // two payment rows.
  const half = { method: 'STORE_CREDIT' as const, amount: 25_000 }
  const sale = shop.receive({
    customerId,
    lines: fifty,
    payments: [half, half, { method: 'CASH', amount: 0 }],
  })
  expect(shop.rows('customer_credits')[1]).toMatchObject({
    amount: -50_000,
    kind: 'PAYMENT',
    note: `Pembayaran ${sale.number}`,
    ref_type: 'sale',
    ref_id: sale.id,
  })
  expect(shop.rows('payments')).toHaveLength(2)
  expect(shop.rows('account_transactions')).toEqual([])
})

test('a bundle keeps what its parts cost on the day', async () => {
  const shop = await aShop()
  const cup = shop.thing(0, {}, { cost_price: 1000 })
  const lid = shop.thing(0, {}, { cost_price: 333 })
  // The bundle's own cost of 1 is a plainly wrong start, so the test can tell that it is replaced
  // by what the parts cost.
  const set = shop.thing(5000, { item_type: 'COMPOSITE' }, { cost_price: 1 })
  for (const [id, part, qty] of [
    ['a', cup, 1500],
    ['b', lid, 500],
  ] as const)
    execute(
      shop.db,
      'INSERT INTO item_components (id, parent_variant_id, component_variant_id, qty_milli, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)',
      [id, set, part, qty, 'now', 'now'],
    )
  const sale = shop.sell({
    lines: [{ variantId: set, qtyMilli: 2000 }],
    payments: [{ method: 'CASH', amount: 10_000 }],
  })
  // One set costs 1.5 × 1000 + 0.5 × 333 = 1666.5, rounded to 1667, and two sets make 3334.
  // Rounding only after multiplying would give 3333.
  expect(sale.cost_total).toBe(3334)
  // The parts are recorded per set, not per line: the cup stays at 1500 though two sets were sold.
  expect(shop.rows('sale_items')[0]).toMatchObject({
    cost_snapshot: 1667,
    components_json: JSON.stringify([
      { variantId: cup, qtyMilli: 1500, unitCost: 1000 },
      { variantId: lid, qtyMilli: 500, unitCost: 333 },
    ]),
  })
  expect(shop.rows('item_variants').find(({ id }) => id === set)?.cost_price).toBe(1667)
})
