/*
 * Checks that daily drawers chain: the earliest keeps the opening cash in its row, and a later one
 * opens with the closing cash of the one before. Rows go straight into an in-memory database, and
 * the figures are read back through the shift summary.
 */
import { expect, test } from 'vitest'
import { type AppDatabase, insertRow, queryOne } from '../core/database'
import { putSetting } from '../core/settings'
import { memoryDatabase } from '../testing/database'
import { computeShiftSummary, expectedCash } from './shift-summary'
import { dailyDrawerMarker, type Shift } from './shifts'

const stamps = { created_at: 'x', updated_at: 'x' }

function drawer(
  db: AppDatabase,
  id: string,
  opened_at: string,
  more: { number?: string; closed_at?: string } = {},
) {
  // 99,999 may surface only for the earliest drawer; elsewhere it would show that the row's own
  // opening was used.
  const opening_cash = id === 'first' ? 10_000 : 99_999
  const row = { id, number: id, opened_at, opening_cash, ...more, ...stamps }
  // The marker must begin the note; text after it does no harm.
  insertRow(db, 'shifts', { ...row, user_id: 'u', location_id: 'L', note: `${dailyDrawerMarker} (lama)` })
}

const cashOf = (db: AppDatabase, id: string) => {
  const summary = computeShiftSummary(db, queryOne<Shift>(db, 'SELECT * FROM shifts WHERE id = ?', [id])!)
  return [summary.openingCash, expectedCash(summary)]
}

test('a daily drawer opens with what the one before it held', () => {
  const db = memoryDatabase()
  drawer(db, 'first', '2025-01-01T01:00:00.000Z', { closed_at: '2025-01-01T14:00:00.000Z' })
  // Inserted ahead of 'second', so that insertion order can't pass for the order of days.
  drawer(db, 'again', '2025-01-02T09:00:00.000Z', { number: 'SFT-20250102-2' })
  drawer(db, 'second', '2025-01-02T01:00:00.000Z', { number: 'SFT-20250102' })
  insertRow(db, 'sales', {
    id: 's',
    number: 's',
    at: 'x',
    shift_id: 'first',
    change_amount: 1_000,
    ...stamps,
  })
  insertRow(db, 'payments', {
    id: 'p',
    sale_id: 's',
    at: 'x',
    method: 'CASH',
    amount: 6_000,
    created_at: 'x',
  })
  const movement = { at: 'x', created_at: 'x', shift_id: 'second' }
  insertRow(db, 'cash_movements', { ...movement, id: 'in', type: 'IN', amount: 500 })
  insertRow(db, 'cash_movements', { ...movement, id: 'out', type: 'OUT', amount: 200 })
  const refund = { id: 'r', number: 'r', sale_id: 's', at: 'x', created_at: 'x', method: 'CASH' }
  insertRow(db, 'refunds', { ...refund, shift_id: 'again', total: 3_000, receivable_credit: 1_000 })
  insertRow(db, 'cash_accounts', { id: 'A', name: 'A', type: 'CASH_DRAWER', location_id: 'L', ...stamps })
  const payments = {
    first: '2025-01-01T02',
    nobody: '2025-01-01T20',
    second: '2025-01-02T08',
    again: '2025-01-02T09',
  }
  // Amounts 1, 10, 100 and 1,000 let each total show which payments it holds. The 10 falls between
  // two drawers and counts nowhere; the 1,000 comes the instant 'again' opens and goes there,
  // though 'second' is still open.
  Object.values(payments).forEach((hour, i) => {
    const payment = { id: hour, receivable_id: 'd', account_id: 'A', amount: 10 ** i, created_at: 'x' }
    insertRow(db, 'receivable_payments', { ...payment, at: `${hour}:00:00.000Z` })
  })

  expect(cashOf(db, 'first')).toEqual([10_000, 15_001])
  expect(cashOf(db, 'second')).toEqual([15_001, 15_401])
  // 15,401 + 1,000 received - (3,000 - 1,000) refunded = 14,401.
  expect(cashOf(db, 'again')).toEqual([15_401, 14_401])
})

test.each([
  ['four', undefined, 99_999],
  ['the hour that the group chose', 2, 10_000],
  ['four when that hour makes no sense', 13, 99_999],
])(
  'a drawer without a day in its number, opened at half past three: the day begins at %s',
  (_, dayStartHour, opening) => {
    const db = memoryDatabase()
    putSetting(db, 'cash', { dayStartHour }, 'x')
    drawer(db, 'night', '2025-01-01T20:30:00.000Z')
    // With the day starting at two, both drawers share day and sequence, so the id decides:
    // 'first' precedes 'night'.
    drawer(db, 'first', '2025-01-02T02:00:00.000Z', { number: 'SFT-20250102-1' })
    expect(cashOf(db, 'night')[0]).toBe(opening)
  },
)
