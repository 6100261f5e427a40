/*
 * Tables of cell texts fix what the import readers accept; what can't be read gives undefined
 * instead of an error.
 */
import { expect, test } from 'vitest'
import {
  findImportFund,
  parseDuesImportDate,
  parseDuesImportMoney,
  parseDuesImportMonth,
} from './import-cells'

// A lone dash, with or without "Rp", counts as 0, while "Rp" without a dash is unreadable.
test.each([
  ['Rp. 1 800 000', 1_800_000],
  ['Rp 150.000,-', 150_000],
  ['1,800,000.50', 1_800_001],
  ['15000.000', 15_000],
  ['0,4996', 1],
  ['-', 0],
  ['Rp -', 0],
  ['Rp', undefined],
  ['1,500', undefined],
  ['(500)', undefined],
  ['99999999999999999999', undefined],
])('the amount %s', (text, rupiah) => {
  expect(parseDuesImportMoney(text)).toBe(rupiah)
})

// "05-Agt-26" becomes 05/8/2026 before it is parsed. The digits 36526 are a day only in a number
// cell.
test.each([
  ['5 Juli 2026', false, '2026-07-05'],
  ['05-Aug.-2026', false, '2026-08-05'],
  ['05-Agt-26', false, '2026-08-05'],
  ['31 April 2026', false, undefined],
  ['36526', true, '2000-01-01'],
  ['36526', false, undefined],
])('the day %s (number cell: %s)', (text, numeric, day) => {
  expect(parseDuesImportDate(text, numeric)).toBe(day)
})

test.each([
  ['10.2026', false, '2026-10'],
  ['2026-1-31', false, '2026-01'],
  ['October 2026', false, '2026-10'],
  ['46300', true, '2026-10'],
  ['0/2026', false, undefined],
  ['12/1999', false, undefined],
])('the month %s (number cell: %s)', (text, numeric, month) => {
  expect(parseDuesImportMonth(text, numeric)).toBe(month)
})

// "dana" fits two funds, so neither is chosen. "kas" fits one, but parts under four letters aren't
// searched for.
test.each([
  ['', 'Kas Umum'],
  [' kas   umum ', 'Kas Umum'],
  ['sosial', 'Dana sosial & duka'],
  ['dana', undefined],
  ['kas', undefined],
])('the fund "%s"', (text, id) => {
  const funds = ['Kas Umum', 'Dana sosial & duka', 'Dana cadangan'].map(name => ({ id: name, name }))
  expect(findImportFund(text, funds)).toBe(id)
})
