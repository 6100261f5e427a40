/*
 * Follows the bills of two houses through payment, credit, cancellation and months paid ahead, and
 * checks what the lists, the payment form and the bill pages then tell. Every test starts from the
 * same three issued bills, of 50,000 each, on 5 April 2024. Most record money through one helper
 * and read the state back through the loaders that the screens use. Where a test moves the clock,
 * the schedule has to be run again before a new month has bills.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { requireBillPayment } from '../../billing/invoices'
import { issueReadyInvoices } from '../../billing/issue-invoices'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import {
  loadScheduleTermsHistory,
  saveBillScheduleTerms,
  termsInForceAt,
} from '../../billing/schedules/schedule-terms'
import { openDuesAutoShift } from '../../cash/auto-shifts'
import { closeOwnShift } from '../../cash/shift-close'
import { updateRows } from '../../core/database'
import { savePaymentSettings } from '../../group/payment-settings'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock, type TestGroup } from '../../testing/group'
import { incomeMethods } from '../cashbook/income-sale'
import { loadMemberDetail } from '../members/answers/member-detail'
import { endMember, reactivateMember } from '../members/member-end'
import { changeMainContact } from '../members/move-in'
import { loadBillDetail } from './answers/bill-detail'
import { loadBillsOfMonth } from './answers/bills-of-month'
import { loadMonthBillStatus } from './answers/month-status'
import { listOwingPayers, loadPaymentForm } from './answers/payment-form'
import { agingBucketOf, loadUnpaidBills } from './answers/unpaid-bills'
import { applyCreditToInvoices, markInvoiceSent } from './issue-bills'
import { listBillsById, loadBill } from './kit-invoices'
import { type MemberPayment, payMemberInvoices } from './pay-member-invoices'
import { billWaText } from './whatsapp/bill-texts'
import { billMessage } from './whatsapp/wa-messages'

let group: TestGroup
/** A-2 owes March and April, A-10 only April. */
let march: string
let april: string
let other: string

// The start dates decide how many bills a run makes: by 5 April the schedule from 10 March yields
// two, the one from 10 April yields one. A-10 is set up first, so a list that merely kept the
// order of creation would fail the test of who owes longest.
beforeEach(async () => {
  group = await aGroup()
  moveClock('2024-04-05')
  const { context } = group
  const fees = { keamanan: 50_000 }
  aBilledHouse(context, { code: 'A-10', block: 'A', scheduleId: 's2', startOn: '2024-04-10', fees })
  aBilledHouse(context, { code: 'A-2', block: 'A', scheduleId: 's1', startOn: '2024-03-10', fees })
  ;[march, april] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-04-05'))
  ;[other] = issueReadyInvoices(context, runBillSchedule(context, 's2', '2024-04-05'))
})

/**
 * Pays March in full and in cash unless told otherwise. Tests that pay more than once give the
 * later payments a key of their own.
 */
const pay = (payment: Partial<MemberPayment>) =>
  payMemberInvoices(group.context, {
    invoiceIds: [march],
    amount: 50_000,
    method: 'CASH',
    key: 'k',
    ...payment,
  })

test('whoever owes longest stands first, and every open bill is on the form', () => {
  expect(listOwingPayers(group.context)).toMatchObject([
    { memberId: 'member-A-2', billNumber: 'A2-2403', bills: 2, rest: 100_000 },
    { memberId: 'member-A-10', bills: 1, rest: 50_000 },
  ])
  // A part payment keeps March on the form with 50,000 - 20,000 = 30,000 left.
  pay({ amount: 20_000 })
  // Starting from a bill or from its member gives the same form except for the ticks: a bill ticks
  // itself alone, even when an older one is open.
  const form = loadPaymentForm(group.context, { invoiceId: april })
  expect(form).toEqual({ ...loadPaymentForm(group.context, { memberId: 'member-A-2' }), ticked: [april] })
  expect(form.bills.map(({ id, rest }) => [id, rest])).toEqual([
    [march, 30_000],
    [april, 50_000],
  ])
  // Months ahead are quoted apart from the open bills: 12 months cost 12 × 50,000 = 600,000,
  // without the 80,000 still owed.
  expect(form.monthsAhead.map(({ months, total }) => [months, total])).toEqual([
    [1, 50_000],
    [3, 150_000],
    [6, 300_000],
    [12, 600_000],
  ])
})

test('a payment is offered only what is switched on in this phone, and credit only to who has some', () => {
  const offered = () => {
    const { methods, credits } = loadPaymentForm(group.context, { memberId: 'member-A-2' })
    return [methods, ...credits.map(({ amount }) => amount)]
  }
  expect(offered()).toEqual([['CASH', 'TRANSFER', 'QRIS']])
  savePaymentSettings(group.context, { enabledMethods: ['TRANSFER'] })
  // Goes through although QRIS has just been switched off. The two bills take 100,000 of the
  // 130,000, and the 30,000 left over becomes the credit that brings SALDO into the methods.
  pay({ invoiceIds: [march, april], amount: 130_000, method: 'QRIS' }) // a proof for it can still come
  expect(offered()).toEqual([['CASH', 'TRANSFER', 'SALDO'], 30_000])
  // Other income has no payer whose credit could be used, so SALDO is absent here.
  expect(incomeMethods(group.context)).toEqual(['CASH', 'TRANSFER'])
})

test('a payer who was merged into another goes by what is known of that one', () => {
  const budi = { name: 'Budi', phone: '081234567890' }
  // Only the payer of A-10 gets a name and phone. The bill of A-2 must find them through the
  // merge, yet keep its own house code.
  updateRows(group.db, 'customers', budi, 'id = ?', ['payer-A-10'])
  updateRows(group.db, 'customers', { merged_into: 'payer-A-10' }, 'id = ?', ['payer-A-2'])
  expect(loadBill(group.context, march)).toMatchObject({ payer: 'A-2 · Budi', phone: budi.phone })
  expect(billWaText(group.context, march)).toContain('Budi (A-2)')
})

// The form still loads: a refused quote is turned into an empty list, and quotes without periods
// are filtered out.
test('a member without a schedule can pay nothing ahead', () => {
  updateRows(group.db, 'vivov_members', { schedule_id: null }, 'id = ?', ['member-A-10'])
  expect(loadPaymentForm(group.context, { memberId: 'member-A-10' }).monthsAhead).toEqual([])
})

test('the bills open on the newest month that is billed, not on one that was only paid ahead', () => {
  // Two open bills and three months ahead come to 250,000. The payment is 5,000 short, which falls
  // on the last month: July shows 45,000 paid of 50,000.
  pay({ invoiceIds: [march, april], monthsAhead: 3, amount: 245_000 })
  // Leaves April with nothing but a paid bill, and still it is the month to open on, not July.
  updateRows(group.db, 'bill_invoices', { status: 'VOID' }, 'id = ?', [other])
  const { month, months } = loadBillsOfMonth(group.context)
  expect(months).toEqual(['2024-07', '2024-06', '2024-05', '2024-04', '2024-03'])
  expect(month).toBe('2024-04')
  expect(loadBillsOfMonth(group.context, '2024-07')).toMatchObject({
    bills: [{}],
    billed: 50_000,
    paid: 45_000,
  })
})

test('months that were paid ahead and given back owe nothing, can be paid ahead again, and are billed in their time', () => {
  const { context } = group
  pay({ invoiceIds: [march, april], amount: 100_000, key: 'due' })
  // With no bill named, the member id has to say whose months are paid.
  const payAhead = (key: string) =>
    pay({ invoiceIds: [], memberId: 'member-A-2', monthsAhead: 3, amount: 150_000, key })
  const giveBack = (payments: readonly { paymentId: string }[]) => {
    for (const { paymentId } of payments) cancelBillPayment(context, paymentId, 'salah rumah')
  }
  const months = (payments: readonly { period: string }[]) => payments.map(({ period }) => period)
  // The same debt as four readers see it: the month status, the list of payers, the member page
  // and the payment form. They have to agree after each step.
  const owed = () => [
    loadMonthBillStatus(context, '2024-04').openCount,
    listOwingPayers(context).map(({ memberId }) => memberId),
    loadMemberDetail(context, 'member-A-2').openTotal,
    loadPaymentForm(context, { memberId: 'member-A-2' }).bills.length,
  ]
  const wrong = payAhead('wrong')
  // A bill that was already sent must be given back just like one that wasn't.
  markInvoiceSent(context, requireBillPayment(group.db, wrong[0].paymentId).invoice_id)
  giveBack(wrong)
  // What remains is the April bill of A-10. The months given back are void and add nothing to what
  // June has billed.
  expect(owed()).toEqual([1, ['member-A-10'], 0, 0])
  expect(loadBillsOfMonth(context, '2024-06')).toMatchObject({ bills: [{ status: 'VOID' }], billed: 0 })

  // The second round gets the same three months, so the void bills don't block their periods.
  const again = payAhead('again')
  expect(months(again)).toEqual(['2024-05', '2024-06', '2024-07'])
  giveBack(again)
  const terms = termsInForceAt(loadScheduleTermsHistory(group.db, 's1'), '2024-04-10')!
  const fees = [{ code: 'keamanan', label: 'Keamanan', amount_idr: 60_000 }]
  // Price and contact change while May lies given back. When May is billed in its time, it must
  // carry the new 60,000 and the new name, not what was noted when it was paid ahead.
  saveBillScheduleTerms(context, 's1', '2024-05-01', 'Harga baru', { ...terms, fees })
  changeMainContact(context, 'member-A-2', { name: 'Bu Rina', phone: '' })
  moveClock('2024-05-08')
  const [may] = issueReadyInvoices(context, runBillSchedule(context, 's1', '2024-05-08'))
  expect(loadBill(context, may)).toMatchObject({ payer: 'A-2 · Bu Rina', status: 'ISSUED' })
  expect(owed()).toEqual([2, ['member-A-10', 'member-A-2'], 60_000, 1])

  // Once the member has left, running the schedule in July adds no debt for June or July, which
  // were given back too. The May bill stays owed.
  endMember(context, 'member-A-2', 'PINDAH')
  moveClock('2024-07-08')
  runBillSchedule(context, 's1', '2024-07-08')
  expect(owed()).toEqual([2, ['member-A-10', 'member-A-2'], 60_000, 1])
})

test('a month that was given back can be paid from its own page, not together with months ahead', () => {
  const { context } = group
  // April takes the first 50,000, so the second payment is the one for May.
  const [, wrong] = pay({ invoiceIds: [april], monthsAhead: 3, amount: 200_000 })
  cancelBillPayment(context, wrong.paymentId, 'salah cara bayar')
  const { invoice_id: invoiceId } = requireBillPayment(group.db, wrong.paymentId)
  const { bills, monthsAhead } = loadPaymentForm(context, { invoiceId })
  // May is on the form only because the form was opened from its bill. It isn't owed, and
  // therefore no months ahead are offered beside it.
  expect([bills.map(({ id }) => id), monthsAhead]).toEqual([[march, invoiceId], []])
  // May counts as one of the three months. June and July are paid already, so August and September
  // follow, and 200,000 - 150,000 leaves 50,000 over on the last.
  const right = pay({ invoiceIds: [invoiceId], monthsAhead: 3, amount: 200_000, key: 'right' })
  expect(right.map(({ period, appliedAmount, excess }) => [period, appliedAmount, excess])).toEqual([
    ['2024-05', 50_000, 0],
    ['2024-08', 50_000, 0],
    ['2024-09', 50_000, 50_000],
  ])
  expect(loadBill(context, invoiceId).status).toBe('PREPAID')
})

test.each([
  ['is owed again by who lives there', () => {}, 50_000],
  [
    'is not owed by who has left, nor after the return',
    () => endMember(group.context, 'member-A-2', 'PINDAH'),
    0,
  ],
])('a month that was paid ahead, and given back after it began, %s', (_, before, owed) => {
  const { context } = group
  const [, may, june] = pay({ invoiceIds: [april], monthsAhead: 3, amount: 200_000 })
  // Still open here are March of A-2 and April of A-10, 100,000 together. Months paid ahead aren't
  // part of it.
  const others = loadUnpaidBills(context).total
  // June is given back before it begins, so it must add nothing in either case. Only May can
  // change the total.
  cancelBillPayment(context, june.paymentId, 'salah catat')
  before()
  moveClock('2024-05-08')
  cancelBillPayment(context, may.paymentId, 'salah catat')
  expect(loadUnpaidBills(context).total).toBe(others + owed)
  // Coming back must not revive May for somebody who had left before it was given back.
  reactivateMember(context, 'member-A-2')
  expect(loadUnpaidBills(context).total).toBe(others + owed)
})

test('a bill shows each payment, and what became of it', () => {
  const [first] = pay({ amount: 10_000, key: 'k-1' })
  const [second] = pay({ amount: 10_000, key: 'k-2' })
  // Two payments of the same amount raise a doubt, and it points at the later one.
  expect(loadBillDetail(group.context, march).doubt?.paymentId).toBe(second.paymentId)
  cancelBillPayment(group.context, second.paymentId, 'salah catat')
  const { payments, doubt, canEdit } = loadBillDetail(group.context, march)
  expect(doubt).toBeUndefined()
  expect(canEdit).toBe(true)
  // Cancelling deletes nothing: the payment stays, marked, and a row of -10,000 offsets it.
  expect(payments.map(({ id, amount, isCancelled }) => [id, amount, isCancelled])).toEqual([
    [first.paymentId, 10_000, false],
    [second.paymentId, 10_000, true],
    [expect.any(String), -10_000, false],
  ])
  // 10,000 still counts, so 40,000 settles the bill, and a settled bill can't be edited.
  pay({ amount: 40_000, key: 'k-3' })
  expect(loadBillDetail(group.context, march).canEdit).toBe(false)
})

test('cash goes back out of a shift, which must be opened when there is none', () => {
  pay({})
  const needsShift = () => loadBillDetail(group.context, march).payments[0].needsShift
  expect(needsShift()).toBe(false)
  closeOwnShift(group.context, 50_000)
  expect(needsShift()).toBe(true)
  openDuesAutoShift(group.context)
  expect(needsShift()).toBe(false)
})

test('nobody is asked for what their credit has paid already', () => {
  expect(billMessage(group.context, april).text).toContain('Total Rp50.000, mohon dibayar')
  // March takes half, and the other 50,000 becomes credit that covers April exactly.
  pay({ amount: 100_000 })
  applyCreditToInvoices(group.context, [april])
  const { text } = billMessage(group.context, april)
  expect(text).toContain('Pembayaran Rp50.000 untuk vivov April 2024 sudah kami terima')
  expect(text).not.toContain('mohon dibayar')
})

test('a queue keeps its order and leaves out what is gone', () => {
  // Neither by date nor by house, so a query that sorted its result would fail.
  const ids = [other, 'gone', march]
  expect(listBillsById(group.context, ids).map(({ id }) => id)).toEqual([other, march])
})

// Both sides of each limit: 6 March is 30 days before 5 April and 5 March is 31. February 2024 has
// 29 days, so 5 February is 60 days before and 4 February 61.
test.each([
  ['2024-04-05', 'CURRENT'],
  ['2024-04-04', 'D1_30'],
  ['2024-03-06', 'D1_30'],
  ['2024-03-05', 'D31_60'],
  ['2024-02-05', 'D31_60'],
  ['2024-02-04', 'D60_PLUS'],
])('due on %s is %s on 5 April', (dueOn, code) => {
  expect(agingBucketOf(dueOn, '2024-04-05').code).toBe(code)
})

// On 5 April the two April bills aren't due yet, while March is late: 3 × 50,000 in two buckets,
// and the empty ones don't appear.
test('what is owed stands by how late it is', () => {
  const { total, buckets } = loadUnpaidBills(group.context)
  expect(total).toBe(150_000)
  expect(buckets.map(({ code, bills }) => [code, bills.length])).toEqual([
    ['CURRENT', 2],
    ['D1_30', 1],
  ])
})
