/*
 * Follows cash from a collector's round to the treasurer: what he is to collect, what he carries,
 * how he hands it over, and when others are warned or told about it. The tests run the real
 * services on a test group and move its clock by hand. Cash gets into a shift in two ways, by
 * paying bills or by a bare cash movement, and the choice matters wherever the days without a
 * handover are counted.
 */
import { beforeEach, expect, test } from 'vitest'
import { cancelBillPayment } from '../../../billing/cancel-payment'
import { issueReadyInvoices } from '../../../billing/issue-invoices'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { recordCashMovement } from '../../../cash/shift-cash'
import { execute, queryAll } from '../../../core/database'
import type { ServiceContext } from '../../../core/service-context'
import { loadVoidForm } from '../../../sales/answers/correction-forms'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { setUpPricedHouses } from '../../../testing/priced-houses'
import { loadBillDetail } from '../../bills/answers/bill-detail'
import { payMemberInvoices } from '../../bills/pay-member-invoices'
import { computeVivovBalances } from '../../ledger/balances'
import { postIncomeSale } from '../income-sale'
import { loadCollectorsCash } from './cash-holders'
import { cashInHand, handOverCash } from './collector-cash'
import { listCollectors, setCollectorBlocks } from './collectors'
import { loadCollectRound } from './houses-to-collect'

let group: TestGroup
let joko: ServiceContext
beforeEach(async () => {
  // A new group for each test, so no shift or payment of one test weighs on the sums of the next.
  group = await aGroup()
  joko = group.as('PETUGAS', 'Joko')
})

/** Each house owes 50.000. */
function billsOf(houses: { block: string; first: number; last: number }[]): string[] {
  // The tests pick bills by their place in the returned list, so the order of the houses given
  // here matters.
  const { context } = group
  setUpPricedHouses(context, houses)
  return issueReadyInvoices(context, generateDueDuesInvoices(context))
}

/** Cash that an officer takes at this moment. */
function takeCash(officer: ServiceContext, amount: number) {
  // The shift comes first, because the cash is recorded in it. No sale stands behind this money,
  // so `carriesCashSince` finds no payment and the warning counts from the opening of the shift.
  openDuesAutoShift(officer)
  recordCashMovement(officer, { type: 'IN', amount, reason: 'iuran' })
}

const blocksOfJoko = () => listCollectors(group.db).find(({ name }) => name === 'Joko')!.blocks

test('a collector goes round the own blocks, first to those who owe, and holds what they pay', () => {
  const { context } = group
  const [a9] = billsOf([
    { block: 'A', first: 9, last: 11 },
    { block: 'B', first: 1, last: 1 },
  ])
  // Given in lower case, yet the round answers with `A`. The house in block B stays out of it: two
  // unpaid houses of 50,000 make 100,000.
  setCollectorBlocks(context, joko.user.id, ['a'])
  payMemberInvoices(joko, { invoiceIds: [a9], amount: 50_000, method: 'CASH', key: 'k' })

  const round = loadCollectRound(joko, '')
  expect(round).toMatchObject({ blocks: ['A'], unpaidCount: 2, unpaidTotal: 100_000 })
  // Swaps a non-breaking space for a plain one, so the expected lines can be typed normally.
  const read = ({ houses }: typeof round) =>
    houses.map(({ code, standingText }) => `${code} ${standingText}`.replace('\u00a0', ' '))
  expect(read(round)).toEqual([
    'A-10 Belum bayar Rp50.000 (1 tagihan)',
    'A-11 Belum bayar Rp50.000 (1 tagihan)',
    'A-9 Lunas',
  ])
  // The spaces around a search and its case don't count, and words that aren't part of a house
  // code can match too.
  const found = (search: string) => loadCollectRound(joko, search).houses.map(({ code }) => code)
  expect(found(' a-1')).toEqual(['A-10', 'A-11'])
  expect(found('belum diisi')).toHaveLength(3)
  expect(cashInHand(joko)).toMatchObject({ amountIdr: 50_000, paymentCount: 1 })

  // February's bills are generated but not issued. A-9 has paid January, so it reads as not yet
  // billed until it pays a month ahead.
  moveClock('2025-02-03')
  generateDueDuesInvoices(context)
  const next = loadCollectRound(joko, '')
  expect(next.waitingBills).toBe('Tagihan Februari 2025 belum terbit.')
  // Old debts are asked for, whatever is still to come.
  expect(read(next)).toEqual([
    'A-10 Belum bayar Rp50.000 (1 tagihan)',
    'A-11 Belum bayar Rp50.000 (1 tagihan)',
    'A-9 Belum ditagih',
  ])
  const ahead = { memberId: next.houses[2].memberId, invoiceIds: [], monthsAhead: 1 }
  payMemberInvoices(joko, { ...ahead, amount: 50_000, method: 'CASH', key: 'ahead' })
  expect(read(loadCollectRound(joko, ''))[2]).toBe('A-9 Lunas')
})

test('cash that is handed over leaves the collector, and what is missing goes into the books', () => {
  takeCash(joko, 150_000)
  // Refused before the transaction begins, so the 150,000 is still there for the next call.
  expect(() => handOverCash(joko, -1)).toThrow('Uang dihitung tidak boleh negatif')
  // The cause `REAL` closes the shift with the shortage: 140,000 counted against 150,000 expected
  // gives -10,000, booked as OUT on the account.
  expect(handOverCash(joko, 140_000, ' ditukar receh ', 'REAL')).toMatchObject({
    expected_cash: 150_000,
    cash_diff: -10_000,
    note: 'Dibuka otomatis\nSetor ke bendahara\nditukar receh',
  })
  const differences = queryAll(
    group.db,
    "SELECT direction, amount, note FROM account_transactions WHERE ref_type = 'shift_close'",
  )
  const note = expect.stringMatching(/^Selisih setoran .* \(kurang\)$/)
  expect(differences).toEqual([{ direction: 'OUT', amount: 10_000, note }])
  // No open shift is left, so even a handover of 0 is refused.
  expect(cashInHand(joko)).toBeUndefined()
  expect(() => handOverCash(joko, 0)).toThrow('Tidak ada tunai yang dipegang')
})

test('a collector hands over in two parts, and only what is missing in the end is lost', () => {
  takeCash(joko, 150_000)
  // A shortage needs a cause. With `ELSEWHERE` the missing cash is still in his hands, so the
  // shift stays open, but giving nothing at all is refused.
  expect(() => handOverCash(joko, 100_000)).toThrow('Pilih dulu sebab selisih setoran')
  expect(() => handOverCash(joko, 0, '', 'ELSEWHERE')).toThrow('Belum ada uang yang disetor')
  handOverCash(joko, 100_000, 'sisanya besok', 'ELSEWHERE')
  // The part handed over lowers the amount but not `paymentCount`, which counts money that came
  // in.
  expect(cashInHand(joko)).toMatchObject({ amountIdr: 50_000, paymentCount: 1, givenOut: 100_000 })
  takeCash(joko, 20_000)
  // He owes 50,000 + 20,000 = 70,000 and gives 65,000, so 5,000 is lost.
  expect(handOverCash(joko, 65_000, '', 'REAL')).toMatchObject({ status: 'CLOSED', cash_diff: -5000 })
  // The two handovers, 100,000 and 65,000.
  expect(computeVivovBalances(group.db).total).toBe(165_000)
})

test('the treasurer sees who holds cash, and is warned after three days', () => {
  const { context, as, db } = group
  // Days are counted in the group's zone: from 1 to 3 January makes two, so no warning yet.
  // Counted in UTC it would be three.
  moveClock('2025-01-01T06:00') // still the day before in UTC
  takeCash(joko, 150_000)
  moveClock('2025-01-03T23:00')
  const other = as('PETUGAS', 'Joko Susilo')
  takeCash(other, 20_000)
  takeCash(context, 5_000)
  // Two collectors with one name: their cash must be told apart by user id, and the warnings below
  // are keyed by amount for the same reason.
  execute(db, "UPDATE users SET name = 'Joko' WHERE id = ?", [other.user.id])
  const warnings = () =>
    Object.fromEntries(loadCollectorsCash(context).map(({ amountIdr, warning }) => [amountIdr, warning]))
  expect(warnings()).toEqual({ 150000: undefined, 20000: undefined })
  // Less than 72 hours have passed since the cash was taken, but calendar days count, and 1 to 4
  // January makes three.
  moveClock('2025-01-04T05:00')
  expect(warnings()).toEqual({
    150000: 'Joko belum setor tunai Rp150.000 selama 3 hari.',
    20000: undefined,
  })
  // A collector doesn't see the takings, so he gets an empty list, even about himself.
  expect(loadCollectorsCash(joko)).toEqual([])
  expect(loadCollectorsCash(as('SUPERVISOR'))).toHaveLength(2) // the treasurer's box is no collector's
})

test('the days without a handover begin with the last one, or with the first payment that stands', () => {
  const { context } = group
  const [a1, a2, a3] = billsOf([{ block: 'A', first: 1, last: 3 }])
  const take = (bill: string, amount = 50_000) =>
    payMemberInvoices(joko, { invoiceIds: [bill], amount, method: 'CASH', key: bill })[0].paymentId
  const warning = () => loadCollectorsCash(context)[0].warning
  // The cancelled payment opened the shift but no longer stands. If it counted, ten days would
  // have passed by 20 January and the warning would show.
  cancelBillPayment(context, take(a1), 'salah catat')
  moveClock('2025-01-20')
  take(a2)
  expect(warning()).toBeUndefined()
  moveClock('2025-02-12')
  // Cash that leaves a shift through a cancellation isn't a handover, so the count still runs from
  // 20 January: 23 days to 12 February.
  cancelBillPayment(context, take(a3, 70_000), 'salah catat') // more than was owed leaves his shift by itself
  expect(warning()).toContain('selama 23 hari')
  // A partial handover starts the count again. He keeps 30,000 of the 50,000, and three days later
  // the warning names that rest.
  handOverCash(joko, 20_000, '', 'ELSEWHERE')
  expect(warning()).toBeUndefined()
  moveClock('2025-02-15')
  expect(warning()).toBe('Joko belum setor tunai Rp30.000 selama 3 hari.')
})

test('who cancels what a collector still carries is told to let him note the right house', () => {
  const { context } = group
  const [a1, a2, a3, a4] = billsOf([{ block: 'A', first: 1, last: 4 }])
  const pay = (officer: ServiceContext, bill: string, amount = 50_000, key = bill) =>
    payMemberInvoices(officer, { invoiceIds: [bill], amount, method: 'CASH', key })
  const noteFor = (bill: string, officer = context) => loadBillDetail(officer, bill).payments[0].carriedNote
  const note =
    'Uangnya masih dipegang Joko. Salah rumah? Minta Joko mencatat rumah yang benar, supaya setorannya pas.'
  pay(joko, a1)
  pay(joko, a2)
  pay(context, a3)
  // The third payment was taken by an officer who isn't a collector, so there is nobody to send
  // the user to.
  expect([a1, a2, a3].map(bill => noteFor(bill))).toEqual([note, note, undefined])
  // Joko needs no advice to ask himself.
  expect(noteFor(a1, joko)).toBeUndefined()

  // He keeps 50,000 of 100,000, just enough for the payment of 50,000. The next 10,000 leaves
  // 40,000, too little, and the note goes.
  handOverCash(joko, 50_000, '', 'ELSEWHERE')
  expect(noteFor(a1)).toBe(note)
  handOverCash(joko, 10_000, '', 'ELSEWHERE')
  expect(noteFor(a1)).toBeUndefined()
  // Exactly what he owes, so no cause is needed and the shift closes. The bill paid afterwards
  // falls in a new shift, while the first one no longer counts as carried.
  handOverCash(joko, 40_000)
  pay(joko, a4, 20_000)
  expect([a1, a4].map(bill => noteFor(bill))).toEqual([undefined, note])
  // He now holds 40,000, enough for either payment of 20,000, so it isn't the amount that silences
  // the note here.
  pay(joko, a4, 20_000, 'noted twice?')
  expect(noteFor(a4)).toBeUndefined()
  // The note isn't tied to bills: income without one gets it on the void form too.
  const line = { key: 'gift', sku: 'GIFT', text: 'Sumbangan' }
  const gift = { idempotencyKey: 'a gift', line, detail: null, amount: 10_000, method: 'CASH' }
  expect(loadVoidForm(context, postIncomeSale(joko, gift)).carriedNote).toBe(note)
})

test('the owner gives blocks to a collector, and takes them away', () => {
  const { context, db } = group
  const give = (blocks: string[]) => setCollectorBlocks(context, joko.user.id, blocks)
  // Blocks are trimmed, put in upper case and freed of blanks and duplicates, then sorted by
  // number, so B2 comes before B10.
  give([' b10 ', 'B2', 'b2', ' '])
  expect(blocksOfJoko()).toEqual(['B2', 'B10'])
  give([])
  expect(blocksOfJoko()).toEqual([])
  // Two calls leave one row at version 2: taking the blocks away changes the row instead of
  // deleting it.
  expect(queryAll(db, 'SELECT version, from_on FROM vivov_officers')).toEqual([
    { version: 2, from_on: '2025-01-10' },
  ])

  // An end date on the row doesn't keep newly given blocks from showing.
  execute(db, "UPDATE vivov_officers SET to_on = '2025-01-31'")
  give(['C'])
  expect(blocksOfJoko()).toEqual(['C'])

  // In turn: a caller who isn't the owner, a target who is no collector, and a user who doesn't
  // exist.
  const refusals = [
    [joko, joko.user.id, 'Hanya pemilik akun yang mengatur blok penagih'],
    [context, context.user.id, 'Blok tugas hanya untuk penagih'],
    [context, 'nobody', 'Pengurus tidak ditemukan'],
  ] as const
  for (const [by, userId, message] of refusals)
    expect(() => setCollectorBlocks(by, userId, ['A'])).toThrow(message)
})
