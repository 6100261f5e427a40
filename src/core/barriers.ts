import type { Barrier, Need } from '../shared/barriers'
import { type ApiAccess, missingServer, serverToken } from './api-client'
import { type SessionUser, userHasPermission } from './service-context'
import { loadSyncSettings } from './sync-settings'

/** What stands in the way of a thing with this need. Each answer whose screen would promise too much carries it. */
export function findBarrier(
  access: ApiAccess,
  need: Need,
  user: SessionUser | undefined,
): Barrier | undefined {
  const missing = missingServer(access)
  if (missing) return { kind: missing, canSwitchOn: false }
  if (need === 'server' || booksTravel(access)) return undefined
  return { kind: 'SYNC_OFF', canSwitchOn: user !== undefined && userHasPermission(user, 'sync.manage') }
}

const booksTravel = (access: ApiAccess): boolean =>
  loadSyncSettings(access.db).enabled && !needsJoinCode(access)

/**
 * The books name their group at the server. A copy of other books may have been put under the phone's credential: a
 * call would then replace it with a new group's, so a job that nobody asked for looks here first.
 */
export const credentialFitsBooks = (access: ApiAccess): boolean =>
  serverToken(access) !== undefined &&
  (access.credential.record.group ?? null) === loadSyncSettings(access.db).group

/** These books have been shared, but this phone can't prove that it belongs to them: they came as a backup. */
export function needsJoinCode(access: ApiAccess): boolean {
  const { group, enabled, deviceId } = loadSyncSettings(access.db)
  return group !== null && (enabled || deviceId !== null) && !credentialFitsBooks(access)
}
