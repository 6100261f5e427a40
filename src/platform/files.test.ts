/*
 * Takes one in-memory store through its operations in order; each step relies on the files that
 * the earlier ones left.
 */
import { expect, test } from 'vitest'
import { sqlite } from '../testing/database'
import { createFileStore } from './files'
import { connect } from './sqlite'

const bytes = (...values: number[]) => new Uint8Array(values)
const paths = (files: { path: string }[]) => files.map(file => file.path)

test('keeps, replaces, moves and sweeps files', () => {
  const files = createFileStore(connect(sqlite, ':memory:'))
  // "photos2/a.jpg" begins like "photos/" up to the slash, so the sweep below must spare it.
  for (const path of ['photos/a.jpg', 'photos/b.jpg', 'photos/c.jpg', 'photos2/a.jpg', 'qris.png'])
    files.put(path, bytes(1))
  files.put('photos/a.jpg', bytes(2, 3))
  expect(files.get('photos/a.jpg')).toEqual(bytes(2, 3))
  expect(files.list('photos/a')).toEqual([
    { path: 'photos/a.jpg', size: 2, modifiedAt: expect.stringMatching(/^\d{4}-.*Z$/) },
  ])

  // The target exists already: its single byte must give way to the two bytes moved here.
  files.rename('photos/a.jpg', 'qris.png')
  expect(files.get('qris.png')).toEqual(bytes(2, 3))
  expect(files.exists('photos/a.jpg')).toBe(false)
  expect(() => files.rename('photos/a.jpg', 'x')).toThrow('tidak ada')

  // After the move only b and c lie under "photos/"; keeping c deletes one.
  expect(files.deleteAllBut('photos/', ['photos/c.jpg'])).toBe(1)
  expect(paths(files.list())).toEqual(['photos/c.jpg', 'photos2/a.jpg', 'qris.png'])
  expect([files.delete('qris.png'), files.delete('qris.png')]).toEqual([true, false])
  expect(files.get('qris.png')).toBeUndefined()
})
