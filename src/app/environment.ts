import type { ApiAccess } from '../core/api-client'
import { findBarrier } from '../core/barriers'
import type { AppDatabase } from '../core/database'
import type { DeviceIdentity } from '../core/device-identity'
import { clearDeviceLocationCache } from '../core/device-location'
import type { ServiceContext, SessionUser } from '../core/service-context'
import type { SealedValues } from '../platform/device-values'
import type { FileStore } from '../platform/files'
import type { DeviceStorage } from '../platform/storage'
import { AppError } from '../shared/errors'
import type { ErrorLog } from './error-log'
import type { SyncService } from './sync-service'

/** What an environment may ask of the worker that runs it. */
export interface EnvHost {
  /**
   * Ends this environment with its jobs and session, changes something while its books are closed, and goes on with a
   * new one. When the books don't open after the change, it is taken back. A failure leaves the officer signed in;
   * `whenBack` runs once the books of before are open again.
   */
  reopen(change: () => void, takeBack?: () => void, whenBack?: () => void): Promise<void>
  /** For what screens show and no row holds: the page asks again. */
  tellChanged(): void
}

/** What the worker holds while it runs: the books, the device and the signed-in officer. */
export interface AppEnv extends EnvHost {
  readonly db: AppDatabase
  /** The books' name in the storage. */
  readonly databasePath: string
  readonly storage: DeviceStorage
  readonly files: FileStore
  readonly secrets: SealedValues
  readonly deviceIdentity: DeviceIdentity
  readonly errorLog: ErrorLog
  readonly apiAccess: ApiAccess
  readonly syncService: SyncService
  /** What to say of an action's failure. When the device was full, it may have made room. */
  explainFailure(error: unknown): Promise<unknown>
  session: SessionUser | undefined
  /** The owner's account at the maker's server, when this phone is signed in to it. */
  ownerSession: OwnerSession | undefined
}

/** The context of a service for the signed-in officer. */
export function requireServiceContext(
  env: AppEnv,
  progress: ServiceContext['progress'] = () => {},
): ServiceContext {
  const { db, files, storage, apiAccess, session: user } = env
  if (!user) throw new AppError('UNAUTHENTICATED', 'Silakan login terlebih dahulu')
  const barrierTo: ServiceContext['barrierTo'] = need => findBarrier(apiAccess, need, user)
  return { db, files, deviceValues: storage.deviceValues, user, progress, barrierTo }
}

/** The owner's account at the maker's server, as this phone is signed in to it. */
export interface OwnerSession {
  readonly token: string
  readonly accountId: string
  readonly name: string
  readonly phoneMasked: string
  readonly email: string | null
  readonly emailConfirmed: boolean
  /** As the server told. Only the server decides whether the token still holds. */
  readonly expiresAt: string | null
}

/** Makes somebody the officer for whom the services work; with nobody, the page shows the sign-in. */
export function setSessionUser(env: AppEnv, user: SessionUser | undefined): void {
  if (!user) clearDeviceLocationCache(env.db)
  env.session = user
}
