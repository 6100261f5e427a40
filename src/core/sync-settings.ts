import { type AppDatabase, execute, inTransaction, queryOne } from './database'
import type { TableName } from './schema/rows'
import { getSetting, putSetting } from './settings'
import { nowIso } from './time'

/** What this device knows of its connection to the group's other devices. */
export interface SyncSettings {
  enabled: boolean
  /** What the server calls the group whose books these are. */
  group: string | null
  deviceId: string | null
  deviceCode: string | null
  deviceName: string | null
  role: string
  locationId: string | null
  cursor: number
  /**
   * The batch that was sent and has had no answer: its mark, its last entry in the outbox, and when it was made, if it
   * takes all that waited then.
   */
  ownMark: { id: string; upTo: number; at?: string } | null
  lastPushAt: string | null
  /** Whatever this phone wrote before has reached the server. */
  lastPullAt: string | null
  /** The same by the outbox, whose numbers never go back as a clock may: its last entry then. */
  heardUpTo: number
  lastError: { code: string; message: string } | null
  lastSkipped: number
  branchChosen?: boolean
}

const DEFAULTS: SyncSettings = {
  enabled: false,
  group: null,
  deviceId: null,
  deviceCode: null,
  deviceName: null,
  role: 'POS',
  locationId: null,
  cursor: 0,
  ownMark: null,
  lastPushAt: null,
  lastPullAt: null,
  heardUpTo: 0,
  lastError: null,
  lastSkipped: 0,
}

export const loadSyncSettings = (db: AppDatabase): SyncSettings => ({
  ...DEFAULTS,
  ...getSetting<Partial<SyncSettings>>(db, 'sync'),
})

export const syncEnabled = (db: AppDatabase): boolean => loadSyncSettings(db).enabled === true

export function saveSyncSettings(db: AppDatabase, patch: Partial<SyncSettings>): SyncSettings {
  putSetting(db, 'sync', { ...getSetting<Partial<SyncSettings>>(db, 'sync'), ...patch }, nowIso())
  return loadSyncSettings(db)
}

/**
 * Documents carry their phone's code, so that no two phones of a group give one number. A phone that is switched off
 * keeps it: its books still hold the others' numbers, and may meet their new ones again.
 */
export const activeDeviceCode = (db: AppDatabase): string | undefined =>
  loadSyncSettings(db).deviceCode || undefined

export type SyncFlag = 'enabled' | 'applying' | 'joining'

export const getSyncFlag = (db: AppDatabase, key: SyncFlag): string | undefined =>
  queryOne<{ value: string }>(db, 'SELECT value FROM sync_flags WHERE key = ?', [key])?.value

export function setSyncFlag(db: AppDatabase, key: SyncFlag, value: string): void {
  execute(
    db,
    'INSERT INTO sync_flags(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
    [key, value],
  )
}

/**
 * Writes what must not travel. As one piece: cut off half-way, the outbox would stay shut, and the other phones
 * hear of nothing any more.
 */
export function withoutOutbox<R>(db: AppDatabase, write: () => R): R {
  return inTransaction(db, () => {
    const applying = getSyncFlag(db, 'applying')
    setSyncFlag(db, 'applying', '1')
    const result = write()
    if (applying === undefined) execute(db, "DELETE FROM sync_flags WHERE key = 'applying'")
    else setSyncFlag(db, 'applying', applying)
    return result
  })
}

/** Whether this phone is still fetching an existing group's books. */
export const isJoining = (db: AppDatabase): boolean => getSyncFlag(db, 'joining') === '1'

/**
 * What waits in the outbox and was written since is unheard: no other phone knows of it. After switching on again, rows
 * that they know wait too.
 */
export const heardUntil = (db: AppDatabase): string => loadSyncSettings(db).lastPullAt ?? ''

/** The number of the outbox' latest entry, also when that has left. */
export const lastOutboxEntry = (db: AppDatabase): number =>
  queryOne<{ seq: number }>(db, "SELECT seq FROM sqlite_sequence WHERE name = 'sync_outbox'")?.seq ?? 0

/** Rows of this device whose changes the others have not received yet. */
export const pendingOutboxCount = (db: AppDatabase): number =>
  queryOne<{ n: number }>(
    db,
    'SELECT COUNT(*) AS n FROM (SELECT 1 FROM sync_outbox GROUP BY table_name, row_id)',
  )!.n

/** Whether a change of this row has yet to reach the others. */
export const waitsInOutbox = (db: AppDatabase, table: TableName, rowId: string): boolean =>
  queryOne(db, 'SELECT 1 FROM sync_outbox WHERE table_name = ? AND row_id = ?', [table, rowId]) !== undefined
