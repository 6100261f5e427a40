import { expect, test } from 'vitest'
import { otherSumNote } from './cash-count'

test.each([
  ['what stands beside it', 100_000, undefined],
  ['a part of the box', 700_000, 'Menurut buku kas, semuanya Rp1.660.000.'],
  ['the whole box', 1_660_000, 'Menurut buku kas, Rp1.660.000 juga benar.'],
  ['more than the box holds', 1_700_000, 'Menurut buku kas, Rp1.660.000 juga benar.'],
  [
    'what lies there while another officer keeps his cash',
    1_500_000,
    'Menurut buku kas, Rp1.500.000 juga benar.',
  ],
])('a count of %s names a sum of the books alone', (_, counted, note) => {
  const sums = [{ least: 100_000, most: 1_660_000 }, 1_500_000]
  expect(otherSumNote(counted, sums, 100_000)).toBe(note)
})
