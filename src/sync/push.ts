import type { SyncService } from '../app/sync-service'
import { type AppDatabase, execute, inTransaction, queryAll, queryOne } from '../core/database'
import { newId } from '../core/ids'
import { loadSyncSettings, type SyncSettings, saveSyncSettings } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { AppError } from '../shared/errors'
import { forgetHeldRowsUpTo, outgoingRow } from './pages/extras'
import { type Change, cursorOf, EXCHANGE_TIMEOUT_MS } from './protocol'
import { callAsDevice } from './server-calls'

const BATCH = 500

export type PushOutcome = 'nothing' | 'stored' | 'PULL_FIRST' | 'PUSH_LATER'

/** Sends the oldest entries of the outbox. */
export async function pushBatch(service: SyncService): Promise<PushOutcome> {
  const { db, apiAccess } = service
  const { ownMark, cursor, heardUpTo } = loadSyncSettings(db)
  // A batch without an answer may have been stored: under its old mark the server knows it again.
  const mark = ownMark ?? newMark(db)
  // Also with nothing left to send, a push ends the turn for which the other phones wait.
  if (mark.upTo === 0 && !ownMark && !service.pushIsExpected) return 'nothing'
  if (!ownMark) saveSyncSettings(db, { ownMark: mark })
  const batch = { mark: mark.id, cursor, changes: changesUpTo(db, mark.upTo) }
  try {
    const reply = await callAsDevice(apiAccess, 'POST', '/api/v1/sync/push', batch, EXCHANGE_TIMEOUT_MS)
    inTransaction(db, () => {
      forgetHeldRowsUpTo(db, mark.upTo)
      execute(db, 'DELETE FROM sync_outbox WHERE id <= ?', [mark.upTo])
      saveSyncSettings(db, {
        cursor: cursorOf(reply),
        ownMark: null,
        ...(mark.at && { lastPullAt: mark.at, heardUpTo: Math.max(mark.upTo, heardUpTo) }),
      })
    })
    service.pushIsExpected = false
    return 'stored'
  } catch (error) {
    if (!(error instanceof AppError && (error.code === 'PULL_FIRST' || error.code === 'PUSH_LATER')))
      throw error
    saveSyncSettings(db, { ownMark: null })
    service.pushIsExpected = true
    return error.code
  }
}

function newMark(db: AppDatabase): NonNullable<SyncSettings['ownMark']> {
  const upTo = endOfBatch(db)
  const takesAll = !queryOne(db, 'SELECT 1 FROM sync_outbox WHERE id > ?', [upTo])
  return { id: newId(), upTo, ...(takesAll && { at: nowIso() }) }
}

/**
 * The other phones may pull between two batches, and half an act would count wrongly there. So a full batch ends at
 * the longest pause in its second half: the rows of an act lie milliseconds apart, two acts seconds or days.
 */
function endOfBatch(db: AppDatabase): number {
  const entries = queryAll<{ id: number; at: string }>(
    db,
    'SELECT id, at FROM sync_outbox ORDER BY id LIMIT ?',
    [BATCH + 1],
  )
  if (entries.length <= BATCH) return entries.at(-1)?.id ?? 0
  const pauseAfter = (place: number) => Date.parse(entries[place + 1].at) - Date.parse(entries[place].at)
  let last = BATCH - 1
  for (let place = last - 1; place >= BATCH / 2; place--)
    if (pauseAfter(place) > pauseAfter(last)) last = place
  return entries[last].id
}

/** Each row once, as it is now, in the order of its first change. */
function changesUpTo(db: AppDatabase, upTo: number): Change[] {
  const entries = queryAll<{ table_name: string; row_id: string }>(
    db,
    'SELECT table_name, row_id FROM sync_outbox WHERE id <= ? ORDER BY id',
    [upTo],
  )
  const rows = new Map(entries.map(entry => [`${entry.table_name}|${entry.row_id}`, entry]))
  return [...rows.values()].map(({ table_name: table, row_id: id }) => ({
    table,
    id,
    row: outgoingRow(db, table, id),
  }))
}
