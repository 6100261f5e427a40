import type { SyncService } from '../app/sync-service'
import type { AppDatabase } from '../core/database'
import { repullTables } from '../core/schema/apply'
import { putMeta } from '../core/settings'
import {
  isJoining,
  lastOutboxEntry,
  loadSyncSettings,
  pendingOutboxCount,
  type SyncSettings,
  saveSyncSettings,
  syncEnabled,
} from '../core/sync-settings'
import { appClock, nowIso } from '../core/time'
import { AppError } from '../shared/errors'
import { nothingPulled, type Pulled } from './pages/apply'
import { pullToEnd, repull } from './pull'
import { pushBatch } from './push'

/** Each write makes every screen ask again, so a run that finds nothing notes its time only this often. */
const QUIET_NOTE_MS = 60_000

export interface SyncStatus {
  settings: SyncSettings
  running: boolean
  /** How many rows the other phones haven't received yet. */
  pending: number
}

export const syncStatus = ({ db, running }: SyncService): SyncStatus => ({
  settings: loadSyncSettings(db),
  running: running !== undefined,
  pending: pendingOutboxCount(db),
})

/** Exchanges changes with the server, or joins the run that is under way. A failure goes to `lastError`. */
export async function syncNow(service: SyncService): Promise<SyncStatus> {
  await singleFlight(service, () => run(service))
  return syncStatus(service)
}

/** A run that begins after this moment: one that is under way may have pushed or pulled already. */
export async function syncAfresh(service: SyncService): Promise<SyncStatus> {
  await service.running
  return syncNow(service)
}

/** Two exchanges at once would push the same rows and pull the same pages. */
export function singleFlight(service: SyncService, work: () => Promise<void>): Promise<void> {
  service.running ??= work().finally(() => {
    service.running = undefined
    service.onProgress()
  })
  return service.running
}

async function run(service: SyncService): Promise<void> {
  const { db } = service
  if (!syncEnabled(db) || isJoining(db)) return
  service.lastPulled = 0
  mendLastPullAt(db)
  const pulled = nothingPulled()
  try {
    for (const hook of service.prePushHooks) await quietly(service, hook)
    const pushed = await exchange(service, pulled)
    await repullMarkedTables(service, pulled)
    noteSuccess(service, pushed, pulled)
  } catch (error) {
    return noteFailure(service, error)
  }
  service.lastPulled = pulled.changes
  const tables = new Set(service.changedTables)
  service.changedTables.clear()
  for (const listener of service.tableChangeListeners) await quietly(service, () => listener(tables))
}

/** Pushes what waits and pulls the rest; answers whether the server took any rows. */
async function exchange(service: SyncService, pulled: Pulled): Promise<boolean> {
  let pushed = false
  let refusals = 0
  for (;;) {
    const outcome = await pushBatch(service)
    if (outcome === 'stored') {
      pushed = true
      refusals = 0
      service.onProgress()
      continue
    }
    await pullToEnd(service, pulled)
    if (outcome !== 'PULL_FIRST' || ++refusals === 2) return pushed
  }
}

async function repullMarkedTables(service: SyncService, pulled: Pulled): Promise<void> {
  const tables = repullTables(service.db)
  if (tables.length === 0) return
  await repull(service, tables, pulled)
  putMeta(service.db, 'repull_tables', '')
}

/** Once a clock that ran ahead is right again, what is written from now on would count as written before. */
function mendLastPullAt(db: AppDatabase): void {
  const { lastPullAt } = loadSyncSettings(db)
  const now = nowIso()
  if (lastPullAt && lastPullAt > now) saveSyncSettings(db, { lastPullAt: now })
}

function noteSuccess({ db }: SyncService, pushed: boolean, pulled: Pulled): void {
  const { lastPullAt, lastError } = loadSyncSettings(db)
  const isNoted = lastPullAt && Math.abs(appClock().getTime() - Date.parse(lastPullAt)) < QUIET_NOTE_MS
  if (isNoted && !pushed && pulled.changes === 0 && !lastError) return
  saveSyncSettings(db, {
    ...(pendingOutboxCount(db) === 0 && { lastPullAt: nowIso(), heardUpTo: lastOutboxEntry(db) }),
    lastError: null,
    ...(pushed && { lastPushAt: nowIso() }),
    ...(pulled.changes > 0 && { lastSkipped: pulled.skipped }),
  })
}

/** Never fails itself, though the storage may be full, or the books closed meanwhile. */
export function noteFailure(service: SyncService, error: unknown): Promise<void> {
  service.onFailure(error)
  const { code, message } =
    error instanceof AppError ? error : { code: 'SYNC_FAILED', message: String(error) }
  return quietly(service, () => {
    const { lastError } = loadSyncSettings(service.db)
    if (lastError?.code !== code || lastError.message !== message)
      saveSyncSettings(service.db, { lastError: { code, message } })
  })
}

/** The run goes on, and the next one tries again. */
async function quietly(service: SyncService, work: () => unknown): Promise<void> {
  try {
    await work()
  } catch (error) {
    service.onFailure(error)
  }
}
