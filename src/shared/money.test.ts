/*
 * Checks how rupiah amounts are written, shortened, and read back from a field that regroups its
 * digits.
 */
import { expect, test } from 'vitest'
import {
  amountFieldText,
  amountFromFieldText,
  formatAmountShort,
  formatRupiah,
  formatRupiahCompact,
  groupTypedAmount,
} from './money'

test.each([
  [0, 'Rp0', 'Rp0'],
  [500, 'Rp500', 'Rp500'],
  [7_500_000, 'Rp7.500.000', 'Rp7.500.000'],
  [-2500, '-Rp2.500', 'Rp-2.500'],
  [-100_000, '-Rp100.000', 'Rp-100.000'],
])('%d reads %s, in reports %s', (amount, usual, compact) => {
  expect(formatRupiah(amount)).toBe(usual)
  expect(formatRupiahCompact(amount)).toBe(compact)
})

// Rounding happens in tenths of a million: 1,040,000 is 10.4 tenths, so 10 and "1 jt"; 1,050,000
// is 10.5, so 11 and "1,1 jt". Negative amounts fall below 1000 and are never shortened.
test.each([
  [-5000, '-5000'],
  [999, '999'],
  [1499, '1 rb'],
  [1500, '2 rb'],
  [1_000_000, '1 jt'],
  [1_040_000, '1 jt'],
  [1_050_000, '1,1 jt'],
])('%d reads %s among others in a line', (amount, short) => {
  expect(formatAmountShort(amount)).toBe(short)
})

// Digits after the twelfth are cut off. "000" still holds digits and becomes 0, while a text
// without digits stays empty.
test.each([
  ['1234567890123', '123.456.789.012'],
  ['Rp 12.500,-', '12.500'],
  ['000', '0'],
  ['0500', '500'],
  ['', ''],
  ['abc', ''],
])('typing "%s" into an amount field shows "%s"', (typed, shown) => {
  expect(groupTypedAmount(typed)).toBe(shown)
})

test('an amount survives its field, and an empty field is 0', () => {
  for (const amount of [0, 999, 1_250_000, -5000]) {
    expect(amountFromFieldText(amountFieldText(amount))).toBe(amount)
  }
  expect(amountFieldText(0)).toBe('')
  expect(['85.000,00', '12,5', '12,'].map(amountFromFieldText)).toEqual([85_000, 12, 12])
})
