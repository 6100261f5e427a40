import { type ApiAccess, callApi, retryOnTokenExpired, serverToken } from '../core/api-client'
import { loadSyncSettings, saveSyncSettings } from '../core/sync-settings'
import { AppError } from '../shared/errors'
import { ensureServerToken, newSyncReplyError } from './credential'

type Method = 'GET' | 'POST'

/** A call with this phone's token, which is fetched when first needed and renewed once when it has expired. */
export async function syncCallWithTokenRetry(
  access: ApiAccess,
  method: Method,
  path: string,
  body?: unknown,
  timeoutMs?: number,
): Promise<Record<string, unknown>> {
  await ensureServerToken(access)
  const { client, baseAddress } = access
  return retryOnTokenExpired(
    () => callApi(client, baseAddress, method, path, { body, token: serverToken(access), timeoutMs }),
    access,
  )
}

/** Runs the action; when the server has forgotten this phone, registers it again and runs the action once more. */
export async function retryOnDeviceNotRegistered<R>(action: () => Promise<R>, access: ApiAccess): Promise<R> {
  try {
    return await action()
  } catch (error) {
    const isForgotten = error instanceof AppError && error.code === 'DEVICE_NOT_REGISTERED'
    if (!isForgotten || !loadSyncSettings(access.db).deviceCode) throw error
    await registerDevice(access)
    return action()
  }
}

/** A call that only a registered phone may make: with both repeats. */
export const callAsDevice: typeof syncCallWithTokenRetry = (access, ...call) =>
  retryOnDeviceNotRegistered(() => syncCallWithTokenRetry(access, ...call), access)

/** Tells the server what this phone is called and for which branch it works, and keeps the code that it gives. */
export async function registerDevice(access: ApiAccess, locationId?: string): Promise<void> {
  const { db, deviceIdentity } = access
  const known = loadSyncSettings(db)
  const { deviceId, deviceCode } = await syncCallWithTokenRetry(access, 'POST', '/api/v1/sync/register', {
    deviceCode: known.deviceCode,
    deviceName: known.deviceName ?? known.deviceCode ?? deviceIdentity.model,
    locationId: locationId ?? known.locationId,
    role: known.role,
    appVersion: deviceIdentity.appVersion,
  })
  if (typeof deviceId !== 'string' || typeof deviceCode !== 'string') throw newSyncReplyError()
  saveSyncSettings(db, { deviceId, deviceCode })
}
