/*
 * Checks that typed percentages are first cleaned and then read as hundredths, and that stored
 * rates turn back into text.
 */
import { expect, test } from 'vitest'
import { cleanTypedPercent, percentFieldText, percentFromFieldText } from './percent-text'

test.each([
  ['10', '10', 1000],
  ['10.5', '10,5', 1050],
  ['0,01', '0,01', 1],
  ['12,', '12,', 1200],
  ['1,005', '1,00', 100],
  ['5,5,5', '5,5', 550],
  [' 7 %', '7', 700],
  ['1500', '150', 15000],
  [',', ',', null],
  ['', '', null],
])('typing "%s" shows "%s"', (typed, shown, hundredths) => {
  // Surplus digits are cut, not rounded: "1,005" keeps "1,00", which reads as 100.
  expect(cleanTypedPercent(typed)).toBe(shown)
  expect(percentFromFieldText(shown)).toBe(hundredths)
})

test('stored rates show without needless zeros', () => {
  expect([1000, 1050, 1, 29, 0, null].map(percentFieldText)).toEqual(['10', '10,5', '0,01', '0,29', '0', ''])
})
