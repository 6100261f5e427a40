/*
 * Adds and changes the people who work in the group. Both exported functions check the permission
 * and the form of the input first, then open a transaction in which roles, outlets, usernames and
 * phones are checked against the database, the grant rules are applied, and the row is written
 * together with its audit entry. A failure at any step therefore leaves neither. Throughout,
 * outlets that are undefined mean all outlets, stored as null in location_ids_json.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import { requireOwnBranchId } from '../core/device-location'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { arisanGroupLocationId } from '../group/group-kind'
import { newInvalidError, newNotFoundError } from '../shared/errors'
import { parseJsonStringList } from '../shared/json'
import { normalizePhoneLocal } from '../shared/phones'
import {
  actorAccess,
  checkStaffGrantRules,
  loadRoleGrant,
  type Outlets,
  type RoleGrant,
  raiseForbiddenIfRefused,
} from './grants'
import { checkPinFormat, hashPin } from './pins'
import { validatePhoneInput, validateStaffName, validateUsername } from './staff-fields'

interface StaffInput {
  name: string
  roleId: string
  phone?: string | null
  courier?: boolean
  /** The PIN's hash, when the caller made it in the background. */
  pinHash?: string
}

/**
 * The PIN itself is needed even when its hash is given, because its format is checked here.
 */
export interface NewStaff extends StaffInput {
  username: string
  pin: string
  /** None for what suits the role: this device's outlet, or all of them. */
  locationIds?: readonly string[]
  allLocations?: boolean
}

/**
 * Not a patch: name, role and active are stated on every call, and a missing courier means off.
 * Just the PIN and the outlets keep their old value when left out.
 */
export interface StaffChanges extends StaffInput {
  active: boolean
  /** None to keep the old one. */
  pin?: string
  /** None to keep the old ones; an empty list for all outlets. */
  locationIds?: readonly string[]
}

/** Adds somebody who works on the group's devices; answers the id. */
export function saveStaffUser(context: ServiceContext, input: NewStaff): string {
  requirePermission(context, 'users.manage')
  const name = validateStaffName(input.name)
  const username = validateUsername(input.username)
  checkPinFormat(input.pin)
  const phone = validatePhoneInput(input.phone)
  // The cleaned values are spread over the raw ones, so createStaff compares and stores the
  // trimmed, lower-case username.
  return inTransaction(context.db, () => createStaff(context, { ...input, name, username, phone }))
}

function createStaff(context: ServiceContext, input: NewStaff & { phone: string | null }): string {
  const { db, user } = context
  const { name, username, roleId, phone, courier } = input
  const role = loadRoleGrant(db, roleId)
  // Looks at all rows, including people switched off or deleted, so a username is not given out
  // again.
  if (queryOne(db, 'SELECT id FROM users WHERE username = ?', [username]))
    throw newInvalidError('Username sudah dipakai')
  ensurePhoneUnusedByStaff(db, phone)
  // Defaults are settled before the grant rules run, so they are judged too: a manager of one
  // outlet who adds an ADMIN and names no outlets is asking for all of them.
  const outlets = outletsOfNewStaff(db, input, role)
  raiseForbiddenIfRefused(checkStaffGrantRules(actorAccess(context), role, outlets))
  const id = newId()
  const now = nowIso()
  insertRow(db, 'users', {
    id,
    name,
    username,
    pin_hash: input.pinHash ?? hashPin(input.pin),
    role_id: roleId,
    location_ids_json: encodeStaffLocationIds(db, outlets),
    courier: courier === true,
    phone,
    created_at: now,
    updated_at: now,
  })
  insertAuditLog(db, user.id, 'CREATE', 'users', {
    entityId: id,
    after: {
      name,
      username,
      roleId,
      locationIds: outlets ?? null,
      locationRoles: null,
      courier,
      phone: phone ?? undefined,
    },
  })
  return id
}

function outletsOfNewStaff(
  db: AppDatabase,
  { allLocations, locationIds }: NewStaff,
  role: RoleGrant,
): Outlets {
  // Wins over any list given with it. An empty list falls through to the role's default, unlike in
  // an update, where it means all outlets.
  if (allLocations) return undefined
  const given = outletsOrAll(locationIds)
  if (given) return given
  const here = requireOwnBranchId(db)
  return role.systemRole === 'OWNER' || role.systemRole === 'ADMIN' ? undefined : [here]
}

/** `settleLeavers` does, in the same transaction, what a room above owes to somebody who was switched off. */
export function updateStaffUser(
  context: ServiceContext,
  userId: string,
  input: StaffChanges,
  settleLeavers?: (context: ServiceContext) => void,
): void {
  requirePermission(context, 'users.manage')
  const name = validateStaffName(input.name)
  // An empty PIN counts as none, here and in changeStaff.
  if (input.pin) checkPinFormat(input.pin)
  const phone = validatePhoneInput(input.phone)
  inTransaction(context.db, () => {
    changeStaff(context, userId, { ...input, name, phone })
    // Runs after every change, with the row already updated. If it throws, the change and its
    // audit entry are undone as well.
    settleLeavers?.(context)
  })
}

function changeStaff(
  context: ServiceContext,
  userId: string,
  input: StaffChanges & { phone: string | null },
): void {
  const { db, user } = context
  const { name, roleId, active, courier = false, phone, pin, locationIds } = input
  const row = queryOne<Row<'users'>>(db, 'SELECT * FROM users WHERE id = ?', [userId])
  if (!row) throw newNotFoundError('Pengguna')
  const isSelf = userId === user.id
  if (isSelf && !active) throw newInvalidError('Tidak bisa menonaktifkan akun sendiri')

  // What the person had before goes to the grant rules too, so somebody whose role or outlets
  // exceed the actor's can't be edited, even when nothing about them changes.
  const old = { role: loadRoleGrant(db, row.role_id), outlets: parseJsonStringList(row.location_ids_json) }
  const role = loadRoleGrant(db, roleId)
  // Undefined keeps the outlets, while an empty list is a real change to all outlets; testing for
  // length here would mix up the two.
  const keepsOutlets = locationIds === undefined
  const outlets = keepsOutlets ? old.outlets : outletsOrAll(locationIds)
  // Everybody who manages staff may correct their own record, as long as role and outlets stay.
  if (!(isSelf && roleId === row.role_id && keepsOutlets))
    raiseForbiddenIfRefused(checkStaffGrantRules(actorAccess(context), role, outlets, old))
  ensureActiveOwnerRemains(db, userId, roleId, active)
  const phoneChanged = phone !== row.phone
  // Checked for a changed number of somebody who will be active. An unchanged one passes, so
  // switching a person on again works even if a colleague has taken the number since.
  if (active && phoneChanged) ensurePhoneUnusedByStaff(db, phone, userId)

  // Columns that are undefined stay untouched, while null is written: location_ids_json becomes
  // null for all outlets and is undefined when they are kept. A pinHash without a PIN is ignored.
  const changes = {
    name,
    role_id: roleId,
    active,
    courier,
    updated_at: nowIso(),
    location_ids_json: keepsOutlets ? undefined : encodeStaffLocationIds(db, outlets),
    phone: phoneChanged ? phone : undefined,
    pin_hash: pin ? (input.pinHash ?? hashPin(pin)) : undefined,
  }
  updateRows(db, 'users', changes, 'id = ?', [userId])
  // The action's name tells that the PIN was changed; neither PIN nor hash is logged. Kept outlets
  // and an unchanged phone are undefined in the after part.
  insertAuditLog(db, user.id, pin ? 'UPDATE_RESET_PIN' : 'UPDATE', 'users', {
    entityId: userId,
    before: {
      name: row.name,
      roleId: row.role_id,
      active: row.active === 1,
      locationIds: old.outlets ?? null,
      phone: phoneChanged ? row.phone : undefined,
    },
    after: {
      name,
      roleId,
      active,
      locationIds: keepsOutlets ? undefined : (outlets ?? null),
      courier,
      phone: phoneChanged ? phone : undefined,
    },
  })
}

/** Without one, nobody could give the group's rights any more. */
function ensureActiveOwnerRemains(db: AppDatabase, userId: string, roleId: string, active: boolean): void {
  const ownerRole = queryOne<{ id: string }>(db, "SELECT id FROM roles WHERE system_role = 'OWNER' LIMIT 1")
  if (!ownerRole || (active && roleId === ownerRole.id)) return
  // The row still holds its old values at this point, so the person being changed is left out and
  // somebody else must be an active owner.
  const other = queryOne(
    db,
    'SELECT id FROM users WHERE role_id = ? AND active = 1 AND id <> ? AND deleted_at IS NULL',
    [ownerRole.id, userId],
  )
  if (!other) throw newInvalidError('Harus ada minimal satu Pemilik yang aktif')
}

function ensurePhoneUnusedByStaff(db: AppDatabase, phone: string | null, exceptUserId?: string): void {
  if (phone === null) return
  // Phones are stored as typed, so the comparison is made here on the normalized form rather than
  // in SQL: +62 812 3456 7890 and 0812-3456-7890 are one number. If several people hold it, the
  // message names the one created first.
  const wanted = normalizePhoneLocal(phone)
  const holder = queryAll<{ id: string; name: string; phone: string }>(
    db,
    'SELECT id, name, phone FROM users WHERE deleted_at IS NULL AND active = 1 AND phone IS NOT NULL ORDER BY created_at, id',
  ).find(user => user.id !== exceptUserId && normalizePhoneLocal(user.phone) === wanted)
  if (holder) throw newInvalidError(`No. HP sudah dipakai staf "${holder.name}"`)
}

/**
 * Turns an empty list into undefined, so encodeStaffLocationIds never gets one; its check for the
 * arisan group would be true of an empty list.
 */
const outletsOrAll = (ids: Outlets): Outlets => (ids?.length ? ids : undefined)

function encodeStaffLocationIds(db: AppDatabase, outlets: Outlets): string | null {
  if (!outlets) return null
  const known = new Set(queryAll<{ id: string }>(db, 'SELECT id FROM locations').map(({ id }) => id))
  if (!outlets.every(id => known.has(id))) throw newInvalidError('Cabang tidak ditemukan')
  // No phone belongs to the arisan group: an officer of that alone could sign in nowhere.
  if (outlets.every(id => id === arisanGroupLocationId(db)))
    throw newInvalidError('Staf masuk lewat outlet utama. Pilih "Outlet terpilih", lalu centang keduanya.')
  // The set drops repeats and keeps the order in which the outlets were given.
  return JSON.stringify([...new Set(outlets)])
}
