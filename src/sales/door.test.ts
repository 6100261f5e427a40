/*
 * Tests the sales calls by name, through ask, as a signed-in user would reach them: listing,
 * details, refunds, voids and requests to the owner. Tests prepare sales in a fresh shop or group,
 * ask, and compare the answer, the rows or the fund balances. Who asks is set by env.session and
 * what day it is by moveClock, so changing either affects the calls that follow. The last tests
 * add other phones and a server.
 */
import { expect, test } from 'vitest'
import { computeShiftSummary, expectedCash } from '../cash/shift-summary'
import { findOpenStaffShift } from '../cash/shifts'
import { execute, insertRow, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { recordVivovExpense } from '../dues/cashbook/expenses'
import { recordOtherIncome } from '../dues/cashbook/other-income'
import { computeVivovBalances } from '../dues/ledger/balances'
import { insertCashLink } from '../dues/ledger/cash-links'
import { generalFundId, listBookCashAccounts } from '../dues/ledger/funds'
import { together, twoPhones } from '../testing/connected'
import { aGroup, moveClock, PIN, type TestGroup } from '../testing/group'
import { fillWithKnownThings } from '../testing/rights/known'
import { aShop } from '../testing/sales'
import { loadVoidForm } from './answers/correction-forms'
import { billCorrectionKey } from './corrections/bill-payments'
import type { RefundMethod } from './corrections/refund'

const reason = 'Salah ketik'
/**
 * One line at a fixed price, paid exactly in cash, so there is no change and the amount can serve
 * to recognise the sale.
 */
const paid = (amount: number) => ({
  lines: [{ unitPriceOverride: amount }],
  payments: [{ method: 'CASH' as const, amount }],
})

/**
 * Asks for the full sold quantity of each line back, without restocking. The key is built from the
 * sale's id, so asking twice for one sale repeats the same refund and does not start a second.
 */
const wholeRefund = ({ db }: TestGroup, saleId: string, method: RefundMethod = 'CASH') => ({
  idempotencyKey: `refund-${saleId}`,
  saleId,
  method,
  reason,
  lines: queryAll<{ saleItemId: string; qtyMilli: number }>(
    db,
    'SELECT id AS saleItemId, qty_milli AS qtyMilli FROM sale_items WHERE sale_id = ?',
    [saleId],
  ).map(line => ({ ...line, restock: false })),
})

/**
 * Leaves out funds at zero, so an empty list means that no fund holds or owes money.
 */
const filledFunds = ({ db }: TestGroup) =>
  computeVivovBalances(db).funds.flatMap(({ name, balance }) => (balance === 0 ? [] : [[name, balance]]))

async function actionsOf(group: TestGroup, saleId: string) {
  const detail = await group.ask('sales', 'detail', saleId)
  // A refused call answers with its message as a string, which is passed on so that a test can
  // compare it.
  return typeof detail === 'string' ? detail : detail.actions
}

test('the list keeps to its period, or to a search of all days, and to the outlets of who looks', async () => {
  const shop = await aShop()
  // Each pair lies a minute apart across a midnight, to test the edges of the periods. The clock
  // stays on the last one, making 10 January today: the week is then seven days from the 4th, and
  // the month leaves out 31 December.
  const days = [
    '2024-12-31T23:59',
    '2025-01-03T23:59',
    '2025-01-04T00:00',
    '2025-01-09T23:59',
    '2025-01-10T00:00',
  ]
  // The totals 1 to 5 tell the sales apart in the lists below. One sale gets a customer and one a
  // note, so that a search can find them by it.
  const sales = days.map((day, i) => {
    moveClock(day)
    const customerId = i === 3 ? shop.customer() : undefined
    return shop.receive({ ...paid(i + 1), customerId, note: i === 0 ? 'Uang masuk: Sewa tenda' : undefined })
  })
  const totals = async (period: 'today' | 'yesterday' | 'week' | 'month', query = '') =>
    (await shop.ask('sales', 'list', period, query)).rows.map(row => row.total)
  expect(await totals('today')).toEqual([5])
  expect(await totals('yesterday')).toEqual([4])
  expect(await totals('week')).toEqual([5, 4, 3])
  expect(await totals('month')).toEqual([5, 4, 3, 2])
  // A search looks past the chosen period, here today. It finds the customer despite the outer
  // blanks and an invisible direction mark, as pasted text may carry, and 0103 finds the sale of 3
  // January.
  expect(await totals('today', ' rina\u200e ')).toEqual([4])
  expect(await totals('today', '0103')).toEqual([2])
  expect(await totals('today', 'tenda')).toEqual([1])

  insertRow(shop.db, 'locations', { id: 'other', name: 'Cabang', created_at: '2026', updated_at: '2026' })
  // Moves the sale of 4 to a second outlet. The cashier, bound to that outlet, then sees this sale
  // alone in the month, and asking for one that stayed behind gives a refusal.
  execute(shop.db, "UPDATE sales SET location_id = 'other' WHERE grand_total = 4")
  const { user } = shop.as('CASHIER')
  execute(shop.db, `UPDATE users SET location_ids_json = '["other"]' WHERE id = ?`, [user.id])
  shop.env.session = user
  expect(await totals('month')).toEqual([4])
  expect(await actionsOf(shop, sales[4].id)).toBe('Transaksi ini milik outlet lain — di luar akses Anda')
})

test('a payment is found by the number on its receipt', async () => {
  const group = await aGroup()
  const { saleId } = fillWithKnownThings(group)
  const sql = 'SELECT number FROM bill_payments WHERE sale_id = ?'
  const receipt = queryOne<{ number: string }>(group.db, sql, [saleId])!
  // The number is stored with the bill payment, not with the sale, and is typed in small letters
  // to show that case does not matter.
  const { rows } = await group.ask('sales', 'list', 'yesterday', receipt.number.toLowerCase())
  expect(rows.map(({ id }) => id)).toEqual([saleId])
})

test('a sale offers what can still be done with it', async () => {
  const shop = await aShop()
  const [kept, returned] = [shop.receive(paid(1000)), shop.receive(paid(2000))]
  expect(await actionsOf(shop, kept.id)).toEqual({ canRefund: true, canVoid: true })
  await shop.ask('sales', 'refund', wholeRefund(shop, returned.id))
  expect(await actionsOf(shop, returned.id)).toMatchObject({ canRefund: false, canVoid: false })
  // Closing the shift takes away the void but leaves the refund, which does not depend on the
  // sale's own shift being open.
  execute(shop.db, "UPDATE shifts SET status = 'CLOSED'")
  expect(await actionsOf(shop, kept.id)).toEqual({
    canRefund: true,
    canVoid: false,
    voidBlockReason: 'Shift transaksi sudah ditutup — gunakan retur',
  })
})

// The suggested way back need not be the way in: what came by QRIS is offered as a transfer.
test.each([
  ['CASH', 'CASH'],
  ['TRANSFER', 'TRANSFER'],
  ['QRIS', 'TRANSFER'],
])('what came by %s goes back by %s, unless somebody chooses another way', async (method, back) => {
  const group = await aGroup()
  const { db, context } = group
  const income = { requestKey: 'r', amount: 85_000, fundId: generalFundId(db)!, kind: 'LAIN', method }
  const saleId = recordOtherIncome(context, income)
  expect((await group.ask('sales', 'refundForm', saleId)).wayBack).toBe(back)
})

test('the sale of a paid bill is undone from the bill alone', async () => {
  const group = await aGroup()
  const { saleId, paymentId } = fillWithKnownThings(group)
  const advice = 'Pemilik atau admin bisa membatalkan pembayarannya dari tagihan itu'
  expect(await actionsOf(group, saleId)).toEqual({
    canRefund: false,
    canVoid: false,
    correctedElsewhere: expect.stringContaining(advice),
  })
  const refund = wholeRefund(group, saleId)
  await expect(group.ask('sales', 'requestVoid', saleId, reason)).rejects.toThrow(advice)
  await expect(group.ask('sales', 'refund', refund)).rejects.toThrow(advice)
  // The key under which the bill corrects its own payment is refused when a caller of this door
  // hands it in, so it cannot be used to get past the rule.
  const asTheBill = { ...refund, idempotencyKey: billCorrectionKey(paymentId) }
  await expect(group.ask('sales', 'refund', asTheBill)).rejects.toThrow('Kunci retur tidak valid')
})

test('who may not void needs a supervisor, or asks the owner once', async () => {
  const shop = await aShop()
  const saleId = shop.receive(paid(1000)).id
  shop.env.session = shop.as('CASHIER').user
  const refund = wholeRefund(shop, saleId, 'TRANSFER')
  const credentials = { username: 'sari', pin: '' }
  const noPin = 'Isi username dan PIN supervisor'
  // Trimmed, the reason has two letters, one too few. The next two calls name a supervisor but
  // leave the PIN empty, which has a message of its own, unlike a wrong PIN.
  await expect(shop.ask('sales', 'void', { saleId, reason: ' ab ' })).rejects.toThrow(
    'Isi alasan pembatalan (minimal 3 huruf)',
  )
  await expect(shop.ask('sales', 'void', { saleId, reason, credentials })).rejects.toThrow(noPin)
  await expect(shop.ask('sales', 'refund', { ...refund, credentials })).rejects.toThrow(noPin)
  // A further argument names no approver.
  const forged = [{ ...refund, credentials: { username: 'sari', pin: '0000' } }, 'somebody'] as unknown as [
    typeof refund,
  ]
  await expect(shop.ask('sales', 'refund', ...forged)).rejects.toThrow('Username atau PIN supervisor salah')

  // Builds the form with a barrierTo of choice: the owner can be asked when it names no barrier,
  // and not with the shop's own one.
  const canAskOwner = (barrierTo: ServiceContext['barrierTo']) =>
    loadVoidForm({ ...shop.as('CASHIER'), barrierTo }, saleId).canAskOwner
  expect([canAskOwner(() => undefined), canAskOwner(shop.context.barrierTo)]).toEqual([true, false])
  await shop.ask('sales', 'requestVoid', saleId, reason)
  expect(shop.rows('approval_requests')).toMatchObject([{ status: 'PENDING' }])
  expect(await shop.ask('sales', 'voidForm', saleId)).toMatchObject({
    needsSupervisor: true,
    isRequested: true,
  })
  // The same credentials, now with the right PIN, void the sale while the request is still
  // waiting. The approver is recorded, not the cashier in session.
  await shop.ask('sales', 'void', { saleId, reason, credentials: { ...credentials, pin: PIN } })
  expect(shop.rows('sales')).toMatchObject([{ status: 'VOIDED', voided_by: shop.context.user.id }])
})

test.each(['refund', 'void'])(
  'after its %s a sale without shares has left the fund that it went to',
  async way => {
    const shop = await aShop()
    const saleId = shop.receive(paid(40_000)).id
    // The sale has no cash link, so its 40,000 counts in a fund by default, and that fund must not
    // be the one for customers' deposits.
    expect(filledFunds(shop)).toEqual([[expect.not.stringContaining('Titipan'), 40_000]])
    if (way === 'refund') await shop.ask('sales', 'refund', wholeRefund(shop, saleId))
    else await shop.ask('sales', 'void', { saleId, reason })
    expect(filledFunds(shop)).toEqual([])
  },
)

test.each([true, false])(
  'what is returned as credit belongs to no fund any more (with shares: %s)',
  async hasShares => {
    const shop = await aShop()
    const saleId = shop.receive({ ...paid(40_000), customerId: shop.customer() }).id
    // Takes the last fund in the list. With shares the money is linked to it by hand; without them
    // it lies where unlinked sales go.
    const fundId = computeVivovBalances(shop.db).funds.at(-1)!.id
    if (hasShares) insertCashLink(shop.context, { saleId, fundId, amount: 40_000, feeCode: 'IN:SUMBANGAN' })
    const refund = wholeRefund(shop, saleId, 'STORE_CREDIT')
    await shop.ask('sales', 'refund', refund)
    // Repeats the refund with the same key. It must count once: the deposits then hold 40,000, not
    // 80,000, and the fund that had the money is empty.
    await shop.ask('sales', 'refund', refund)
    expect(filledFunds(shop)).toEqual([['Titipan warga', 40_000]])
  },
)

test('a void leaves no shift expecting less than nothing', async () => {
  const group = await aGroup()
  const { db, context } = group
  const fundId = generalFundId(db)!
  const saleId = recordOtherIncome(context, {
    requestKey: 'a',
    amount: 100_000,
    fundId,
    kind: 'LAIN',
    method: 'CASH',
  })
  const accountId = listBookCashAccounts(db)[0].id
  // Leaves 40,000 of the 100,000 in the drawer, so the void must give back 60,000 more than is
  // there.
  recordVivovExpense(context, {
    amount: 60_000,
    purpose: 'Sapu',
    fundId,
    accountId,
    noReceiptReason: 'hilang',
  })
  await group.ask('sales', 'void', { saleId, reason })
  expect(expectedCash(computeShiftSummary(db, findOpenStaffShift(context)!))).toBe(0)
  // The missing 60,000 enters the shift as a cash movement, which brings the expected cash to
  // 100,000 - 60,000 + 60,000 - 100,000 = 0. The funds do not count it as income: the expense
  // stays and their total is -60,000.
  expect(queryOne(db, "SELECT amount FROM cash_movements WHERE type = 'IN'")).toEqual({ amount: 60_000 })
  expect(computeVivovBalances(db).total).toBe(-60_000)
})

test('a sale that another phone has just returned is neither returned nor voided again', async () => {
  const group = await aGroup()
  const income = {
    requestKey: 'a',
    amount: 1000,
    fundId: generalFundId(group.db)!,
    kind: 'LAIN',
    method: 'TRANSFER',
  }
  const saleId = recordOtherIncome(group.context, income)
  const { a, b } = await twoPhones(group)
  // Brings both phones level before the refund. Nothing here does so afterwards, so the refusals
  // show that the calls on b take account of what a has just done.
  await together(a, b)
  const refund = wholeRefund(group, saleId, 'TRANSFER')
  await a.ask('sales', 'refund', refund)
  await expect(b.ask('sales', 'void', { saleId, reason })).rejects.toThrow('sudah diretur')
  // A new key makes this a second refund and not a repeat of the first, so it is measured against
  // what is left to return, which is nothing.
  await expect(b.ask('sales', 'refund', { ...refund, idempotencyKey: 'refund-of-b' })).rejects.toThrow(
    'melebihi sisa',
  )
})

test('a void frees the vouchers that its sale used for the other phones, and stands when that fails', async () => {
  const shop = await aShop()
  const saleId = shop.receive(paid(1000)).id
  const used = { source: 'REWARD', kind: 'AMOUNT', status: 'USED', used_sale_id: saleId }
  for (const id of ['v1', 'v2'])
    insertRow(shop.db, 'loyalty_vouchers', { id, code: id, ...used, created_at: '2025', updated_at: '2025' })
  const { server } = await twoPhones(shop)
  const released: string[] = []
  // Notes the key of each release before the server handles it. The body is read from a clone,
  // because a request's body can be read only once.
  server.before = async (call, request) => {
    if (!call.endsWith('/claims/release')) return
    released.push((await request.clone().json()).key)
    if (released.at(-1) === 'voucher:v1') throw new Error('the line broke')
  }
  await shop.ask('sales', 'void', { saleId, reason })
  // The sale's own claim is released first, then the vouchers. The failure on v1 neither keeps v2
  // from being released nor undoes the void.
  expect(released).toEqual([`sale:${saleId}`, 'voucher:v1', 'voucher:v2'])
  expect(shop.rows('sales')).toMatchObject([{ status: 'VOIDED' }])
})
