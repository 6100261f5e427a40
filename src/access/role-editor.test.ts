/*
 * Checks how roles are made and changed, against a group built anew for each test. Some calls go
 * straight to `saveRole`, others through `ask`, and the results are read back from the database or
 * from the role list. Names, the marking of staff records, the roles that every group has and the
 * limits on giving rights are covered.
 */
import { expect, test } from 'vitest'
import { editionConfig, productConfig } from '../core/config'
import { queryOne, updateRows } from '../core/database'
import type { Row } from '../core/schema/rows'
import { aGroup } from '../testing/group'
import { saveRole } from './role-editor'
import { roleIdOf } from './testing'

const { roles } = productConfig

async function theRoles() {
  const group = await aGroup()
  const { db, context } = group
  const roleOf = (id: string) => queryOne<Row<'roles'>>(db, 'SELECT * FROM roles WHERE id = ?', [id])!
  const make = (position: string, permissions: string[] = []) =>
    saveRole(context, undefined, { position, permissions })
  return { ...group, roleOf, make }
}

test('a role is named after its position, and its staff are sent again when it changes', async () => {
  const { db, context, as, ask, roleOf, make } = await theRoles()
  // Given in the reverse of the stored order: saving sorts rights by the app's own list.
  const rights = ['sales.view', 'catalog.view']
  const id = make('CASHIER', rights)
  expect(roleOf(id)).toMatchObject({ name: 'Kasir (2)', permissions_json: '["catalog.view","sales.view"]' })
  expect(roleOf(make('CASHIER')).name).toBe('Kasir (3)')
  // With spaces and capitals this still takes the name "Staf", which is why the role that moves to
  // STAFF below becomes "Staf (2)".
  updateRows(db, 'roles', { name: ' STAF ' }, 'id = ?', [make('GUDANG')])

  const { user } = as('CASHIER', 'Budi')
  const old = '2025-01-01T00:00:00.000Z'
  // Budi has this role at location L1 only through the JSON text, so the search inside that text
  // must find him. The old time shows whether his record was touched.
  updateRows(db, 'users', { location_roles_json: JSON.stringify({ L1: id }), updated_at: old }, 'id = ?', [
    user.id,
  ])
  const updatedAt = () => queryOne(db, 'SELECT updated_at FROM users WHERE id = ?', [user.id])!.updated_at
  saveRole(context, id, { position: 'CASHIER', permissions: [] })
  // Rights changed but the position didn't, so the staff records stay as they were.
  expect(updatedAt()).toBe(old)
  saveRole(context, id, { position: 'STAFF', permissions: [] })
  expect(updatedAt()).not.toBe(old)
  expect(roleOf(id)).toMatchObject({ name: 'Staf (2)', version: 1 })
  expect(queryOne(db, 'SELECT note FROM audit_logs ORDER BY rowid DESC LIMIT 1')).toEqual({
    note: 'Kasir (2) → Staf (2)',
  })
  expect((await ask('access', 'roles')).map(({ label, summary }) => `${label}: ${summary}`)).toEqual([
    'Pemilik: Semua hak, semua outlet',
    `Admin: ${roles.ADMIN.permissions.length} hak`,
    `Supervisor: ${roles.SUPERVISOR.permissions.length} hak`,
    `Manajer outlet: ${roles.MANAGER.permissions.length} hak`,
    `Bendahara: ${roles.CASHIER.permissions.length} hak`,
    `Gudang: ${roles.GUDANG.permissions.length} hak`,
    `Pelayan: ${roles.PELAYAN.permissions.length} hak`,
    `Penagih: ${editionConfig.collector.permissions.length} hak`,
    'Staf (2): 0 hak · jabatan Staf',
    'Kasir (3): 0 hak · jabatan Kasir',
    ' STAF : 0 hak · jabatan Gudang',
  ])
})

test('a system role keeps name and position', async () => {
  const { context, db, ask, roleOf } = await theRoles()
  const id = roleIdOf(db, 'CASHIER')
  expect(await ask('access', 'roleEditor', id)).toMatchObject({ fixedPosition: 'Kasir', position: 'CASHIER' })
  // The other position is ignored without an error, while the rights are replaced.
  await ask('access', 'saveRole', id, { position: 'ADMIN', permissions: ['audit.view'] })
  expect(roleOf(id)).toMatchObject({ name: 'Kasir', position: 'CASHIER', permissions_json: '["audit.view"]' })
  expect(() => saveRole(context, roleIdOf(db, 'OWNER'), { position: 'ADMIN', permissions: [] })).toThrow(
    'Role Pemilik selalu memiliki semua akses',
  )
})

test('a collector keeps the rights to take money, and the editor shows them as fixed', async () => {
  const { db, ask, roleOf } = await theRoles()
  const id = roleIdOf(db, 'PETUGAS')
  const { permissions } = editionConfig.collector
  const { rights } = await ask('access', 'roleEditor', id)
  // Both sides are sorted because the editor lists rights in the order of all permissions, not in
  // the collector's own.
  expect(rights.flatMap(({ key, isFixed }) => (isFixed ? key : [])).sort()).toEqual([...permissions].sort())
  await ask('access', 'saveRole', id, { position: 'PETUGAS', permissions: ['customers.view'] })
  // The chosen right comes first and the fixed ones are added after it, though the request left
  // them out.
  expect(JSON.parse(roleOf(id).permissions_json)).toEqual(['customers.view', ...permissions])
})

test('nobody gives rights that they lack', async () => {
  const { as, db, ask, env, make } = await theRoles()
  const manager = as('MANAGER')
  const save = (id: string | undefined, ...permissions: string[]) =>
    saveRole(manager, id, { position: 'STAFF', permissions })
  const beyond = 'Anda hanya bisa memberi hak yang Anda miliki sendiri'
  expect(() => save(undefined, 'settings.manage')).toThrow(beyond)
  expect(() => save(roleIdOf(db, 'CASHIER'), 'settings.manage')).toThrow(beyond)
  // No rights are asked for here, so only the check of what the role already holds can refuse.
  expect(() => save(roleIdOf(db, 'ADMIN'))).toThrow(
    'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda',
  )
  expect(() => save(undefined, 'no.such')).toThrow('Hak akses tidak dikenal')
  expect(() => make('OWNER')).toThrow('Pilih jabatan dari daftar')
  expect(() => make('')).toThrow('Pilih jabatan dulu')
  expect(() => saveRole(as('CASHIER'), undefined, { position: 'STAFF', permissions: [] })).toThrow(
    'Anda tidak memiliki akses untuk tindakan ini',
  )
  // The editor now answers for the manager, so the rights that may be given are exactly those of
  // the manager's role.
  env.session = manager.user
  const { rights } = await ask('access', 'roleEditor')
  expect(rights.flatMap(({ key, mayGive }) => (mayGive ? key : [])).sort()).toEqual(
    [...roles.MANAGER.permissions].sort(),
  )
})
