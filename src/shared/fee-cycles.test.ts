/*
 * Checks which months a fee cycle picks and how far ahead its next turn can lie.
 */
import { expect, test } from 'vitest'
import { isTurn, nextTurn } from './fee-cycles'

test.each([
  ['no cycle', undefined, ['2024-03', '2024-04', '2024-05', '2024-06']],
  ['every third month from the first one', { every_months: 3 }, ['2024-03', '2024-06']],
  ['every second month from its own start', { every_months: 2, from: '2024-04' }, ['2024-04', '2024-06']],
  ['calendar months', { every_months: 12, months: [1, 5] }, ['2024-05']],
])('a fee falls due: %s', (_, cycle, due) => {
  const months = ['2024-03', '2024-04', '2024-05', '2024-06']
  // The third argument is the first billed month. With `every_months: 3` March and June lie 0 and
  // 3 months from it; without it each month would count from itself and be due.
  expect(months.filter(month => isTurn(cycle, month, '2024-03'))).toEqual(due)
})

test('until its next turn, a fee may wait for a year', () => {
  const turns = (cycle: object) => ['2025-12', '2026-01', '2026-02'].map(month => nextTurn(cycle, month))
  // February 2026 has just missed January, so the search steps eleven months on.
  expect(turns({ months: [1] })).toEqual(['2026-01', '2026-01', '2027-01'])
  expect(turns({ every_months: 6, from: '2026-01' })).toEqual(['2026-01', '2026-01', '2026-07'])
})
