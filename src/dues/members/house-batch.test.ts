/*
 * Checks how a range of house numbers becomes codes, which ranges are refused, and that a batch
 * adds just the codes that are still free. The expansion is tested without a database, with C-3 as
 * the one registered house; the last test saves into a real group.
 */
import { expect, test } from 'vitest'
import { aGroup } from '../../testing/group'
import { addHousesInBatch, expandHouseCodes, previewBulkHouses } from './house-batch'
import { loadVivovMembers } from './members'

const expand = (
  block: string,
  first: number,
  last: number,
  lettered: string[] = [],
  missing: string[] = [],
) => expandHouseCodes({ block, first, last, lettered, missing }, new Set(['C-3']))

test('a block is written out as an officer thinks of it', () => {
  // Missing numbers are removed before lettered ones are added: "04" and " 2 " take out C-4 and
  // C-2, then "4" among the lettered brings C-4 back. "x" and "A1" aren't digits with at most one
  // letter after them, so they are dropped.
  expect(expand('c', 1, 6, ['5a', '012B', 'x', '4'], ['04', ' 2 ', 'A1'])).toEqual({
    codes: ['C-1', 'C-3', 'C-4', 'C-5', 'C-5A', 'C-6', 'C-12B'],
    existing: ['C-3'],
  })
  expect(expand(' ', 9, 10).codes).toEqual(['9', '10'])
  expect(expand('c 1', 1, 200).codes).toHaveLength(200)
})

test.each([
  ['Nama blok paling banyak 4', expand('Blok C', 1, 2)],
  // Nobody could type the code of such a house.
  ['Nama blok ditulis huruf dulu', expand('5', 1, 2)],
  ['Nomor rumah dari 1 sampai 9999', expand('C', 0, 0)],
  ['Nomor rumah dari 1 sampai 9999', expand('C', 5, 4)],
  ['Nomor rumah dari 1 sampai 9999', expand('C', 9999, 10_000)],
  ['Paling banyak 200 rumah', expand('C', 1, 200, ['1A'])],
])('refused: %s', (error, expansion) => {
  expect(expansion).toEqual({ codes: [], existing: [], error: expect.stringContaining(error) })
})

test('only houses that are missing are added, all of them or none', async () => {
  const { db, context } = await aGroup()
  const codes = () => loadVivovMembers(db).map(({ code }) => code)
  const range = { block: 'C', first: 3, last: 4 }
  addHousesInBatch(context, range)
  expect(previewBulkHouses(context, { ...range, first: 1 }).existing).toEqual(['C-3', 'C-4'])
  addHousesInBatch(context, { ...range, first: 1 })
  expect(() => addHousesInBatch(context, range)).toThrow('Semua rumah ini sudah terdaftar')
  // C-5 to C-9 would be new here, but the class fails inside the transaction, so none of them
  // stays.
  expect(() => addHousesInBatch(context, { ...range, last: 9, classId: 'x' })).toThrow('Golongan')
  expect(codes()).toEqual(['C-1', 'C-2', 'C-3', 'C-4'])
  const club = await aGroup({ kind: 'KOMUNITAS' })
  expect(() => addHousesInBatch(club.context, range)).toThrow('hanya untuk kelompok Lingkungan')
})
