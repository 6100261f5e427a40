/*
 * Brings a phone without a group into an existing one. `beginJoin` trades the code for a
 * credential and marks the phone as joining; `continueJoin` pulls the books and clears that mark
 * once they are complete; `cancelJoin` stops the pull and wipes what came. The joining flag in the
 * database carries the state between them, so an interrupted join can be taken up again from the
 * stored cursor.
 */
import { markRoleUpgradesDone } from '../access/role-upgrades'
import type { SyncService } from '../app/sync-service'
import { execute, inTransaction } from '../core/database'
import {
  isJoining,
  loadSyncSettings,
  saveSyncSettings,
  setSyncFlag,
  withoutOutbox,
} from '../core/sync-settings'
import { nowIso } from '../core/time'
import { hasBusinessProfile } from '../group/business-profile'
import { AppError, newInvalidError } from '../shared/errors'
import { checkJoinCode, fetchCredential } from './credential'
import { nothingPulled } from './pages/apply'
import { syncedTables, travellingRows } from './pages/rows'
import { pullToEnd } from './pull'
import { noteFailure, singleFlight } from './run'
import { registerDevice } from './server-calls'

/** Makes this phone one of the group that gave the code. The books then come by `continueJoin`. */
export async function beginJoin({ db, apiAccess }: SyncService, code: string): Promise<void> {
  const requireNoGroup = () => {
    if (hasBusinessProfile(db) || isJoining(db)) throw newInvalidError('HP ini sudah punya kelompok.')
  }
  requireNoGroup()
  const credential = await fetchCredential(apiAccess, { code: checkJoinCode(code) })
  requireNoGroup() // somebody may have created one while the server took its time
  await apiAccess.credential.save(credential)
  // Flags and settings change together, so the phone is never marked as joining without its group
  // and a cursor of 0. The credential is saved before, as the pull depends on it.
  inTransaction(db, () => {
    setSyncFlag(db, 'joining', '1')
    setSyncFlag(db, 'enabled', '1')
    saveSyncSettings(db, { enabled: true, group: credential.group, cursor: 0 })
  })
}

/** Fetches the books from where the phone was, also after a restart. A failure goes to `lastError`. */
export const continueJoin = (service: SyncService): Promise<void> =>
  singleFlight(service, () => {
    // The abort does two things: it tells `fetchBooks` to stop, and it settles `stopped`, so the
    // flight can end even while a call still hangs.
    const stop = new AbortController()
    const stopped = new Promise<void>(resolve => stop.signal.addEventListener('abort', () => resolve()))
    service.stopJoin = () => stop.abort()
    const fetched = fetchBooks(service, stop.signal).catch(error => {
      // After a cancel the error is dropped; noting it would write to settings that `cancelJoin`
      // has just cleared.
      if (!stop.signal.aborted) void noteFailure(service, error)
    })
    return Promise.race([fetched, stopped])
  })

async function fetchBooks(service: SyncService, stop: AbortSignal): Promise<void> {
  const { db, apiAccess } = service
  // Makes the call harmless when no join is under way, for instance after one has finished.
  if (!isJoining(db)) return
  const pulled = nothingPulled()
  // A join taken up again may already have its device code, and then doesn't register a second
  // time.
  if (!loadSyncSettings(db).deviceCode) await registerDevice(apiAccess)
  await pullToEnd(service, pulled, stop)
  // Nothing is awaited from here to the end, so a cancel can't slip in between this check and the
  // transaction that finishes the join.
  stop.throwIfAborted()
  // The pull can reach its end without having brought a business profile. The joining flag then
  // stays set, so a later `continueJoin` tries again.
  if (!hasBusinessProfile(db))
    throw new AppError(
      'GROUP_EMPTY',
      'Data kelompok belum sampai di server. Sinkronkan dulu HP yang memberi kode.',
    )
  inTransaction(db, () => {
    markRoleUpgradesDone(db)
    setSyncFlag(db, 'joining', '0')
    saveSyncSettings(db, { lastPullAt: nowIso(), lastError: null, lastSkipped: pulled.skipped })
  })
}

/** Leaves the phone as it was before the code was typed. */
export async function cancelJoin(service: SyncService): Promise<void> {
  const { db, apiAccess } = service
  if (!isJoining(db)) return
  // Comes before the deletion, so that the running pull is told to stop before its rows are
  // removed.
  service.stopJoin?.()
  inTransaction(db, () => {
    // Without this the deletions would be queued as this phone's own changes to the group's books.
    withoutOutbox(db, () => {
      for (const table of syncedTables.values()) execute(db, `DELETE FROM ${travellingRows(table)}`)
    })
    for (const table of ['sync_outbox', 'sync_row_extras', 'sync_flags']) execute(db, `DELETE FROM ${table}`)
    execute(db, "DELETE FROM settings WHERE key = 'sync'")
  })
  service.lastInLog = 0
  await apiAccess.credential.save({})
  // Waits for the flight that was stopped above, so the caller doesn't go on while it is still
  // winding up.
  await service.running
}
