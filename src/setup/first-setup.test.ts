/*
 * Runs the set-up against a real test database and judges it mostly by the bills that come out
 * afterwards. The clock is moved by hand, so the order of set-up, clock and billing within a test
 * is what is being tested. Several tests run the set-up twice, because a later run may add houses
 * and fees or move the first month but must not disturb what is already billed or paid.
 */
import { expect, test } from 'vitest'
import { requireBillInvoice } from '../billing/invoices'
import { generateDueDuesInvoices } from '../billing/schedules/schedule-runs'
import { execute, insertRow, queryAll } from '../core/database'
import { setManagedOutlet } from '../core/device-location'
import { issueReadyBills } from '../dues/bills/issue-bills'
import { listBookCashAccounts } from '../dues/ledger/funds'
import { applyFeeChangeToMembers, listFeeCatalog } from '../dues/members/fees/fees'
import { importMembers } from '../dues/members/import/member-import'
import { addPastedMembers } from '../dues/members/lists/paste-members'
import { createMemberFromForm } from '../dues/members/save-member'
import { loadDuesSettings, saveDuesSettings } from '../group/settings'
import { aTable } from '../testing/files'
import { aGroup, moveClock } from '../testing/group'
import { runVivovSetup } from './first-setup'

/**
 * The base input that the tests vary. The three fees add up to 85,000 a month for an occupied
 * house. The lower-case block and the spaces around the address are there to be tidied, and
 * without a `dueDay` the bills fall due on the 10th.
 */
const neighbourhood = {
  address: ' Jl. Melati ',
  area: '',
  fees: [
    { code: 'keamanan', prices: { DIHUNI: 50_000 } },
    { code: 'sampah', prices: { DIHUNI: 25_000 } },
    { code: 'kas', prices: { DIHUNI: 10_000 } },
  ],
  houses: [{ block: 'a', first: 1, last: 10 }],
  startMonth: '2026-11',
}

test('a new neighbourhood has its first bills on the first of the month', async () => {
  const { db, context } = await aGroup()
  moveClock('2026-10-05')
  expect(runVivovSetup(context, neighbourhood)).toHaveLength(10)
  moveClock('2026-10-31')
  expect(generateDueDuesInvoices(context)).toEqual([])
  moveClock('2026-11-01')
  expect(generateDueDuesInvoices(context)).toHaveLength(10)
  // DISTINCT folds the ten bills into one row, which proves that they agree in status, due date
  // and total.
  const bills = queryAll(db, 'SELECT DISTINCT status, due_on, subtotal_idr AS total FROM bill_invoices')
  expect(bills).toEqual([{ status: 'DRAFT', due_on: '2026-11-10', total: 85_000 }])
})

test('run again, it writes the chosen fees anew and adds what is missing, or nothing at all', async () => {
  const { db, context, as } = await aGroup()
  const fees = () =>
    listFeeCatalog(db).map(({ code, active, prices }) => [code, active, Object.values(prices)])
  runVivovSetup(context, { ...neighbourhood, dueDay: 5 })
  // Takes all three fees out of use, so that the next run has to bring its one fee back to life
  // and leave the other two alone.
  execute(db, 'UPDATE vivov_fee_catalog SET deleted_at = updated_at, active = 0')
  const [keamanan] = neighbourhood.fees
  const again = { ...neighbourhood, address: '', houses: [], fees: [{ ...keamanan, prices: { DIHUNI: 1 } }] }
  runVivovSetup(context, again)
  expect(fees()).toEqual([['keamanan', true, [1]]])

  // Gives a function that runs the base input with some changes, as `toThrow` has to make the call
  // itself. Without changes it fails because A-1 to A-10 exist already.
  const refused = (changes: object) => () => runVivovSetup(context, { ...neighbourhood, ...changes })
  expect(refused({})).toThrow('Semua rumah ini sudah terdaftar')
  expect(refused({ fees: [{ code: 'donatur', prices: {} }] })).toThrow('Templat vivov donatur tidak dikenal')
  expect(refused({ dueDay: 29 })).toThrow('Jatuh tempo dari tanggal 1 sampai 28')
  expect(() => runVivovSetup(as('PETUGAS'), again)).toThrow('tidak memiliki akses')
  // The refused runs have written nothing: the first of them would have put keamanan back to
  // 50,000 and added two fees.
  expect(fees()).toEqual([['keamanan', true, [1]]])
  // The second run had an empty address and no due day, and neither wiped out what the first had
  // stored.
  expect(loadDuesSettings(db)).toMatchObject({ address: 'Jl. Melati', dueDay: 5 })
  expect(listBookCashAccounts(db).map(({ name }) => name)).toEqual(['Tunai Bendahara', 'Rekening kelompok'])
})

test('a later run moves the due day, and neither bills its new fee nor applies prices before their time', async () => {
  const { db, context } = await aGroup()
  const [keamanan, sampah] = neighbourhood.fees
  const house = { ...neighbourhood, houses: [{ block: 'A', first: 1, last: 1 }], startMonth: '2025-02' }
  // Changes prices in the catalogue alone. Members go on paying their old price until
  // `applyFeeChangeToMembers` passes the new one on.
  const setPrice = (from: string, to: string) =>
    execute(db, 'UPDATE vivov_fee_catalog SET prices_json = replace(prices_json, ?, ?)', [from, to])
  runVivovSetup(context, { ...house, fees: [keamanan] })
  setPrice('50000', '60000')
  applyFeeChangeToMembers(context, '2025-04')
  // This price of 70,000 is never applied to members and must not show up in a bill.
  setPrice('60000', '70000')
  moveClock('2025-02-05')
  issueReadyBills(context, generateDueDuesInvoices(context))
  runVivovSetup(context, { ...house, houses: [], fees: [sampah], startMonth: '2025-03', dueDay: 5 })
  moveClock('2025-04-01')
  generateDueDuesInvoices(context)
  // February was issued before the second run and keeps the 10th; March and April fall due on the
  // 5th. April has the 60,000 planned for it, and the 25,000 for sampah is in none of them.
  expect(queryAll(db, 'SELECT due_on, subtotal_idr AS total FROM bill_invoices ORDER BY period')).toEqual([
    { due_on: '2025-02-10', total: 50_000 },
    { due_on: '2025-03-05', total: 50_000 },
    { due_on: '2025-04-05', total: 60_000 },
  ])
})

test('the first set-up bills those who were there before; no form then offers a month before its fees', async () => {
  const { db, context, ask } = await aGroup()
  createMemberFromForm(context, { code: 'B-1', firstBilledMonth: '2025-01' })
  const offered = async () => [
    (await ask('setup', 'setupForm')).earliestMonth,
    (await ask('members', 'form')).earliestMonth,
  ]
  expect(await offered()).toEqual(['2025-01', undefined]) // nobody is billed yet
  runVivovSetup(context, { ...neighbourhood, houses: [], startMonth: '2025-02' })
  expect(await offered()).toEqual(['2025-01', '2025-02']) // the group as a whole can still begin now
  moveClock('2025-02-01')
  generateDueDuesInvoices(context)
  // The house was entered with January as its first month, but the set-up chose February, so
  // February's is its only bill.
  expect(queryAll(db, 'SELECT period, subtotal_idr AS total FROM bill_invoices')).toEqual([
    { period: '2025-02', total: 85_000 },
  ])
})

test('houses that a list has brought begin with the month that the first set-up chooses', async () => {
  const { context, ask } = await aGroup()
  addPastedMembers(context, 'A1 Budi', undefined, '2025-03')
  expect(await ask('setup', 'setupForm')).toMatchObject({ startMonth: '2025-03', movesAll: true })
  // Budi's house was to begin in March; the choice of January moves it forward, so it has a bill
  // at once.
  runVivovSetup(context, { ...neighbourhood, houses: [], startMonth: '2025-01' })
  expect(generateDueDuesInvoices(context)).toHaveLength(1)
})

// One house is entered on 30 December and one on 2 January. Whether January is chosen directly or
// after February, each of them should get one bill, and December none.
test.each([
  ['at once', ['2025-01']],
  ['after a later one', ['2025-02', '2025-01']],
])('so do those of lists on both sides of a month that ended, where it is chosen %s', async (_, chosen) => {
  const { context } = await aGroup()
  moveClock('2024-12-30')
  addPastedMembers(context, 'A1 Budi')
  moveClock('2025-01-02')
  addPastedMembers(context, 'A2 Ani')
  // Only the first run brings fees. The second does nothing but move the month.
  for (const [run, startMonth] of chosen.entries())
    runVivovSetup(context, {
      ...neighbourhood,
      fees: run === 0 ? neighbourhood.fees : [],
      houses: [],
      startMonth,
    })
  expect(generateDueDuesInvoices(context)).toHaveLength(2)
})

test('whoever overlooked the first month chooses another until bills are out, and nobody pays twice', async () => {
  const { db, context, ask } = await aGroup()
  moveClock('2025-01-05')
  const [fee] = neighbourhood.fees
  const input = { ...neighbourhood, fees: [fee], houses: [{ block: 'A', first: 1, last: 7 }] }
  // The ids come back in the order of the house numbers, so these names stand for A-3, A-4, A-5
  // and A-7.
  const [, , newcomers, gone, ahead, , late] = runVivovSetup(context, { ...input, startMonth: '2025-02' })
  // The last column tells until when a house has paid: A-1 until January, A-2 until February, A-3
  // not at all.
  const list = ['Kode;Nama;Lunas sampai', 'A-1;Budi;01/2025', 'A-2;Ani;02/2025', 'A-3;Edi;']
  importMembers(context, aTable(...list))
  await ask('members', 'changeMainContact', newcomers, { name: 'Joko' })
  await ask('members', 'end', gone, 'PINDAH')
  const paid = { invoiceIds: [], monthsAhead: 1, amount: 50_000, method: 'CASH', key: 'k' }
  // With a start in February, one month ahead is February, which A-5 has now paid.
  await ask('bills', 'pay', { memberId: ahead, ...paid })
  expect(await ask('bills', 'ofMonth')).toMatchObject({
    whyEmpty: 'Mulai ditagih Februari 2025. Bisa diubah di Pengaturan, "Atur kelompok".',
  })

  moveClock('2025-01-12')
  await ask('members', 'changeMainContact', late, { name: 'Tono' })
  const begin = (startMonth: string, dueDay = 10) =>
    runVivovSetup(context, { ...input, fees: [], houses: [], startMonth, dueDay })
  // A start in March would leave A-5 with a paid month that is no longer billed, so the move is
  // refused.
  expect(() => begin('2025-03')).toThrow('A-5 sudah membayar Februari 2025')
  begin('2025-01', 11)
  moveClock('2025-01-20')
  const [first] = generateDueDuesInvoices(context)
  expect(requireBillInvoice(db, first)).toMatchObject({ period: '2025-01', due_on: '2025-01-11' })
  // With this one bill issued the beginning is over. The run below asks for February, yet the
  // houses that began in January keep it.
  issueReadyBills(context, [first])
  begin('2025-02')
  moveClock('2025-04-10')
  generateDueDuesInvoices(context)
  // Gives one line for each house, with the month cut from the period ('2025-02' becomes '02') and
  // a mark where something was paid.
  const bills = queryAll<{ ofHouse: string }>(
    db,
    `SELECT m.code || ': ' || group_concat(substr(period, 6) || iif(paid_idr > 0, ' paid', ''), ', ' ORDER BY period) AS ofHouse
     FROM bill_invoices i JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE i.deleted_at IS NULL GROUP BY m.code`,
  )
  // A-1 and A-2 begin after the months that the list says are paid. A-4 has ended and has no bill.
  // A-3 changed its contact on 5 January and still begins in January; A-7 did so on 12 January and
  // begins in February.
  expect(bills.map(({ ofHouse }) => ofHouse)).toEqual([
    'A-1: 02, 03, 04',
    'A-2: 03, 04',
    'A-3: 01, 02, 03, 04',
    'A-5: 01, 02 paid, 03, 04',
    'A-6: 01, 02, 03, 04',
    'A-7: 02, 03, 04',
  ])
})

test('who only adds houses applies no price that still waits for its month', async () => {
  const { db, context } = await aGroup()
  const block = (name: string) => [{ block: name, first: 1, last: 1 }]
  const [keamanan] = neighbourhood.fees
  const input = { ...neighbourhood, fees: [keamanan], houses: block('A'), startMonth: '2025-02', dueDay: 5 }
  runVivovSetup(context, input)
  execute(db, "UPDATE vivov_fee_catalog SET prices_json = replace(prices_json, '50000', '60000')")
  runVivovSetup(context, { ...input, fees: [], houses: block('B') })
  moveClock('2025-02-01')
  generateDueDuesInvoices(context)
  // A-1 keeps the 50,000 that it was set up with, while B-1, added after the change in the
  // catalogue, starts at 60,000.
  expect(queryAll(db, 'SELECT subtotal_idr AS total FROM bill_invoices ORDER BY number')).toEqual([
    { total: 50_000 },
    { total: 60_000 },
  ])
})

test('the arisan of a group is set up without touching the group', async () => {
  const { db, context } = await aGroup()
  insertRow(db, 'locations', { id: 'arisan', name: 'Arisan', created_at: '', updated_at: '' })
  saveDuesSettings(db, { arisanGroup: { id: 'arisan' } })
  setManagedOutlet(db, 'arisan')
  // The input still lists ten houses and an address, but at the arisan's location no house is
  // made.
  expect(runVivovSetup(context, { ...neighbourhood, fees: [], dueDay: 5 })).toEqual([])
  const { arisanGroup, setUpAt, address, dueDay } = loadDuesSettings(db)
  expect(arisanGroup).toEqual({ id: 'arisan', setUpAt: expect.any(String) })
  // The group's own settings stay untouched: no time of set-up, no address, and the due day still
  // 10 instead of 5. Only the arisan's entry has been marked as set up.
  expect([setUpAt, address, dueDay]).toEqual([undefined, undefined, 10])
})
