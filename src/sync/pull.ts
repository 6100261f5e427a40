import type { SyncService } from '../app/sync-service'
import { loadSyncSettings, saveSyncSettings, withoutOutbox } from '../core/sync-settings'
import { applyChanges, type Pulled } from './pages/apply'
import { EXCHANGE_TIMEOUT_MS, type Page, pageOf } from './protocol'
import { callAsDevice } from './server-calls'

/** A page and its cursor are one piece: cut off anywhere, the phone goes on where it was. */
export async function pullToEnd(service: SyncService, pulled: Pulled, stop?: AbortSignal): Promise<void> {
  const { db } = service
  for await (const page of pagesFrom(service, loadSyncSettings(db).cursor)) {
    stop?.throwIfAborted()
    withoutOutbox(db, () => {
      applyChanges(service, page.changes, pulled)
      saveSyncSettings(db, { cursor: page.cursor })
    })
    service.lastInLog = page.last
    service.onProgress()
  }
}

/** Fetches tables from the start of the log, and leaves the phone's place in it alone. */
export async function repull(service: SyncService, tables: string[], pulled: Pulled): Promise<void> {
  for await (const page of pagesFrom(service, 0, tables))
    withoutOutbox(service.db, () => applyChanges(service, page.changes, pulled))
}

async function* pagesFrom(
  { apiAccess }: SyncService,
  start: number,
  tables?: string[],
): AsyncGenerator<Page> {
  const filter = tables ? `&tables=${tables.join(',')}` : ''
  for (let cursor = start; ; ) {
    const path = `/api/v1/sync/pull?cursor=${cursor}${filter}`
    const page = pageOf(await callAsDevice(apiAccess, 'GET', path, undefined, EXCHANGE_TIMEOUT_MS), cursor)
    if (page.cursor > cursor) yield page
    if (page.cursor >= page.last) return
    cursor = page.cursor
  }
}
