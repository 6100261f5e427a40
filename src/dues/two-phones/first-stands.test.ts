/*
 * Gives two phones the same starting state, lets each act without hearing of the other, then syncs
 * them and compares what they hold. The setup makes the bills, proof, relief and box count before
 * the split and hands their ids to the acts, which thus meet on the same rows. For rival acts, the
 * first phone's books are read before the second acts, and are what both must show in the end. The
 * other tests let one officer take cash on both phones and follow it through her count or his
 * handover.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../billing/schedules/schedule-runs'
import { loadOwnShift } from '../../cash/own-shift'
import { closeOwnShift } from '../../cash/shift-close'
import { insertRow, queryAll } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { runVivovSetup } from '../../setup/first-setup'
import { boxes } from '../../shared/labels/cashbook'
import { anArisan } from '../../testing/arisan'
import { sharedRows, together, twoPhones } from '../../testing/connected'
import { aGroup, moveClock } from '../../testing/group'
import { aLinkRequest } from '../../testing/link-requests'
import { issueReadyBills } from '../bills/issue-bills'
import { payMemberInvoices } from '../bills/pay-member-invoices'
import { correctBoxCount, listBoxCounts, saveBoxCount } from '../cashbook/boxes/box-counts'
import { loadCollectorsCash } from '../cashbook/collectors/cash-holders'
import { cashInHand, handOverCash } from '../cashbook/collectors/collector-cash'
import { acceptLinkProof } from '../community/links/review'
import { approveVivovRelief, rejectVivovRelief } from '../community/reliefs/decide-relief'
import { requestVivovRelief } from '../community/reliefs/request-relief'
import { computeVivovBalances } from '../ledger/balances'
import { loadVivovMembers } from '../members/members'

/**
 * An act must do its work synchronously: the test drops what it returns, so a promise would not be
 * awaited before the sync.
 */
type Act = (phone: ServiceContext, ids: Awaited<ReturnType<typeof twoOfflinePhones>>['ids']) => unknown

const pair = { counter: 'Ani', witness: 'Budi' }

/** A-1 owes 50,000 for each of two months, has sent a proof for both and asks for relief. A box held 100,000. */
async function twoOfflinePhones() {
  const group = await aGroup()
  const { context, db } = group
  const fees = [{ code: 'kas', prices: { DIHUNI: 50_000 } }]
  const houses = [{ block: 'A', first: 1, last: 3 }]
  runVivovSetup(context, { address: '', area: '', fees, houses, startMonth: '2025-01' })
  const members = loadVivovMembers(db).map(({ id }) => id)
  // Each run's first bill is kept, so bills[0] is January's and bills[1] February's. The clock is
  // left on 10 February, from which the tests go on.
  const bills = ['2025-01-10', '2025-02-10'].map(day => {
    moveClock(day)
    return issueReadyBills(context, generateDueDuesInvoices(context))[0]
  })
  const memberId = members[0]
  insertRow(db, 'vivov_link_requests', aLinkRequest('proof', { invoiceIds: bills }, { member_id: memberId }))
  const count = { ...pair, requestKey: 'form', box: boxes[0].code, sheets: { 100000: 1 } }
  const relief = requestVivovRelief(context, {
    memberId,
    feeCode: 'kas',
    form: 'AMOUNT',
    amount: 5000,
    reason: 'sakit',
  })
  const ids = { members, bills, relief, box: saveBoxCount(context, count) }
  // Splits the group last, because the second phone uses these ids with no sync in between.
  return { ...(await twoPhones(group)), ids }
}

/**
 * Puts sums beside the rows behind them, so that an act merged by half shows up somewhere. Without
 * an own shift, inShift is undefined, and two phones that both lack one still compare as equal.
 */
const booksOf = (phone: ServiceContext) => ({
  ...computeVivovBalances(phone.db),
  boxCounts: listBoxCounts(phone.db),
  inShift: loadOwnShift(phone)?.expectedCash,
  rows: [
    'SELECT counted_cash, cash_diff FROM shifts',
    'SELECT number FROM expenses',
    'SELECT id, status, paid_idr FROM bill_invoices ORDER BY id',
    'SELECT payload_json FROM vivov_link_requests',
    'SELECT status FROM vivov_reliefs',
    'SELECT member_id, second_member_id FROM vivov_arisan_slots ORDER BY no',
  ].map(sql => queryAll(phone.db, sql)),
})

/**
 * Amounts are new totals of the count, not steps: 130,000 and then 140,000 raise the box from
 * 100,000 twice, by 30,000 and by 10,000.
 */
const correctTo =
  (...amounts: number[]): Act =>
  (phone, { box }) =>
    amounts.map(amount => correctBoxCount(phone, box, { ...pair, amount, reason: 'salah hitung' }))

const payInCash = (phone: ServiceContext, bill: string) =>
  payMemberInvoices(phone, { invoiceIds: [bill], amount: 50_000, method: 'CASH', key: bill })

// Each row names the act of the first phone, then that of the second. In the proof row the first
// phone has already taken 50,000 for January, so the proof of 100,000 exceeds what is still owed
// by 50,000; the second phone sees both bills as unpaid.
test.each<[string, Act, Act]>([
  ['correct a box to the same sum', correctTo(80_000), correctTo(80_000)],
  ['correct a box down, and twice up', correctTo(80_000), correctTo(130_000, 140_000)],
  ['correct a box up, and up and down', correctTo(130_000), correctTo(120_000, 90_000)],
  [
    'accept a proof, of whose bills only one knows the first as paid',
    (phone, { bills }) => [payInCash(phone, bills[0]), acceptLinkProof(phone, 'proof', 100_000)],
    phone => acceptLinkProof(phone, 'proof', 100_000),
  ],
  [
    'find other sums in a shift',
    phone => closeOwnShift(phone, 95_000, '', 'REAL'),
    phone => closeOwnShift(phone, 90_000, '', 'REAL'),
  ],
  [
    'approve and reject a relief',
    (phone, { relief }) => approveVivovRelief(phone, relief),
    (phone, { relief }) => rejectVivovRelief(phone, relief, 'tidak perlu'),
  ],
  [
    'type an arisan with other shares',
    (phone, { members }) => anArisan(phone, members.slice(0, 2)),
    (phone, { members: [x, y, z] }) => anArisan(phone, [], { slots: [[z, x], [y]] }),
  ],
])('two offline phones %s: the first stands whole', async (_, first, second) => {
  const { a, b, ids } = await twoOfflinePhones()
  first(a.context, ids)
  // Has to be read before the sync, while these books hold the first act alone.
  const alone = booksOf(a.context)
  moveClock('2025-02-10T10:00')
  second(b.context, ids)
  await together(a, b)
  expect(booksOf(b.context)).toEqual(alone)
  // Equal books could still hide rows that differ, so the shared rows are compared as well.
  expect(sharedRows(b.db)).toEqual(sharedRows(a.db))
})

test('an officer who took cash on two phones has one box: her count books none of it again', async () => {
  const { a, b, ids } = await twoOfflinePhones()
  closeOwnShift(a.context, 100_000)
  await together(a, b)
  for (const [index, { context }] of [a, b].entries()) payInCash(context, ids.bills[index])
  await together(a, b)
  // The box holds the 100,000 counted before and 50,000 from each phone. Both closings state that
  // whole 200,000; if one compared it with a part of the cash, the total would move away from
  // 200,000.
  for (const _shift of [1, 2]) closeOwnShift(a.context, 200_000)
  expect(computeVivovBalances(a.db).total).toBe(200_000)
})

// The last column lists the shifts by opening time. The later shift is filled first: 30,000 goes
// to it and leaves 0 for the earlier one, while 105,000 gives it its 50,000 and leaves 55,000.
test.each([
  ['all of it', 100_000, [50_000, 50_000]],
  ['too much', 105_000, [55_000, 50_000]],
  ['less than one phone took', 30_000, [0, 30_000]],
])('a collector who took cash on two phones hands over %s at once', async (_, counted, inShifts) => {
  const { a, b, ids } = await twoOfflinePhones()
  const joko = a.as('PETUGAS', 'Joko')
  await together(a, b)
  // Read before the payments, so that the rise at the end is the counted sum itself, with any
  // surplus or shortage in it.
  const before = computeVivovBalances(a.db).total
  payInCash(joko, ids.bills[0])
  moveClock('2025-02-11T10:00')
  payInCash({ ...b.context, user: joko.user }, ids.bills[1])
  await together(a, b)
  // Four days after the first payment and three after the second: the warning has to reckon from
  // the older one.
  moveClock('2025-02-14T10:00')
  // Must be asked before the handover, after which the list of collectors with cash is empty.
  const told = [cashInHand(joko)?.paymentCount, loadCollectorsCash(a.context)[0].warning]

  handOverCash(joko, counted, '', 'REAL')
  await together(a, b)
  expect(computeVivovBalances(b.db).total - before).toBe(counted)
  expect(told).toEqual([2, 'Joko belum setor tunai Rp100.000 selama 4 hari.'])
  expect(loadCollectorsCash(b.context)).toEqual([])
  const shifts = 'SELECT counted_cash FROM shifts WHERE user_id = ? ORDER BY opened_at'
  expect(queryAll(b.db, shifts, [joko.user.id]).map(shift => shift.counted_cash)).toEqual(inShifts)
})
