/*
 * Checks which version of a schedule's terms is in force on a day, and which terms are refused
 * before they are saved. The order of versions is tested on rows inserted by hand, where the
 * saving instant and id can be chosen, and once through saveBillScheduleTerms under a moved clock.
 * Validation is tested on plain objects without a database.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../core/database'
import { aBilledHouse } from '../../testing/billed-house'
import { memoryDatabase } from '../../testing/database'
import { aGroup, moveClock } from '../../testing/group'
import {
  loadScheduleTermsHistory,
  saveBillScheduleTerms,
  termsInForceAt,
  validateScheduleTerms,
} from './schedule-terms'

const rent = { monthly_idr: 0 }
const due = { rule: 'FIXED_DAY' }

/** Versions as two phones saved them; each is known by its rent. */
function rentOn(day: string, versions: [id: string, at: string, effectiveOn: string, monthly: number][]) {
  // A new database for each call, so the rows arrive in exactly the order given.
  const db = memoryDatabase()
  for (const [id, at, effective_on, monthly_idr] of versions) {
    const terms_json = JSON.stringify({ rent: { monthly_idr }, due })
    insertRow(db, 'bill_schedule_terms', {
      id,
      schedule_id: 's1',
      effective_on,
      terms_json,
      at,
      created_at: at,
      updated_at: at,
    })
  }
  // Undefined when no version has begun by that day.
  return termsInForceAt(loadScheduleTermsHistory(db, 's1'), day)?.rent.monthly_idr
}

// 'b' was saved a day after 'a' and begins earlier, so it also displaces the 1 that was planned
// from March. On 31 January neither has begun.
test('the version saved last holds from its day on, whatever was planned before', () => {
  const saved: Parameters<typeof rentOn>[1] = [
    ['a', '2024-01-01', '2024-03-01', 1],
    ['b', '2024-01-02', '2024-02-01', 2],
  ]
  expect([rentOn('2024-04-10', saved), rentOn('2024-01-31', saved)]).toEqual([2, undefined])
})

test('versions of one instant have the same order on every phone, however they arrived', () => {
  const a = ['a', '2024-01-01', '2024-02-01', 1] as [string, string, string, number]
  const b = ['b', '2024-01-01', '2024-02-01', 2] as [string, string, string, number]
  // Instant and effective day are equal, so the tie must be settled by the rows themselves: 'b',
  // the higher id, wins in both insertion orders.
  expect([rentOn('2024-04-10', [a, b]), rentOn('2024-04-10', [b, a])]).toEqual([2, 2])
})

test('new terms hold also when the clock was set back since the ones before', async () => {
  const { db, context } = await aGroup()
  aBilledHouse(context, { code: 'A-1', scheduleId: 's1', startOn: '2025-01-10', fees: { kas: 1000 } })
  // Reads the history anew on each call, so it sees the version just saved.
  const terms = () => termsInForceAt(loadScheduleTermsHistory(db, 's1'), '2025-03-10')!
  // The order matters: the second save happens under a clock nine days behind the first. Sorted by
  // the bare clock time it would lose to the 2000 saved before it.
  for (const [today, amount_idr] of [
    ['2025-01-20', 2000],
    ['2025-01-11', 3000],
  ] as const) {
    moveClock(today)
    const fees = [{ code: 'kas', label: 'Kas', amount_idr }]
    saveBillScheduleTerms(context, 's1', '2025-02-01', 'harga baru', { ...terms(), fees })
    expect(terms().fees).toEqual(fees)
  }
})

// The message is compared too, so each row also fixes which rule speaks. Several values lie just
// past a limit: a rent of -1, month 13, and 10,001 bps where 10,000 is the whole fee.
test.each([
  ['Harga sewa tidak valid', { rent: { monthly_idr: '5' }, due }],
  ['Harga sewa tidak valid', { rent: { monthly_idr: -1 }, due }],
  ['Aturan jatuh tempo tidak valid', { rent, due: { rule: 'LATER' } }],
  [
    'Kontrak lebih dari 1 bulan selalu jatuh tempo ikut tanggal masuk',
    { rent: { ...rent, period_months: 3 }, due },
  ],
  ['Siklus vivov harus 1, 2, 3, 4, 6, atau 12 bulan', { rent, due, fees: [{ cycle: { every_months: 5 } }] }],
  ['Bulan vivov tidak valid', { rent, due, fees: [{ cycle: { months: [1, 13] } }] }],
  ['Bulan mulai vivov tidak valid', { rent, due, fees: [{ cycle: { from: '2024-13' } }] }],
  ['Keringanan tidak valid', { rent, due, relief: [{ mode: 'FREE' }] }],
  ['Nominal keringanan tidak valid', { rent, due, relief: [{ code: 'kas', mode: 'AMOUNT' }] }],
  ['Persen keringanan tidak valid', { rent, due, relief: [{ code: 'kas', mode: 'PERCENT', bps: 10_001 }] }],
  ['Bulan keringanan tidak valid', { rent, due, relief: [{ code: 'kas', mode: 'FREE', until: 'Mei' }] }],
])('refuses terms: %s', (message, terms) => {
  expect(() => validateScheduleTerms(terms)).toThrow(message)
})

test('accepts a contract of several months that falls due when it began', () => {
  // The same three months are refused above with FIXED_DAY; the due rule makes the difference. No
  // price is demanded here.
  const contract = { rent: { monthly_idr: 0, period_months: 3 }, due: { rule: 'FOLLOW_START' } }
  expect(() => validateScheduleTerms(contract)).not.toThrow()
})
