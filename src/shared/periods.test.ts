/*
 * Checks the period keys of months, ISO weeks and years through the exported functions: the key of
 * a day, the days a key spans, its neighbours and its label. The cases gather where weeks and
 * months cross a year.
 */
import { expect, test } from 'vitest'
import {
  addMonthsToKey,
  nextMonthKey,
  nextPeriodKey,
  periodDateRange,
  periodKeyOf,
  periodLabel,
  previousPeriodKey,
} from './periods'

// The week's Thursday settles the year. 2021-01-03 is a Sunday whose Thursday is 2020-12-31, 365
// days after 1 January 2020: floor(365 / 7) + 1 gives week 53 of 2020.
test.each([
  ['2025-12-29', '2026-W01'],
  ['2021-01-03', '2020-W53'],
  ['2024-12-29', '2024-W52'],
  ['2025-02-10', '2025-W07'],
])('%s lies in week %s', (day, week) => {
  expect(periodKeyOf(day, 'PEKAN')).toBe(week)
})

test.each([
  ['2024-02', '2024-02-01', '2024-02-29', '2024-01', '2024-03', 'Februari 2024'],
  ['2025-12', '2025-12-01', '2025-12-31', '2025-11', '2026-01', 'Desember 2025'],
  ['2025', '2025-01-01', '2025-12-31', '2024', '2026', 'Tahun 2025'],
  ['2025-W07', '2025-02-10', '2025-02-16', '2025-W06', '2025-W08', 'Pekan 7, 10 sampai 16 Feb 2025'],
  ['2025-W05', '2025-01-27', '2025-02-02', '2025-W04', '2025-W06', 'Pekan 5, 27 Jan sampai 2 Feb 2025'],
  ['2025-W01', '2024-12-30', '2025-01-05', '2024-W52', '2025-W02', 'Pekan 1, 30 Des 2024 sampai 5 Jan 2025'],
  ['2026-W53', '2026-12-28', '2027-01-03', '2026-W52', '2027-W01', 'Pekan 53, 28 Des 2026 sampai 3 Jan 2027'],
])('period %s', (key, first, last, previous, next, label) => {
  expect(periodDateRange(key)).toEqual({ first, last })
  expect(previousPeriodKey(key)).toBe(previous)
  expect(nextPeriodKey(key)).toBe(next)
  expect(periodLabel(key)).toBe(label)
})

test('a key of another form is refused', () => {
  for (const key of ['2025-7', '2025-W7', 'Maret', ''])
    expect(() => periodDateRange(key)).toThrow('Not a period')
})

test('months carry over the year', () => {
  expect(nextMonthKey('2025-12')).toBe('2026-01')
  expect(addMonthsToKey('2025-01', -1)).toBe('2024-12')
  // Month 11 + 14 = 25 goes unreduced to `addMonthsClamped`, which has to carry two years.
  expect(addMonthsToKey('2025-11', 14)).toBe('2027-01')
})
