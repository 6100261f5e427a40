/*
 * Pays and cancels payments on two issued monthly bills of 50,000 each, in a group that is built
 * anew before each test. The checks follow the money through the bill's status, the payer's
 * credit, the accounts and the fund links. Where a call must change nothing, the tables are read
 * before and after it and compared as a whole.
 */
import { beforeEach, expect, test } from 'vitest'
import { queryAll, queryOne } from '../core/database'
import { customerCreditBalance, postCustomerCreditEntry } from '../customers/credit'
import { aBilledHouse } from '../testing/billed-house'
import { aGroup, moveClock, type TestGroup } from '../testing/group'
import { cancelBillPayment } from './cancel-payment'
import { requireBillInvoice } from './invoices'
import { issueReadyInvoices } from './issue-invoices'
import { payMemberInvoices } from './pay-member-invoices'
import { runBillSchedule } from './schedule-runs'

const payer = 'payer-C-12'
let group: TestGroup
let march: string
let april: string

beforeEach(async () => {
  group = await aGroup()
  moveClock('2024-04-05')
  const { context } = group
  aBilledHouse(context, { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10', fees: { keamanan: 50_000 } })
  ;[march, april] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-04-05'))
})

/**
 * A test that pays twice must pass a second key, or the second call only answers with the payment
 * already recorded.
 */
const pay = (invoiceIds: string[], amount: number, key = 'k-1', method = 'CASH') =>
  payMemberInvoices(group.context, { invoiceIds, amount, method, key })

const bill = (id: string) => {
  const { status, paid_idr } = requireBillInvoice(group.db, id)
  return [status, paid_idr]
}

/** Every table through which money moves, so that "nothing was written" can be seen. */
const books = () =>
  [
    'sales',
    'payments',
    'refunds',
    'account_transactions',
    'cash_movements',
    'customer_credits',
    'bill_payments',
    'vivov_cash_links',
    'counters',
    'audit_logs',
  ].map(table => queryAll(group.db, `SELECT * FROM "${table}"`))

const cash = () =>
  queryOne<{ v: number }>(
    group.db,
    "SELECT coalesce(sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END), 0) AS v FROM account_transactions",
  )!.v

const funds = () =>
  queryOne<{ v: number }>(
    group.db,
    'SELECT coalesce(sum(amount_idr), 0) AS v FROM vivov_cash_links',
  )!.v

test('one payment covers the oldest bills first, and what is left over belongs to the payer', () => {
  // The ids are given newest first on purpose: the results still come with March before April.
  const results = pay([april, march], 120_000)
  expect(results).toMatchObject([
    { appliedAmount: 50_000, excess: 0, invoiceStatus: 'PAID' },
    { appliedAmount: 50_000, excess: 20_000, invoiceStatus: 'PAID' },
  ])
  // The last row keeps the whole 70,000 handed over for April, with the 20,000 excess included, so
  // a row's amount alone doesn't tell what its bill received.
  expect(queryAll(group.db, 'SELECT amount_idr FROM bill_payments ORDER BY rowid')).toEqual([
    { amount_idr: 50_000 },
    { amount_idr: 70_000 },
  ])
  expect(queryAll(group.db, 'SELECT amount, note FROM customer_credits')).toEqual([
    { amount: 20_000, note: 'Kelebihan bayar C12-2404, periksa' },
  ])
  expect(queryAll(group.db, 'SELECT status FROM shifts')).toEqual([{ status: 'OPEN' }])
  // The accounts hold all 120,000, but the fund links count only the 100,000 that paid for bills.
  expect([cash(), funds()]).toEqual([120_000, 100_000])
})

test('the same payment coming again is the one already recorded, whatever it says now', () => {
  const first = pay([march, april], 120_000)
  const before = books()
  // Only March and 1 rupiah are asked for, yet both earlier payments come back, because the key
  // decides.
  const again = pay([march], 1)
  expect(again.map(result => result.paymentId)).toEqual(first.map(result => result.paymentId))
  expect(books()).toEqual(before)
})

test('a cancelled payment gives everything back and opens the bill again', () => {
  const [, second] = pay([march, april], 120_000)
  cancelBillPayment(group.context, second.paymentId, 'salah catat')
  expect(bill(april)).toEqual(['ISSUED', 0])
  expect(customerCreditBalance(group.context, payer)).toBe(0)
  // The refund covers the 50,000 sold for April. The 20,000 of credit is taken back apart from it,
  // so 70,000 leaves the accounts and March's 50,000 remains.
  expect(queryAll(group.db, 'SELECT method, total FROM refunds')).toEqual([{ method: 'CASH', total: 50_000 }])
  expect([cash(), funds()]).toEqual([50_000, 50_000])
})

test('a payment whose overpayment was used already stays', () => {
  const [, second] = pay([march, april], 120_000)
  // This leaves 4,000 of the 20,000 credit, too little for the cancellation to take back.
  const used = { customerId: payer, amount: -16_000, kind: 'ADJUST', note: 'dipakai' } as const
  postCustomerCreditEntry(group.context, used)
  const before = books()
  expect(() => cancelBillPayment(group.context, second.paymentId, 'salah catat')).toThrow(
    'Kelebihan bayar Rp20.000 sudah terpakai dari saldo. Batalkan dulu pemakaiannya.',
  )
  expect(books()).toEqual(before)
})

test('an overpayment pays no bill once more when an earlier payment is cancelled', () => {
  const [first] = pay([march], 30_000, 'k-1')
  pay([march], 40_000, 'k-2')
  cancelBillPayment(group.context, first.paymentId, 'salah catat')
  // Of the second 40,000, 20,000 had become credit when March was full. Only the other 20,000
  // still pays the bill; counting all 40,000 would spend the credit twice.
  expect(bill(march)).toEqual(['PART', 20_000])
})
