/*
 * Checks the month layout and the keyboard moves of the calendar on plain day texts, without
 * rendering anything. `drawn` shortens each week to a line of day numbers, so that an expected
 * month reads like a printed one.
 */
import { expect, test } from 'vitest'
import { dayByKey, weeksOfMonth } from './calendar'

function drawn(month: string) {
  return weeksOfMonth(month).map(week => week.map(day => (day ? day.slice(8) : '--')).join(' '))
}

test('a month is drawn from Sunday to Saturday', () => {
  expect(drawn('2024-02')).toEqual([
    '-- -- -- -- 01 02 03',
    '04 05 06 07 08 09 10',
    '11 12 13 14 15 16 17',
    '18 19 20 21 22 23 24',
    '25 26 27 28 29 -- --',
  ])
  expect(drawn('2026-02')).toHaveLength(4) // 28 days from a Sunday
  // 1 March 2025 is a Saturday, so its 31 days fill 1 + 4 × 7 + 2 places: six weeks.
  expect(drawn('2025-03')).toHaveLength(6)
})

test.each([
  ['ArrowLeft', '2024-03-01', '2024-02-29'],
  ['ArrowDown', '2024-12-28', '2025-01-04'],
  ['PageDown', '2024-01-31', '2024-02-29'],
  ['PageUp', '2024-01-15', '2023-12-15'],
  ['ArrowUp', '2023-12-05', '2023-12-01'], // the first day that may be chosen
  ['PageDown', '2025-05-30', '2025-06-10'], // and the last
  ['Enter', '2024-03-01', undefined],
])('%s leads from %s to %s', (key, from, to) => {
  expect(dayByKey(from, key, { first: '2023-12-01', last: '2025-06-10' })).toBe(to)
})
