/*
 * Checks which role a session gets when a user has a base role and a JSON map of roles per
 * location. The first test rewrites that map, moves the device or retires the role, and reloads
 * the session after each change. The second covers a missing role and a missing user.
 */
import { expect, test } from 'vitest'
import { updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { putSetting } from '../core/settings'
import { nowIso } from '../core/time'
import { aGroup } from '../testing/group'
import { loadSessionUser } from './session-user'
import { addLocation, roleIdOf } from './testing'

test('another role can hold at one location, for everybody but owners', async () => {
  const { db, as } = await aGroup()
  const here = requireStoreLocationId(db)
  const cashier = roleIdOf(db, 'CASHIER')
  // Stores the map and reloads in one step, so that each expectation sets its own state and does
  // not depend on the one before.
  const roleHere = (base: 'SUPERVISOR' | 'OWNER', locationRoles: string | null) => {
    const { id } = as(base).user
    updateRows(db, 'users', { location_roles_json: locationRoles }, 'id = ?', [id])
    return loadSessionUser(db, id)
  }
  const cashierHere = JSON.stringify({ [here]: cashier })
  expect(roleHere('SUPERVISOR', cashierHere)).toMatchObject({ systemRole: 'CASHIER', roleName: 'Kasir' })
  expect(roleHere('SUPERVISOR', cashierHere).permissions.has('sales.void')).toBe(false)
  expect(roleHere('OWNER', cashierHere).systemRole).toBe('OWNER')
  // Each of these yields no usable role for this location: nothing stored, no entries, the wrong
  // JSON type, broken JSON, an empty or numeric role id, or an id that no role has.
  for (const unusable of [
    null,
    '{}',
    '[]',
    'null',
    '{',
    `{"${here}": ""}`,
    `{"${here}": 5}`,
    `{"${here}": "?"}`,
  ])
    expect(roleHere('SUPERVISOR', unusable).systemRole).toBe('SUPERVISOR')

  const elsewhere = addLocation(db, 'Cabang Timur')
  putSetting(db, 'device.location', { locationId: elsewhere }, nowIso())
  expect(roleHere('SUPERVISOR', cashierHere).systemRole).toBe('SUPERVISOR')
  putSetting(db, 'device.location', {}, nowIso())
  // The role keeps its row and its id stays in the map; deleted_at alone makes it stop counting.
  updateRows(db, 'roles', { deleted_at: nowIso() }, 'id = ?', [cashier])
  expect(roleHere('SUPERVISOR', cashierHere).systemRole).toBe('SUPERVISOR')
})

test('who has no role may do nothing', async () => {
  const { db, as } = await aGroup()
  const { id } = as('ADMIN').user
  updateRows(db, 'users', { role_id: 'gone' }, 'id = ?', [id])
  expect(loadSessionUser(db, id)).toMatchObject({ roleName: '-', systemRole: null, permissions: new Set() })
  expect(() => loadSessionUser(db, 'nobody')).toThrow('Pengguna tidak ditemukan')
})
