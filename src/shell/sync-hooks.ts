import { type AppEnv, requireServiceContext } from '../app/environment'
import { recordAppError } from '../app/error-log'
import type { SessionUser } from '../core/service-context'
import { customerMergeSyncListener } from '../customers/auto-merge'
import { refreshLinkInfoBeforePush, refreshVivovAfterSync } from '../dues/two-phones/after-sync'
import { uploadDuesPhotos } from '../group/photo-cloud'
import { runProofUploadQueue } from '../sales/proofs/payment-proofs'
import { faultSource } from '../shared/error-summary'
import { syncedTables } from '../sync/pages/rows'
import { syncQrisImage } from '../sync/qris-image'
import { fetchTrackConfig } from '../sync/small-jobs'

/** What the features do before each push and after each run. */
export function hangOnSync(env: AppEnv): void {
  const { db, syncService } = env
  syncService.onFailure = error => {
    const source = faultSource(error, 'sync')
    if (source) recordAppError(env.errorLog, String(error), (error as Error | undefined)?.stack, source)
  }
  syncService.prePushHooks.push(() => refreshLinkInfoBeforePush(db))
  syncService.tableChangeListeners.push(
    tables => customerMergeSyncListener(db, tables),
    duesRefresh(env),
    () => fetchTrackConfig(env.apiAccess),
    inBackground(env, () => runProofUploadQueue(env)),
    inBackground(env, () => uploadDuesPhotos(env)),
    inBackground(env, () => syncQrisImage(env)),
  )
}

/** It needs an officer. Nobody knows what arrived before one signed in, so the first run then looks at everything. */
function duesRefresh(env: AppEnv) {
  let upToDateFor: SessionUser | undefined
  return async (changed: ReadonlySet<string>) => {
    const { session } = env
    const tables = session === upToDateFor ? changed : new Set(syncedTables.keys())
    upToDateFor = undefined
    if (!session) return
    await refreshVivovAfterSync(requireServiceContext(env), tables)
    upToDateFor = session
  }
}

/** Uploads can outlast several runs: none waits for them, and none begins them a second time. */
function inBackground({ syncService }: AppEnv, upload: () => Promise<unknown>): () => void {
  let isBusy = false
  return () => {
    if (isBusy) return
    isBusy = true
    upload()
      .catch(syncService.onFailure)
      .finally(() => {
        isBusy = false
      })
  }
}
