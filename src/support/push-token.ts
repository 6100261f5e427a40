import type { AppEnv } from '../app/environment'
import { serverToken } from '../core/api-client'
import { stableIdFromKey } from '../core/ids'
import { type SessionUser, userHasPermission } from '../core/service-context'
import { getMeta, putMeta } from '../core/settings'
import { loadSyncSettings } from '../core/sync-settings'
import { callAsDevice } from '../sync/server-calls'
import { oneAtATime } from './one-at-a-time'

const MARKER = 'push_token_sent'

const isKnownToServer = ({ db, apiAccess }: AppEnv): boolean =>
  loadSyncSettings(db).deviceId !== null && serverToken(apiAccess) !== undefined

/** Messages come from the group's server: a phone that keeps its books alone gets none. */
export const wantsPush = (env: AppEnv): boolean => loadSyncSettings(env.db).enabled && isKnownToServer(env)

const pushCashierFlag = (user: SessionUser | undefined): boolean =>
  user !== undefined &&
  (['OWNER', 'ADMIN'].includes(user.systemRole ?? '') || userHasPermission(user, 'sales.checkout'))

const pushRoleList = (user: SessionUser | undefined): string[] => (user?.systemRole ? [user.systemRole] : [])

/**
 * Tells the server where to send messages and who reads them, or that it shall stop; each only once. It never fails:
 * what didn't arrive is told at the next call.
 */
export const syncPushTokenRegistration = oneAtATime(undefined, async (env, token: string | undefined) => {
  try {
    if (!wantsPush(env)) await withdrawToken(env)
    else if (token) await registerToken(env, token)
  } catch {}
})

async function registerToken(env: AppEnv, token: string): Promise<void> {
  const { db, session } = env
  const registration = {
    token,
    cashier: pushCashierFlag(session),
    userId: session?.id,
    roles: pushRoleList(session),
  }
  // Only its digest: the token holds the keys to this phone's notifications, and copies of the books travel.
  const signature = stableIdFromKey(JSON.stringify([loadSyncSettings(db).deviceId, registration]))
  if (getMeta(db, MARKER) === signature) return
  await registerPushToken(env, registration)
  putMeta(db, MARKER, signature)
}

async function withdrawToken(env: AppEnv): Promise<void> {
  if (!getMeta(env.db, MARKER)) return
  if (isKnownToServer(env)) await registerPushToken(env, { token: '' })
  putMeta(env.db, MARKER, '')
}

const registerPushToken = ({ apiAccess }: AppEnv, body: { token: string }) =>
  callAsDevice(apiAccess, 'POST', '/api/v1/sync/push-token', body)
