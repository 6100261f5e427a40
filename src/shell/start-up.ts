import { loadOwnerSession } from '../access/owner-account/session'
import { upgradeRoles } from '../access/role-upgrades'
import type { AppEnv, EnvHost } from '../app/environment'
import { loadErrorLog } from '../app/error-log'
import { initSyncService } from '../app/sync-service'
import { registerBillingApp } from '../billing/bill-apps'
import { type ApiAccess, defaultApiClient } from '../core/api-client'
import type { AppDatabase } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import { openServerCredential } from '../core/server-credential'
import { isJoining } from '../core/sync-settings'
import { duesBillingApp } from '../dues/bills/billing-wiring'
import { duesMergeRules } from '../dues/two-phones/merge-rules'
import { backupBeforeUpdate } from '../maintenance/backup/backups'
import { createSealedValues } from '../platform/device-values'
import type { KeyStore } from '../platform/key-store'
import type { DeviceStorage } from '../platform/storage'
import { AppIdentity } from '../shared/identity'
import { renewServerToken } from '../sync/credential'
import { adoptExtraColumns } from '../sync/pages/extras'
import { loadDeviceIdentity } from './load-device-identity'
import { hangOnSync } from './sync-hooks'

export const MAIN_DATABASE = 'lumeka.db'

/** What must be right in the books before the first screen. Each subsystem adds its own; the rest is a job. */
const upgrades: readonly ((db: AppDatabase) => void)[] = [adoptExtraColumns, upgradeRoles]

/** What the platform gives to the worker. */
export interface WorkerPlatform {
  storage: DeviceStorage
  keys: KeyStore | undefined
}

/** Opens the books and gathers what services need. */
export async function buildAppEnvironment({ storage, keys }: WorkerPlatform, host: EnvHost): Promise<AppEnv> {
  registerBillingApp(duesBillingApp)
  const place = { storage, databasePath: MAIN_DATABASE }
  // A new version also takes over unasked, once all tabs were closed.
  const db = openAppDatabase(storage.open(place.databasePath), db => backupBeforeUpdate({ ...place, db }))
  // Books that are still arriving from the group's other phones are half filled.
  if (!isJoining(db)) for (const upgrade of upgrades) upgrade(db)
  const deviceIdentity = await loadDeviceIdentity(storage.deviceValues)
  const secrets = createSealedValues(storage.deviceValues, keys)
  const { apiBaseAddress, id: app } = AppIdentity.current
  const apiAccess: ApiAccess = {
    db,
    deviceIdentity,
    app,
    baseAddress: apiBaseAddress,
    client: defaultApiClient(),
    credential: await openServerCredential(secrets),
  }
  apiAccess.credential.renew = () => renewServerToken(apiAccess)
  const env: AppEnv = {
    ...host,
    ...place,
    db,
    files: storage.files,
    secrets,
    deviceIdentity,
    errorLog: loadErrorLog(db),
    apiAccess,
    syncService: initSyncService(db, apiAccess, duesMergeRules),
    session: undefined,
    ownerSession: await loadOwnerSession(secrets),
  }
  hangOnSync(env)
  return env
}
