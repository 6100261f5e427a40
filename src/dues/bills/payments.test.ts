/*
 * Checks how money is taken for member bills, given back and carried over as credit. Before each
 * test a fresh group gets house C-12 with two issued bills, March and April 2024, of 50,000 each,
 * so amounts can be traced by hand. The tests pay through payMemberInvoices or the form's
 * takePayment, undo with cancelBillPayment, and then read bills, credit and the money tables
 * directly. Small readers near the top sum up what moved, and many tests compare a snapshot of all
 * money tables from before and after a step that must write nothing.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { addInvoiceLine, waiveLateFee } from '../../billing/edit-invoice'
import { requireBillInvoice } from '../../billing/invoices'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import {
  loadScheduleTermsHistory,
  saveBillScheduleTerms,
  termsInForceAt,
} from '../../billing/schedules/schedule-terms'
import { closeOwnShift } from '../../cash/shift-close'
import { execute, insertRow, inTransaction, queryAll, queryOne, updateRows } from '../../core/database'
import { customerCreditBalance, postCustomerCreditEntry } from '../../customers/credit'
import { saveDuesSettings } from '../../group/settings'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { getVivovMember } from '../members/members'
import { changeMainContact } from '../members/move-in'
import { listOwingPayers, loadPaymentForm, takePayment } from './answers/payment-form'
import { applyCreditToInvoices } from './issue-bills'
import { listPeriodBills } from './kit-invoices'
import { payMemberInvoices } from './pay-member-invoices'
import { loadDuesPaymentReceipt } from './payment-receipt'
import { quoteMemberPrepay } from './prepayment'

/**
 * The customer who owes the two prepared bills, so surplus from paying them is looked up under
 * this id.
 */
const payer = 'payer-C-12'
let group: TestGroup
let march: string
let april: string

// The clock moves before the bills are made, so the schedule run and today's date agree on 5
// April. The schedule starts on 10 March and runs up to that day, which gives the March and April
// bills in that order.
beforeEach(async () => {
  group = await aGroup()
  moveClock('2024-04-05')
  const { context } = group
  aBilledHouse(context, { code: 'C-12', scheduleId: 's1', startOn: '2024-03-10', fees: { keamanan: 50_000 } })
  ;[march, april] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-04-05'))
})

/**
 * The key identifies a payment: a second call with the same key counts as a repeat, so a test that
 * pays twice must pass another one.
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

/**
 * Net money over all accounts: whatever isn't 'IN' is subtracted, and an empty table gives 0
 * instead of null.
 */
const cash = () =>
  queryOne<{ v: number }>(
    group.db,
    "SELECT coalesce(sum(CASE direction WHEN 'IN' THEN amount ELSE -amount END), 0) AS v FROM account_transactions",
  )!.v

/**
 * Net amount linked to the group's funds. Surplus that stays credit isn't part of it, which is why
 * it can be lower than the cash.
 */
const funds = () =>
  queryOne<{ v: number }>(group.db, 'SELECT coalesce(sum(amount_idr), 0) AS v FROM vivov_cash_links')!.v

test('one payment covers the oldest bills first, and what is left over belongs to the payer', () => {
  // The bills are passed newest first on purpose; the results still come back with March before
  // April.
  const results = pay([april, march], 120_000)
  expect(results).toMatchObject([
    { appliedAmount: 50_000, excess: 0, invoiceStatus: 'PAID' },
    { appliedAmount: 50_000, excess: 20_000, invoiceStatus: 'PAID' },
  ])
  // The second row holds the surplus too: 50,000 for April and the 20,000 left over make 70,000,
  // although only 50,000 was applied to the bill.
  expect(queryAll(group.db, 'SELECT amount_idr FROM bill_payments ORDER BY rowid')).toEqual([
    { amount_idr: 50_000 },
    { amount_idr: 70_000 },
  ])
  expect(queryAll(group.db, 'SELECT amount, note FROM customer_credits')).toEqual([
    { amount: 20_000, note: 'Kelebihan bayar C12-2404, periksa' },
  ])
  // No test step opened a shift; with the group's settings as they start, taking cash opens one.
  expect(queryAll(group.db, 'SELECT status FROM shifts')).toEqual([{ status: 'OPEN' }])
  // All 120,000 is cash, but only the 100,000 that paid bills counts for the funds; the other
  // 20,000 still belongs to the payer.
  expect([cash(), funds()]).toEqual([120_000, 100_000])
})

test('the same payment coming again is the one already recorded, whatever it says now', () => {
  const first = pay([march, april], 120_000)
  const before = books()
  // One bill and an amount of 1 under the old key: both earlier payments are answered, and neither
  // the new list nor the new amount has an effect.
  const again = pay([march], 1)
  expect(again.map(result => result.paymentId)).toEqual(first.map(result => result.paymentId))
  expect(books()).toEqual(before)
})

test('a cancelled payment gives everything back and opens the bill again', () => {
  // The second payment is April's, with 70,000 received: 50,000 for the bill and 20,000 surplus.
  const [, second] = pay([march, april], 120_000)
  cancelBillPayment(group.context, second.paymentId, 'salah catat')
  expect(bill(april)).toEqual(['ISSUED', 0])
  expect(customerCreditBalance(group.context, payer)).toBe(0)
  // The refund covers only the 50,000 sold. The surplus goes back through the credit balance, so
  // cash still falls by the full 70,000, from 120,000 to 50,000.
  expect(queryAll(group.db, 'SELECT method, total FROM refunds')).toEqual([{ method: 'CASH', total: 50_000 }])
  expect([cash(), funds()]).toEqual([50_000, 50_000])
})

test('a payment whose overpayment was used already stays', () => {
  const [, second] = pay([march, april], 120_000)
  // Of the 20,000 surplus 4,000 remains, less than the cancellation would have to take back.
  const used = { customerId: payer, amount: -16_000, kind: 'ADJUST', note: 'dipakai' } as const
  postCustomerCreditEntry(group.context, used)
  const before = books()
  expect(() => cancelBillPayment(group.context, second.paymentId, 'salah catat')).toThrow(
    'Kelebihan bayar Rp20.000 sudah terpakai dari saldo. Batalkan dulu pemakaiannya.',
  )
  // The refusal must come before anything is written, or roll all of it back.
  expect(books()).toEqual(before)
})

test('a payment can be cancelled when nothing of its sale is left to give back', () => {
  const [, second] = pay([march, april], 120_000)
  // Marks each sale item as fully refunded, so the cancellation finds no quantity to refund. It
  // must still reopen the bill, without writing an empty refund.
  execute(group.db, 'UPDATE sale_items SET refunded_qty_milli = qty_milli WHERE sale_id = ?', [second.saleId])
  cancelBillPayment(group.context, second.paymentId, 'salah catat')
  expect(bill(april)).toEqual(['ISSUED', 0])
  expect(queryAll(group.db, 'SELECT id FROM refunds')).toEqual([])
})

test('a payment is cancelled once, and its correction never', () => {
  const [first] = pay([march], 50_000)
  // Cancelling answers the id of the correction, which is itself a payment record and so could be
  // passed to cancelBillPayment again.
  const correction = cancelBillPayment(group.context, first.paymentId, 'salah catat')
  const again = (id: string, reason = 'lagi') => expect(() => cancelBillPayment(group.context, id, reason))
  again(first.paymentId).toThrow('Pembayaran ini sudah dibatalkan')
  again(correction).toThrow('Koreksi tidak bisa dibatalkan lagi')
  // The reason has two letters once its spaces are gone, which is too short. This payment is
  // already cancelled as well, so the line also fixes that the reason is checked first.
  again(first.paymentId, ' ab ').toThrow('Alasan wajib diisi')
})

/**
 * UNION drops repeated ids, so the result is the distinct ids of the payment and its cancellation
 * together.
 */
const idsOfMoney = [
  'bill_payments',
  'customer_credits',
  'refunds',
  'account_transactions',
  'vivov_cash_links',
]
  .map(table => `SELECT id FROM ${table}`)
  .join(' UNION ')

test('two phones that cancel the same payment write one correction', () => {
  const [{ paymentId }] = pay([march], 60_000)
  const rowsOfCancelling = () => {
    let rows: unknown[] = []
    // Plays a phone that cancels without having seen the other's work: the error at the end rolls
    // the transaction back, while the ids read before it survive in the outer variable.
    const phone = () =>
      inTransaction(group.db, () => {
        cancelBillPayment(group.context, paymentId, 'salah catat')
        rows = queryAll(group.db, idsOfMoney)
        throw new Error('the other phone knows nothing of it')
      })
    expect(phone).toThrow('the other phone')
    return rows
  }
  const onePhone = rowsOfCancelling()
  expect(onePhone).toHaveLength(11)
  // Both runs start from the same state and must produce the same ids. Random ids would differ
  // here, and two phones would then leave two corrections once their data meets.
  expect(rowsOfCancelling()).toEqual(onePhone)
})

test('an overpayment pays no bill once more when an earlier payment is cancelled', () => {
  const [first] = pay([march], 30_000, 'k-1')
  // Only 20,000 of the bill is still open, so 20,000 of these 40,000 becomes credit.
  pay([march], 40_000, 'k-2')
  cancelBillPayment(group.context, first.paymentId, 'salah catat')
  // The bill keeps the 20,000 the second payment applied to it. The surplus stays credit and
  // doesn't flow back into the reopened bill, where it would count twice.
  expect(bill(march)).toEqual(['PART', 20_000])
})

test("a house's new resident pays from credit, though the former one still owes", () => {
  const { context, db } = group
  // The new contact becomes a customer of their own; March and April stay with the former one, and
  // bills issued from now on go to the new one.
  changeMainContact(context, 'member-C-12', { name: 'Ani' })
  const { customerId } = getVivovMember(db, 'member-C-12')
  postCustomerCreditEntry(context, { customerId: customerId!, amount: 80_000, kind: 'TOPUP', note: '' })
  moveClock('2024-05-05')
  const [may] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-05-05'))
  // Credit is tied to its owner, so the 80,000 is offered for May only and not for the two older
  // bills of the same house.
  expect(loadPaymentForm(context, { memberId: 'member-C-12' }).credits).toEqual([
    { amount: 80_000, billIds: [may], paysAhead: true },
  ])
  const payment = { invoiceIds: [march, april, may], method: 'SALDO', key: 'k-1' }
  // The older bills are in the list but can't use this credit, so the limit is May's 50,000 and
  // one rupiah more is refused. The refusal records nothing, and the same key works on the next
  // line.
  expect(() => payMemberInvoices(context, { ...payment, amount: 50_001 })).toThrow('Nominal melebihi')
  // May takes 50,000 and June the remaining 30,000. Three months were asked for, but with the
  // money gone July isn't issued.
  payMemberInvoices(context, { ...payment, amount: 80_000, monthsAhead: 3 })
  expect(queryAll(db, "SELECT period, paid_idr FROM bill_invoices WHERE status <> 'DRAFT'")).toEqual([
    { period: '2024-03', paid_idr: 0 },
    { period: '2024-04', paid_idr: 0 },
    { period: '2024-05', paid_idr: 50_000 },
    { period: '2024-06', paid_idr: 30_000 },
  ])
})

test('a bill of who lived there before bears his name, is not asked of who lives there now, and its surplus is his', () => {
  const { context, db } = group
  updateRows(db, 'customers', { name: 'Budi' }, 'id = ?', [payer])
  changeMainContact(context, 'member-C-12', { name: 'Ani' })
  // Reads the form and the list of owing payers together, since both must separate the former
  // resident's debt from the present one's. The inner payer is the label from the list and hides
  // the constant of that name.
  const owed = () => {
    const { bills, ticked, credits, creditOf } = loadPaymentForm(context, { memberId: 'member-C-12' })
    const [{ payer, rest, apart }] = listOwingPayers(context)
    return { payer, rest, apart, of: bills.map(({ former }) => former), ticked, credits, creditOf }
  }
  // Until a bill is issued to Ani, the house itself owes nothing and no bill is ticked, although
  // Budi's two are open.
  expect(owed()).toMatchObject({ payer: 'C-12', rest: 0, ticked: [] })

  moveClock('2024-05-05')
  const [may] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-05-05'))
  expect(owed()).toEqual({
    payer: 'C-12 · Ani',
    rest: 50_000,
    apart: [{ former: 'Budi', rest: 100_000 }],
    of: ['Budi', 'Budi', null],
    ticked: [may],
    credits: [],
    creditOf: 'Ani',
  })
  // The key is built from the amount, so calls with different amounts count as different payments.
  const take = (invoiceIds: string[], amount: number) =>
    takePayment(context, { invoiceIds, amount, method: 'CASH', key: `k-${amount}` }).map(
      ({ former, excess, creditOf }) => [former, excess, creditOf],
    )
  expect(take([march], 70_000)).toEqual([['Budi', 20_000, 'Budi']])
  // The surplus can pay Budi's April bill, but not months ahead, which would be Ani's.
  expect(owed().credits).toEqual([{ amount: 20_000, billIds: [april], paysAhead: false }])
  // April comes first as the older bill, so of 101,000 each bill gets 50,000, and the last 1,000
  // falls to May and therefore to Ani.
  expect(take([may, april], 101_000)).toEqual([
    ['Budi', 0, 'Budi'],
    [null, 1000, 'Ani'],
  ])
})

test('credit pays without a shift where officers open these by hand: no cash moves', () => {
  const { context, db } = group
  // With this setting off, taking cash doesn't open a shift by itself; the last check of this test
  // depends on it.
  saveDuesSettings(db, { autoCash: false })
  postCustomerCreditEntry(context, { customerId: payer, amount: 70_000, kind: 'TOPUP', note: 'titipan' })
  expect(applyCreditToInvoices(context, [march])).toMatchObject([{ invoiceStatus: 'PAID' }])
  // March used 50,000 of the 70,000, so exactly 20,000 is left for April. Cancelling puts it back
  // as credit, again without a shift.
  const [{ paymentId }] = pay([april], 20_000, 'k-1', 'SALDO')
  cancelBillPayment(context, paymentId, 'salah catat')
  expect([bill(april), customerCreditBalance(context, payer)]).toEqual([['ISSUED', 0], 20_000])
  expect(() => pay([april], 30_000, 'k-2')).toThrow('Buka shift terlebih dahulu')
})

test('credit pays new bills in their order until it is used up', () => {
  const { context } = group
  postCustomerCreditEntry(context, { customerId: payer, amount: 70_000, kind: 'TOPUP', note: 'titipan' })
  // For this role the call applies nothing and answers an empty list instead of throwing.
  expect(applyCreditToInvoices(group.as('GUDANG'), [march, april])).toEqual([])
  expect(applyCreditToInvoices(context, [march, april])).toMatchObject([
    { appliedAmount: 50_000, invoiceStatus: 'PAID' },
    { appliedAmount: 20_000, invoiceStatus: 'PART' },
  ])
  expect([customerCreditBalance(context, payer), cash()]).toEqual([0, 0])
  // 30,000 is exactly what April still needs, so the refusal comes from the empty balance and not
  // from the size of the amount.
  expect(() => pay([april], 30_000, 'k-1', 'SALDO')).toThrow('Saldo bebas penghuni tidak cukup')

  saveDuesSettings(group.db, { useCreditAuto: false })
  postCustomerCreditEntry(context, { customerId: payer, amount: 70_000, kind: 'TOPUP', note: 'titipan' })
  // The setting stops only the automatic use; the next line shows that credit can still be chosen
  // as the method.
  expect(applyCreditToInvoices(context, [april])).toEqual([])
  // April has 30,000 open. Cash above the rest would become credit, but credit above the rest is
  // refused, since it would only turn into credit again.
  expect(() => pay([april], 30_001, 'k-2', 'SALDO')).toThrow('Nominal melebihi sisa tagihan')
})

test('months ahead are billed at the prices known today, and paid with the same money', () => {
  const { context, db } = group
  pay([march], 50_000)
  const later = termsInForceAt(loadScheduleTermsHistory(db, 's1'), '2024-04-01')!
  // The dearer fee starts in June, within the months paid ahead, so a quote that followed it would
  // be 50,000 + 90,000 + 90,000.
  const dearer = { ...later, fees: [{ code: 'keamanan', amount_idr: 90_000 }] }
  saveBillScheduleTerms(context, 's1', '2024-06-01', 'Naik', dearer)
  expect(quoteMemberPrepay(context, 'member-C-12', 3)).toEqual({
    periods: ['2024-05', '2024-06', '2024-07'].map(period => ({ period, amount: 50_000 })),
    total: 150_000,
  })
  // Thirteen months is over the limit; the quote answers 0 instead of throwing.
  expect(quoteMemberPrepay(context, 'member-C-12', 13).total).toBe(0)

  // April's 50,000 and three months of 50,000 use up the 200,000 exactly.
  const ahead = { invoiceIds: [april], amount: 200_000, method: 'CASH', key: 'k-2', monthsAhead: 3 }
  payMemberInvoices(context, ahead)
  // PREPAID is what the monthly list shows for a month paid ahead; April, paid in the same go,
  // shows as PAID.
  expect(listPeriodBills(context, '2024-07')).toMatchObject([{ status: 'PREPAID', rest: 0 }])
  expect(listPeriodBills(context, '2024-04')).toMatchObject([{ status: 'PAID' }])
  expect(() => payMemberInvoices(context, { ...ahead, key: 'k-3', invoiceIds: [], monthsAhead: 13 })).toThrow(
    'Pilih tagihan yang dibayar',
  )
})

test('what is left over goes to the last month that asks for money', () => {
  const { context } = group
  // From May the fee is waived, so April is the only month ahead that costs anything.
  const relief = [{ code: 'keamanan', mode: 'FREE', from: '2024-05' }]
  const house = { code: 'C-13', scheduleId: 's2', startOn: '2024-04-10', fees: { keamanan: 50_000 }, relief }
  const memberId = aBilledHouse(context, house)
  const payment = { invoiceIds: [], memberId, monthsAhead: 3, amount: 60_000, method: 'CASH', key: 'k-1' }
  // The surplus of 10,000 stays with April. A single result is expected, so the free months get no
  // payment of their own.
  expect(payMemberInvoices(context, payment)).toMatchObject([{ appliedAmount: 50_000, excess: 10_000 }])
})

test('a collector takes cash, and only in the blocks that are theirs', () => {
  const { context, db } = group
  const house = { scheduleId: 's2', startOn: '2024-04-10', fees: { keamanan: 50_000 } }
  // The house has block 'a' and the officer 'A': the match must not depend on upper or lower case.
  aBilledHouse(context, { ...house, code: 'A-1', block: 'a' })
  const [inBlockA] = issueReadyInvoices(context, runBillSchedule(context, 's2', '2024-04-05'))
  const collector = group.as('PETUGAS')
  insertRow(db, 'vivov_officers', {
    id: 'o1',
    user_id: collector.user.id,
    name: 'Joko',
    position: 'PENAGIH',
    blocks_json: '["A"]',
    created_at: 'now',
    updated_at: 'now',
  })
  // Answers a function, so that toThrow can make the call itself. The method is part of the key,
  // which keeps the attempts apart.
  const payAs = (invoiceId: string, method: string) => () =>
    payMemberInvoices(collector, { invoiceIds: [invoiceId], amount: 50_000, method, key: `k-${method}` })

  // A bill outside the collector's blocks is reported as not found, not as forbidden.
  expect(payAs(march, 'CASH')).toThrow('Tagihan tidak ditemukan')
  expect(payAs(inBlockA, 'TRANSFER')).toThrow('Penagih hanya menerima tunai')
  saveDuesSettings(db, { collectorQris: true })
  expect(payAs(inBlockA, 'QRIS')()).toMatchObject([{ invoiceStatus: 'PAID' }])

  // Without bills in the list there is nothing to check a block on, so here the member's house has
  // to be checked.
  const ahead = { invoiceIds: [], memberId: 'member-C-12', monthsAhead: 3 }
  expect(() =>
    payMemberInvoices(collector, { ...ahead, amount: 150_000, method: 'CASH', key: 'k-2' }),
  ).toThrow('Rumah ini di luar blok tugas Anda')

  // Paid by the group's own user, so that the receipt exists and only the collector's blocks can
  // hide it.
  const [{ paymentId }] = pay([march], 50_000)
  expect(() => loadDuesPaymentReceipt(collector, paymentId)).toThrow('Tagihan tidak ditemukan')
  expect(loadDuesPaymentReceipt(context, paymentId).amount).toBe(50_000)
})

// The payments are functions because this table is built before beforeEach has set the group and
// its bills; the two helpers below also need that group.
test.each([
  ['not yet issued', () => pay([nextMonth()], 1), 'Tagihan ini sudah lunas atau belum terbit'],
  ['nothing', () => pay([march], 0), 'Nominal harus lebih dari 0'],
  ['by a method that does not exist', () => pay([march], 1, 'k', 'BARTER'), 'Penagih hanya menerima tunai'],
  ['no bill', () => pay([], 1), 'Pilih tagihan yang dibayar'],
  ['two houses at once', () => pay([march, otherHouse()], 1), 'Pilih tagihan dari satu rumah atau anggota'],
])('refuses to take money for %s', (_, payment, message) => {
  expect(payment).toThrow(message)
  // A refusal leaves no sale behind, whichever check it came from.
  expect(queryAll(group.db, 'SELECT id FROM sales')).toEqual([])
})

/**
 * The run makes the May bill but nothing issues it, so it stays a draft that can't be paid yet.
 */
const nextMonth = () => runBillSchedule(group.context, 's1', '2024-05-05').at(-1)!

function otherHouse(): string {
  const house = { code: 'C-13', scheduleId: 's3', startOn: '2024-04-10', fees: { keamanan: 50_000 } }
  aBilledHouse(group.context, house)
  return issueReadyInvoices(group.context, runBillSchedule(group.context, 's3', '2024-04-05'))[0]
}

// The bill is due on 10 March and three days are free, so the count starts after the 13th: paid on
// the 15th, it is 2 days at 1,000. The cap cuts that to 1,500, 333 basis points of 50,000 are
// 1,665, and on the 13th itself there is no fee yet.
test.each([
  [{ mode: 'PER_DAY', amount_idr: 1000 }, '2024-03-15', 2000],
  [{ mode: 'PER_DAY', amount_idr: 1000, cap_idr: 1500 }, '2024-03-15', 1500],
  [{ mode: 'PERCENT', bps: 333 }, '2024-03-15', 1665],
  [{ mode: 'ONCE', amount_idr: 7000 }, '2024-03-13', 0],
])('a late fee of %o, paid on %s, is %i', (rule, paidOn, fee) => {
  const changes = { late_rule_json: JSON.stringify(rule), grace_days: 3 }
  updateRows(group.db, 'bill_invoices', changes, 'id = ?', [march])
  // paidOn decides how late the payment is; the clock stands at 5 April, which would give a higher
  // daily fee.
  payMemberInvoices(group.context, {
    invoiceIds: [march],
    amount: 10_000,
    method: 'CASH',
    key: 'k-1',
    paidOn,
  })
  expect(requireBillInvoice(group.db, march)).toMatchObject({ late_fee_idr: fee, subtotal_idr: 50_000 + fee })
})

test('cash of an earlier day that is given back is not booked again by the next count', () => {
  // Cash taken on 5 April; it is given back only on the 6th, after another 10,000 came in.
  const [wrong] = pay([march], 70_000)
  moveClock('2024-04-06')
  pay([april], 10_000, 'k-2')
  cancelBillPayment(group.context, wrong.paymentId, 'rumah lain')
  // The drawer holds 10,000, as 70,000 came in and went out again. If closing overlooked the
  // refund, it would see a shortage and book the 70,000 a second time.
  closeOwnShift(group.context, 10_000)
  expect(cash()).toBe(10_000)
})

test('a payment that is cancelled after the clock was set back leaves its bill open', () => {
  const [wrong] = pay([march], 50_000)
  // The correction now has an earlier time than the payment it undoes, so the paid amount must not
  // depend on which of them is later.
  moveClock('2024-03-20')
  cancelBillPayment(group.context, wrong.paymentId, 'rumah lain')
  expect(bill(march)).toEqual(['ISSUED', 0])
})

test('a cancelled payment does not end the lateness', () => {
  const rule = JSON.stringify({ mode: 'PER_DAY', amount_idr: 1000 })
  updateRows(group.db, 'bill_invoices', { late_rule_json: rule }, 'id = ?', [march])
  // Paid on the due date itself, so this payment brings no fee; once it is cancelled, that date
  // must not count any more.
  const payment = { invoiceIds: [march], amount: 50_000, method: 'CASH', key: 'k-1', paidOn: '2024-03-10' }
  const [wrong] = payMemberInvoices(group.context, payment)
  cancelBillPayment(group.context, wrong.paymentId, 'rumah lain')
  payMemberInvoices(group.context, { ...payment, key: 'k-2', amount: 10_000, paidOn: '2024-04-10' })
  // From 10 March to 10 April are 31 days at 1,000 each.
  expect(requireBillInvoice(group.db, march).late_fee_idr).toBe(31_000)
})

test('what was paid of a late fee is not forgiven by hand; after another phone did so, it becomes credit', () => {
  const rule = JSON.stringify({ mode: 'ONCE', amount_idr: 7000 })
  updateRows(group.db, 'bill_invoices', { late_rule_json: rule }, 'id = ?', [march])
  // With the fee the bill is 57,000, so these 53,000 cover the 50,000 of dues and 3,000 of the
  // fee.
  pay([march], 53_000, 'k-1')
  // Without the fee the bill would be 50,000, less than the 53,000 already paid.
  expect(() => waiveLateFee(group.context, march, 7000, 'sakit')).toThrow('yang sudah dibayar (Rp53.000)')
  // Writes the waiver straight into the row, as data arriving from another phone would, past the
  // check just tested.
  updateRows(group.db, 'bill_invoices', { late_fee_waived_json: '[{"amount":7000}]' }, 'id = ?', [march])
  const whole = pay([march], 4000, 'k-2')
  // The bill is now 50,000 with 53,000 paid, so nothing of the 4,000 is sold and there is no sale
  // id.
  expect(whole).toMatchObject([{ saleId: null, excess: 4000, invoiceStatus: 'PAID' }])
  // The new 4,000 and the 3,000 once paid towards the fee.
  expect(customerCreditBalance(group.context, payer)).toBe(7000)
  const before = books()
  // A repeat must be recognised even when the first payment made no sale.
  expect(pay([march], 4000, 'k-2')).toEqual(whole)
  expect(books()).toEqual(before)
})

test('a late fee that was forgiven leaves the bill with the next payment', () => {
  const rule = JSON.stringify({ mode: 'ONCE', amount_idr: 7000 })
  updateRows(group.db, 'bill_invoices', { late_rule_json: rule }, 'id = ?', [march])
  pay([march], 10_000, 'k-1')
  waiveLateFee(group.context, march, 7000, 'sakit')
  // The 10,000 paid before and these 40,000 make 50,000; if the fee were still on the bill, 7,000
  // would stay open.
  pay([march], 40_000, 'k-2')
  expect(requireBillInvoice(group.db, march)).toMatchObject({ status: 'PAID', subtotal_idr: 50_000 })
})

// 100,000 is used up by March and April, so no month ahead is issued. 170,000 leaves 70,000: May
// is paid in full, June gets 20,000, and the other ten months are not billed.
test.each([
  [100_000, []],
  [170_000, ['PAID', 'PART']],
])('with %i for two bills and twelve months, the months ahead are %j', (amount, ahead) => {
  payMemberInvoices(group.context, {
    invoiceIds: [march, april],
    amount,
    method: 'CASH',
    key: 'k',
    monthsAhead: 12,
  })
  // No status is filtered out, so a draft left behind for a later month would show up here too.
  const issued = queryAll<{ status: string }>(group.db, 'SELECT status FROM bill_invoices ORDER BY period')
  expect(issued.map(({ status }) => status)).toEqual(['PAID', 'PAID', ...ahead])
})

test('the quote for months ahead includes what was charged on a draft by hand', () => {
  const { context } = group
  moveClock('2024-05-02')
  // May is made but not issued, so it still counts as the first of the three months ahead.
  const [may] = runBillSchedule(context, 's1', '2024-05-02')
  addInvoiceLine(context, may, {
    kind: 'FEE',
    code: 'FEE:manual',
    label: 'Tenda',
    amountIdr: 20_000,
    note: '',
  })
  // Three months of 50,000 and the 20,000 added to May.
  expect(quoteMemberPrepay(context, 'member-C-12', 3).total).toBe(170_000)
})
