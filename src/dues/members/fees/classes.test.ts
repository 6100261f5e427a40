/*
 * Checks how classes are named, taken out of use and chosen as a default, in a group that starts
 * with its default classes. The first test leads one class through all its steps, so their order
 * matters: the member added last blocks what worked just before.
 */
import { expect, test } from 'vitest'
import { insertRow } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { aGroup } from '../../../testing/group'
import { defaultClassFor, listMemberClasses, memberClassIdFor, saveMemberClass } from './classes'

test('a class has a name of its own, and goes out of use only without members', async () => {
  const { db, context, as } = await aGroup()
  // With its spaces the name has 62 characters, without them 60: the limit counts the trimmed
  // name.
  const id = saveMemberClass(context, { name: ` ${'x'.repeat(60)} ` })
  expect(listMemberClasses(db).at(-1)).toEqual({
    id,
    name: 'x'.repeat(60),
    kind: 'RUMAH',
    sort: 4,
    active: true,
  })
  expect(saveMemberClass(context, { id, name: 'Ruko besar' })).toBe(id)
  saveMemberClass(context, { id, name: 'RUKO BESAR' })
  for (const [name, message] of [
    [' ', 'Nama golongan wajib diisi'],
    ['x'.repeat(61), 'Nama golongan paling banyak 60 huruf'],
    ['RUMAH KOSONG', 'Golongan "RUMAH KOSONG" sudah ada'],
  ])
    expect(() => saveMemberClass(context, { name })).toThrow(message)
  expect(() => saveMemberClass(as('PETUGAS'), { name: 'Kios' })).toThrow('tidak memiliki akses')

  const member = { code: 'C-1', class_id: id, created_at: '', updated_at: '' }
  // A member with status PINDAH doesn't keep the class in use. `m2`, inserted without a status,
  // counts as active.
  insertRow(db, 'vivov_members', { id: 'm1', ...member, status: 'PINDAH' })
  saveMemberClass(context, { id, name: 'Ruko besar', active: false })
  saveMemberClass(context, { id, name: 'Ruko besar', active: true })
  insertRow(db, 'vivov_members', { id: 'm2', ...member, code: 'C-2' })
  expect(() => saveMemberClass(context, { id, name: 'Ruko besar', active: false })).toThrow(
    'Golongan ini masih dipakai 1 anggota. Pindahkan dulu ke golongan lain.',
  )
})

test('a member without a class gets the one that fits', async () => {
  const { db, context } = await aGroup()
  const classId = (code: string) => memberClassIdFor(requireStoreLocationId(db), code)
  expect(defaultClassFor(db, 'RUMAH', 'KOSONG')).toBe(classId('KOSONG'))
  saveMemberClass(context, { id: classId('KOSONG'), name: 'Rumah kosong', active: false })
  // With the empty-house class out of use, the first active class for houses takes its place.
  expect(defaultClassFor(db, 'RUMAH', 'KOSONG')).toBe(classId('DIHUNI'))
  // No active class has the kind ORANG, so the first active one of another kind is taken.
  expect(defaultClassFor(db, 'ORANG')).toBe(classId('DIHUNI'))
})
