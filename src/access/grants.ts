import { type AppDatabase, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { type ServiceContext, userLocationScope } from '../core/service-context'
import { AppError, newNotFoundError } from '../shared/errors'
import { allPermissions } from '../shared/labels/access'
import { rolePermissions } from './roles'

/*
 * What somebody who manages staff and roles may give away: never more than they have themselves. An owner
 * may give everything.
 */

/** Where somebody may work: nothing stands for all outlets, those that come later included. */
export type Outlets = readonly string[] | undefined

/** The limits of the signed-in editor. */
export interface ActorAccess {
  /** Of the editor's base role, also where another role holds at this location. */
  systemRole: string | null
  permissions: ReadonlySet<string>
  locationScope: Outlets
}

/** What a role gives. */
export interface RoleGrant {
  systemRole: string | null
  permissions: readonly string[]
}

export function actorAccess({ db, user }: Pick<ServiceContext, 'db' | 'user'>): ActorAccess {
  const base = queryOne<{ system_role: string | null }>(
    db,
    'SELECT r.system_role FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [user.id],
  )
  return {
    systemRole: base?.system_role ?? null,
    permissions: user.permissions,
    locationScope: userLocationScope(db, user.id),
  }
}

export function loadRoleGrant(db: AppDatabase, roleId: string): RoleGrant {
  const role = queryOne<Row<'roles'>>(db, 'SELECT * FROM roles WHERE id = ? AND deleted_at IS NULL', [roleId])
  if (!role) throw newNotFoundError('Role')
  const known: readonly string[] = allPermissions
  return {
    systemRole: role.system_role,
    permissions: rolePermissions(role).filter(key => known.includes(key)),
  }
}

export const holdsAll = (actor: ActorAccess, permissions: readonly string[]): boolean =>
  permissions.every(key => actor.permissions.has(key))

/** Whether somebody's outlets lie within an editor's. */
export function locationsWithinScope(outlets: Outlets, scope: Outlets): boolean {
  if (!scope) return true
  return outlets?.every(id => scope.includes(id)) ?? false
}

/** Why the editor may not give this role at these outlets, to the target if there is one already. */
export function checkStaffGrantRules(
  actor: ActorAccess,
  role: RoleGrant,
  outlets: Outlets,
  target?: { role: RoleGrant; outlets: Outlets },
): string | undefined {
  if (actor.systemRole === 'OWNER') return undefined
  if (target) {
    if (target.role.systemRole === 'OWNER') return 'Akun Pemilik hanya bisa diubah oleh Pemilik'
    if (!holdsAll(actor, target.role.permissions))
      return 'Anda tidak bisa mengubah akun yang haknya lebih tinggi dari Anda'
    if (!locationsWithinScope(target.outlets, actor.locationScope))
      return 'Akun ini bekerja di outlet di luar akses Anda'
  }
  if (role.systemRole === 'OWNER') return 'Hanya Pemilik yang bisa memberi peran Pemilik'
  if (!holdsAll(actor, role.permissions)) return 'Peran itu punya hak yang tidak Anda miliki'
  if (!locationsWithinScope(outlets, actor.locationScope))
    return 'Anda hanya bisa memberi akses ke outlet yang menjadi tanggung jawab Anda'
  return undefined
}

/** Rules that refuse a grant answer the reason, or nothing. */
export function raiseForbiddenIfRefused(refusal: string | undefined): void {
  if (refusal) throw new AppError('FORBIDDEN', refusal)
}
