import { editionConfig, productConfig } from '../core/config'
import { type AppDatabase, insertRow, queryAll, reviseRow } from '../core/database'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { AppIdentity } from '../shared/identity'
import { parseJsonObject } from '../shared/json'
import {
  allPermissions,
  type Permission,
  type PositionCode,
  positions,
  type SystemRole,
} from '../shared/labels/access'

export interface RoleSummary {
  id: string
  /** As stored. */
  name: string
  /** As this edition calls it. */
  label: string
  /** None for a role that the group made itself. */
  systemRole: string | null
  position: PositionCode
  permissions: readonly string[]
}

export const listRoles = (db: AppDatabase): RoleSummary[] =>
  queryAll<Row<'roles'>>(db, 'SELECT * FROM roles WHERE deleted_at IS NULL ORDER BY created_at, rowid').map(
    role => ({
      id: role.id,
      name: role.name,
      label: roleDisplayLabel(role.system_role, role.name),
      systemRole: role.system_role,
      position: effectivePosition(role),
      permissions: rolePermissions(role),
    }),
  )

export type RoleRights = Pick<Row<'roles'>, 'system_role' | 'permissions_json'>

/** An owner may do everything: older databases list fewer rights for the role than there are now. */
export const rolePermissions = (role: RoleRights): readonly string[] =>
  role.system_role === 'OWNER' ? allPermissions : storedPermissions(role)

/** The rights that are written with a role. A text that can't be read keeps nobody out: those of the set-up hold. */
export function storedPermissions({ system_role, permissions_json }: RoleRights): readonly string[] {
  const stored = parseJsonObject(permissions_json)
  if (Array.isArray(stored)) return stored.filter(key => typeof key === 'string')
  return productConfig.roles[system_role as SystemRole]?.permissions ?? []
}

/** Adds a role as every group has it; answers its id. */
export function insertSystemRole(db: AppDatabase, code: SystemRole, now: string): string {
  const { label, permissions } = productConfig.roles[code]
  const id = productConfig.fixedRoleIds[code] ?? newId()
  insertRow(db, 'roles', {
    id,
    name: label,
    system_role: code,
    position: code,
    permissions_json: JSON.stringify(permissions),
    created_at: now,
    updated_at: now,
  })
  return id
}

/** The page of the roles: which there are and how much they may do. */
export const loadRoleList = ({ db }: ServiceContext) =>
  listRoles(db).map(role => ({
    id: role.id,
    name: role.name,
    label: role.label,
    isOwner: role.systemRole === 'OWNER',
    isMade: role.systemRole === null,
    summary: summaryOf(role),
  }))

function summaryOf({ systemRole, position, permissions }: RoleSummary): string {
  if (systemRole === 'OWNER') return 'Semua hak, semua outlet'
  const rights = `${permissions.length} hak`
  return systemRole === null ? `${rights} · jabatan ${positionLabel(position)}` : rights
}

/** The edition's own word for a system role, unless the group gave the role another name. */
export function roleDisplayLabel(systemRole: string | null, name: string): string {
  const code = systemRole as SystemRole
  const label = AppIdentity.current.roleLabels[code]
  return label && (name === code || name === productConfig.roles[code].label) ? label : name
}

export function effectivePosition(role: Pick<Row<'roles'>, 'system_role' | 'position'>): PositionCode {
  if (isPosition(role.system_role)) return role.system_role
  return isPosition(role.position) && role.position !== 'OWNER' ? role.position : 'STAFF'
}

export const isPosition = (code: string | null | undefined): code is PositionCode =>
  positions.some(position => position.code === code)

/** The positions that a role of the group's own can have. */
export const pickablePositions = positions.filter(({ code }) => code !== 'OWNER')

export function positionLabel(code: PositionCode): string {
  const { label } = positions.find(position => position.code === code)!
  return label[0].toUpperCase() + label.slice(1)
}

/** What no group can take from a role: without it a collector couldn't take money. */
export const fixedRightsOf = (systemRole: string | null | undefined): readonly Permission[] =>
  systemRole === editionConfig.collector.role ? editionConfig.collector.permissions : []

/** Collectors take money here, which their preset doesn't let them. */
export function topUpCollectorRolePermissions(db: AppDatabase): void {
  const { role, permissions } = editionConfig.collector
  const rows = queryAll<Row<'roles'>>(
    db,
    'SELECT * FROM roles WHERE system_role = ? AND deleted_at IS NULL',
    [role],
  )
  for (const row of rows) {
    const held = storedPermissions(row)
    const missing = permissions.filter(key => !held.includes(key))
    if (missing.length === 0) continue
    reviseRow(db, 'roles', row.id, { permissions_json: JSON.stringify([...held, ...missing]) })
  }
}
