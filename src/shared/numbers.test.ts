/*
 * Checks rounding, quantities in thousandths and number ranges.
 */
import { expect, test } from 'vitest'
import { formatMilliQty, numberRanges, roundHalfAwayFromZero, roundHalfUp } from './numbers'

// Adding 0.5 and rounding down would turn 0.49999999999999994 into 1. The -0.2 row guards against
// negative zero, which `toBe` tells apart from 0.
test.each([
  [2.5, 3, 3],
  [-2.5, -2, -3],
  [-2.6, -3, -3],
  [499.5, 500, 500],
  [0.49999999999999994, 0, 0],
  [-0.2, 0, 0],
])('%d rounds up to %d and away from zero to %d', (value, up, away) => {
  expect(roundHalfUp(value)).toBe(up)
  expect(roundHalfAwayFromZero(value)).toBe(away)
})

test.each([
  [2000, '2'],
  [1500, '1.5'],
  [1, '0.001'],
  [-250, '-0.25'],
])('%d thousandths read %s', (milli, text) => {
  expect(formatMilliQty(milli)).toBe(text)
})

test('numbers in a row are told by the first and the last', () => {
  expect(numberRanges([2, 4, 5, 7, 8, 9, 10, 12])).toBe('2, 4, 5, 7–10, 12')
})
