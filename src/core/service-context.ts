import type { DeviceValues } from '../platform/device-values'
import type { FileStore } from '../platform/files'
import type { Barrier, Need } from '../shared/barriers'
import { newForbiddenError } from '../shared/errors'
import { parseJsonIdList } from '../shared/json'
import type { Permission } from '../shared/labels/access'
import { type AppDatabase, queryOne } from './database'

/** The signed-in officer. What other phones change of the role reaches it with the synchronisation. */
export interface SessionUser {
  readonly id: string
  readonly name: string
  readonly roleName: string
  readonly systemRole: string | null
  readonly permissions: ReadonlySet<string>
}

/** On whose behalf a service works, and on which books. */
export interface ServiceContext {
  readonly db: AppDatabase
  readonly files: FileStore
  readonly deviceValues: DeviceValues
  readonly user: SessionUser
  /** Tells the person who waits how far long work has come. */
  readonly progress: (done: number, total: number) => void
  /** Why a thing with this need would reach nobody beyond this phone; nothing when it does. */
  readonly barrierTo: (need: Need) => Barrier | undefined
}

export const userHasPermission = (user: SessionUser, key: Permission): boolean => user.permissions.has(key)

export const hasPermission = (context: ServiceContext, key: Permission): boolean =>
  userHasPermission(context.user, key)

export function requirePermission(context: ServiceContext, key: Permission): void {
  if (!hasPermission(context, key)) throw newForbiddenError()
}

export const requireReportsView = (context: ServiceContext): void =>
  requirePermission(context, 'reports.view')

/** The locations a user is limited to, or nothing for all of them. */
export function userLocationScope(db: AppDatabase, userId: string): string[] | undefined {
  const row = queryOne<{ json: string | null; sys: string | null }>(
    db,
    'SELECT u.location_ids_json AS json, r.system_role AS sys FROM users u JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [userId],
  )
  return row && row.sys !== 'OWNER' ? parseJsonIdList(row.json) : undefined
}
