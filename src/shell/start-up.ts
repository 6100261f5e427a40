import { loadOwnerSession } from '../access/owner-account/session'
import { upgradeRoles } from '../access/role-upgrades'
import { loadSessionUser } from '../access/session-user'
import type { AppEnv, EnvHost } from '../app/environment'
import { loadErrorLog } from '../app/error-log'
import { initSyncService } from '../app/sync-service'
import { registerBillingApp } from '../billing/bill-apps'
import { type ApiAccess, defaultApiClient, SAMPLE_ADDRESS } from '../core/api-client'
import type { AppDatabase } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import { openServerCredential } from '../core/server-credential'
import { isJoining } from '../core/sync-settings'
import { duesBillingApp } from '../dues/bills/billing-wiring'
import { noteOpeningsOfOlderVersion } from '../dues/two-phones/beginnings'
import { duesMergeRules } from '../dues/two-phones/merge-rules'
import { type BackupPlace, backupBeforeUpdate } from '../maintenance/backup/backups'
import { makeRoomOnFullPhone } from '../maintenance/backup/full-phone'
import { createSealedValues } from '../platform/device-values'
import type { KeyStore } from '../platform/key-store'
import type { DeviceStorage } from '../platform/storage'
import { registerSaleHooks } from '../sales/hooks/all-hooks'
import { findSample, SAMPLE_DATABASE, type Sample } from '../sample/demo-mode'
import { unlessRefused } from '../shared/errors'
import { AppIdentity } from '../shared/identity'
import { renewServerToken } from '../sync/credential'
import { adoptExtraColumns } from '../sync/pages/extras'
import { loadDeviceIdentity } from './load-device-identity'
import { hangOnSync } from './sync-hooks'

export const MAIN_DATABASE = 'lumeka.db'

/** What must be right in the books before the first screen. Each subsystem adds its own; the rest is a job. */
const upgrades: readonly ((db: AppDatabase) => void)[] = [
  adoptExtraColumns,
  upgradeRoles,
  noteOpeningsOfOlderVersion,
]

export function upgradeBooks(db: AppDatabase): void {
  if (isJoining(db)) return // still arriving from the group's other phones, and half filled
  for (const upgrade of upgrades) upgrade(db)
}

/** What the platform gives to the worker. */
export interface WorkerPlatform {
  storage: DeviceStorage
  keys: KeyStore | undefined
}

/** Opens the books, the sample's as long as there is one, and gathers what services need. */
export async function buildAppEnvironment(platform: WorkerPlatform, host: EnvHost): Promise<AppEnv> {
  registerBillingApp(duesBillingApp)
  registerSaleHooks()
  try {
    const sample = findSample(platform.storage)
    return await (sample ? buildDemoEnvironment(sample, host) : openBooks(platform, MAIN_DATABASE, host))
  } catch (error) {
    throw platform.storage.closedByPhone() ?? error
  }
}

/** The sample reaches no server, shares no secret with the real books, and asks its treasurer for no PIN. */
async function buildDemoEnvironment({ storage, ownerId }: Sample, host: EnvHost): Promise<AppEnv> {
  const env = await openBooks({ storage, keys: undefined }, SAMPLE_DATABASE, host, SAMPLE_ADDRESS)
  env.session = unlessRefused(() => loadSessionUser(env.db, ownerId), undefined)
  return env
}

async function openBooks(
  { storage, keys }: WorkerPlatform,
  databasePath: string,
  host: EnvHost,
  baseAddress = AppIdentity.current.apiBaseAddress,
): Promise<AppEnv> {
  const place = { storage, databasePath }
  const db = await openUpgraded(place)
  const deviceIdentity = await loadDeviceIdentity(storage.deviceValues)
  const secrets = createSealedValues(storage.deviceValues, keys)
  const apiAccess: ApiAccess = {
    db,
    deviceIdentity,
    app: AppIdentity.current.id,
    baseAddress,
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
    explainFailure: async error => storage.closedByPhone() ?? makeRoomOnFullPhone(place, error),
    session: undefined,
    ownerSession: await loadOwnerSession(secrets),
  }
  hangOnSync(env)
  return env
}

async function openUpgraded(place: BackupPlace): Promise<AppDatabase> {
  const connection = place.storage.open(place.databasePath)
  try {
    // A new version also takes over unasked, once all tabs were closed.
    const db = openAppDatabase(connection, older => backupBeforeUpdate({ ...place, db: older }))
    upgradeBooks(db)
    return db
  } catch (error) {
    connection.close() // else no other books could take their place
    throw await makeRoomOnFullPhone(place, error)
  }
}
