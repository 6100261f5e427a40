/*
 * Builds the environment that the services share out of the storage and keys that the platform
 * hands over. The database comes first, as the device's identity is loaded with it and the access
 * to the server carries it along. Both then go into one object with the files and the sealed
 * values.
 */
import { defaultApiClient } from '../core/api-client'
import { openAppDatabase } from '../core/open-database'
import { createSealedValues } from '../platform/device-values'
import type { KeyStore } from '../platform/key-store'
import type { DeviceStorage } from '../platform/storage'
import { AppIdentity } from '../shared/identity'
import { loadDeviceIdentity } from './device-identity'
import type { AppEnv } from './environment'

export const MAIN_DATABASE = 'lumeka.db'

/** What the platform gives to the worker. */
export interface WorkerPlatform {
  storage: DeviceStorage
  keys: KeyStore | undefined
}

/** Opens the books and gathers what services need. */
export async function buildAppEnvironment({ storage, keys }: WorkerPlatform): Promise<AppEnv> {
  const db = openAppDatabase(storage.open(MAIN_DATABASE))
  const secrets = createSealedValues(storage.deviceValues, keys)
  const deviceIdentity = await loadDeviceIdentity(db)
  const { apiBaseAddress, id: app } = AppIdentity.current
  const credential = { record: {} }
  const apiAccess = {
    db,
    deviceIdentity,
    app,
    baseAddress: apiBaseAddress,
    client: defaultApiClient(),
    credential,
  }
  // Nobody is signed in at the start; `setSessionUser` fills this in later.
  return { db, storage, files: storage.files, secrets, deviceIdentity, apiAccess, session: undefined }
}
