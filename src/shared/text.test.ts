/*
 * Checks how names and words are ordered, joined, searched and reduced to keys, mostly with
 * spellings that look alike to people but differ in their characters.
 */
import { expect, test } from 'vitest'
import {
  compareNatural,
  joinWithAmpersand,
  personNameKey,
  plainName,
  textSearch,
  withoutHiddenMarks,
} from './text'

test('orders as people count', () => {
  const ordered = [
    '',
    '7B',
    'A',
    'A007',
    'A7',
    'A7-1',
    'Blok 2',
    'blok 2',
    'Blok 10',
    'X99999999999999999998',
    'X99999999999999999999',
  ]
  // Reversed first, so that the sort has to do the work. "A007" and "A7" tie as numbers and fall
  // back to code units. The two longest numbers would be equal as floating-point values, so they
  // are compared as digits.
  expect([...ordered].reverse().sort(compareNatural)).toEqual(ordered)
})

test('words are joined as in a sentence', () => {
  const words = ['kategori', 'wilayah', 'titik lokasi']
  expect([0, 1, 2, 3].map(count => joinWithAmpersand(words.slice(0, count)))).toEqual([
    '',
    'kategori',
    'kategori & wilayah',
    'kategori, wilayah & titik lokasi',
  ])
})

// The blank between a letter and a digit goes, so "B-7" is searched as "b7". Between digits it
// stays: "A1-7" becomes "a1 7".
test('a house is found however its number is written', () => {
  const houses = ['B-7', 'B-17', 'A1-7', 'Blok B No. 7']
  const found = (search: string) => houses.filter(textSearch(search))
  for (const search of ['b7', 'b 7', 'B-7', ' b-7 ']) expect(found(search), search).toEqual(['B-7'])
  expect(found('a1 7')).toEqual(['A1-7'])
  expect(found('')).toEqual(houses)
  expect(found('c')).toEqual([])
})

test.each([
  'Ani ✔️',
  'Ani \ufe0f',
  'Ani\ufe0e ✓',
  '✅ Ani👍🏽',
  'Ani 👩\u200d👧',
  'An\u00ad\u200bi\u200d',
  '\u202a\u2068Ani\u2069\u202c',
  '\ufeffAni\u00a0√',
  '1️⃣\u202fAni',
  '\u20e3 Ani',
])('a name is the same with the signs that a phone or its owner puts beside it: %j', written => {
  expect(plainName(written)).toBe('Ani')
  expect(personNameKey(written)).toBe('ani')
  expect(textSearch('ani')(written)).toBe(true)
})

// A keycap is dropped only at the start of a name; behind it, the digit may tell two people apart.
test('signs are kept where there is nothing else, and emoji whole in other texts', () => {
  expect([' ✔️ ', '\u200d'].map(plainName)).toEqual(['✔️', '\u200d'])
  expect(['Ani 1️⃣', 'Ani 2️⃣'].map(plainName)).toEqual(['Ani 1', 'Ani 2'])
  expect(withoutHiddenMarks('\u200e5\u00ad000 ❤️ 👩🏽\u200d👧')).toBe('5000 ❤️ 👩🏽\u200d👧')
})

// "m." is no form of address, so it stays in the key. "Haji" goes only when another word follows.
test('forms of address tell nobody from himself', () => {
  const keys = (...names: string[]) => [...new Set(names.map(personNameKey))]
  expect(keys('H. Umar', 'Haji Umar', 'Pak H.Umar', 'umar,')).toEqual(['umar'])
  expect(keys('Hj. Siti', 'Bu Hajjah Siti', 'Hajah Siti')).toEqual(['siti'])
  expect(keys('M. Yusuf', 'M.Yusuf')).toEqual(['m. yusuf'])
  expect(keys('Pak', 'Pak Haji')).toEqual(['', 'haji'])
})
