import { type AppDatabase, execute, queryOne } from './database'
import { getSetting, putSetting } from './settings'
import { nowIso } from './time'

/** What this device knows of its connection to the group's other devices. */
export interface SyncSettings {
  enabled: boolean
  deviceId: string | null
  deviceCode: string | null
  deviceName: string | null
  role: string
  locationId: string | null
  cursor: number
  ownMark: string | null
  lastPushAt: string | null
  lastPullAt: string | null
  lastError: string | null
  lastSkipped: number
  branchChosen?: boolean
}

const DEFAULTS: SyncSettings = {
  enabled: false,
  deviceId: null,
  deviceCode: null,
  deviceName: null,
  role: 'POS',
  locationId: null,
  cursor: 0,
  ownMark: null,
  lastPushAt: null,
  lastPullAt: null,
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

/** Documents of a device that synchronises carry its code, so that two phones never give one number. */
export function activeDeviceCode(db: AppDatabase): string | undefined {
  const { enabled, deviceCode } = loadSyncSettings(db)
  return enabled === true && typeof deviceCode === 'string' && deviceCode !== '' ? deviceCode : undefined
}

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

/** Whether this phone is still fetching an existing group's books. */
export const isJoining = (db: AppDatabase): boolean => getSyncFlag(db, 'joining') === '1'

/** Rows of this device whose changes the others have not received yet. */
export const pendingOutboxCount = (db: AppDatabase): number =>
  queryOne<{ n: number }>(
    db,
    'SELECT COUNT(*) AS n FROM (SELECT 1 FROM sync_outbox GROUP BY table_name, row_id)',
  )!.n
