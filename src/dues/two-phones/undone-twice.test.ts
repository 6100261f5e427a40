/*
 * Runs two phones that undo the same sale while the server is off, then lets them sync and checks
 * that the books show a single undoing. The first test varies how each phone undoes the sale and
 * looks at fund balances, customer credit and shift cash. In the second, one phone publishes
 * January before it hears of the other's refund, and the February report is compared with the fund
 * balances. The server has to go off before the phones act and come back before they sync, or the
 * two acts would not collide.
 */
import { expect, test } from 'vitest'
import { recordCashMovement } from '../../cash/shift-cash'
import { computeShiftSummary, expectedCash } from '../../cash/shift-summary'
import { queryAll } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { customerCreditBalance } from '../../customers/credit'
import type { RefundMethod } from '../../sales/corrections/refund'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { moveClock } from '../../testing/group'
import { aShop } from '../../testing/sales'
import { loadClosingPage } from '../closings/answers/closing-page'
import { publishClosing } from '../closings/closing-steps'
import { reportOfTheBooks } from '../closings/report/reports'
import { computeVivovBalances } from '../ledger/balances'

type Way = RefundMethod | 'void'

// Phone a undoes it the first way and phone b the later way; the expected values below depend on
// the first alone.
test.each<[first: Way, later: Way]>([
  ['CASH', 'CASH'],
  ['CASH', 'STORE_CREDIT'],
  ['STORE_CREDIT', 'CASH'],
  ['STORE_CREDIT', 'void'],
  ['CASH', 'void'],
  ['void', 'CASH'],
  ['void', 'STORE_CREDIT'],
])(
  'a sale that two offline phones undo (%s, %s) goes back once, as the first did it',
  async (first, later) => {
    const shop = await aShop()
    const customerId = shop.customer()
    const payments = [{ method: 'CASH', amount: 40_000 } as const]
    const saleId = shop.receive({ lines: [{ unitPriceOverride: 40_000 }], payments, customerId }).id
    const lines = [{ saleItemId: shop.rows('sale_items')[0].id, qtyMilli: 1000, restock: false }]
    // So the shift no longer holds what goes back.
    recordCashMovement(shop.context, { type: 'OUT', amount: 15_000, reason: 'satpam' })
    const { a, b, server } = await twoPhones(shop)
    server.off = true
    for (const [phone, method] of [
      [a, first],
      [b, later],
    ] as const) {
      const form = { saleId, reason: 'Salah ketik' }
      // Each phone makes its own idempotency key, so the two refunds don't pass for one repeated
      // request.
      if (method === 'void') await phone.ask('sales', 'void', form)
      else
        await phone.ask('sales', 'refund', {
          ...form,
          lines,
          method,
          idempotencyKey: `refund-${crypto.randomUUID()}`,
        })
    }
    server.off = false
    await together(a, b)

    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
    // Only store credit leaves the 40,000 in the shop: the total is then 40,000 - 15,000 = 25,000,
    // against -15,000 after a cash refund or a void.
    const kept = first === 'STORE_CREDIT' ? 40_000 : 0
    const { total, funds } = computeVivovBalances(b.db)
    const [shift] = queryAll<Row<'shifts'>>(b.db, 'SELECT * FROM shifts')
    // The shift stops at zero: it held 40,000 - 15,000 = 25,000, so giving back 40,000 leaves 0
    // there, while the fund goes down to -15,000.
    expect({
      total,
      funds: funds.filter(({ balance }) => balance !== 0).map(({ name, balance }) => [name, balance]),
      credit: customerCreditBalance(b.context, customerId),
      inShift: expectedCash(computeShiftSummary(b.db, shift)),
    }).toEqual({
      total: kept - 15_000,
      funds: [['Kas umum', -15_000], ...(kept ? [['Titipan warga', kept]] : [])],
      credit: kept,
      inShift: kept && kept - 15_000,
    })
    expect(shop.rows('sales')).toMatchObject([
      first === 'void'
        ? { status: 'VOIDED', refunded_total: 0 }
        : { status: 'COMPLETED', refunded_total: 40_000, void_reason: null },
    ])
  },
)

test.each<[method: RefundMethod, day: string, isRecalled: boolean]>([
  ['CASH', '2025-01-20', false], // January tells neither half
  ['STORE_CREDIT', '2025-01-20', true],
  ['CASH', '2025-02-02', false],
])('income that two phones gave back (%s, %s) is told once by the reports', async (method, day, recalled) => {
  const shop = await aShop()
  const customerId = shop.customer()
  const payments = [{ method: 'CASH', amount: 40_000 } as const]
  const saleId = shop.receive({ lines: [{ unitPriceOverride: 40_000 }], payments, customerId }).id
  const lines = [{ saleItemId: shop.rows('sale_items')[0].id, qtyMilli: 1000, restock: false }]
  const { a, b, server } = await twoPhones(shop)
  server.off = true
  moveClock(day)
  for (const phone of [a, b]) {
    const idempotencyKey = `refund-${crypto.randomUUID()}`
    await phone.ask('sales', 'refund', { saleId, reason: 'Salah ketik', lines, method, idempotencyKey })
  }
  moveClock('2025-02-03')
  // Phone b publishes while the server is still off, so this report can't know of the refund on
  // phone a.
  publishClosing(b.context, '2025-01')
  server.off = false
  await together(a, b)
  const january = { isRecalled: recalled, stage: recalled ? 'draft' : 'published' }
  expect(loadClosingPage(b.context, '2025-01')).toMatchObject(january)

  if (recalled) publishClosing(b.context, '2025-01')
  await together(a, b)
  for (const { db, context } of [a, b]) {
    const { closing } = reportOfTheBooks(context, '2025-02')
    const sums = Object.fromEntries(closing.funds.map(({ id, amount }) => [id, amount]))
    // A fund that the report leaves out fails as well, even at a zero balance, because its sum is
    // undefined.
    for (const { id, balance } of computeVivovBalances(db).funds) expect(sums[id]).toBe(balance)
  }
})
