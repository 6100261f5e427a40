/*
 * Checks which officers count as serving, in what order the two lists give them, and which
 * position the form proposes.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../core/database'
import { aGroup } from '../testing/group'
import { getOfficer, initOfficerForm, listActiveOfficers, listOfficersWithBlocks } from './officers'

test('officers of the whole group and of this location serve until they end', async () => {
  const { db } = await aGroup()
  const add = (id: string, position: string, row = {}) =>
    insertRow(db, 'vivov_officers', { id, name: id, position, created_at: id, updated_at: id, ...row })
  expect(initOfficerForm(db)).toEqual({ name: '', position: 'KETUA', userId: null })
  add('1', 'PENAGIH', { blocks_json: '["A","B"]', from_on: '2025-01-02' })
  add('2', 'PENAGIH', { from_on: '2025-01-01' })
  add('3', 'KETUA')
  add('4', 'BENDAHARA', { to_on: '2025-01-01' })
  add('5', 'SEKRETARIS', { location_id: 'elsewhere' })
  // Within a position the earlier from_on goes first, so 2 stands before 1; the list with blocks
  // goes by entry instead.
  expect(listActiveOfficers(db).map(({ name }) => name)).toEqual(['3', '2', '1'])
  expect(listOfficersWithBlocks(db).map(({ name, blocks }) => [name, ...blocks])).toEqual([
    ['1', 'A', 'B'],
    ['2'],
    ['3'],
  ])
  // The chair is held, but the treasurer's term has ended, which leaves that position open.
  expect(initOfficerForm(db).position).toBe('BENDAHARA')
  // An ended officer can still be opened by id; only a deleted one is not found.
  expect(initOfficerForm(db, '4')).toMatchObject({ name: '4', position: 'BENDAHARA' })
  execute(db, "UPDATE vivov_officers SET deleted_at = 'x' WHERE id = '4'")
  expect(() => getOfficer(db, '4')).toThrow('Pengurus tidak ditemukan')
})
