/*
 * Checks how much a cash count books as too much or too little, for treasurers who share one box
 * and for collectors who carry their own cash. Most tests take payments, move money, and then
 * count through bookedByCount, which also makes sure that the balances change by just the
 * difference that the count answers. A treasurer's count is held against a range, because cash of
 * earlier days or an opening balance may or may not be counted along. Bills are used up from a
 * shared list that beforeEach fills anew.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../billing/cancel-payment'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../cash/auto-shifts'
import { loadOwnShift } from '../cash/own-shift'
import { recordCashMovement } from '../cash/shift-cash'
import { closeOwnShift } from '../cash/shift-close'
import { insertOpenShift, openShift } from '../cash/shifts'
import type { ServiceContext } from '../core/service-context'
import { runVivovSetup } from '../setup/first-setup'
import { readCount } from '../shared/cash-count'
import { together, twoPhones } from '../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../testing/group'
import { issueReadyBills } from './bills/issue-bills'
import { payMemberInvoices } from './bills/pay-member-invoices'
import { cashInHand, handOverCash } from './cashbook/collectors/collector-cash'
import { cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { transferBetweenCashAccounts } from './cashbook/funds-and-accounts'
import { saveOpeningBalances } from './cashbook/opening-balances'
import { loadClosingPage } from './closings/answers/closing-page'
import { publishClosing } from './closings/closing-steps'
import { computeVivovBalances } from './ledger/balances'
import { generalFundId, listBookCashAccounts } from './ledger/funds'

/** Houses that owe 75.000 each; the owner keeps the box. Before the program the group's money lay at the bank. */
let group: TestGroup
/**
 * Payments take from its end, so a test can take at most four times. It does not matter which
 * house pays.
 */
let bills: string[]
let drawer: string
let bank: string
let fundId: string

beforeEach(async () => {
  group = await aGroup()
  const { db, context } = group
  runVivovSetup(context, {
    address: '',
    area: '',
    fees: [{ code: 'kas', prices: { DIHUNI: 75_000 } }],
    houses: [{ block: 'A', first: 1, last: 4 }],
    startMonth: '2025-01',
  })
  bills = issueReadyBills(context, generateDueDuesInvoices(context))
  ;[drawer, bank] = listBookCashAccounts(db).map(({ id }) => id)
  fundId = generalFundId(db)!
  // Says that the drawer held nothing before and the bank 500.000. Tests that need another opening
  // balance save their own over it.
  withInTheBox(0)
})

/**
 * The amount may exceed the 75.000 of the bill: the rest is a surplus, which lets one payment
 * bring any sum that a test needs.
 */
function take(amount: number, officer: ServiceContext = group.context): string {
  const bill = bills.pop()!
  return payMemberInvoices(officer, { invoiceIds: [bill], amount, method: 'CASH', key: bill })[0].paymentId
}

const spend = (amount: number, officer = group.context) =>
  recordVivovExpense(officer, {
    amount,
    purpose: 'Lampu',
    fundId,
    accountId: drawer,
    noReceiptReason: 'hilang',
  })

const transfer = (amount: number, fromAccountId: string, toAccountId: string) =>
  transferBetweenCashAccounts(group.context, { fromAccountId, toAccountId, amount, note: '' })

/**
 * Takes the money as a collector and hands it over at once. Where counted differs from amount, the
 * handover itself books the difference.
 */
function handOver(amount: number, counted = amount): void {
  take(amount, group.as('PETUGAS'))
  handOverCash(group.as('PETUGAS'), counted, '', 'REAL')
}

/** Whatever is missing is said to be lost. */
function bookedByCount(counted: number, officer = group.context, count = closeOwnShift): number {
  // The count is a parameter so that handOverCash can stand in for closeOwnShift. The answer is
  // signed: positive for too much, negative for too little.
  const before = computeVivovBalances(group.db).total
  const { cash_diff } = count(officer, counted, '', 'REAL')
  expect(computeVivovBalances(group.db).total - before).toBe(cash_diff)
  return cash_diff!
}

/**
 * What the accounts hold and what the funds hold must add up to the same sum, so the fund gets
 * both amounts.
 */
const withInTheBox = (amount: number, atBank = 500_000) =>
  saveOpeningBalances(group.context, { [drawer]: amount, [bank]: atBank }, { [fundId]: amount + atBank })

test.each<[string, number, number, () => unknown]>([
  ['nothing', 150_000, 0, () => {}],
  ['an expense of 120.000', 30_000, 0, () => spend(120_000)],
  ['an expense of 120.000', 35_000, 5000, () => spend(120_000)],
  ['that expense, and 80.000 taken in', 100_000, -10_000, () => [spend(120_000), take(80_000)]],
  [
    'that expense, cancelled',
    30_000,
    -70_000,
    () => cancelVivovExpense(group.context, spend(120_000), 'keliru'),
  ],
  ['an expense of 20.000', 70_000, -10_000, () => spend(20_000)],
  ['120.000 to the bank', 30_000, 0, () => transfer(120_000, drawer, bank)],
  ['a handover of 200.000', 100_000, 0, () => handOver(200_000)],
  ['a handover of 200.000', 350_000, 0, () => handOver(200_000)],
  ['a handover of 200.000', 355_000, 5000, () => handOver(200_000)],
  ['a handover of 200.000', 90_000, -10_000, () => handOver(200_000)],
  ['200.000 that a collector still holds', 160_000, 10_000, () => take(200_000, group.as('PETUGAS'))],
])('50.000 of yesterday, 100.000 of today, then %s: a count of %i books %i', (_, counted, booked, then) => {
  take(50_000)
  moveClock('2025-01-11')
  take(100_000)
  then()
  expect(bookedByCount(counted)).toBe(booked)
})

test('the opening balance is not booked again, and money to the bank and back enters no shift', () => {
  withInTheBox(9_000_000)
  take(255_000)
  transfer(9_000_000, drawer, bank)
  transfer(9_000_000, bank, drawer)
  // Only the payment belongs to the shift, though 9.000.000 left the drawer and came back while it
  // was open.
  expect(loadOwnShift(group.context)?.expectedCash).toBe(255_000)
  expect(bookedByCount(9_255_000)).toBe(0)
})

test('payments that were given back from the box leave nothing to book', () => {
  take(50_000)
  moveClock('2025-01-11')
  const payments = [take(83_000), take(75_000, group.as('CASHIER'))]
  closeOwnShift(group.as('CASHIER'), 75_000)
  // The treasurer's payment goes first, after her shift has closed, then the owner's own. Only
  // yesterday's 50.000 may be left.
  for (const id of payments.reverse()) cancelBillPayment(group.context, id, 'salah catat')
  expect(bookedByCount(50_000)).toBe(0)
})

// After the expense the treasurer's shift holds 30.000 or 55.000, less than the payment to give
// back. It must stop at 0 rather than go below, and the remaining 45.000 comes out of the box in
// both rows.
test.each([75_000, 100_000])(
  'the treasurer took %i and spent 45.000: when the owner cancels the payment, the rest comes out of the box',
  paid => {
    withInTheBox(500_000, 0)
    const treasurer = group.as('CASHIER')
    const payment = take(paid, treasurer)
    take(40_000)
    spend(45_000, treasurer)
    cancelBillPayment(group.context, payment, 'salah catat')
    expect(loadOwnShift(treasurer)?.expectedCash).toBe(0)
    moveClock('2025-02-01')
    // The books say 495.000 and the count 455.000. As the cause says that the rest lies elsewhere,
    // no loss is booked and the total stays.
    const count = { actual: { [drawer]: 455_000 }, reason: '', causes: { [drawer]: 'ELSEWHERE' } as const }
    publishClosing(treasurer, '2025-01', { count, skipReason: 'Ketua pergi' })
    expect(computeVivovBalances(group.db).total).toBe(495_000)
  },
)

// Up to 75.000 beside the box's 50.000 may be the collector's money, so 60.000 passes as well as
// 75.000, and only what goes beyond it is too much: of 80.000, 5000. His later handover must not
// book that cash again. The last count is 50.000, 75.000 and 10.000, plus what was booked.
test.each([
  [60_000, 0],
  [75_000, 0],
  [80_000, 5000],
])(
  "75.000 of a collector's, and %i beside the box's own: her count books %i, and his handover nothing",
  (...test) => {
    const [beside, booked] = test
    const collector = group.as('PETUGAS')
    take(75_000, collector)
    take(50_000)
    expect(closeOwnShift(group.context, 50_000 + beside, '', 'WITH_COLLECTORS').cash_diff).toBe(booked)
    handOverCash(collector, 75_000)
    take(10_000)
    expect(bookedByCount(135_000 + booked)).toBe(0)
  },
)

test('what the group held before the program is never booked as a surplus', () => {
  withInTheBox(0, 0)
  take(75_000)
  spend(200_000)
  const { booked } = loadOwnShift(group.context)!
  // The books stand at 125.000 below zero, so a count of 2.875.000 means that 3.000.000 was there
  // before. The message names that sum, and the count books nothing.
  expect(readCount(booked, 2_875_000).notBooked).toContain('isi Rp3.000.000 di "Saldo awal"')
  expect(bookedByCount(2_875_000)).toBe(0)
  // With the sum noted as the opening balance, the books agree with the box from here on.
  withInTheBox(3_000_000, 0)
  take(10_000)
  expect(bookedByCount(2_885_000)).toBe(0)
})

// A surplus may be old money, so it is booked only as far as earlier counts fell short: 7000 of
// the 507.000 too much in the third row. A part found earlier no longer counts, which leaves 4000
// in the second. What a collector brought too much does not use up the 7000. His own shortage of
// 5000 is made good by a surplus of that size, but not by one of 500.000. A shortage that went
// away with its payment allows nothing.
test.each<[string, number, number, () => unknown]>([
  ['lacked 7000', 75_000, 7000, () => countAgain(68_000)],
  ['lacked 7000, of which 3000 were found', 75_000, 4000, () => [68_000, 71_000].map(countAgain)],
  ['lacked 7000, and the box holds 500.000 of before', 575_000, 7000, () => countAgain(68_000)],
  ['lacked 7000, and a collector brought 5000 too much', 163_000, 5000, missedAndBrought],
  ['lacked a payment that was cancelled since', 80_000, 0, cancelWhatACountLacked],
  ['lacked 5000 of a collector', 160_000, 5000, () => handOver(85_000, 80_000)],
  ['lacked them, and the box holds 500.000 of before', 655_000, 0, () => handOver(85_000, 80_000)],
])(
  'until somebody tells what the group held, too much is booked as far as counts have %s: %i books %i',
  (_, counted, booked, before) => {
    // Takes the 500.000 at the bank out as well, so no opening balance is known.
    withInTheBox(0, 0)
    take(75_000)
    before()
    expect(countAgain(counted)).toBe(booked)
  },
)

/** Also where nobody took anything since the last count. */
function countAgain(counted: number): number {
  // A count needs an open shift, and the one before it has closed the last.
  openDuesAutoShift(group.context)
  return bookedByCount(counted)
}

function missedAndBrought(): void {
  countAgain(68_000)
  handOver(85_000, 90_000)
}

function cancelWhatACountLacked(): void {
  // The count lacks these 60.000, and cancelling the payment takes the loss back. Nothing is then
  // left for a later surplus to make good.
  const payment = take(60_000)
  bookedByCount(75_000)
  cancelBillPayment(group.context, payment, 'salah catat')
}

// Noting old cash as paid puts it in the books twice, so 650.000 stands against 500.000 in the
// box. The advice to lower the opening balance is for the owner and for a shortage only, not for
// the treasurer or a surplus.
test('cash that lay in the opening balance and was noted as paid is no loss, as long as she can lower that', () => {
  withInTheBox(500_000, 0)
  const treasurer = group.as('CASHIER')
  for (const officer of [group.context, treasurer]) take(75_000, officer)
  const hint = (officer: ServiceContext, counted: number) =>
    readCount(loadOwnShift(officer)!.booked, counted).advice?.includes('Kurangi "Saldo awal" di tab Kas.')
  expect([hint(group.context, 500_000), hint(group.context, 660_000), hint(treasurer, 500_000)]).toEqual([
    true,
    false,
    false,
  ])
  // Lowered by the 150.000 that was paid out of it, the opening balance fits the count.
  withInTheBox(350_000, 0)
  expect(bookedByCount(500_000)).toBe(0)

  moveClock('2025-02-01')
  const [box] = loadClosingPage(group.context, '2025-01').shown!.accountsToCount
  expect(box.booked.canLowerOpening).toBe(true)
  publishClosing(group.context, '2025-01', { skipReason: 'Ketua pergi' })
  openShift(group.context, 0)
  // With January published the opening balance can no longer be lowered, so the advice must be
  // gone, however much is missing.
  expect(hint(group.context, 1)).toBe(false)
})

test('what earlier days left in the box can be taken out of it', () => {
  take(50_000)
  closeOwnShift(group.context, 50_000)
  openShift(group.context, 0)
  const takeOut = (amount: number) =>
    recordCashMovement(group.context, { type: 'OUT', amount, reason: 'satpam' })
  // The limit is what lies in the box, not what the new shift has taken in, which is nothing yet.
  expect(() => takeOut(50_001)).toThrow('melebihi saldo kas di laci')
  takeOut(30_000)
  expect(bookedByCount(20_000)).toBe(0)
})

test('beside a difference stands that another phone was not heard today', async () => {
  take(75_000)
  const { a, b } = await twoPhones(group)
  // Counts 1, so there is a difference for the advice to stand beside.
  const advice = () => readCount(loadOwnShift(a.context)!.booked, 1).advice
  const takeOnTheOther = (amount: number) => {
    take(amount, b.context)
    return together(a, b)
  }
  await takeOnTheOther(75_000)
  // The last word from the other phone is now a day old, and cash noted there could explain the
  // difference. The next sync makes the hint go away.
  moveClock('2025-01-11')
  expect(advice()).toContain('Sinkronkan HP itu dulu.')
  await takeOnTheOther(50_000)
  expect(advice()).not.toContain('HP')
})

// Held against the box as well, where 50.000 lies, 80.000 would pass. A collector's count is held
// against his own 75.000 only.
test("a collector's count knows nothing of the box", () => {
  take(50_000)
  closeOwnShift(group.context, 50_000)
  take(75_000, group.as('PETUGAS'))
  expect(bookedByCount(80_000, group.as('PETUGAS'))).toBe(5000)
})

// The sum typed at opening counts only as far as the box can hold it. Typed as 1.000.000 it is
// taken as 100.000, so 185.000 is wanted and 180.000 lacks 5000. Typed as 10.000 it lowers what is
// wanted to 95.000, while 185.000 still fits.
test.each([
  [1_000_000, 185_000, 0],
  [1_000_000, 180_000, -5000],
  [10_000, 185_000, 0],
  [10_000, 95_000, 0],
])(
  '100.000 in the box, opened as %i, and 85.000 taken in: a count of %i books %i',
  (typed, counted, booked) => {
    withInTheBox(100_000)
    openShift(group.context, typed)
    take(85_000)
    expect(bookedByCount(counted)).toBe(booked)
  },
)

// A collector may count his own money along or leave it out: both 85.000 and 185.000 fit. Only
// less than the 85.000 he took is a shortage, however much he typed.
test.each([
  [100_000, 85_000, 0],
  [100_000, 185_000, 0],
  [100_000, 80_000, -5000],
  [5_000_000, 85_000, 0],
])('a collector brings %i of his own and takes 85.000: a count of %i books %i', (own, counted, booked) => {
  withInTheBox(100_000)
  const collector = group.as('PETUGAS')
  openShift(collector, own)
  take(85_000, collector)
  expect(cashInHand(collector)?.amountIdr).toBe(85_000)
  expect(bookedByCount(counted, collector, handOverCash)).toBe(booked)
})

test.each([
  [85_000, 0],
  [185_000, 0],
  [80_000, -5000],
])(
  'a collector typed his 100.000 on two phones, and took 85.000: a count of %i books %i',
  (counted, booked) => {
    const collector = group.as('PETUGAS')
    openShift(collector, 100_000)
    // Adds a second open shift beside the first, as when two phones each opened one. His 100.000
    // may then be allowed for without asking for it, and the handover must leave neither shift
    // with cash to hand over.
    insertOpenShift(collector, 'OPEN', 100_000, null)
    take(85_000, collector)
    expect(bookedByCount(counted, collector, handOverCash)).toBe(booked)
    expect(cashInHand(collector)).toBeUndefined()
  },
)

test('a collector who took in nothing hands over nothing, and keeps what he brought', () => {
  withInTheBox(100_000)
  openShift(group.as('PETUGAS'), 5_000_000)
  // Neither the 5.000.000 he typed nor the 100.000 in the box is asked of him.
  expect(bookedByCount(0, group.as('PETUGAS'), handOverCash)).toBe(0)
})

// The treasurer took and spent nothing herself, but her count covers what the owner did with the
// same box: 100.000 and 75.000 less 80.000 is 95.000.
test('two officers pay from one box', () => {
  withInTheBox(100_000)
  const treasurer = group.as('CASHIER')
  openShift(treasurer, 0)
  take(75_000)
  spend(80_000)
  expect(bookedByCount(95_000, treasurer)).toBe(0)
})
