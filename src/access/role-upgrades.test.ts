/*
 * Checks the role upgrades on books set back to an early state: what each role gains, that a
 * second run changes nothing, and that choices the group made itself are respected.
 */
import { expect, test } from 'vitest'
import { productConfig } from '../core/config'
import { execute, queryAll, updateRows } from '../core/database'
import type { Row } from '../core/schema/rows'
import { memoryDatabase } from '../testing/database'
import { aGroup } from '../testing/group'
import { upgradeRoles } from './role-upgrades'

/** A group whose books an early version made: no markers, two roles fewer, and these rights. */
async function oldBooks(permissions: Record<string, string[]>) {
  const { db } = await aGroup()
  const roles = () => queryAll<Row<'roles'>>(db, 'SELECT * FROM roles ORDER BY created_at, rowid')
  const permissionsOf = (code: string): string[] =>
    JSON.parse(roles().find(({ system_role }) => system_role === code)!.permissions_json)
  // Without the markers the upgrades count as not yet done and run again.
  execute(db, "DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'")
  execute(db, "DELETE FROM roles WHERE system_role IN ('MANAGER', 'PETUGAS')")
  for (const [code, keys] of Object.entries(permissions))
    updateRows(db, 'roles', { permissions_json: JSON.stringify(keys) }, 'system_role = ?', [code])
  return { db, roles, permissionsOf }
}

const early = {
  OWNER: ['customers.view'],
  ADMIN: ['customers.view'],
  SUPERVISOR: ['customers.view'],
  CASHIER: ['customers.view'],
  GUDANG: ['customers.view'],
}

test('roles of older books gain what later versions added, once', async () => {
  const { db, roles, permissionsOf } = await oldBooks(early)
  upgradeRoles(db)
  // New rights are appended in the order of the steps: contact first, then the later grants.
  expect(permissionsOf('OWNER')).toEqual(['customers.view', 'customers.contact', 'customers.sensitive'])
  expect(permissionsOf('SUPERVISOR')).toEqual([
    'customers.view',
    'customers.contact',
    'commissions.manage',
    'customers.sensitive',
  ])
  expect(permissionsOf('CASHIER')).toEqual(['customers.view', 'customers.contact'])
  // The contact right passes the warehouse role by, although it sees customers.
  expect(permissionsOf('GUDANG')).toEqual(['customers.view'])
  expect(permissionsOf('MANAGER')).toEqual(productConfig.roles.MANAGER.permissions)
  expect(permissionsOf('PETUGAS')).toEqual(['services.operate', 'sales.checkout', 'shift.manage'])
  expect(roles().map(({ id }) => id)).toEqual(expect.arrayContaining(['role-manager', 'role-petugas']))

  // A right withdrawn and a role deleted after the upgrade: the second run must bring neither
  // back. The markers prevent the first, and the row that is still there under its fixed id
  // prevents the second.
  updateRows(db, 'roles', { permissions_json: '["customers.view"]' }, "system_role = 'SUPERVISOR'", [])
  updateRows(db, 'roles', { deleted_at: 'x' }, "id = 'role-manager'", [])
  const before = roles()
  upgradeRoles(db)
  expect(roles()).toEqual(before)
})

test('a group that has given the contact right out itself is left alone', async () => {
  // One cashier role with the contact right is enough to show that the group has decided, so the
  // admin gains only the other right.
  const { db, permissionsOf } = await oldBooks({ ...early, CASHIER: ['customers.contact'] })
  upgradeRoles(db)
  expect(permissionsOf('ADMIN')).toEqual(['customers.view', 'customers.sensitive'])
})

test('in a boarding house the cashier becomes its manager', async () => {
  const { db, roles, permissionsOf } = await oldBooks({ CASHIER: ['reports.view'] })
  updateRows(db, 'business_profile', { business_type: 'KOS' }, '1', [])
  upgradeRoles(db)
  // The preset adds two rights, but `reports.view` is already held and isn't repeated.
  expect(permissionsOf('CASHIER')).toEqual(['reports.view', 'services.manage'])
  expect(roles().find(({ system_role }) => system_role === 'CASHIER')?.name).toBe('Pengelola')
})

test('empty books stay empty', () => {
  const db = memoryDatabase()
  upgradeRoles(db)
  expect(queryAll(db, 'SELECT id FROM roles')).toEqual([])
  // Only the contact step writes its marker without an owner role. The others leave theirs unset,
  // so they can still run once the books are set up.
  expect(queryAll(db, "SELECT key FROM mobile_meta WHERE key LIKE 'upgrade_%'")).toEqual([
    { key: 'upgrade_contact_permission' },
  ])
})
