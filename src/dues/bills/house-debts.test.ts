/*
 * Checks that lists, forms, board, reminders and handover paper agree on who owes which dues bill.
 * Each test builds its own group with fake houses at 50,000 a month, moves the clock and runs the
 * bill schedules, then changes or merges contacts and reads the same bills through several
 * screens. Order matters throughout: a bill stays with whoever was the contact when it was issued,
 * so a contact changed before or after a run gives a different ower.
 */
import { expect, test } from 'vitest'
import { runBillSchedule } from '../../billing/schedules/schedule-runs'
import { queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { mergeCustomerGroup } from '../../customers/merge-group'
import { aBilledHouse } from '../../testing/billed-house'
import { aGroup, moveClock } from '../../testing/group'
import { loadCollectRound } from '../cashbook/collectors/houses-to-collect'
import { buildHandoverSnapshot } from '../closings/officers/handover-snapshot'
import { listLongUnpaidMembers } from '../members/answers/long-unpaid'
import { loadMemberDetail } from '../members/answers/member-detail'
import { loadMemberBillBoard } from '../members/bill-board'
import { changeMainContact } from '../members/move-in'
import { listOwingPayers, loadPaymentForm } from './answers/payment-form'
import { loadUnpaidBills } from './answers/unpaid-bills'
import { issueReadyBills } from './issue-bills'
import { listPeriodBills } from './kit-invoices'
import { payMemberInvoices } from './pay-member-invoices'

test('a house is asked for one sum everywhere, and what who lived there before still owes stands apart', async () => {
  const { context, as } = await aGroup()
  const fees = { keamanan: 50_000 }
  const memberId = aBilledHouse(context, { code: 'A-2', scheduleId: 's', startOn: '2025-01-10', fees })
  // The clock moves first, so that the run and the issue both happen on the day they bill for.
  // Answers the ids of the bills newly issued by this call.
  const billUntil = (day: string) => {
    moveClock(day)
    return issueReadyBills(context, runBillSchedule(context, 's', day))
  }
  // Reads the house's sum in four places: the ticked bills of the payment form, the member's
  // detail, the owing payers and the collector's round. The Set folds equal sums into one, so a
  // single number in the result proves that all four agree; a differing screen would add a second.
  const asked = () => {
    const { bills, ticked } = loadPaymentForm(context, { memberId })
    const [payer] = listOwingPayers(context)
    const [house] = loadCollectRound(as('PETUGAS'), '').houses
    const sums = [
      bills.filter(({ id }) => ticked.includes(id)).reduce((sum, { rest }) => sum + rest, 0),
      loadMemberDetail(context, memberId).openTotal,
      payer.rest,
      house.arrearsIdr,
    ]
    // What former residents owe isn't part of the four sums, so the round and the payers' list are
    // compared on it here.
    expect(house.apart).toEqual(payer.apart)
    return { sums: [...new Set(sums)], apart: payer.apart }
  }
  const longUnpaid = () => listLongUnpaidMembers(context).map(({ code, months }) => [code, months])

  billUntil('2025-03-10')
  expect(longUnpaid()).toEqual([['A-2', 3]])
  changeMainContact(context, memberId, { name: 'Ani' })
  // January to March were issued by the earlier run, so only April comes back, and it is the first
  // bill of Ani's.
  const [april] = billUntil('2025-04-10')
  const apart = [{ former: 'warga sebelumnya', rest: 150_000 }]
  expect(asked()).toEqual({ sums: [50_000], apart })
  // Takes the first member of the first block, which is enough with one house in the group.
  const onBoard = (month: string) => loadMemberBillBoard(context, month)[0].members[0].name
  expect(['2025-03', '2025-04'].map(onBoard)).toEqual(['warga sebelumnya', 'Ani'])
  moveClock('2025-04-20')
  expect(loadUnpaidBills(context).reminders.map(({ title }) => title)).toEqual([
    ...Array(3).fill('A-2 · warga sebelumnya'),
    'A-2 · Ani',
  ])
  // Four months are open at the house, yet the three older ones are not Ani's and no longer count
  // against it.
  expect(longUnpaid()).toEqual([])
  // Only the position and the name are given; the cast lets the incomplete officer through the
  // type check.
  const paper = buildHandoverSnapshot(context, { position: 'BENDAHARA', name: 'Sari' } as never, 'Tini')
  // The former resident gets a line apart, but the total holds both: 50,000 + 3 × 50,000 =
  // 200,000.
  expect(paper).toMatchObject({
    arrears: [
      { code: 'A-2', bills: 1, amount: 50_000 },
      { code: 'A-2, warga sebelumnya', bills: 3, amount: 150_000 },
    ],
    arrearsTotal: 200_000,
  })

  // With April paid the house's own rest is 0, but it must stay among the owing payers for the
  // 150,000 told apart; otherwise asked() would find no payer to read.
  payMemberInvoices(context, { invoiceIds: [april], amount: 50_000, method: 'CASH', key: 'k' })
  expect(asked()).toEqual({ sums: [0], apart })
})

test('whose open bill it is reads on the board only who may see names', async () => {
  const { context, as } = await aGroup()
  const fees = { keamanan: 50_000 }
  const house = aBilledHouse(context, { code: 'A-2', scheduleId: 's', startOn: '2025-01-10', fees })
  changeMainContact(context, house, { name: 'Ani' })
  moveClock('2025-02-10')
  issueReadyBills(context, runBillSchedule(context, 's', '2025-02-10'))
  moveClock('2025-02-20')
  // Comes after the issue, so the open bill remains Ani's while Budi is the contact now.
  changeMainContact(context, house, { name: 'Budi' })
  const [owner, collector] = [context, as('PETUGAS')].map(
    officer => loadMemberBillBoard(officer, '2025-02')[0].members[0].name,
  )
  expect([owner, collector]).toEqual(['Ani', 'warga sebelumnya'])
})

test('the owner of two houses, whose contacts are merged, is asked for both; what was typed on one of them stands beside the other', async () => {
  const { db, context, as } = await aGroup()
  const fees = { keamanan: 50_000 }
  for (const code of ['A-1', 'A-2'])
    aBilledHouse(context, { code, scheduleId: code, startOn: '2025-01-10', fees })
  // From here on both houses hang on one contact, so credit left on one bill is within reach of
  // the other.
  mergeCustomerGroup(db, queryAll(db, "SELECT * FROM customers WHERE id LIKE 'payer-%' ORDER BY id"))
  moveClock('2025-01-10')
  for (const code of ['A-1', 'A-2']) issueReadyBills(context, runBillSchedule(context, code, '2025-01-10'))
  // Merging the contacts doesn't merge the debts: each house keeps its own entry and sum.
  expect(listOwingPayers(context)).toMatchObject([
    { memberId: 'member-A-1', rest: 50_000, apart: [] },
    { memberId: 'member-A-2', rest: 50_000, apart: [] },
  ])

  const [{ billNumber }] = listOwingPayers(context)
  // The payers' list gives a bill's number, but paying needs its id.
  const [{ id }] = listPeriodBills(context, '2025-01').filter(({ number }) => number === billNumber)
  // Pays 100,000 on a bill of 50,000. As the only bill it takes the whole amount, and 50,000 is
  // left over.
  payMemberInvoices(context, { invoiceIds: [id], amount: 100_000, method: 'TRANSFER', key: 'k' })
  moveClock('2025-01-20')
  const reminders = (officer: ServiceContext) =>
    loadUnpaidBills(officer).reminders.map(({ title, credit }) => [title, credit])
  // A-1 is settled and drops out. A-2 was issued before the money came in, so it is still open,
  // with the 50,000 beside it.
  expect(reminders(context)).toEqual([['A-2 · Nama belum diisi', 50_000]])
  expect(reminders(as('PETUGAS'))).toEqual([['A-2 · Nama belum diisi', 0]]) // takes cash only
})
