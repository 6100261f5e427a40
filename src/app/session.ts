import { clearDeviceLocationCache } from '../core/device-location'
import type { SessionUser } from '../core/service-context'
import type { AppEnv } from './environment'

/** Makes somebody the officer for whom the services work; with nobody, the page shows the sign-in. */
export function setSessionUser(env: AppEnv, user: SessionUser | undefined): void {
  if (!user) clearDeviceLocationCache(env.db)
  env.session = user
}
