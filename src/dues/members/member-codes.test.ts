/*
 * Checks that the many spellings of a house code end in one stored form, that a code splits into
 * block and number, and that new persons are numbered on.
 */
import { expect, test } from 'vitest'
import { nextPersonCodes, parseHouseCode, splitHouseCode } from './member-codes'

test.each([
  ['C1-12', ['blok C1 no 12', 'C1-12', 'c1/12', 'BLOKC1 Nomor 012']],
  ['C-12', ['C-12', ' c  12 ', 'C12', 'C/12', 'Blok C No. 12']],
  ['12', ['no 12', 'Nomor 012', 'NO12', '12']],
  ['12A', ['12a']],
  ['C-0', ['C-0']],
  ['RUKO-1', ['RUKO1']],
  ['RUKO', ['ruko']],
  ['C10021', ['C10021']],
  [undefined, ['C 1 NO 12', 'C123-5', 'ABCDE 5', 'Blok', '', null]],
])('house %s', (code, written) => {
  expect(written.map(parseHouseCode)).toEqual(written.map(() => code))
})

test('the block of a house stands before its last hyphen', () => {
  expect(['C1-12', '12A'].map(splitHouseCode)).toEqual([
    { block: 'C1', number: '12' },
    { block: null, number: '12A' },
  ])
})

test('persons are numbered on from the highest', () => {
  // "a-007" counts despite its small letter; "B-100" and "A9" don't fit the form, so the highest
  // is 7.
  expect(nextPersonCodes(['A-001', 'a-007', 'B-100', 'A9'], 2)).toEqual(['A-008', 'A-009'])
  expect(nextPersonCodes([], 1)).toEqual(['A-001'])
  expect(nextPersonCodes(['A-999'], 1)).toEqual(['A-1000'])
})
