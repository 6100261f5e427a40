/*
 * Checks what becomes of a cash difference when the record behind it is cancelled, be it a
 * payment, other income, an expense or a box count. A test records something, counts a sum that
 * does not match, cancels, and compares the balances. The money must not go off the books twice,
 * so a difference that matches goes away with its record, but not where the sum is another or a
 * later count has put it right. Tests with two phones also want the same shared rows on both after
 * a sync.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../billing/cancel-payment'
import { issueReadyInvoices } from '../billing/issue-invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { loadOwnShift } from '../cash/own-shift'
import { closeOwnShift, writeShiftClose } from '../cash/shift-close'
import { findOpenStaffShift, openShift } from '../cash/shifts'
import { queryAll } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { loadRefundForm } from '../sales/answers/correction-forms'
import { voidSale } from '../sales/corrections/void'
import { runVivovSetup } from '../setup/first-setup'
import { sharedRows, together, twoPhones } from '../testing/connected'
import { aGroup, moveClock, type TestGroup } from '../testing/group'
import { payMemberInvoices } from './bills/pay-member-invoices'
import { correctBoxCount, saveBoxCount } from './cashbook/boxes/box-counts'
import { handOverCash } from './cashbook/collectors/collector-cash'
import { cancelVivovExpense, recordVivovExpense } from './cashbook/expenses'
import { saveOpeningBalances } from './cashbook/opening-balances'
import { recordOtherIncome } from './cashbook/other-income'
import { refundSaleFromFunds } from './cashbook/sale-returns'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closings/closing-steps'
import { loadClosingReport } from './closings/report/reports'
import { computeVivovBalances } from './ledger/balances'
import { generalFundId, listActiveFunds, listBookCashAccounts } from './ledger/funds'

const DUES = 85_000
let group: TestGroup
let owner: ServiceContext
let joko: ServiceContext
let bills: string[]

/** Six houses that owe 85.000 each. */
beforeEach(async () => {
  group = await aGroup()
  owner = group.context
  joko = group.as('PETUGAS', 'Joko')
  runVivovSetup(owner, {
    address: '',
    area: '',
    fees: [{ code: 'kas', prices: { DIHUNI: DUES } }],
    houses: [{ block: 'A', first: 1, last: 6 }],
    startMonth: '2025-01',
  })
  // The order matters: tests name a bill by its place in this list, 0 to 5, and pay it at most
  // once.
  bills = issueReadyInvoices(owner, generateDueDuesInvoices(owner))
})

/** Answers the payment's id. */
const take = (officer: ServiceContext, bill: number, amount = DUES, method = 'CASH'): string =>
  payMemberInvoices(officer, { invoiceIds: [bills[bill]], amount, method, key: bills[bill] })[0].paymentId

/**
 * The owner cancels, whoever took the payment, so cash that has to be given back shows in the
 * owner's shift.
 */
const cancel = (payment: string) => cancelBillPayment(owner, payment, 'salah catat')

/**
 * What the whole group holds by the books, across its accounts, not what lies in one box.
 */
const held = () => computeVivovBalances(group.db).total

/**
 * Undefined where the officer has no open shift, which is not the same as a shift that expects 0.
 */
const inShift = (officer = owner) => loadOwnShift(officer)?.expectedCash

// In the first row 170.000 is paid and 85.000 handed over, so 85.000 is booked as lost. Cancelling
// one payment takes that loss back, and the owner's shift keeps its 200.000. In the second row a
// second payment is cancelled: no loss is left for it, so it comes out of the owner's shift, which
// falls to 115.000. In the last row 70.000 is missing, which does not match the 85.000 cancelled:
// the loss stays, and the payment comes out of the shift in full.
test.each<[string, paid: number[], handedOver: number, cancelled: number, left: number, own?: number]>([
  ['one that nobody had paid', [DUES, DUES], DUES, 1, DUES],
  ['one that nobody had paid, and a true one like it', [DUES, DUES], DUES, 2, 0],
  ['two that one house had not paid', [DUES, 50_000, DUES], DUES, 2, DUES],
  ['these two, by an owner without cash', [DUES, 50_000, DUES], DUES, 2, DUES, 0],
  ['one with a surplus that nobody had paid', [100_000, DUES], DUES, 1, DUES],
  ['one, where another sum was missing', [DUES, DUES], 100_000, 1, 100_000 - DUES],
])('payments are cancelled after the handover: %s', (_, paid, handedOver, cancelled, left, own = 200_000) => {
  const payments = paid.map((amount, bill) => take(joko, bill, amount))
  handOverCash(joko, handedOver, '', 'REAL')
  // Bill 5 lies beyond those that the rows pay. With 0 the owner takes nothing, so cancelling must
  // work without cash of his own.
  if (own > 0) take(owner, 5, own)
  moveClock('2025-01-11')
  // Payments are cancelled from the front, so the order of the sums in a row decides which ones
  // go.
  payments.slice(0, cancelled).forEach(cancel)
  expect(held()).toBe(own + left)
  expect(inShift()).toBe(own + left - handedOver)
})

// The collector's books already stand at 85.000 when he hands over 85.000, so no difference arises
// that could be taken back.
test('a payment that is cancelled before the handover is missing nowhere', () => {
  const [payment] = [take(joko, 0), take(joko, 1)]
  cancel(payment)
  handOverCash(joko, DUES, '', 'REAL')
  expect(held()).toBe(DUES)
})

// The place of an act in the list becomes its hour: 10:00, 11:00, 12:00. The handover is noted on
// phone b, which has not heard of the cancellation. In the first row it therefore books a loss of
// 85.000 that the other phone has already explained, and only the sync can bring the two together.
test.each([{ acts: ['cancel', 'hand over'] }, { acts: ['hand over', 'count the box', 'cancel'] }])(
  'nor where the handover was on a phone that knew nothing of it: $acts',
  async ({ acts }) => {
    const payments = [take(joko, 0), take(joko, 1)]
    const treasurer = group.as('CASHIER')
    openShift(treasurer, 0)
    const { a, b } = await twoPhones(group)
    for (const [hour, act] of acts.entries()) {
      moveClock(`2025-01-11T1${hour}:00`)
      if (act === 'cancel') cancel(payments[0])
      else if (act === 'hand over') handOverCash({ ...b.context, user: joko.user }, DUES, '', 'REAL')
      else closeOwnShift(treasurer, DUES, '', 'WITH_COLLECTORS')
    }
    // Only now do the phones learn of each other. Of 170.000 taken, 85.000 was cancelled, so both
    // must end at 85.000: neither 0, with the loss still standing, nor 170.000.
    await together(a, b)
    for (const { db } of [a, b]) expect(computeVivovBalances(db).total).toBe(DUES)
    expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
  },
)

// The letters in phones stand in the order of the acts: with "ba" the count is made on b and the
// cancellation on a. The order of the acts and the phone that does them must not change the
// result.
test.each([
  { acts: ['count', 'cancel'], phones: 'ab' },
  { acts: ['count', 'cancel'], phones: 'ba' },
  { acts: ['cancel', 'count'], phones: 'ab' },
])('the box is counted on one phone, while others cancel what it lacks: $acts on $phones', async story => {
  const treasurer = group.as('CASHIER')
  const payment = take(owner, 0)
  take(owner, 1, 50_000)
  take(treasurer, 2)
  // The books hold 220.000. The count lacks the 85.000 of the first payment, which is the one that
  // gets cancelled.
  const inTheBox = 50_000 + DUES
  const { a, b } = await twoPhones(group)
  story.acts.forEach((act, place) => {
    const { context } = story.phones[place] === 'a' ? a : b
    if (act === 'count') closeOwnShift({ ...context, user: treasurer.user }, inTheBox, '', 'REAL')
    else cancelBillPayment(context, payment, 'salah catat')
  })
  await together(a, b)
  for (const { db } of [a, b]) expect(computeVivovBalances(db).total).toBe(inTheBox)
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

// Joko's handover lacks 85.000, and both phones cancel the payment behind it before they sync. The
// loss may come back only once: taken back by both, it would bring the total to 255.000 instead of
// 170.000. The owner's shift keeps the 85.000 that he took himself.
test('two phones that cancel one payment take its difference back once', async () => {
  const payments = [take(joko, 0), take(joko, 1)]
  handOverCash(joko, DUES, '', 'REAL')
  take(owner, 2)
  const { a, b } = await twoPhones(group)
  for (const { context } of [a, b]) cancelBillPayment(context, payments[0], 'salah catat')
  await together(a, b)
  for (const { context } of [a, b])
    expect([computeVivovBalances(context.db).total, inShift(context)]).toEqual([2 * DUES, DUES])
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

test.each(['CASH', 'TRANSFER', 'QRIS'])(
  '%s that was mistyped leaves its fund and its account again',
  method => {
    // The last active fund and the method of the row: money left behind in a fund or in an account
    // would show when the balances are compared as a whole.
    const income = { amount: 900_000, kind: 'LAIN', method, fundId: listActiveFunds(group.db).at(-1)!.id }
    take(owner, 0)
    const before = computeVivovBalances(group.db)
    const [toVoid, toReturn] = ['void', 'return'].map(requestKey =>
      recordOtherIncome(owner, { ...income, requestKey }),
    )
    voidSale(owner, { saleId: toVoid, reason: 'salah catat' })
    // One income is voided while its shift is open, the other returned after the shift has closed.
    // The count must therefore include the second when it was cash, 985.000 in all, so that no
    // difference gets into the comparison.
    closeOwnShift(owner, DUES + (method === 'CASH' ? income.amount : 0))
    openShift(owner, 0)
    const { lines, wayBack } = loadRefundForm(owner, toReturn)
    refundSaleFromFunds(owner, {
      saleId: toReturn,
      lines: lines.map(({ id, remaining }) => ({ saleItemId: id, qtyMilli: remaining, restock: false })),
      method: wayBack,
      reason: 'salah catat',
      idempotencyKey: 'refund-mistyped',
    })
    expect(computeVivovBalances(group.db)).toEqual(before)
  },
)

// The treasurer counts 0 where 40.000 should be, which books a loss. Phone a gives the income back
// by transfer, phone b in cash, and neither knows of the other.
test('income that was given back otherwise on the phone that came first takes no difference back', async () => {
  const treasurer = group.as('CASHIER')
  const fundId = generalFundId(group.db)!
  const income = { requestKey: 'x', amount: 40_000, fundId, kind: 'LAIN', method: 'CASH' }
  const saleId = recordOtherIncome(treasurer, income)
  closeOwnShift(treasurer, 0, '', 'REAL')
  openShift(owner, 0)
  const { a, b } = await twoPhones(group)
  const lines = [
    {
      saleItemId: queryAll(a.db, 'SELECT id FROM sale_items')[0].id as string,
      qtyMilli: 1000,
      restock: false,
    },
  ]
  for (const [phone, method] of [
    [a, 'TRANSFER'],
    [b, 'CASH'],
  ] as const)
    refundSaleFromFunds(phone.context, {
      saleId,
      lines,
      method,
      reason: 'salah catat',
      idempotencyKey: `refund-${method}`,
    })
  // Read before the sync: phone b must arrive at what phone a had by itself, so the return in cash
  // on b leaves no trace in the total or in the owner's shift.
  const alone = computeVivovBalances(a.db)
  await together(a, b)
  expect(computeVivovBalances(b.db)).toEqual(alone)
  expect(inShift(b.context)).toBe(0)
})

test('a payment is missing at the next count of whoever noted it, when its own shift closed by itself', () => {
  const payment = take(owner, 0)
  take(owner, 1, 200_000)
  moveClock('2025-01-11')
  take(owner, 2, 200_000)
  const count = { cash: 400_000, difference: -DUES }
  // Closes the shift with a difference that is given outright: 485.000 was taken, 400.000 counted.
  // Cancelling the payment of 85.000 takes that loss back, so the total stays at 400.000, although
  // the payment belongs to an earlier shift than the count that lacked it.
  writeShiftClose(owner, findOpenStaffShift(owner)!, { auditAction: 'CLOSE', count, noteLines: [] })
  openShift(owner, 0)
  cancel(payment)
  expect(held()).toBe(400_000)
})

// The first count lacks 85.000. The second finds 255.000 where the books say 170.000, which makes
// up for that loss. The payment was real money after all, so giving it back must lower the total
// to 170.000; taking the loss back as well would leave it at 255.000.
test('a payment that is given back takes no difference back that the next count has put right', () => {
  const [payment] = [take(owner, 0), take(owner, 1)]
  closeOwnShift(owner, DUES, '', 'REAL')
  take(owner, 2)
  closeOwnShift(owner, 3 * DUES, '', 'REAL')
  cancel(payment)
  expect(held()).toBe(2 * DUES)
})

// The opposite direction: the books expect 55.000 after the expense, the count finds 85.000 and
// books 30.000 too much. Cancelling the expense must take that surplus back, or the 30.000 would
// come in twice and give 115.000.
test('an expense that was noted by mistake comes back once, though its shift was counted with too much', () => {
  const treasurer = group.as('CASHIER')
  take(treasurer, 0)
  const accountId = listBookCashAccounts(group.db)[0].id
  const lamp = { amount: 30_000, purpose: 'Lampu', fundId: generalFundId(group.db)!, accountId }
  const expense = recordVivovExpense(treasurer, { ...lamp, noReceiptReason: 'hilang' })
  closeOwnShift(treasurer, DUES, '', 'REAL')
  cancelVivovExpense(owner, expense, 'salah catat')
  expect(held()).toBe(DUES)
})

/**
 * Lets a report be published without the steps of sending and checking it first.
 */
const skipping = { skipReason: 'Ketua pergi' }

/** In and out. */
const groupsOf = (month: string) => {
  // Answers two lists, income before expenses, each with pairs of label and amount in the order of
  // the report.
  const report = loadClosingReport(owner, month)
  return [report.in, report.out].map(({ groups }) => groups.map(({ label, amount }) => [label, amount]))
}

test('residents read of no difference that went away, and of none that a report told before but as its correction', () => {
  const payments = [0, 1, 2].map(bill => take(joko, bill))
  handOverCash(joko, 2 * DUES, '', 'REAL')
  expect(groupsOf('2025-01')).toEqual([[['Vivov warga', 3 * DUES]], [['Selisih setoran penagih', DUES]]])
  moveClock('2025-02-01')
  publishClosing(owner, '2025-01', skipping)
  const published = loadClosingReport(owner, '2025-01')
  take(joko, 3)
  // Bill 3 was paid just above without being kept, so place 3 in payments is bill 4, the one noted
  // by mistake in February.
  payments.push(take(joko, 4))
  handOverCash(joko, DUES, '', 'REAL')
  openShift(owner, 0)
  for (const n of [0, 3]) cancel(payments[n])

  // The January payment and its loss were already told, so February tells both as corrections of
  // 85.000, one out and one in. The payment and the loss of February itself cancel out before a
  // report told them, and leave no line.
  const corrected = ['Koreksi Januari 2025', DUES]
  expect(groupsOf('2025-02')).toEqual([[corrected, ['Vivov warga', DUES]], [corrected]])
  expect(loadClosingReport(owner, '2025-01')).toEqual(published)
  expect(held()).toBe(3 * DUES)
})

// The count at the month's end decides. With nothing at the bank, 85.000 is lost, and the loss
// goes away with the payment. With 85.000 found at the bank, the drawer lacks what the bank has
// too much, so nothing is lost: cancelling then is a correction in one direction only, and the
// cash comes out of the owner's shift, which falls to 0.
test.each([
  { method: 'CASH', atBank: 0, what: 'goes away with it, and the next report tells the correction' },
  { method: 'TRANSFER', atBank: 0, what: 'does so at the bank, too' },
  { method: 'CASH', atBank: DUES, what: 'stays where the money came to the bank', stays: true },
])('a difference that a payment has caused, and a report told, $what', ({ method, atBank, stays }) => {
  const treasurer = group.as('CASHIER')
  const [drawer, bank] = listBookCashAccounts(owner.db).map(({ id }) => id)
  const payment = take(treasurer, 0, DUES, method)
  closeOwnShift(treasurer, method === 'CASH' ? DUES : 0)
  take(owner, 1)
  moveClock('2025-02-01')
  const causes = { [drawer]: 'REAL' } as const
  const count = { actual: { [drawer]: DUES, [bank]: atBank }, reason: 'belum ketemu', causes }
  publishClosing(owner, '2025-01', { count, ...skipping })
  // Kept to show that a published report stays as it was, whatever is cancelled afterwards.
  const published = loadClosingReport(owner, '2025-01')
  cancel(payment)
  const corrected = ['Koreksi Januari 2025', DUES]
  expect(groupsOf('2025-02')).toEqual([stays ? [] : [corrected], [corrected]])
  expect(loadClosingReport(owner, '2025-01')).toEqual(published)
  expect([held(), inShift()]).toEqual([DUES, stays ? 0 : DUES])
})

// The same kind of loss gets another label in the report, depending on whether a treasurer's count
// or a collector's handover lacked it.
test("what the treasurer counted too little is no collector's", () => {
  const treasurer = group.as('CASHIER')
  take(treasurer, 0)
  closeOwnShift(treasurer, DUES - 5000, '', 'REAL')
  expect(groupsOf('2025-01')[1]).toEqual([['Selisih kas', 5000]])
})

// The count of 85.000 lacks one of two payments. Once that one is cancelled, the same count agrees
// with the books, so publishing with it books no loss and 85.000 is left.
test("a month's count loses its difference with the payment, while its report can change", () => {
  const payments = [0, 1].map(bill => take(owner, bill))
  moveClock('2025-02-01')
  const count = { actual: { [listBookCashAccounts(group.db)[0].id]: DUES }, reason: 'belum ketemu' }
  recordClosingActualCash(owner, '2025-01', count)
  cancel(payments[0])
  publishClosing(owner, '2025-01', { count, ...skipping })
  expect(held()).toBe(DUES)
})

/** Other income, which a treasurer cancels in the list of sales. */
function earnAndVoid(amount: number) {
  const income = { requestKey: 'x', amount, fundId: generalFundId(group.db)!, kind: 'LAIN', method: 'CASH' }
  const saleId = recordOtherIncome(owner, income)
  return () => voidSale(owner, { saleId, reason: 'salah catat' })
}

/**
 * Like its neighbours it records at once and answers a function that undoes it, so a test can put
 * a count in between. It uses bill 0, which the tests that call it must leave alone.
 */
function payAndCancel(amount: number) {
  const payment = take(owner, 0, amount)
  return () => cancel(payment)
}

function spendAndCancel(amount: number) {
  const lamp = { amount, purpose: 'Lampu', fundId: generalFundId(group.db)! }
  const accountId = listBookCashAccounts(group.db)[0].id
  const expense = recordVivovExpense(owner, { ...lamp, accountId, noReceiptReason: 'hilang' })
  return () => cancelVivovExpense(owner, expense, 'salah catat')
}

/**
 * A count is corrected rather than cancelled: with an amount of 0 the box is said to have held
 * nothing.
 */
function countBoxAndCorrect(typedTotal: number, amount: number) {
  const pair = { counter: 'Pak Budi', witness: 'Bu Sri' }
  const id = saveBoxCount(owner, { requestKey: 'x', box: 'JUMAT', sheets: {}, typedTotal, ...pair })
  return () => correctBoxCount(owner, id, { amount, reason: 'salah catat', ...pair })
}

// Each record sits in a function, because the rows are built before beforeEach has made a group.
// With the payment, the books say 720.000 and the treasurer finds 635.000; with the expense of
// 90.000 they say 545.000, and she finds too much. Either way the undoing must end at 635.000 and
// leave the owner's 50.000 alone.
test.each([
  { what: 'a payment', record: () => payAndCancel(DUES) },
  { what: 'other income', record: () => earnAndVoid(40_000) },
  { what: 'a donation box that held nothing', record: () => countBoxAndCorrect(40_000, 0) },
  { what: 'an expense, more than his shift holds', record: () => spendAndCancel(90_000) },
])(
  'what the owner noted by mistake, and the treasurer found as she counted the box, counts once: $what',
  ({ record }) => {
    const treasurer = group.as('CASHIER')
    saveOpeningBalances(
      owner,
      { [listBookCashAccounts(owner.db)[0].id]: 500_000 },
      { [generalFundId(owner.db)!]: 500_000 },
    )
    take(owner, 1, 50_000)
    const undo = record()
    take(treasurer, 2)
    closeOwnShift(treasurer, 550_000 + DUES, '', 'REAL')
    undo()
    expect([held(), inShift()]).toEqual([550_000 + DUES, 50_000])
  },
)

// The report was sent with a loss that no longer exists. The next step must refuse it: checking
// or, where that was done before, publishing. After it is sent back and sent anew, the count of
// 85.000 agrees with the books.
test.each([
  { what: 'a payment', record: () => payAndCancel(DUES) },
  { what: 'a payment, checked before', record: () => payAndCancel(DUES), isChecked: true },
  { what: 'a payment with a surplus', record: () => payAndCancel(100_000) },
  { what: 'other income', record: () => earnAndVoid(40_000) },
  { what: 'a donation box', record: () => countBoxAndCorrect(40_000, 0) },
])(
  'a report whose difference was cancelled after it was sent must be made anew: $what',
  ({ record, isChecked }) => {
    const chair = group.as('SUPERVISOR')
    take(owner, 1)
    const undo = record()
    moveClock('2025-02-01')
    const count = { actual: { [listBookCashAccounts(group.db)[0].id]: DUES }, reason: 'belum ketemu' }
    const check = () => checkClosingReport(chair, '2025-01')
    sendClosingForReview(owner, '2025-01', count)
    if (isChecked) check()
    undo()
    expect(isChecked ? () => publishClosing(owner, '2025-01') : check).toThrow('Tekan "Minta perbaiki"')
    requestClosingFix(chair, '2025-01', 'salah catat')
    sendClosingForReview(owner, '2025-01', count)
    check()
    publishClosing(owner, '2025-01')
    expect(held()).toBe(DUES)
  },
)

test('a report whose difference is real all the same goes out once the treasurer has said so', () => {
  const chair = group.as('SUPERVISOR')
  const drawer = listBookCashAccounts(owner.db)[0].id
  const [payment] = [0, 1, 2].map(bill => take(owner, bill))
  moveClock('2025-02-01')
  const count = { actual: { [drawer]: 2 * DUES }, reason: 'hilang', causes: { [drawer]: 'REAL' } as const }
  sendClosingForReview(owner, '2025-01', count)
  cancel(payment)
  take(owner, 3, 50_000)
  expect(() => checkClosingReport(chair, '2025-01')).toThrow('Tekan "Minta perbaiki"')
  requestClosingFix(chair, '2025-01', 'salah catat')
  sendClosingForReview(owner, '2025-01', count)
  checkClosingReport(chair, '2025-01')
  publishClosing(owner, '2025-01')
  expect(held()).toBe(DUES + 50_000)
})

// The 85.000 is given back from what the closed shift left in the box. Taken from the new shift,
// it would use up the change of 20.000 and more.
test('cash that was given back out of the box leaves the change with which a shift began', () => {
  const payment = take(owner, 0)
  closeOwnShift(owner, DUES, '', 'REAL')
  openShift(owner, 20_000)
  cancel(payment)
  expect(inShift()).toBe(20_000)
})
