/*
 * Checks the arithmetic of prices: rounding, tax inside or on top of the price, the limits of a
 * discount, and cash rounding. The tables share one plain line and change a field or two, so a
 * case shows what makes it differ.
 */
import { expect, test } from 'vitest'
import { proportion } from '../../shared/numbers'
import { amountForQty, computeLineTotals } from './line-totals'

// Halves round away from zero: 333 × 1.5 is 499.5 and becomes 500, and -333 becomes -500.
test.each([
  [15_000, 1500, 22_500],
  [333, 1500, 500],
  [-333, 1500, -500],
  // The product passes what a number holds exactly.
  [999_999_999_999, 999_999, 999_998_999_999_000],
])('%i for %i thousandths is %i', (amount, qtyMilli, total) => {
  expect(amountForQty(amount, qtyMilli)).toBe(total)
})

test('a part of nothing is nothing, without a sign', () => {
  // toBe tells 0 from -0, so this fails if a small negative amount rounds to -0.
  expect(proportion(-1, 1, 1000)).toBe(0)
})

const line = { key: 'a', unitPrice: 11_100, qtyMilli: 1000, taxable: true, discount: 0 }

// At 11 percent, 11,100 with tax inside holds 10,000 of goods and 1,100 of tax; with tax on top it
// adds 1,221. The discount of 20,000 is cut to the price, and a negative price takes no discount.
test.each([
  ['inside the price', line, true, { net: 11_100, tax: 1100, total: 11_100 }],
  ['on top of the price', line, false, { net: 11_100, tax: 1221, total: 12_321 }],
  ['on nothing that is free of it', { ...line, taxable: false }, false, { tax: 0, total: 11_100 }],
  [
    'on nothing that is given away',
    { ...line, discount: 20_000 },
    false,
    { lineDiscount: 11_100, tax: 0, total: 0 },
  ],
  [
    'on nothing below zero',
    { ...line, unitPrice: -500, discount: 9 },
    false,
    { lineDiscount: 0, net: -500, tax: 0 },
  ],
])('tax %s', (_, taxed, inclusive, totals) => {
  expect(computeLineTotals([taxed], 0, { rateBps: 1100, inclusive }).lines[0]).toMatchObject(totals)
})

test.each([
  [12_350, 100, 12_400],
  [12_349, 100, 12_300],
  [12_349, 1, 12_349],
])('%i by coins of %i is %i', (unitPrice, unit, grandTotal) => {
  const lines = [{ ...line, unitPrice, taxable: false }]
  const totals = computeLineTotals(lines, unit, { rateBps: 0, inclusive: true })
  expect(totals).toMatchObject({ grandTotal, roundingAdjustment: grandTotal - unitPrice })
})
