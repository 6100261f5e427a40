/*
 * Prepares the form for a role and saves what it sends back. A save first checks the caller's
 * right, the position and the keys, then creates or updates the role in one transaction. Both ways
 * compare the rights with those the actor holds before anything is written, and both leave an
 * audit entry. A role's name comes from its position, and a changed position also marks the staff
 * who have the role.
 */
import { insertAuditLog } from '../core/audit-log'
import {
  type AppDatabase,
  execute,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  updateRows,
} from '../core/database'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { AppError, newInvalidError, newNotFoundError } from '../shared/errors'
import { allPermissions, type PositionCode, permissions as permissionLabels } from '../shared/labels/access'
import {
  type ActorAccess,
  actorAccess,
  holdsAll,
  loadRoleGrant,
  type RoleGrant,
  raiseForbiddenIfRefused,
} from './grants'
import {
  effectivePosition,
  fixedRightsOf,
  isPosition,
  listRoles,
  pickablePositions,
  positionLabel,
  storedPermissions,
} from './roles'

/** What the group decides about a role; its name follows from the position. */
export interface RoleInput {
  /**
   * Null is what the form starts with for a new role; saving refuses it.
   */
  position: string | null
  permissions: readonly string[]
}

/** Everything the form of a role shows, a new one without an id. */
export function loadRoleEditor(context: ServiceContext, roleId?: string) {
  // `listRoles` leaves deleted roles out, so the id of one ends as not found.
  const role = roleId === undefined ? undefined : listRoles(context.db).find(({ id }) => id === roleId)
  if (roleId !== undefined && !role) throw newNotFoundError('Role')
  const actor = actorAccess(context)
  const isOwner = actor.systemRole === 'OWNER'
  const fixed = fixedRightsOf(role?.systemRole)
  return {
    name: role?.name,
    label: role?.label,
    position: role?.position ?? null,
    /** Set for the roles that every group has: their position stays. */
    fixedPosition: role && isPosition(role.systemRole) ? positionLabel(role.position) : undefined,
    positions: pickablePositions.map(({ code }) => ({ code, label: positionLabel(code) })),
    givesOnlyOwnRights: !isOwner,
    hasServer: !context.barrierTo('server'),
    rights: allPermissions.map(key => ({
      key,
      label: permissionLabels[key],
      held: fixed.includes(key) || (role?.permissions.includes(key) ?? false),
      isFixed: fixed.includes(key),
      /** Who may not give a right may still take it away. */
      mayGive: isOwner || actor.permissions.has(key),
    })),
  }
}

/** Changes a role, or makes a new one without an id; answers its id. */
export function saveRole(context: ServiceContext, roleId: string | undefined, input: RoleInput): string {
  const { position, permissions } = validateRoleSave(context, input)
  // The role, the marks on its staff and the audit entry are written together or not at all.
  return inTransaction(context.db, () =>
    roleId === undefined
      ? createRole(context, position, permissions)
      : updateRole(context, roleId, position, permissions),
  )
}

function validateRoleSave(context: ServiceContext, { position, permissions }: RoleInput) {
  requirePermission(context, 'users.manage')
  if (!position) throw new AppError('VALIDATION', 'Pilih jabatan dulu')
  if (!isPosition(position) || position === 'OWNER') throw newInvalidError('Pilih jabatan dari daftar')
  const known: readonly string[] = allPermissions
  if (!permissions.every(key => known.includes(key)))
    throw new AppError('VALIDATION', 'Hak akses tidak dikenal')
  // Filtering the known list instead of the input gives a fixed order and drops duplicates: a key
  // sent twice is stored once.
  return { position, permissions: known.filter(key => permissions.includes(key)) }
}

function createRole(context: ServiceContext, position: PositionCode, permissions: string[]): string {
  const { db, user } = context
  raiseForbiddenIfRefused(checkRoleEditRules(actorAccess(context), permissions))
  const id = newId()
  const now = nowIso()
  const name = uniqueRoleName(position, otherRoleNames(db))
  insertRow(db, 'roles', {
    id,
    name,
    position,
    permissions_json: JSON.stringify(permissions),
    created_at: now,
    updated_at: now,
  })
  insertAuditLog(db, user.id, 'CREATE', 'roles', { entityId: id, after: { name, position, permissions } })
  return id
}

function updateRole(context: ServiceContext, id: string, chosen: PositionCode, wanted: string[]): string {
  const { db, user } = context
  const role = queryOne<Row<'roles'>>(db, 'SELECT * FROM roles WHERE id = ?', [id])
  if (!role) throw newNotFoundError('Role')
  // Holds for owners too, since this comes before the rules that let an owner pass.
  if (role.system_role === 'OWNER') throw newInvalidError('Role Pemilik selalu memiliki semua akses')
  // Fixed rights go in before the rule check, so an actor who lacks one of them can't save that
  // role. The set keeps a right that was also chosen from being listed twice.
  const permissions = [...new Set([...wanted, ...fixedRightsOf(role.system_role)])]
  raiseForbiddenIfRefused(checkRoleEditRules(actorAccess(context), permissions, loadRoleGrant(db, id)))

  const oldPosition = effectivePosition(role)
  // A system role keeps its position whatever was chosen; only a role of the group's own can move.
  const position = isPosition(role.system_role) ? oldPosition : chosen
  const moved = position !== oldPosition
  // Without a move the stored name stays, even one that doesn't follow the position.
  const name = moved ? uniqueRoleName(position, otherRoleNames(db, id)) : role.name
  const now = nowIso()
  const changes = { name, position, permissions_json: JSON.stringify(permissions), updated_at: now }
  updateRows(db, 'roles', changes, 'id = ?', [id])
  if (moved) touchRoleUsers(db, id, now)
  insertAuditLog(db, user.id, 'UPDATE', 'roles', {
    entityId: id,
    before: storedPermissions(role),
    after: permissions,
    note: moved ? `${role.name} → ${name}` : null,
  })
  return id
}

/** Why the editor may not give a role these rights, or nothing. */
function checkRoleEditRules(
  actor: ActorAccess,
  permissions: readonly string[],
  current?: RoleGrant,
): string | undefined {
  if (actor.systemRole === 'OWNER') return undefined
  // The rights held before the change count as well. Otherwise a manager could strip an admin role
  // by saving it with an empty list, which the next check lets through.
  if (current && !holdsAll(actor, current.permissions))
    return 'Anda tidak bisa mengubah peran yang haknya lebih tinggi dari Anda'
  if (!holdsAll(actor, permissions)) return 'Anda hanya bisa memberi hak yang Anda miliki sendiri'
  return undefined
}

/** "Kasir", or "Kasir (2)" when another role is called so. */
function uniqueRoleName(position: PositionCode, otherNames: string[]): string {
  // Spaces at the ends and capitals don't make a name different: " STAF " takes "Staf".
  const taken = new Set(otherNames.map(name => name.trim().toLowerCase()))
  const base = positionLabel(position)
  let name = base
  // With "Kasir" and "Kasir (2)" taken, n goes from 2 to 3 and the name is "Kasir (3)".
  for (let n = 2; taken.has(name.toLowerCase()); n++) name = `${base} (${n})`
  return name
}

/**
 * A role that moves is left out by its id, so its own old name doesn't count as taken.
 */
const otherRoleNames = (db: AppDatabase, exceptId = ''): string[] =>
  queryAll<{ name: string }>(db, 'SELECT name FROM roles WHERE deleted_at IS NULL AND id <> ?', [
    exceptId,
  ]).map(({ name }) => name)

/** Positions travel with the staff's own records: those must be sent again. */
function touchRoleUsers(db: AppDatabase, roleId: string, now: string): void {
  // The quotes around the id make it match only as a whole JSON string: "role-1" isn't found
  // inside "role-10". Staff without roles per location have null there, which `coalesce` turns
  // into a text that can be searched.
  execute(
    db,
    "UPDATE users SET updated_at = ? WHERE deleted_at IS NULL AND (role_id = ? OR instr(coalesce(location_roles_json, ''), ?) > 0)",
    [now, roleId, `"${roleId}"`],
  )
}
