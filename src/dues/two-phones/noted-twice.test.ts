/*
 * Checks when a group is asked whether one sum was noted twice, with three offline phones that can
 * all pay the same bill. Each test takes its group from threePhones, pays on single phones, moves
 * the clock between the payments, and calls meet so that the rows travel; until then no phone
 * knows what another has noted. For each phone state gives the number of questions and the credit
 * free to use, and onAll expects the same pair on all three. An answer given on one phone needs
 * another meet to reach the others.
 */
import { expect, test } from 'vitest'
import { cancelBillPayment } from '../../billing/cancel-payment'
import { keepBothPayments } from '../../billing/edit-invoice'
import { requireBillInvoice } from '../../billing/invoices'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { execute } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { customerCreditBalance, freeCreditBalance } from '../../customers/credit'
import { oneMorePhone, sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { setUpPricedHouses } from '../../testing/priced-houses'
import { loadBillDetail } from '../bills/answers/bill-detail'
import { loadDoubtfulBills } from '../bills/answers/doubtful-bills'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { loadHome } from '../home/answers/home'
import { computeVivovBalances } from '../ledger/balances'

/** House A-1 owes 50,000 for January, and three phones of the group are offline. */
async function threePhones() {
  const group = await aGroup()
  setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: 1 }])
  // Issued before the other phones join, so that all three hold this bill and pay it under one id.
  const [january] = issueReadyBills(group.context, generateDueDuesInvoices(group.context))
  const { a, b, server } = await twoPhones(group)
  const c = await oneMorePhone(group, server)
  const phones = [a, b, c].map(({ context }) => context)
  const payer = requireBillInvoice(group.db, january).customer_id
  // A new key for each payment, counted across the phones. Under one key, two notes of the same
  // amount could pass for one payment that was sent twice.
  let key = 0
  return {
    january,
    phones,
    pay: (phone: ServiceContext, amount: number, method = 'CASH') =>
      payMemberInvoices(phone, { invoiceIds: [january], amount, method, key: `k${key++}` })[0].paymentId,
    async meet() {
      await together(a, b, c)
      for (const { db } of [b, c]) expect(sharedRows(db)).toEqual(sharedRows(a.db))
    },
    /** On each phone, how many bills the home asks about, and what credit there is to use. */
    state: () => phones.map(phone => [loadDoubtfulBills(phone).length, freeCreditBalance(phone, payer)]),
    // The whole balance, with what is held back while a question is open: two notes of 60,000 for
    // a bill of 50,000 give 20,000 here, and 0 in `state`.
    credit: () => customerCreditBalance(phones[0], payer),
  }
}

const onAll = <T>(value: T) => [value, value, value]

const dates = { 'an hour': '2025-01-10T10:00', 'three days': '2025-01-13', 'a month': '2025-02-10' }

test.each(Object.entries(dates))(
  'a bill that two phones note as paid, %s apart, leaves no credit until somebody has answered',
  async (_, later) => {
    const { phones, january, pay, meet, state } = await threePhones()
    const first = pay(phones[0], 50_000)
    moveClock(later)
    const second = pay(phones[1], 50_000, 'TRANSFER')
    await meet()
    // 100,000 was noted for a bill of 50,000, yet the second 50,000 is a question and not credit.
    expect(state()).toEqual(onAll([1, 0]))
    const { doubt } = loadBillDetail(phones[2], january)
    expect(doubt?.either?.map(({ id }) => id)).toEqual([first, second])

    // By March more bills are due. That the next one starts with nothing paid shows that issuing
    // it does not spend the doubtful 50,000.
    moveClock('2025-03-03')
    const [next] = issueReadyBills(phones[2], generateDueDuesInvoices(phones[2]))
    expect(requireBillInvoice(phones[2].db, next).paid_idr).toBe(0)

    // Answered on the phone that noted neither payment. After meeting, the question is gone
    // everywhere and the second 50,000 can be used.
    keepBothPayments(phones[2], doubt!.paymentId)
    await meet()
    expect(state()).toEqual(onAll([0, 50_000]))
  },
)

test.each([0, 1, 2])(
  'of three notes of the same money two go, whichever are wrong (%i is right)',
  async right => {
    const { phones, january, pay, meet, state } = await threePhones()
    const notes = phones.map((phone, place) => {
      moveClock(`2025-01-${10 + place * 3}`)
      return pay(phone, 50_000)
    })
    await meet()
    // The first two phones cancel the wrong notes in turn, whoever made them: if note 0 is right,
    // phone 0 cancels the note of phone 1. The question is still open before the second
    // cancellation, since two notes remain.
    for (const [place, wrong] of notes.filter((_, index) => index !== right).entries()) {
      expect(state()).toEqual(onAll([1, 0]))
      cancelBillPayment(phones[place], wrong, 'dicatat dua kali')
      await meet()
    }
    expect(state()).toEqual(onAll([0, 0]))
    expect(requireBillInvoice(phones[1].db, january)).toMatchObject({ status: 'PAID', paid_idr: 50_000 })
  },
)

// Parts are added up, and what exceeds 50,000 is credit at once: 30,000 twice leaves 10,000. Only
// in the last row does each note cover the bill alone. Then the 10,000 above the bill on each is
// in the balance, but none of it can be used before an answer.
test.each<[string, number[], { asks: number; usable: number; credit: number }]>([
  ['two parts of one sum', [20_000, 20_000], { asks: 0, usable: 0, credit: 0 }],
  ['parts that come to more', [30_000, 30_000], { asks: 0, usable: 10_000, credit: 10_000 }],
  ['all of it and a part', [50_000, 30_000], { asks: 0, usable: 30_000, credit: 30_000 }],
  ['a banknote that is more than the bill', [60_000, 60_000], { asks: 1, usable: 0, credit: 20_000 }],
])('%s on two phones, three days apart: %o', async (_, amounts, { asks, usable, credit }) => {
  const notes = await threePhones()
  for (const [place, amount] of amounts.entries()) {
    moveClock(`2025-01-${10 + place * 3}`)
    notes.pay(notes.phones[place], amount)
  }
  await notes.meet()
  expect(notes.state()).toEqual(onAll([asks, usable]))
  expect(notes.credit()).toBe(credit)
})

// Halves are asked about here because they were noted on one day, also when the second phone had
// already heard of the first payment. Keeping both makes no credit, as 25,000 twice is just the
// bill.
test.each([
  { were: 'both real', paid: 50_000 },
  { were: 'both real', paid: 50_000, isHeard: true },
  { were: 'one', paid: 25_000 },
])(
  'two phones note half a bill in one day: all ask, and one answer ends it (%o)',
  async ({ paid, isHeard }) => {
    const { phones, january, pay, meet, state } = await threePhones()
    pay(phones[0], 25_000)
    if (isHeard) await meet()
    moveClock('2025-01-10T17:00')
    const second = pay(phones[1], 25_000)
    await meet()
    expect(state()).toEqual(onAll([1, 0]))
    if (paid === 50_000) keepBothPayments(phones[2], second)
    else cancelBillPayment(phones[2], second, 'dicatat dua kali')
    await meet()
    expect(state()).toEqual(onAll([0, 0]))
    expect(phones.map(({ db }) => requireBillInvoice(db, january).paid_idr)).toEqual(onAll(paid))
    expect(computeVivovBalances(phones[0].db).total).toBe(paid)
  },
)

test('nobody is asked about two halves that one phone alone has noted', async () => {
  const { phones, pay, meet, state } = await threePhones()
  // Runs twice, once for each letter: two equal payments on one phone within a day.
  for (const _ of 'ab') pay(phones[0], 25_000)
  await meet()
  expect(state()).toEqual(onAll([0, 0]))
})

test('the rest of a bill, noted on two phones, is asked about as the whole would be', async () => {
  const { phones, pay, meet, state } = await threePhones()
  pay(phones[0], 20_000)
  // Both phones must know that 20,000 is paid: the 30,000 that each notes later is then all that
  // is left of the bill.
  await meet()
  for (const [place, day] of ['2025-01-13', '2025-01-20'].entries()) {
    moveClock(day)
    pay(phones[place], 30_000)
  }
  await meet()
  expect(state()).toEqual(onAll([1, 0]))
})

test('the home of an officer who manages members but sees no bills opens without the question', async () => {
  const { phones, pay, meet } = await threePhones()
  for (const phone of phones) pay(phone, 50_000)
  await meet()
  const [{ user, ...context }] = phones
  // A copy, because deleting from the officer's own set would change the first check too. That
  // check shows that there is a question to hide.
  const permissions = new Set(user.permissions)
  permissions.delete('services.operate')
  expect(loadHome({ ...context, user }).figures?.doubtfulBills).toHaveLength(1)
  expect(loadHome({ ...context, user: { ...user, permissions } }).figures?.doubtfulBills).toEqual([])
})

test('credit that an earlier version made of such payments stays, until one of them is cancelled', async () => {
  const { phones, pay, meet, state } = await threePhones()
  const [phone] = phones
  pay(phone, 50_000)
  moveClock('2025-01-13')
  const wrong = pay(phones[1], 50_000)
  await meet()
  keepBothPayments(phone, wrong)
  // Removes the mark of the answer but leaves the credit that the answer made. So the bill is
  // asked about again while its 50,000 stays usable.
  execute(phone.db, "UPDATE bill_payments SET alloc_json = json_remove(alloc_json, '$.keptTwice')")
  await meet()
  expect(state()[1]).toEqual([1, 50_000])
  cancelBillPayment(phone, wrong, 'dicatat dua kali')
  await meet()
  expect(state()).toEqual(onAll([0, 0]))
})
