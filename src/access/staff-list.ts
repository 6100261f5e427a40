/*
 * Reads the staff from the database and shapes them for the staff page and the editor. A row is
 * converted first, then filtered by the outlets of the signed-in officer, so that the filter sees
 * the same location list as the callers. The staff page adds display texts for roles and outlets
 * on top of that list.
 */
import { queryAll } from '../core/database'
import { hasPermission, requirePermission, type ServiceContext } from '../core/service-context'
import { newForbiddenError } from '../shared/errors'
import { AppIdentity } from '../shared/identity'
import { parseJsonStringList } from '../shared/json'
import type { SystemRole } from '../shared/labels/access'
import { actorAccess, locationsWithinScope, type Outlets } from './grants'
import { listLocations, type StoreLocation } from './locations'
import { listRoles, roleDisplayLabel } from './roles'

export interface StaffSummary {
  id: string
  name: string
  username: string
  roleId: string
  roleName: string
  systemRole: string | null
  active: boolean
  phone: string | null
  /**
   * Undefined means that the member is bound to no outlet, which is how owners are read.
   */
  locationIds: Outlets
  courier: boolean
}

/** The staff whom the signed-in officer may manage, by name. */
export function listStaffUsers(context: ServiceContext): StaffSummary[] {
  requirePermission(context, 'users.manage')
  // Without a scope everybody is listed. With one, owners drop out and the rest must have their
  // outlets within it.
  const { locationScope } = actorAccess(context)
  // Sorting by rowid after the name keeps people with the same name in a steady order.
  return queryAll<StaffRow>(
    context.db,
    'SELECT u.id, u.name, u.username, u.active, u.role_id, u.location_ids_json, u.courier, u.phone, r.name AS role_name, r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.deleted_at IS NULL ORDER BY u.name, u.rowid',
  )
    .map(staffFromRow)
    .filter(
      ({ systemRole, locationIds }) =>
        !locationScope || (systemRole !== 'OWNER' && locationsWithinScope(locationIds, locationScope)),
    )
}

/**
 * The row as the database gives it: active and courier are numbers here, and 1 becomes true.
 */
interface StaffRow {
  id: string
  name: string
  username: string
  active: number
  role_id: string
  location_ids_json: string | null
  courier: number
  phone: string | null
  role_name: string
  system_role: string | null
}

/**
 * A location list stored for an owner is ignored, so a leftover one from an earlier role does not
 * narrow where the owner works.
 */
const staffFromRow = (row: StaffRow): StaffSummary => ({
  id: row.id,
  name: row.name,
  username: row.username,
  roleId: row.role_id,
  roleName: row.role_name,
  systemRole: row.system_role,
  active: row.active === 1,
  phone: row.phone,
  locationIds: row.system_role === 'OWNER' ? undefined : parseJsonStringList(row.location_ids_json),
  courier: row.courier === 1,
})

/** The staff page: who there is, and what the roles may do. */
export function loadStaffBoard(context: ServiceContext) {
  const outlets = listLocations(context.db)
  // Asked without throwing, because listing the staff would throw for this officer and the page
  // could not be shown at all.
  const mayManage = hasPermission(context, 'users.manage')
  return {
    /** Instead of the staff, for an officer who has just taken this right from themselves. */
    refusal: mayManage ? undefined : newForbiddenError().message,
    staff: (mayManage ? listStaffUsers(context) : []).map(staff => ({
      id: staff.id,
      name: staff.name,
      username: staff.username,
      active: staff.active,
      isSelf: staff.id === context.user.id,
      role: roleDisplayLabel(staff.systemRole, staff.roleName),
      outlets: staffOutletsText(staff, outlets),
    })),
    roles: listRoles(context.db).flatMap(({ id, label, systemRole }) => {
      // Roles that the app has no description for are left out, since an empty array vanishes in
      // flatMap.
      const description = roleDescription(systemRole)
      return description ? { id, label, description } : []
    }),
    showsActivity: hasPermission(context, 'audit.view'),
  }
}

/**
 * Undefined for a role without a system role and for one that the app does not describe.
 */
export const roleDescription = (systemRole: string | null): string | undefined =>
  AppIdentity.current.roleDescriptions[systemRole as SystemRole]

/** Where somebody works, in a group with several outlets. */
function staffOutletsText({ locationIds }: StaffSummary, outlets: StoreLocation[]): string | undefined {
  // With a single outlet there is nothing to tell apart, so the text is left out.
  if (outlets.length < 2) return undefined
  if (!locationIds) return 'Semua outlet'
  // An id without a matching outlet shows as "?", so ["a", "x"] with only a known as Toko Utama
  // reads "Toko Utama, ?".
  return locationIds.map(id => outlets.find(outlet => outlet.id === id)?.name ?? '?').join(', ')
}
