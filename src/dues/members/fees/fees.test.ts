/*
 * Checks how a saved fee reaches the members' bills. Saving changes the catalog, applying writes
 * it into the members' terms from a month on, and generating and issuing turn these terms into
 * bills. The tests put those calls, payments ahead and moves of the clock in different orders and
 * then read the bills, so the order of lines within a test is what it is about. `aHouseWithFees`
 * bundles the steps for the tests of changed cycles, which are read by the months in which one fee
 * was asked.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { execute, queryAll } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { presentMonth } from '../../../group/settings'
import { loadSetupForm } from '../../../setup/answers/setup-form'
import { feeCycleLabel, nextTurn } from '../../../shared/fee-cycles'
import { nextMonthKey } from '../../../shared/periods'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { setUpPricedHouses } from '../../../testing/priced-houses'
import { issueReadyBills } from '../../bills/issue-bills'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { quoteMemberPrepay } from '../../bills/prepayment'
import { loadFeeList } from '../answers/fee-list'
import { loadMemberForm } from '../answers/member-form'
import { importMembers } from '../import/member-import'
import { endMember, reactivateMember } from '../member-end'
import { changeMainContact } from '../move-in'
import { createMemberFromForm } from '../save-member'
import { updateVivovMember } from '../update-member'
import { listMemberClasses, memberClassIdFor } from './classes'
import {
  applyFeeChangeToMembers,
  type FeeEntryInput,
  listFeeCatalog,
  nextTurnOf,
  saveFeeCatalogEntry,
} from './fees'
import { loadFeesAhead } from './fees-ahead'
import { firstMonthChoice } from './group-start'

/**
 * A mandatory monthly fee without prices, of which a test names only what matters to it.
 */
const fee = (label: string, changes: Partial<FeeEntryInput> = {}): FeeEntryInput => ({
  label,
  mandatory: true,
  prices: {},
  everyMonths: 1,
  ...changes,
})

/** Ask for "Kas" each month and, from one on, for "THR". */
async function aHouseWithFees(cycle: Partial<FeeEntryInput>, fromMonth: string) {
  const { db, context } = await aGroup()
  // Both classes get the same price by default, so a change of class alone leaves the amounts as
  // they are.
  const [dihuni, kosong] = ['DIHUNI', 'KOSONG'].map(code =>
    memberClassIdFor(requireStoreLocationId(db), code),
  )
  const save = (label: string, changes: Partial<FeeEntryInput>, id?: string) =>
    saveFeeCatalogEntry(
      context,
      fee(label, { prices: { [dihuni]: 30_000, [kosong]: 30_000 }, ...changes }),
      id,
    )
  // "Kas" gives each month a bill, so months paid ahead follow one another without gaps, whatever
  // the cycle of "THR".
  const kas = save('Kas', {})
  applyFeeChangeToMembers(context, '2025-01', kas)
  const memberId = createMemberFromForm(context, { code: 'C-1', name: 'Ani', firstBilledMonth: '2025-01' })
  // "THR" is saved after the house exists, so it reaches the house only by being applied.
  const thr = save('THR', cycle)
  applyFeeChangeToMembers(context, fromMonth, thr)
  return {
    context,
    memberId,
    kas,
    /** Issues the bills on the 10th of each month, and ends a day later. */
    live(from: string, to: string) {
      // Keys such as 2025-09 and 2025-10 sort as text in the order of time; `to` itself is
      // included.
      for (let month = from; month <= to; month = nextMonthKey(month)) {
        moveClock(`${month}-10`)
        issueReadyBills(context, generateDueDuesInvoices(context))
      }
      moveClock(`${to}-11`)
    },
    // Changes the same fee and returns its id, ready for `apply`. Left alone, the change is saved
    // but put off.
    change: (changes: Partial<FeeEntryInput>) => save('THR', changes, thr),
    /** As the dialog proposes it. */
    apply: (id: string, from = nextMonthKey(presentMonth(db))) => applyFeeChangeToMembers(context, from, id),
    // The amount is quoted just before, so the payment covers the months exactly, at the prices
    // that hold by then.
    payAhead: (monthsAhead: number) =>
      payMemberInvoices(context, {
        ...{ memberId, invoiceIds: [], monthsAhead, method: 'CASH', key: 'ahead' },
        amount: quoteMemberPrepay(context, memberId, monthsAhead).total,
      }),
    changeClass: () => updateVivovMember(context, memberId, { name: 'Ani', classId: kosong }),
    // Reads lines of bills that are no longer drafts. A month in which two members are asked comes
    // twice.
    monthsAsked: () =>
      queryAll<{ period: string }>(
        db,
        `SELECT period FROM bill_invoices i JOIN bill_invoice_lines l ON l.invoice_id = i.id
         WHERE l.code = 'FEE:thr' AND l.deleted_at IS NULL AND i.status <> 'DRAFT' ORDER BY period`,
      ).map(({ period }) => period),
  }
}

test('a fee keeps its code when it is renamed, and what the form does not show', async () => {
  const { db, context } = await aGroup()
  const id = saveFeeCatalogEntry(context, fee(' Vivov keamanan ', { prices: { a: 100_000_000, b: 5 } }))
  execute(db, "UPDATE vivov_fee_catalog SET fund_id = 'dana' WHERE id = ?", [id])
  moveClock('2025-06-01')
  // The second save names only `b`, and `a` keeps its price. The months come back sorted and
  // without the double 7.
  saveFeeCatalogEntry(context, fee('Satpam', { prices: { b: 0 }, everyMonths: 12, months: [7, 1, 7] }), id)
  const [stored] = listFeeCatalog(db)
  expect(stored).toMatchObject({
    code: 'keamanan',
    label: 'Satpam',
    prices: { a: 100_000_000, b: 0 },
    cycle: { every_months: 12, months: [1, 7] },
    fundId: 'dana',
  })
  expect(feeCycleLabel(stored.cycle)).toBe('Tiap tahun bulan Januari, Juli')
})

test('every fee has a code of its own, which no later one takes over', async () => {
  const { db, context } = await aGroup()
  for (const label of ['Kas RT', 'Dana sosial & duka', 'Vivov', 'Vivov kas rt'])
    saveFeeCatalogEntry(context, fee(label))
  // The second "kas rt" had got `kas_rt_2`. Though its row is deleted, that code stays taken, and
  // the next one becomes `kas_rt_3`.
  execute(db, "UPDATE vivov_fee_catalog SET deleted_at = 'x' WHERE code = 'kas_rt_2'")
  saveFeeCatalogEntry(context, fee('kas-rt'))
  const codes = listFeeCatalog(db).map(({ code }) => code)
  expect(codes).toEqual(['kas_rt', 'dana_sosial_duka', 'vivov', 'kas_rt_3'])
})

// Each value lies just outside what is accepted: 61 letters where 60 are allowed, 100,000,001
// where the test above saves 100,000,000.
test.each([
  ['Nama vivov wajib diisi', fee(' ')],
  ['Nama vivov paling banyak 60 huruf', fee('x'.repeat(61))],
  ['Siklus vivov harus tiap 1, 3, 6, atau 12 bulan', fee('x', { everyMonths: 2 })],
  ['Bulan vivov tidak valid', fee('x', { months: [13] })],
  ['Nominal vivov tidak valid', fee('x', { prices: { a: 100_000_001 } })],
  ['Nominal vivov tidak valid', fee('x', { prices: { a: 0.5 } })],
])('refused: %s', async (message, input) => {
  const { db, context, as } = await aGroup()
  expect(() => saveFeeCatalogEntry(context, input)).toThrow(message)
  expect(() => saveFeeCatalogEntry(as('PETUGAS'), fee('x'))).toThrow('tidak memiliki akses')
  // Neither the invalid input nor the user without the right has left a row.
  expect(listFeeCatalog(db)).toEqual([])
})

test('new prices reach the bills of all members from the chosen month on', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const monthly = (price: number) => fee('Keamanan', { prices: { [classId]: price } })
  const id = saveFeeCatalogEntry(context, monthly(50_000))
  // Neither fee may show in the totals below: one isn't mandatory, the other is asked in August.
  saveFeeCatalogEntry(context, fee('Infaq', { prices: { [classId]: 7 }, mandatory: false }))
  saveFeeCatalogEntry(context, fee('Tahunan', { prices: { [classId]: 9 }, everyMonths: 12, months: [8] }))
  for (const code of ['C-1', 'C-2']) createMemberFromForm(context, { code, firstBilledMonth: '2025-01' })
  saveFeeCatalogEntry(context, monthly(60_000), id)
  expect(applyFeeChangeToMembers(context, '2025-02').members).toBe(2)
  // Applied a second time, the same prices differ from nobody's terms, so no member counts as
  // changed.
  expect(applyFeeChangeToMembers(context, '2025-02').members).toBe(0)
  moveClock('2025-02-01')
  generateDueDuesInvoices(context)
  // DISTINCT folds the two houses into one row for each month. If one of them were asked for
  // another amount, a third row would appear.
  expect(
    queryAll(db, 'SELECT DISTINCT period, subtotal_idr AS total FROM bill_invoices ORDER BY period'),
  ).toEqual([
    { period: '2025-01', total: 50_000 },
    { period: '2025-02', total: 60_000 },
  ])
})

test('where bills are out, the new price is said to begin when it does for most', async () => {
  const { db, context, ask } = await aGroup()
  const ids = setUpPricedHouses(context, [{ block: 'A', first: 1, last: 4 }])
  importMembers(context, aTable('Kode;Golongan', 'B-1;Ruko')) // has no price yet
  issueReadyBills(context, generateDueDuesInvoices(context))
  for (const memberId of ids.slice(1)) {
    const ahead = { invoiceIds: [], monthsAhead: 1, amount: 50_000, method: 'CASH', key: memberId }
    await ask('bills', 'pay', { memberId, ...ahead })
  }
  moveClock('2025-02-01')
  issueReadyBills(context, generateDueDuesInvoices(context))
  const [{ id, label }] = listFeeCatalog(db)
  // The new prices cover every class, so B-1, which had none until now, is among the five changed.
  // Bills for February are out at the houses with a price, so the month reported is that of most
  // members, March.
  const prices = Object.fromEntries(listMemberClasses(db).map(({ id }) => [id, 60_000]))
  saveFeeCatalogEntry(context, fee(label, { prices }), id)
  expect(applyFeeChangeToMembers(context, '2025-02', id)).toEqual({ members: 5, firstMonth: '2025-03' })
})

test("one house's damaged terms keep no change of fees from the others, and are written anew", async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const id = saveFeeCatalogEntry(context, fee('Keamanan', { prices: { [classId]: 50_000 } }))
  applyFeeChangeToMembers(context, '2025-02', id)
  for (const code of ['C-1', 'C-2']) createMemberFromForm(context, { code, firstBilledMonth: '2025-02' })
  // Cutting the first eight characters takes the opening brace away, so one house's terms can't be
  // parsed any more.
  execute(db, 'UPDATE bill_schedule_terms SET terms_json = substr(terms_json, 9) WHERE rowid = 1')
  saveFeeCatalogEntry(context, fee('Keamanan', { prices: { [classId]: 60_000 } }), id)
  expect(applyFeeChangeToMembers(context, '2025-03', id).members).toBe(2)
  moveClock('2025-03-01')
  generateDueDuesInvoices(context)
  const bills = 'SELECT period, count(*) AS houses FROM bill_invoices GROUP BY period'
  // Two houses in both months: the damaged one is billed for February as well, and again after its
  // terms were rewritten.
  expect(queryAll(db, bills)).toEqual([
    { period: '2025-02', houses: 2 },
    { period: '2025-03', houses: 2 },
  ])
})

test('of a fee that is billed every few months, the list tells the next turn', async () => {
  const { db, context } = await aGroup()
  for (const everyMonths of [1, 3, 12])
    applyFeeChangeToMembers(context, '2025-02', saveFeeCatalogEntry(context, fee('Kas', { everyMonths })))
  // A monthly fee has no turn worth telling, hence undefined. The other two count from February:
  // on 1 March the quarterly one comes next in May, the yearly one in February of the next year.
  const nextTurns = () => listFeeCatalog(db).map(entry => nextTurnOf(db, entry))
  expect(nextTurns()).toEqual([undefined, '2025-02', '2025-02'])
  moveClock('2025-03-01')
  expect(nextTurns()).toEqual([undefined, '2025-05', '2026-02'])
})

test('new members are billed from the first month that has a fee, whichever came last', async () => {
  const { db, context } = await aGroup()
  for (const [label, from] of [
    ['Kas', '2025-03'],
    ['Sampah', '2025-04'],
  ])
    applyFeeChangeToMembers(context, from, saveFeeCatalogEntry(context, fee(label)))
  // The fee applied last begins in April, but "Kas" can already be billed in March.
  expect(firstMonthChoice(db)).toEqual({ earliestMonth: '2025-03', proposedMonth: '2025-03' })
})

test('new members read in which month a quarterly fee that began earlier asks them first, and are asked then', async () => {
  const { context, live, monthsAsked } = await aHouseWithFees({ everyMonths: 3 }, '2025-01')
  live('2025-01', '2025-01')
  // The quarterly fee counts from January, so its turns are January, April and July. From February
  // on "Kas" comes at once and "THR" in April, in both forms alike.
  for (const { billedFees } of [loadMemberForm(context), loadSetupForm(context)])
    expect(billedFees.map(({ cycle }) => nextTurn(cycle, '2025-02'))).toEqual(['2025-02', '2025-04'])
  createMemberFromForm(context, { code: 'C-2', name: 'Budi', firstBilledMonth: '2025-02' })
  live('2025-02', '2025-04')
  // January is Ani's. April comes twice, for Ani and Budi: his first quarter begins with the fee's
  // turn and not with his first month in February.
  expect(monthsAsked()).toEqual(['2025-01', '2025-04', '2025-04'])
})

test('until its first bills are out, a group proposes the month with which it begins, and then the next', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const proposed = () => firstMonthChoice(db).proposedMonth
  const id = saveFeeCatalogEntry(context, fee('Kas', { prices: { [classId]: 50_000 } }))
  // A fee that is saved but not applied gives no month, so the next one is proposed.
  expect(proposed()).toBe('2025-02')
  applyFeeChangeToMembers(context, '2025-01', id)
  // Neither old arrears nor months paid ahead count as the group's first bills, so January stays
  // proposed.
  const [memberId] = importMembers(context, aTable('Kode;Nama;Tunggakan', 'C-1;Budi;85000', 'C-2;Ani;'))
  const ahead = { memberId, invoiceIds: [], monthsAhead: 2, amount: 100_000 }
  payMemberInvoices(context, { ...ahead, method: 'TRANSFER', key: 'ahead' })
  expect(proposed()).toBe('2025-01')
  // The clock runs to March and then back. The chosen January is still proposed on 3 February but
  // no longer on 1 March.
  moveClock('2025-03-01')
  expect(proposed()).toBe('2025-03')
  moveClock('2025-02-03')
  expect(proposed()).toBe('2025-01')
  // Once bills are issued in February, the month after it is proposed.
  expect(issueReadyBills(context, generateDueDuesInvoices(context))).not.toEqual([])
  expect(proposed()).toBe('2025-03')
})

test('a group begins once: with the month it chose, whatever it adds before, and not again as all its fees are replaced', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const prices = { [classId]: 50_000 }
  const kas = saveFeeCatalogEntry(context, fee('Kas', { prices }))
  applyFeeChangeToMembers(context, '2025-02', kas)
  // Saved and not applied, so the month chosen with "Kas" must stand.
  const putOff = saveFeeCatalogEntry(context, fee('Sampah', { prices }))
  expect([firstMonthChoice(db).proposedMonth, loadFeeList(context).firstMonth]).toEqual([
    '2025-02',
    '2025-02',
  ])
  createMemberFromForm(context, { code: 'C-1', firstBilledMonth: '2025-02' })
  moveClock('2025-02-03')
  issueReadyBills(context, generateDueDuesInvoices(context))
  // Both old fees go out of use and a new one takes their place. The group has issued bills by
  // then, so it isn't asked for a first month again.
  for (const id of [kas, putOff]) saveFeeCatalogEntry(context, fee('Lama', { prices, active: false }), id)
  applyFeeChangeToMembers(context, '2025-03', saveFeeCatalogEntry(context, fee('IPL', { prices })))
  expect(loadFeeList(context).firstMonth).toBeUndefined()
})

test('a rise with a month of its own waits for it, though another fee changes before; one that was put off comes along', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const ids = new Map<string, string>()
  const save = (label: string, price: number) => {
    const id = saveFeeCatalogEntry(context, fee(label, { prices: { [classId]: price } }), ids.get(label))
    ids.set(label, id)
    return id
  }
  for (const label of ['Kas', 'Keamanan', 'Sampah']) save(label, 10_000)
  createMemberFromForm(context, { code: 'C-1', firstBilledMonth: '2025-02' })
  // "Kas" is to rise in April. The next line only renames it at the same price, which must not
  // move that month.
  applyFeeChangeToMembers(context, '2025-04', save('Kas', 40_000))
  saveFeeCatalogEntry(context, fee('Kas RT', { prices: { [classId]: 40_000 } }), ids.get('Kas'))
  // Not applied by itself: this rise goes into the bills together with "Sampah", from March on.
  save('Keamanan', 20_000)
  applyFeeChangeToMembers(context, '2025-03', save('Sampah', 15_000))
  moveClock('2025-04-01')
  generateDueDuesInvoices(context)
  const bills = queryAll<{ total: number }>(
    db,
    'SELECT subtotal_idr AS total FROM bill_invoices ORDER BY period',
  )
  // February asks 3 times 10,000; March 10,000 + 20,000 + 15,000, with "Kas" still at its old
  // price; April 40,000 + 20,000 + 15,000.
  expect(bills.map(({ total }) => total)).toEqual([30_000, 45_000, 75_000])
})

test('whoever paid ahead is asked for a new fee from its start on, and for another cycle once no month is paid any more', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const save = (label: string, everyMonths: number, price: number, id?: string) =>
    saveFeeCatalogEntry(context, fee(label, { everyMonths, prices: { [classId]: price } }), id)
  const issueMonth = (month: string) => {
    moveClock(`${month}-10`)
    issueReadyBills(context, generateDueDuesInvoices(context))
  }
  const kas = save('Kas', 1, 10_000)
  const memberId = createMemberFromForm(context, { code: 'C-1', firstBilledMonth: '2025-01' })
  issueMonth('2025-01')
  // Six months at 10,000 each, February to July, are paid before "Sampah" exists.
  const ahead = { memberId, invoiceIds: [], monthsAhead: 6, amount: 60_000 }
  payMemberInvoices(context, { ...ahead, method: 'CASH', key: 'k' })
  applyFeeChangeToMembers(context, '2025-01', save('Sampah', 3, 5_000))
  moveClock('2025-02-10')
  // Of the months from February to October, the six up to July are paid, so only three are quoted.
  // August carries "Sampah" for the first time, and its next turn is in November.
  expect(quoteMemberPrepay(context, memberId, 6).periods.map(({ amount }) => amount)).toEqual([
    15_000, 10_000, 10_000,
  ])

  // Counted from March, the quarterly "Kas" has its turns in June, September and December. June is
  // already paid, so August is still asked monthly, 10,000 + 5,000, and the first quarter begins
  // in September with 30,000. October has no bill.
  applyFeeChangeToMembers(context, '2025-03', save('Kas', 3, 30_000, kas))
  for (const month of ['2025-08', '2025-09', '2025-10', '2025-11', '2025-12']) issueMonth(month)
  expect(
    queryAll(
      db,
      "SELECT period, subtotal_idr AS total FROM bill_invoices WHERE period > '2025-07' ORDER BY period",
    ),
  ).toEqual([
    { period: '2025-08', total: 15_000 },
    { period: '2025-09', total: 30_000 },
    { period: '2025-11', total: 5_000 },
    { period: '2025-12', total: 30_000 },
  ])
})

test('whoever paid ahead and changes class skips no month, though a fee that was put off has become quarterly', async () => {
  const { db, context } = await aGroup()
  const [before, after] = ['DIHUNI', 'KOSONG'].map(code => memberClassIdFor(requireStoreLocationId(db), code))
  const save = (everyMonths: number, id?: string) => {
    // A quarter costs three times a month and both classes pay alike, so the totals below show
    // which cycle was asked.
    const price = everyMonths * 10_000
    return saveFeeCatalogEntry(
      context,
      fee('Kas', { everyMonths, prices: { [before]: price, [after]: price } }),
      id,
    )
  }
  const kas = save(1)
  const memberId = createMemberFromForm(context, { code: 'C-1', firstBilledMonth: '2025-01' })
  const ahead = { memberId, invoiceIds: [], monthsAhead: 4, amount: 40_000 }
  payMemberInvoices(context, { ...ahead, method: 'CASH', key: 'k' })
  // Saved without being applied; the change of class in February is what takes the new cycle
  // along.
  save(3, kas)
  moveClock('2025-02-05')
  updateVivovMember(context, memberId, { name: 'Ani', classId: after })
  moveClock('2025-06-05')
  generateDueDuesInvoices(context)
  const bills =
    "SELECT period, subtotal_idr AS total FROM bill_invoices WHERE period > '2025-04' ORDER BY period"
  // January to April are paid. May is asked by the old monthly cycle, or it would be skipped, and
  // June begins the quarterly one.
  expect(queryAll(db, bills)).toEqual([
    { period: '2025-05', total: 10_000 },
    { period: '2025-06', total: 30_000 },
  ])
})

test('nobody pays for the months away, though fees change from one of them on', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const save = (price: number, id?: string) =>
    saveFeeCatalogEntry(context, fee('Kas', { prices: { [classId]: price } }), id)
  const id = save(10_000)
  const memberId = createMemberFromForm(context, { code: 'C-1', name: 'Ani', firstBilledMonth: '2025-01' })
  endMember(context, memberId, 'BERHENTI')
  moveClock('2025-03-05')
  reactivateMember(context, memberId)
  // The fee is changed from the very month of the return, which must not make February or March
  // payable afterwards.
  applyFeeChangeToMembers(context, '2025-03', save(20_000, id))
  moveClock('2025-04-05')
  generateDueDuesInvoices(context)
  const bills = queryAll(db, 'SELECT period, subtotal_idr AS total FROM bill_invoices ORDER BY period')
  // January was billed at the old price before the member left, and April is the first month after
  // the return.
  expect(bills).toEqual([
    { period: '2025-01', total: 10_000 },
    { period: '2025-04', total: 20_000 },
  ])
})

test('what was saved of a fee tells whether it waits for a month, or was put off', async () => {
  const { db, context } = await aGroup()
  const classId = memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')
  const save = (label: string, changes: Partial<FeeEntryInput> = {}, id?: string) =>
    saveFeeCatalogEntry(context, fee(label, { prices: { [classId]: 10_000 }, ...changes }), id)
  const [kas, sampah] = ['Kas', 'Sampah'].map(label => save(label))
  applyFeeChangeToMembers(context, '2025-01')
  const member = { code: 'C-1', firstBilledMonth: '2025-01' }
  const memberId = createMemberFromForm(context, member)
  createMemberFromForm(context, { code: 'C-2', firstBilledMonth: '2025-02' })
  const ahead = () => [kas, sampah].map(id => loadFeesAhead(db).get(id))
  const isInBills = { startsIn: undefined, isPutOff: false }

  // The empty-house class has no price, so what this member pays does change. As it is the
  // member's own change, neither fee may be reported as waiting.
  updateVivovMember(context, memberId, {
    name: 'Ani',
    classId: memberClassIdFor(requireStoreLocationId(db), 'KOSONG'),
  })
  expect(ahead()).toEqual([isInBills, isInBills])
  moveClock('2025-02-25')
  // A new main contact changes the member's terms for reasons of the house too, and mustn't look
  // like a change of fees.
  changeMainContact(context, memberId, { name: 'Budi' })
  expect(ahead()).toEqual([isInBills, isInBills])
  const prices = { [classId]: 20_000 }
  applyFeeChangeToMembers(context, '2025-04', save('Kas', { prices }, kas))
  save('Sampah', { active: false }, sampah)
  // "Kas" was applied from April and waits for it. "Sampah" was only saved as out of use, so it
  // has no month and counts as put off.
  expect(ahead()).toEqual([
    { startsIn: '2025-04', isPutOff: false },
    { startsIn: undefined, isPutOff: true },
  ])
  moveClock('2025-04-01')
  applyFeeChangeToMembers(context, '2025-05', sampah)
  // A month that has begun is no longer ahead, so "Kas" loses its `startsIn` on 1 April. Once
  // applied, "Sampah" has a month and isn't put off any more.
  expect(ahead()).toEqual([isInBills, { startsIn: '2025-05', isPutOff: false }])
})

test('a fee that gets another cycle tells until when the old one goes on, and a yearly one in which month it comes first', async () => {
  const { db, context } = await aGroup()
  const prices = { [memberClassIdFor(requireStoreLocationId(db), 'DIHUNI')]: 30_000 }
  const save = (changes: Partial<FeeEntryInput>, id?: string) =>
    saveFeeCatalogEntry(context, fee('Sampah', { prices, ...changes }), id)
  const quarterly = save({ everyMonths: 3 })
  applyFeeChangeToMembers(context, '2025-01')
  createMemberFromForm(context, { code: 'C-1', firstBilledMonth: '2025-01' })
  const ahead = (id: string) => loadFeesAhead(db).get(id)
  expect(ahead(quarterly)).toMatchObject({ isPutOff: false, oldCycleUntil: undefined })
  save({ everyMonths: 1 }, quarterly)
  // The quarter asked in January lasts until March. The monthly cycle can begin in April at the
  // earliest, so the old one goes on until the month before.
  expect(ahead(quarterly)).toMatchObject({ isPutOff: true, oldCycleUntil: '2025-03' })

  const yearly = save({ everyMonths: 12, months: [8] })
  applyFeeChangeToMembers(context, '2025-03', yearly)
  // It holds from March, but its month is August, and that is the one told.
  expect(ahead(yearly)).toMatchObject({ isPutOff: false, startsIn: '2025-08' })
})

const inMonth = (month: number) => ({ everyMonths: 12, months: [month] })

// Each row gives the cycle at first, the month in which it is changed, the new cycle and the
// months asked. A change is applied from the month after, so one made in February 2026 misses that
// February: March asks once more, and February takes over in 2027.
test.each([
  [
    'a yearly fee moves to an earlier month',
    inMonth(3),
    '2025-06',
    inMonth(2),
    ['2025-03', '2026-02', '2027-02'],
  ],
  [
    'also where the new month has just gone by',
    inMonth(3),
    '2026-02',
    inMonth(2),
    ['2025-03', '2026-03', '2027-02'],
  ],
  [
    'and where it had none of its own',
    { everyMonths: 12 },
    '2025-06',
    inMonth(2),
    ['2025-03', '2026-02', '2027-02'],
  ],
  ['it moves to a later month', inMonth(3), '2025-04', inMonth(8), ['2025-03', '2026-08', '2027-08']],
] as const)('%s, and is asked once in each year', async (_, before, changedIn, after, asked) => {
  const group = await aHouseWithFees(before, '2025-03')
  // The month of the change is lived through again after it, which must not bring a second bill
  // for it.
  group.live('2025-03', changedIn)
  group.apply(group.change(after))
  group.live(changedIn, '2027-12')
  expect(group.monthsAsked()).toEqual(asked)
})

type HouseWithFees = Awaited<ReturnType<typeof aHouseWithFees>>

test.each<[string, (group: HouseWithFees) => void, string[]]>([
  ['is applied', ({ apply, change }) => apply(change({})), ['04', '05', '06', '07', '08']],
  [
    'is put off, until another fee is applied',
    ({ apply, change, kas }) => {
      // "THR" is only saved here; applying "Kas" takes it along.
      change({})
      apply(kas)
    },
    ['04', '05', '06', '07', '08'],
  ],
  [
    'is put off, and the house gets another class',
    ({ change, changeClass }) => {
      // Nobody applies the fee: the update gives the house the newest terms of its new class.
      change({})
      changeClass()
    },
    ['04', '05', '06', '07', '08'],
  ],
  [
    'is applied from a month of the next quarter on',
    ({ apply, change }) => apply(change({}), '2025-05'),
    ['04', '07', '08'],
  ],
  [
    'comes after five months were paid ahead',
    ({ apply, change, payAhead }) => {
      // March to July are paid, with quarters asked in April and July. The one of July lasts until
      // September, so nothing is asked in August, where the test ends.
      payAhead(5)
      apply(change({}))
    },
    ['04', '07'],
  ],
  [
    'comes before five months are paid ahead',
    ({ apply, change, payAhead }) => {
      // The same two steps the other way round: the payment is quoted by the monthly cycle, so
      // April to July are asked one by one.
      apply(change({}))
      payAhead(5)
    },
    ['04', '05', '06', '07', '08'],
  ],
])('where a quarterly fee becomes monthly, no month is asked for twice: it %s', async (_, act, asked) => {
  // The quarter asked in January covers March too, so in these cases April is the first month
  // asked after the change.
  const group = await aHouseWithFees({ everyMonths: 3 }, '2025-01')
  group.live('2025-01', '2025-02')
  act(group)
  group.live('2025-03', '2025-08')
  // January was asked before the change, so the rows leave it out and it is put in front here.
  expect(group.monthsAsked()).toEqual(['01', ...asked].map(month => `2025-${month}`))
})

test.each([
  [
    'in a month that is paid, a yearly fee is asked in its old one',
    inMonth(8),
    [inMonth(5)],
    ['2025-08', '2026-05'],
  ],
  ['also where it becomes quarterly', inMonth(8), [{ everyMonths: 3 }], ['2025-08', '2025-09']],
  [
    'what a quarterly fee has asked for covers its months, whatever is decided since',
    { everyMonths: 3 },
    [inMonth(12), {}],
    ['2025-01', '2025-04', '2025-07', '2025-10'],
  ],
] as const)('of a new cycle that begins within months paid ahead: %s', async (_, before, changes, asked) => {
  // After bills for January and February, five more months are paid, March to July. A yearly fee
  // moved to May finds that month paid and is asked in August as before, then in May 2026. The
  // quarter asked in July lasts until September, so the monthly cycle begins in October.
  const group = await aHouseWithFees(before, '2025-01')
  group.live('2025-01', '2025-02')
  group.payAhead(5)
  // Each change is saved and applied before the next, so the last row passes through a yearly
  // cycle that never comes to ask.
  for (const change of changes) group.apply(group.change(change))
  // Time ends with the last month expected, so what would be asked later isn't checked.
  group.live('2025-03', asked.at(-1)!)
  expect(group.monthsAsked()).toEqual(asked)
})
