/*
 * Keeps the sample's books in a folder of their own on the device, apart from the group's real
 * ones. Entering fills that folder inside `env.reopen` and leaving removes it there, so the books
 * change hands in one step. Whether the sample is open follows from the path of the open database
 * alone.
 */
import type { LongWork } from '../app/door'
import type { AppEnv } from '../app/environment'
import { openAppDatabase } from '../core/open-database'
import type { DeviceStorage } from '../platform/storage'
import { seedDemoCommunity } from './seed/community'

const FOLDER = 'vivov-contoh'
export const SAMPLE_DATABASE = `${FOLDER}/lumeka.db`
/** Written last and deleted first: a folder without this value is half filled, or half removed. */
const OWNER_KEY = 'sampleOwner'

export interface Sample {
  storage: DeviceStorage
  ownerId: string
}

export const demoModeActive = ({ databasePath }: AppEnv): boolean => databasePath === SAMPLE_DATABASE

/** The sample in which the program was left. What remains of one that was cut off is deleted. */
export function findSample(device: DeviceStorage): Sample | undefined {
  if (device.list(`${FOLDER}/`).length === 0) return undefined
  const storage = device.inFolder(FOLDER)
  const ownerId = storage.deviceValues.get(OWNER_KEY)
  if (ownerId) return { storage, ownerId }
  device.removeFolder(FOLDER)
  return undefined
}

export async function enterDemoMode({ env, progress }: LongWork): Promise<void> {
  // Someone already inside keeps the sample as it stands; nothing is filled a second time.
  if (demoModeActive(env)) return
  await env.reopen(() => {
    try {
      fillSample(env.storage.inFolder(FOLDER), progress)
    } catch (error) {
      // Removes what was written before the failure, so that the next entry starts from an empty
      // folder. The error then goes on to the caller.
      env.storage.removeFolder(FOLDER)
      throw error
    }
  })
}

export async function leaveDemoMode(env: AppEnv): Promise<void> {
  if (demoModeActive(env)) await env.reopen(() => env.storage.removeFolder(FOLDER))
}

function fillSample(storage: DeviceStorage, progress: LongWork['progress']): void {
  const { files, deviceValues } = storage
  const barrierTo = () => ({ kind: 'SAMPLE', canSwitchOn: false }) as const
  const ownerId = storage.build(SAMPLE_DATABASE, connection =>
    seedDemoCommunity({ db: openAppDatabase(connection), files, deviceValues, progress, barrierTo }),
  )
  deviceValues.put(OWNER_KEY, ownerId)
}
