/*
 * Runs saveStaffUser and updateStaffUser against a test group's database and reads the users and
 * audit_logs rows back. The tests get their helpers from aStaff, whose add and change fill in
 * valid values, so a case states just what it is about. The acting person is the group's owner
 * unless another context is passed last. Refusals are matched by their Indonesian text, so
 * rewording a message in the services breaks tests here.
 */
import { expect, test } from 'vitest'
import { type AppDatabase, queryOne, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { aGroup } from '../testing/group'
import { type NewStaff, type StaffChanges, saveStaffUser, updateStaffUser } from './staff'
import { addLocation, roleIdOf } from './testing'

const userOf = (db: AppDatabase, id: string) =>
  queryOne<Row<'users'>>(db, 'SELECT * FROM users WHERE id = ?', [id])!

async function aStaff() {
  const group = await aGroup()
  const { db, context } = group
  const here = requireStoreLocationId(db)
  const role = (code: Parameters<typeof roleIdOf>[1]) => roleIdOf(db, code)
  let count = 0
  // The counter gives ani1, ani2 and so on, so two people added in one test don't clash by
  // username. The given values are spread last and win over the defaults.
  const input = (given: Partial<NewStaff>): NewStaff => ({
    name: 'Ani',
    username: `ani${++count}`,
    pin: '1234',
    pinHash: 'hash',
    roleId: role('CASHIER'),
    ...given,
  })
  const add = (given: Partial<NewStaff>, by = context) => saveStaffUser(by, input(given))
  // Name, role and phone are filled in from the row because an update states them anew. Courier,
  // PIN and outlets are not: left out, courier goes off while the other two stay. Active defaults
  // to true, so a change to somebody switched off also switches them on.
  const change = (id: string, given: Partial<StaffChanges>, by = context) => {
    const { name, role_id: roleId, phone } = userOf(db, id)
    updateStaffUser(by, id, { name, roleId, phone, active: true, ...given })
  }
  /** Manages staff, but at this outlet only. */
  const manager = () => {
    const manager = group.as('MANAGER')
    updateRows(db, 'users', { location_ids_json: JSON.stringify([here]) }, 'id = ?', [manager.user.id])
    return manager
  }
  return { ...group, here, role, add, change, manager }
}

test('who manages staff gives no role and no outlet beyond their own', async () => {
  const { db, add, change, manager, role, here, as, context } = await aStaff()
  const east = addLocation(db, 'Cabang Timur')
  const by = manager()
  expect(userOf(db, add({ roleId: role('PETUGAS') }, by)).location_ids_json).toBe(JSON.stringify([here]))

  const outlets = 'Anda hanya bisa memberi akses ke outlet yang menjadi tanggung jawab Anda'
  // The outlet cases keep the default cashier role, so nothing but the outlets can be refused. An
  // ADMIN without outlets would get all of them, yet the role's message is expected: the role is
  // judged first.
  const refusals: [Partial<NewStaff>, string][] = [
    [{ roleId: role('ADMIN') }, 'Peran itu punya hak yang tidak Anda miliki'],
    [{ roleId: role('OWNER') }, 'Hanya Pemilik yang bisa memberi peran Pemilik'],
    [{ allLocations: true }, outlets],
    [{ locationIds: [here, east] }, outlets],
  ]
  for (const [given, message] of refusals)
    expect(() => add(given, by)).toThrow(expect.objectContaining({ code: 'FORBIDDEN', message }))

  // A cashier, whose role the manager may give, so the refusal below can come from the outlets
  // alone.
  const everywhere = add({ allLocations: true })
  const admin = as('ADMIN').user.id
  expect(() => change(context.user.id, {}, by)).toThrow('Akun Pemilik hanya bisa diubah oleh Pemilik')
  expect(() => change(admin, {}, by)).toThrow('haknya lebih tinggi dari Anda')
  expect(() => change(everywhere, {}, by)).toThrow('bekerja di outlet di luar akses Anda')
  change(by.user.id, { name: 'Rina' }, by)
  // An empty list asks for all outlets, so it is no longer a plain correction of one's own record
  // and the grant rules apply. They throw before the row is written, which the next line confirms.
  expect(() => change(by.user.id, { locationIds: [] }, by)).toThrow(outlets)
  expect(userOf(db, by.user.id)).toMatchObject({ name: 'Rina', location_ids_json: JSON.stringify([here]) })
  expect(() => add({}, as('CASHIER'))).toThrow('Anda tidak memiliki akses untuk tindakan ini')
})

test('usernames and the phones of active staff are unique', async () => {
  const { db, add, change } = await aStaff()
  const budi = add({ name: 'Budi', username: ' Budi ', phone: '+62 812 3456 7890' })
  expect(userOf(db, budi)).toMatchObject({ username: 'budi', phone: '+62 812 3456 7890' })
  const taken = expect.objectContaining({ code: 'INVALID', message: 'No. HP sudah dipakai staf "Budi"' })
  // The same number as Budi's +62 812 3456 7890, written the local way; further down it comes
  // without any prefix. All three forms must count as equal.
  expect(() => add({ phone: '0812-3456-7890' })).toThrow(taken)
  const ani = add({})
  expect(() => change(ani, { phone: '81234567890' })).toThrow(taken)
  change(budi, { active: false })
  // Switching Budi off frees his phone but not his username, which is looked up among all users.
  expect(() => add({ username: 'BUDI' })).toThrow('Username sudah dipakai')
  change(ani, { phone: '0812-3456-7890' })
  // Correcting something else must not fail on a number that was allowed before.
  change(budi, { name: 'Budi S.', active: true })
})

// Each row spoils one field of an otherwise valid input. The overlong phone has good digits
// followed by 18 spaces and dashes, 32 characters in all, so its length is what fails.
test.each<[Partial<NewStaff>, string]>([
  [{ name: ' ' }, 'Nama wajib diisi'],
  [{ username: 'ab' }, 'Username 3–32 karakter (huruf kecil, angka, . _ -)'],
  [{ username: 'a b c' }, 'Username 3–32 karakter (huruf kecil, angka, . _ -)'],
  [{ pin: '123' }, 'PIN harus 4–8 digit angka'],
  [{ pin: '123456789' }, 'PIN harus 4–8 digit angka'],
  [{ pin: '1234 ' }, 'PIN harus 4–8 digit angka'],
  [{ phone: '021-555' }, 'No. HP tidak valid (contoh: 0812-3456-7890)'],
  [{ phone: `0812-3456-7890${' -'.repeat(9)}` }, 'No. HP terlalu panjang'],
  [{ roleId: 'gone' }, 'Role tidak ditemukan'],
  [{ locationIds: ['gone'] }, 'Cabang tidak ditemukan'],
])('%o: %s', async (given, message) => {
  const { add } = await aStaff()
  expect(() => add(given)).toThrow(message)
})

test('at least one active owner remains', async () => {
  const { context, add, change, role } = await aStaff()
  const self = context.user.id
  const noOwner = expect.objectContaining({
    code: 'INVALID',
    message: 'Harus ada minimal satu Pemilik yang aktif',
  })
  expect(() => change(self, { roleId: role('CASHIER') })).toThrow(noOwner)
  // Refused as switching oneself off, which is checked before the owners are counted.
  expect(() => change(self, { active: false })).toThrow('Tidak bisa menonaktifkan akun sendiri')
  const second = add({ roleId: role('OWNER') })
  change(second, { active: false })
  change(second, { active: true })
  // Allowed now, since the second owner is active again.
  change(self, { roleId: role('CASHIER') })
})

test('outlets and PIN stay unless others are given, and the log tells which it was', async () => {
  const { db, add, change, here, role } = await aStaff()
  const id = add({ locationIds: [here, here], courier: true })
  const before = userOf(db, id)
  expect(before).toMatchObject({ location_ids_json: JSON.stringify([here]), courier: 1, pin_hash: 'hash' })
  // Courier is repeated because leaving it out would turn it off. Outlets and PIN are left out and
  // must stay as they were.
  change(id, { courier: true })
  expect(userOf(db, id)).toEqual({ ...before, updated_at: expect.any(String) })
  change(id, { locationIds: [], pin: '5678', pinHash: 'new' })
  expect(userOf(db, id)).toMatchObject({ location_ids_json: null, courier: 0, pin_hash: 'new' })
  expect(userOf(db, add({ roleId: role('ADMIN') })).location_ids_json).toBeNull()

  // The first change gave no PIN and was logged as UPDATE, so this action finds the second one
  // alone.
  const log = queryOne<Row<'audit_logs'>>(db, "SELECT * FROM audit_logs WHERE action = 'UPDATE_RESET_PIN'")!
  expect(JSON.parse(log.before_json!)).toMatchObject({ name: 'Ani', locationIds: [here], active: true })
  expect(JSON.parse(log.after_json!)).toMatchObject({ name: 'Ani', locationIds: null, courier: false })
})
