/*
 * Turns a user id into the session that the rest of the app checks rights against. The user row
 * gives a base role and a map of roles per location; the role that wins is then read for its name
 * and permissions. Work without a signed-in officer takes the same path, through the id of an
 * owner. Nothing is written here, so a changed role takes effect only when a session is loaded
 * again.
 */
import { type AppEnv, requireServiceContext } from '../app/environment'
import { type AppDatabase, queryOne } from '../core/database'
import { currentStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import type { ServiceContext, SessionUser } from '../core/service-context'
import { newNotFoundError } from '../shared/errors'
import { isJsonObject, parseJsonObject } from '../shared/json'
import { storedPermissions } from './roles'

/** The officer with the role that holds on this device. Whether they may sign in is decided before. */
export function loadSessionUser(db: AppDatabase, userId: string): SessionUser {
  const user = queryOne<Row<'users'>>(db, 'SELECT * FROM users WHERE id = ?', [userId])
  if (!user) throw newNotFoundError('Pengguna')
  const roleId = resolveEffectiveRoleId(db, user.location_roles_json, user.role_id)
  // A role id that matches no row does not throw: the session then has "-" as role name, no system
  // role and no permissions.
  const role = queryOne<Row<'roles'>>(db, 'SELECT * FROM roles WHERE id = ?', [roleId])
  return {
    id: user.id,
    name: user.name,
    roleName: role?.name ?? '-',
    systemRole: role?.system_role ?? null,
    permissions: new Set(role ? storedPermissions(role) : []),
  }
}

/** For work that nobody is signed in for: as the first active owner, who sees all locations. */
export function ownerServiceContext(env: AppEnv): ServiceContext | undefined {
  // The oldest active owner is taken, so the choice stays the same between runs. Without one the
  // result is undefined, and callers have to cope with that.
  const owner = queryOne<{ id: string }>(
    env.db,
    "SELECT u.id FROM users u JOIN roles r ON r.id = u.role_id WHERE r.system_role = 'OWNER' AND u.active = 1 ORDER BY u.created_at LIMIT 1",
  )
  // The session goes into a copy of the environment; whoever is signed in stays signed in.
  return owner && requireServiceContext({ ...env, session: loadSessionUser(env.db, owner.id) })
}

/** Somebody can have another role at one location; an owner is owner everywhere. */
function resolveEffectiveRoleId(
  db: AppDatabase,
  locationRolesJson: string | null,
  baseRoleId: string,
): string {
  const locationRoles = parseLocationRoles(locationRolesJson)
  if (locationRoles.size === 0) return baseRoleId
  const base = queryOne<{ system_role: string | null }>(db, 'SELECT system_role FROM roles WHERE id = ?', [
    baseRoleId,
  ])
  // This has to come before the map is consulted, or an entry for this location could take the
  // owner's rights away.
  if (base?.system_role === 'OWNER') return baseRoleId
  const roleHere = locationRoles.get(currentStoreLocationId(db) ?? '')
  if (!roleHere) return baseRoleId
  // With {"L1": "R2"} a device at L1 gets R2 as long as R2 exists and is not deleted; at L2 the
  // base role holds.
  const live = queryOne(db, 'SELECT id FROM roles WHERE id = ? AND deleted_at IS NULL', [roleHere])
  return live ? roleHere : baseRoleId
}

/**
 * Tolerates whatever is stored: text that does not parse to an object gives an empty map. Bad
 * entries are dropped one by one, so {"L1": "R2", "L2": 5} still keeps L1.
 */
function parseLocationRoles(json: string | null): Map<string, string> {
  const roles = parseJsonObject(json)
  if (!isJsonObject(roles)) return new Map()
  return new Map(
    Object.entries(roles).filter((entry): entry is [string, string] => {
      const [, roleId] = entry
      return typeof roleId === 'string' && roleId !== ''
    }),
  )
}
