import { type ApiAccess, apiBaseUrl, callApi, retryOnTokenExpired, serverToken } from '../core/api-client'

export interface DeviceRegistration {
  deviceCode: string
  deviceName: string
  locationId: string
  role: string
}

/** Tells the server what this phone is called and for which branch it works. */
export const registerDevice = (access: ApiAccess, registration: DeviceRegistration) =>
  retryOnTokenExpired(
    () =>
      callApi(access.client, apiBaseUrl(access), 'POST', '/api/v1/sync/register', {
        body: { ...registration, appVersion: access.deviceIdentity.appVersion },
        token: serverToken(access),
      }),
    access,
  )
