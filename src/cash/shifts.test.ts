/*
 * Tests the life of a shift against a real set of tables: opening, cash in and out, the summary,
 * the count at the close, and the automatic shifts that open and renew themselves. Each test
 * starts with a fresh group and its owner. Sales, refunds and debt payments are inserted as bare
 * rows, so they show up in the summary but write nothing to the cash book; what accountRows finds
 * there comes from the cash movements and the close.
 */
import { beforeEach, expect, test } from 'vitest'
import { insertRow, queryAll, queryOne, updateRows } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { putSetting } from '../core/settings'
import { saveDuesSettings } from '../group/settings'
import { aGroup, moveClock, type TestGroup } from '../testing/group'
import { openDuesAutoShift } from './auto-shifts'
import { loadOwnShift } from './own-shift'
import { recordCashMovement } from './shift-cash'
import { closeOwnShift } from './shift-close'
import { dailyDrawerMarker, findOpenStaffShift, insertOpenShift, openShift, requireOpenShift } from './shifts'

let group: TestGroup
let owner: ServiceContext
beforeEach(async () => {
  group = await aGroup()
  owner = group.context
})

const shifts = () =>
  queryAll(group.db, 'SELECT status, opening_cash, expected_cash, counted_cash, cash_diff, note FROM shifts')

/**
 * In the order of booking, which the comparisons below rely on.
 */
const accountRows = () =>
  queryAll(
    group.db,
    'SELECT a.type, t.direction, t.amount, t.category, t.note FROM account_transactions t JOIN cash_accounts a ON a.id = t.account_id ORDER BY t.rowid',
  )

/** A sale of the open shift, paid with these amounts; what is too much went back in cash. */
function sell(total: number, payments: Record<string, number>, status = 'COMPLETED') {
  const { db } = group
  // Has to reach at least the total, or the change below would turn negative.
  const paid = Object.values(payments).reduce((sum, amount) => sum + amount, 0)
  // Numbered by the sales already there, so the first one in a test is sale-0, the id that the
  // refunds further down refer to.
  const id = `sale-${queryOne<{ n: number }>(db, 'SELECT count(*) AS n FROM sales')!.n}`
  const at = '2025-01-10T02:30:00.000Z'
  const stamps = { at, created_at: at, updated_at: at }
  // Tied to the owner's open shift, so a shift must be open before anything is sold.
  insertRow(db, 'sales', {
    ...stamps,
    id,
    number: id,
    status,
    shift_id: requireOpenShift(owner).id,
    grand_total: total,
    change_amount: paid - total,
  })
  for (const [method, amount] of Object.entries(payments))
    insertRow(db, 'payments', { id: `${id}-${method}`, sale_id: id, at, method, amount, created_at: at })
}

test('a shift opened by hand is counted, and what is missing leaves the drawer', () => {
  // The blank note is stored as null, so the note after the close is the closing one alone,
  // without an empty line before it.
  const { number } = openShift(owner, 100_000, '  ')
  sell(45_000, { CASH: 50_000 })
  // The sale's rows alone put nothing on the drawer's account.
  updateRows(group.db, 'cash_accounts', { opening_balance: 45_000 }, "type = 'CASH_DRAWER'", [])
  const takeOut = (amount: number) => recordCashMovement(owner, { type: 'OUT', amount, reason: ' satpam ' })
  takeOut(20_000)
  // The drawer holds 100,000 + 45,000 - 20,000 = 125,000 by now, so this is one rupiah too much.
  expect(() => takeOut(125_001)).toThrow('Nominal kas keluar melebihi saldo kas di laci')

  expect(closeOwnShift(owner, 120_000, ' kembalian salah ', 'REAL')).toMatchObject({
    status: 'CLOSED',
    expected_cash: 125_000,
    counted_cash: 120_000,
    cash_diff: -5_000,
    note: 'kembalian salah',
  })
  // The withdrawal and the missing 5,000 are two separate bookings, and the refused withdrawal
  // left none.
  expect(accountRows()).toEqual([
    { type: 'CASH_DRAWER', direction: 'OUT', amount: 20_000, category: 'CASH_OUT', note: 'satpam' },
    {
      type: 'CASH_DRAWER',
      direction: 'OUT',
      amount: 5_000,
      category: 'OTHER_OUT',
      note: `Selisih kas ${number} (kurang)`,
    },
  ])
  // A count of 0 is valid in itself; it fails because the shift is no longer open.
  expect(() => closeOwnShift(owner, 0)).toThrow('Tidak ada shift yang terbuka')
})

test('all of the drawer can be taken out, any amount comes in, and a right count books nothing', () => {
  openShift(owner, 7_000, 'pagi')
  recordCashMovement(owner, { type: 'OUT', amount: 7_000, reason: 'ke bank' })
  recordCashMovement(owner, { type: 'IN', amount: 1_000_000, reason: 'dari bank' })
  // 7,000 - 7,000 + 1,000,000 matches the count, and the closing note goes on a line of its own
  // below the opening one.
  expect(closeOwnShift(owner, 1_000_000, 'sore')).toMatchObject({ cash_diff: 0, note: 'pagi\nsore' })
  // The two movements; a difference of 0 adds no third row.
  expect(accountRows()).toHaveLength(2)
})

test('the summary tells cash from the rest', () => {
  openShift(owner, 0)
  // Paid 80,000 for 50,000, so 30,000 goes back and 20,000 of the cash stays.
  sell(50_000, { TRANSFER: 30_000, CASH: 50_000 })
  // Its 9,000 shows up among the voided sales and in none of the payment figures.
  sell(9_000, { CASH: 9_000 }, 'VOIDED')
  const { db } = group
  const shift = findOpenStaffShift(owner)!
  const refund = { sale_id: 'sale-0', at: 'x', created_at: 'x', shift_id: shift.id }
  insertRow(db, 'refunds', {
    ...refund,
    id: 'r1',
    number: 'r1',
    method: 'CASH',
    total: 10_000,
    receivable_credit: 4_000,
  })
  insertRow(db, 'refunds', { ...refund, id: 'r2', number: 'r2', method: 'TRANSFER', total: 11_000 })
  const drawer = queryOne<{ id: string }>(db, "SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER'")!.id
  const debt = { receivable_id: 'd', account_id: drawer, created_at: 'x', amount: 2_000 }
  // One payment before the opening, one at the very moment of it and one after: the last two
  // count, 2,000 each.
  const times = {
    before: '2025-01-10T01:00:00.000Z',
    within: shift.opened_at,
    later: '2025-01-10T02:30:00.000Z',
  }
  for (const [id, at] of Object.entries(times))
    insertRow(db, 'receivable_payments', { ...debt, id, at, user_id: owner.user.id })
  // Falls within the time of the shift but was taken by another user, so it must not be added.
  insertRow(db, 'receivable_payments', { ...debt, id: 'other', at: times.later, user_id: 'somebody else' })

  expect(loadOwnShift(owner)).toMatchObject({
    expectedCash: 20_000 + 4_000 - 6_000,
    summary: {
      cashSales: 20_000,
      receivableCash: 4_000,
      paymentsByMethod: [
        { method: 'TRANSFER', amount: 30_000, count: 1 },
        { method: 'CASH', amount: 20_000, count: 1 },
      ],
      completedCount: 1,
      completedTotal: 50_000,
      voidedCount: 1,
      voidedTotal: 9_000,
      cashRefunds: 6_000,
      refundCount: 2,
      refundTotal: 21_000,
      refundsByMethod: [
        { method: 'TRANSFER', total: 11_000, count: 1 },
        { method: 'CASH', total: 10_000, count: 1 },
      ],
    },
  })
  // The status stays OPEN and only the end is set, to the moment of opening. That shrinks the span
  // to a single instant and drops the later payment.
  updateRows(db, 'shifts', { closed_at: shift.opened_at }, 'id = ?', [shift.id])
  expect(loadOwnShift(owner)!.summary.receivableCash).toBe(2_000)
})

// No shift is open in any of these cases. The messages about amount, reason and approval therefore
// also show that those checks come before the search for a shift.
test.each<[string, () => unknown]>([
  ['Modal awal tidak boleh negatif', () => openShift(owner, -1)],
  ['Uang dihitung tidak boleh negatif', () => closeOwnShift(owner, -1)],
  ['Nominal harus lebih dari 0', () => recordCashMovement(owner, { type: 'IN', amount: 0, reason: ' ' })],
  ['Alasan wajib diisi', () => recordCashMovement(owner, { type: 'IN', amount: 1, reason: ' ' })],
  [
    'Kas keluar mulai Rp1.000.000 perlu disetujui Ketua. Catat lewat "Uang keluar" di tab Kas.',
    () => recordCashMovement(owner, { type: 'OUT', amount: 1_000_000, reason: 'x' }),
  ],
  ['Buka shift terlebih dahulu', () => recordCashMovement(owner, { type: 'IN', amount: 1, reason: 'x' })],
  ['Anda tidak memiliki akses untuk tindakan ini', () => openShift(group.as('GUDANG'), 0)],
])('refused: %s', (message, act) => {
  expect(act).toThrow(message)
  // A refusal must not leave a shift behind, not even a half-written one.
  expect(shifts()).toEqual([])
})

test('an officer has one open shift, and a daily drawer is none', () => {
  // Written directly because openShift takes no marker. Text after the marker does not matter, as
  // only the beginning of the note is compared.
  insertOpenShift(owner, 'OPEN', 0, `${dailyDrawerMarker} 10 Jan`)
  expect(findOpenStaffShift(owner)).toBeUndefined()
  const first = openShift(owner, 0)
  expect(() => openShift(owner, 0)).toThrow('Anda masih memiliki shift yang terbuka')
  // Opened on another phone, and later by the clock.
  insertOpenShift(owner, 'OPEN', 0, null)
  // The oldest opening wins, so both phones settle on the same shift once they hold the same rows.
  expect(findOpenStaffShift(owner)?.id).toBe(first.id)
})

test('the phone from which the owner only looks on takes no money', () => {
  putSetting(group.db, 'sync', { enabled: true, role: 'OWNER' }, 'x')
  expect(openDuesAutoShift(owner)).toBe('OFF')
  expect(() => openShift(owner, 0)).toThrow('Perangkat ini diatur sebagai perangkat owner')
  // The role alone does not block: syncing has to be enabled as well.
  putSetting(group.db, 'sync', { enabled: false, role: 'OWNER' }, 'x')
  expect(openShift(owner, 0).status).toBe('OPEN')
})

test('the shift of an owner who takes money is renewed at midnight of the group', () => {
  moveClock('2025-01-10T23:50')
  expect(openDuesAutoShift(owner)).toBe('OPEN')
  sell(5_000, { CASH: 5_000 })
  // Still the same day, so the shift with the sale in it is kept.
  expect(openDuesAutoShift(owner)).toBe('REUSE')
  moveClock('2025-01-11T00:10')
  expect(openDuesAutoShift(owner)).toBe('CLOSE_AND_OPEN')
  // Without a count the expected 5,000 is also entered as counted, which makes the difference 0.
  // The new shift starts at 0 and does not carry the 5,000 over.
  expect(shifts()).toEqual([
    {
      status: 'CLOSED',
      opening_cash: 0,
      expected_cash: 5_000,
      counted_cash: 5_000,
      cash_diff: 0,
      note: 'Dibuka otomatis\nDitutup otomatis, uang tidak dihitung',
    },
    {
      status: 'OPEN',
      opening_cash: 0,
      expected_cash: null,
      counted_cash: null,
      cash_diff: null,
      note: 'Dibuka otomatis',
    },
  ])
  // With no difference there is nothing to book at the close.
  expect(accountRows()).toEqual([])
})

test('a collector keeps the shift of last week, and the owner one opened by hand', () => {
  const collector = group.as('PETUGAS')
  openDuesAutoShift(collector)
  openShift(owner, 0)
  // A week passes, yet neither shift is replaced: the renewal at midnight touches neither a
  // collector's shift nor one the owner opened by hand.
  moveClock('2025-01-17')
  expect(openDuesAutoShift(collector)).toBe('REUSE')
  expect(openDuesAutoShift(owner)).toBe('REUSE')
})

test('an open daily drawer does not keep the automatic shift from opening', () => {
  insertOpenShift(owner, 'OPEN', 0, dailyDrawerMarker)
  openDuesAutoShift(owner)
  // The note proves that the shift found is the automatic one and not the daily drawer, which is
  // open for the same user.
  expect(requireOpenShift(owner).note).toBe('Dibuka otomatis')
})

test('no shift opens by itself in a group that opens them by hand', () => {
  saveDuesSettings(group.db, { autoCash: false })
  expect(openDuesAutoShift(owner)).toBe('OFF')
  // With automatic opening off the officer is told to open a shift, instead of getting one
  // unasked.
  expect(() => requireOpenShift(owner)).toThrow('Buka shift terlebih dahulu sebelum melakukan transaksi')
})
