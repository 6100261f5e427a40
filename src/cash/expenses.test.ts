/*
 * Checks that recording and cancelling expenses keep the ledger, the open shift's expected cash
 * and the expense row in step. Each test starts from a fresh group and works as its owner unless
 * it asks for another role. Two tests replay a cancellation by resetting rows in the same
 * database, which stands for a second phone that has not heard of the first.
 */
import { beforeEach, expect, test } from 'vitest'
import { execute, queryAll, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { aGroup, type TestGroup } from '../testing/group'
import { addOtherEditionTables } from '../testing/other-editions'
import { resolvePaymentCashAccountId } from './accounts'
import { recordExpense, voidExpense } from './expenses'
import { loadOwnShift } from './own-shift'
import { closeOwnShift } from './shift-close'
import { openShift } from './shifts'

let group: TestGroup
let owner: ServiceContext
beforeEach(async () => {
  group = await aGroup()
  owner = group.context
})

/**
 * Rows come in the order they were written, so comparing the whole list also checks the order of
 * bookings, and the last element is the latest one.
 */
const ledger = () =>
  queryAll(group.db, 'SELECT direction, amount, category, note FROM account_transactions ORDER BY rowid')

/**
 * The spaces around the category are deliberate: the tests that expect plain `Listrik` in a note
 * thereby check the trimming. Anything in `more` replaces these defaults, the category included.
 */
const pay = (amount: number, more = {}) => recordExpense(owner, { amount, category: ' Listrik ', ...more })

test('an expense takes cash from the shift that holds it, and gives it back when cancelled', () => {
  const shift = openShift(owner, 80_000)
  const { id, number, shiftId } = pay(50_000, { payee: ' Pak RT ', note: ' ' })
  expect(shiftId).toBe(shift.id)
  // 80,000 at opening less the 50,000 paid out leaves 30,000.
  expect(loadOwnShift(owner)!.expectedCash).toBe(30_000)

  voidExpense(owner, id, ' salah ')
  expect(loadOwnShift(owner)!.expectedCash).toBe(80_000)
  expect(ledger()).toEqual([
    { direction: 'OUT', amount: 50_000, category: 'EXPENSE', note: `${number} · Listrik · Pak RT` },
    { direction: 'IN', amount: 50_000, category: 'EXPENSE', note: `Batal ${number}: salah` },
  ])
  // The blank note was stored as null, so the cancellation text stands alone, without a dash
  // before it.
  expect(queryOne(group.db, 'SELECT note, payee, shift_id FROM expenses')).toEqual({
    note: 'Dibatalkan: salah',
    payee: 'Pak RT',
    shift_id: shift.id,
  })
  expect(() => voidExpense(owner, id, 'lagi')).toThrow('Pengeluaran sudah dibatalkan')
  // The refused second cancellation has booked nothing: there is still one row out and one row in.
  expect(ledger()).toHaveLength(2)
})

test('a shift gives no cash for what it does not hold', () => {
  openShift(owner, 30_000)
  // The shift holds 30,000 and 50,000 is asked. It gives nothing at all rather than a part, and
  // the expense is recorded without a shift.
  expect(pay(50_000).shiftId).toBeUndefined()
  expect(
    pay(10_000, { accountId: resolvePaymentCashAccountId(group.db, 'TRANSFER') }).shiftId,
  ).toBeUndefined()
  expect(loadOwnShift(owner)!.expectedCash).toBe(30_000)
  // Both expenses are booked on their accounts all the same; only the link to the shift is
  // missing.
  expect(ledger()).toHaveLength(2)
})

test('a shift that was counted keeps its figures when its expense is cancelled', () => {
  openShift(owner, 30_000)
  const { id } = pay(10_000, { note: 'pos ronda' })
  // 30,000 less 10,000 is just what is counted, so the count books no difference that the
  // cancellation could take back.
  closeOwnShift(owner, 20_000)
  voidExpense(owner, id, 'salah')
  // Only the movement of the payment itself is there. An `IN` row would mean that the cancellation
  // had altered a closed shift.
  expect(queryAll(group.db, 'SELECT type FROM cash_movements')).toEqual([{ type: 'OUT' }])
  expect(queryOne(group.db, 'SELECT note FROM expenses')).toEqual({ note: 'pos ronda — Dibatalkan: salah' })
})

test('an expense cancelled on two phones comes back once', () => {
  const { id } = pay(10_000)
  // The time is left out because it comes from the clock and may differ between the two runs; what
  // must agree is the id and what was booked under it.
  const columns = 'id, account_id, direction, amount'
  const cancelHere = () => {
    voidExpense(owner, id, 'salah')
    return queryOne(group.db, `SELECT ${columns} FROM account_transactions WHERE direction = 'IN'`)
  }
  const onThisPhone = cancelHere()
  // The other phone has the expense, but not yet its cancellation.
  execute(group.db, 'UPDATE expenses SET voided_at = NULL')
  execute(group.db, "DELETE FROM account_transactions WHERE direction = 'IN'")
  // Equal ids are the point: they are derived from the expense, so the two phones' rows can be
  // recognised as one.
  expect(cancelHere()).toEqual(onThisPhone)
})

// Some inputs break two rules at once, which fixes the order of the checks: a blank category is
// reported before the zero amount, and a blank reason before the unknown expense.
test.each<[string, () => unknown]>([
  ['Kategori wajib diisi', () => pay(0, { category: ' ' })],
  ['Nominal harus lebih dari 0', () => pay(0)],
  ['Akun kas/bank tidak ditemukan', () => pay(1, { accountId: 'gone' })],
  ['Anda tidak memiliki akses', () => recordExpense(group.as('GUDANG'), { amount: 1, category: 'x' })],
  ['Alasan pembatalan wajib diisi', () => voidExpense(owner, 'gone', ' ')],
  ['Pengeluaran tidak ditemukan', () => voidExpense(owner, 'gone', 'x')],
])('refused: %s', (message, act) => {
  expect(act).toThrow(message)
  expect(ledger()).toEqual([])
})

test('the commission and the tips that an expense paid out are owed again', () => {
  const { id } = pay(30_000)
  const { db } = group
  addOtherEditionTables(db)
  execute(db, 'INSERT INTO commission_payouts (id, expense_id) VALUES (?, ?)', ['P', id])
  for (const [tip, method] of [
    ['T1', 'CASH'],
    ['T2', 'RETURN'],
  ])
    execute(db, 'INSERT INTO sale_tips (id, payout_id, method) VALUES (?, ?, ?)', [tip, 'P', method])
  // The 4,000 handed out as tips is a booking of its own beside the expense of 30,000, tied to the
  // payout by `ref_id`, so it needs its own reversal.
  execute(
    db,
    "INSERT INTO account_transactions (id, account_id, at, direction, amount, category, ref_type, ref_id, note, created_at) VALUES ('X', 'A', 'x', 'OUT', ?, 'OTHER_OUT', 'tip_payout', 'P', 'Rina', 'x')",
    [4_000],
  )
  voidExpense(owner, id, 'salah')

  // The `CASH` tip is released from the payout and stays live, so it is owed again. The `RETURN`
  // tip keeps its payout and is voided instead.
  expect(queryAll(db, 'SELECT id, payout_id, voided_at IS NULL AS live, version FROM sale_tips')).toEqual([
    { id: 'T1', payout_id: null, live: 1, version: 2 },
    { id: 'T2', payout_id: 'P', live: 0, version: 2 },
  ])
  expect(queryOne(db, 'SELECT void_reason FROM commission_payouts')).toEqual({ void_reason: 'salah' })
  // The payout is cancelled after the expense's own money is returned, which makes the tip
  // reversal the last row.
  expect(ledger().at(-1)).toEqual({
    direction: 'IN',
    amount: 4_000,
    category: 'OTHER_IN',
    note: 'Batal serah tip · Rina',
  })

  // The other phone has the payout, but not yet its cancellation.
  const tipBack = () => queryOne(db, "SELECT id FROM account_transactions WHERE ref_type = 'tip_payout_void'")
  const onThisPhone = tipBack()
  // Both marks have to go: with `voided_at` still set on the expense, the second call would be
  // refused before it reached the payout.
  for (const table of ['expenses', 'commission_payouts']) execute(db, `UPDATE ${table} SET voided_at = NULL`)
  execute(db, "DELETE FROM account_transactions WHERE direction = 'IN'")
  voidExpense(owner, id, 'salah')
  expect(tipBack()).toEqual(onThisPhone)
})
