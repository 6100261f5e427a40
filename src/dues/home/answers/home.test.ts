/*
 * Tests the home's figures through the same 'home' page that a screen asks for. Each test starts
 * with a group of its own, moves the clock, and issues and pays bills through the services before
 * it reads the answer. The signed-in officer is whoever group.env.session holds, so a test changes
 * the role by replacing it.
 */
import { beforeEach, expect, test } from 'vitest'
import { roleIdOf } from '../../../access/testing'
import { issueReadyInvoices } from '../../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { openShift } from '../../../cash/shifts'
import { insertRow, updateRows } from '../../../core/database'
import { inBooksOf } from '../../../core/device-location'
import { listPeriodBills } from '../../bills/kit-invoices'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { quoteMemberPrepay } from '../../bills/prepayment'
// Loading every feature takes long on a busy machine: it must not count as a test's time.
import '../../../doors'
import { runVivovSetup } from '../../../setup/first-setup'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { createArisanGroup } from '../../arisan/arisan-group'
import { publishClosing } from '../../closings/closing-steps'
import { upsertVivovClosing } from '../../closings/closings'
import { loadVivovMembers } from '../../members/members'
import { createMemberFromForm } from '../../members/save-member'

let group: TestGroup

beforeEach(async () => {
  group = await aGroup()
})

/**
 * Asks anew at each call, so that the answer follows the clock, the session and the rows of that
 * moment. It is not for a collector's session, whose home has no figures.
 */
const figures = async () => (await group.ask('home', 'page')).figures!

/** Ten houses that pay 50,000 a month, from February 2025 on. */
function setUpHouses(): void {
  runVivovSetup(group.context, {
    address: '',
    area: '',
    fees: [{ code: 'keamanan', prices: { DIHUNI: 50_000 } }],
    houses: [{ block: 'A', first: 1, last: 10 }],
    startMonth: '2025-02',
  })
}

/**
 * Drafts come first: generateDueDuesInvoices gives the ids that issueReadyInvoices takes. The
 * issued ids come back, for the tests to pay.
 */
const issueBills = () => issueReadyInvoices(group.context, generateDueDuesInvoices(group.context))

test('a new group is asked to set itself up and shows no figures', async () => {
  expect(await figures()).toMatchObject({ isSetUp: false, activeMembers: 0 })
  // Money is left out until the set-up is done, even for an officer who may see it. Afterwards the
  // total is there as 0.
  expect(await figures()).not.toHaveProperty('money.balances')
  setUpHouses()
  expect(await figures()).toMatchObject({
    isSetUp: true,
    activeMembers: 10,
    money: { balances: { total: 0 } },
  })
})

test('the figures follow the month from its drafts to those who owe for long', async () => {
  setUpHouses()
  moveClock('2025-02-01')
  generateDueDuesInvoices(group.context)
  // Drafts count as ready but are not owed yet, so the open figures stay at 0 until the bills are
  // issued.
  expect((await figures()).bills).toEqual({
    ready: 10,
    forgotten: undefined,
    dueToday: 0,
    openCount: 0,
    openAmount: 0,
  })

  const [paid, partly] = issueBills()
  const pay = (id: string, amount: number) =>
    payMemberInvoices(group.context, { invoiceIds: [id], amount, method: 'CASH', key: id })
  pay(paid, 50_000)
  pay(partly, 20_000)
  moveClock('2025-02-15')
  // Ten houses owe 500,000; 50,000 and 20,000 are paid, which leaves 430,000 open and 70,000 in
  // the balances. The house that paid a part still counts among the nine open ones.
  expect(await figures()).toMatchObject({
    houses: { paid: 1, billable: 10 },
    bills: { ready: 0, dueToday: 9, openCount: 9, openAmount: 430_000 },
    money: { balances: { total: 70_000 } },
    longUnpaid: 0,
  })

  moveClock('2025-04-01')
  issueBills()
  // The house that paid February in full is not among the nine, although it gets newer bills here
  // too.
  expect(await figures()).toMatchObject({ longUnpaid: 9, money: { closingDue: '2025-03' } })
})

test('months that nobody issued are mentioned until they are', async () => {
  setUpHouses()
  moveClock('2025-04-20')
  generateDueDuesInvoices(group.context)
  const waiting = async () => {
    const { ready, forgotten } = (await figures()).bills!
    return [ready, forgotten]
  }
  const issueMonth = (month: string) =>
    issueReadyInvoices(
      group.context,
      listPeriodBills(group.context, month).map(({ id }) => id),
    )
  // Ten houses over three months: April's drafts are the ten that are ready, those of February and
  // March the 20 forgotten ones. The month named is the earliest.
  expect(await waiting()).toEqual([10, { count: 20, month: '2025-02' }])
  // March is left out on purpose, so that the month named moves on from February to March.
  for (const month of ['2025-04', '2025-02']) issueMonth(month)
  expect(await waiting()).toEqual([0, { count: 10, month: '2025-03' }])
  issueMonth('2025-03')
  expect(await waiting()).toEqual([0, undefined])
})

test('a month without play is named and can be paid before its report is out, and neither afterwards', async () => {
  setUpHouses()
  moveClock('2025-04-01')
  const named = async (month: string) => (await group.ask('closings', 'page', month)).shown?.forgottenBills
  const onHome = async () => (await figures()).bills!.forgotten
  const bill = () => generateDueDuesInvoices(group.context)
  const [{ id: house }] = loadVivovMembers(group.db)
  // The month that a payment for one month ahead would cover. A forgotten month comes first while
  // its report is not out; once March's is published, the quote moves on to April.
  const paidAhead = () => quoteMemberPrepay(group.context, house, 1).periods.map(({ period }) => period)
  bill()
  // A closing names the forgotten bills up to its own month: ten for February, twenty for March.
  expect(await named('2025-02')).toEqual({ count: 10, month: '2025-02' })
  expect(await named('2025-03')).toEqual({ count: 20, month: '2025-02' })
  // Its reports say nothing of the main group's months.
  inBooksOf(group.db, createArisanGroup(group.context, 'Arisan PKK'), () =>
    publishClosing(group.context, '2025-03'),
  )
  expect(await onHome()).toEqual({ count: 20, month: '2025-02' })
  publishClosing(group.context, '2025-02')
  expect(await onHome()).toEqual({ count: 10, month: '2025-03' })
  createMemberFromForm(group.context, { code: 'B-1', firstBilledMonth: '2025-02' })
  bill()
  // The new house gets drafts for February and March, which join the ten of March: 10 + 2 = 12.
  // February is named again, although its report is out.
  expect(await onHome()).toEqual({ count: 12, month: '2025-02' })
  expect(paidAhead()).toEqual(['2025-03']) // until the next due day
  publishClosing(group.context, '2025-03')
  expect(await onHome()).toBeUndefined()
  expect(paidAhead()).toEqual(['2025-04'])
})

test.each([
  [{ sentAt: 'now' }, 'Menunggu diperiksa Ketua'],
  [{ sentAt: null, fixNote: 'Nota ronda belum ada' }, 'Ketua minta perbaiki'],
  [{ isRecalled: true }, 'Laporan ditarik kembali. Hitung kas dan terbitkan lagi.'],
  [{ actual: {} }, undefined],
])('a closing that was begun, %j, is not merely "ready"', async (work, news) => {
  setUpHouses()
  moveClock('2025-02-01')
  const [bill] = issueBills()
  payMemberInvoices(group.context, { invoiceIds: [bill], amount: 50_000, method: 'CASH', key: 'one' })
  moveClock('2025-03-01')
  upsertVivovClosing(group.db, '2025-02', { status: 'DRAF', actual_json: JSON.stringify(work) })
  // The news tells whether the closing was sent, sent back with a note or recalled. A count that
  // was merely begun has none.
  expect((await figures()).money).toMatchObject({ closingDue: '2025-02', closingNews: news })
})

test('each officer sees what waits for them', async () => {
  setUpHouses()
  upsertVivovClosing(group.db, '2025-01', {
    status: 'DRAF',
    actual_json: JSON.stringify({ sentAt: 'now', sentBy: group.as('CASHIER').user.id }),
  })
  // The officer of the first session is asked to check, the cashier who sent the closing is not.
  // The PELAYAN gets neither bills nor money, and the PETUGAS, a collector, no figures at all.
  expect((await figures()).money?.closingsToCheck).toEqual(['2025-01'])
  group.env.session = group.as('CASHIER').user
  expect((await figures()).money?.closingsToCheck).toEqual([])
  group.env.session = group.as('PELAYAN').user
  const { bills, money } = await figures()
  expect([bills, money]).toEqual([undefined, undefined])
  group.env.session = group.as('PETUGAS').user
  expect(await group.ask('home', 'page')).toMatchObject({ roleLabel: 'Penagih', figures: undefined })
})

test('an officer whose new role keeps no shifts still finds the way to hand over his cash', async () => {
  const { user } = group.as('PETUGAS', 'Joko')
  openShift({ ...group.context, user }, 0)
  updateRows(group.db, 'users', { role_id: roleIdOf(group.db, 'PELAYAN') }, 'id = ?', [user.id])
  group.env.session = group.as('PELAYAN', 'Joko').user
  // The shift stays open when the role changes. It was opened with 0, and that counts too: the
  // home asks whether there is cash in hand at all, not how much.
  expect((await figures()).carriesOldCash).toBe(true)
  await group.ask('cashbook', 'handOver', 0)
  expect((await figures()).carriesOldCash).toBe(false)
})

test('reliefs are announced before they end, without the name for whoever may not see it', async () => {
  setUpHouses()
  const [{ id: member_id }] = loadVivovMembers(group.db)
  for (const until_period of ['2024-12', '2025-01', '2025-02', '2025-03', null])
    insertRow(group.db, 'vivov_reliefs', {
      id: String(until_period),
      member_id,
      fee_code: 'keamanan',
      mode: 'FREE',
      reason: 'Sakit',
      status: 'DISETUJUI',
      until_period,
      created_at: String(until_period),
      updated_at: '',
    })
  const texts = async () => (await figures()).endingReliefs.map(({ text }) => text)
  // Only the ends in January and February 2025 are announced: December is over, March is too far
  // off, and null has no end.
  expect(await texts()).toEqual([
    'Keringanan Warga A-1 berakhir Februari. Perpanjang?',
    'Keringanan Warga A-1 berakhir Januari. Perpanjang?',
  ])
  group.env.session = group.as('PELAYAN').user
  // The house code A-1 stands in for the name 'Warga A-1'.
  expect((await texts())[0]).toBe('Keringanan A-1 berakhir Februari. Perpanjang?')
})
