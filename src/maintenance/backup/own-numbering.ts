import { type AppDatabase, execute, inTransaction, queryAll } from '../../core/database'
import { loadSyncSettings, saveSyncSettings } from '../../core/sync-settings'

/**
 * What shared books recorded after a backup comes back from the other phones, with its numbers. So this phone goes
 * on counting where it stood, and under its own code: the backup may be another phone's. Until this phone belongs to
 * the group of the books, it has none.
 */
export function keepOwnNumbering(live: AppDatabase, restored: AppDatabase): void {
  const { group, deviceId, deviceCode, deviceName } = loadSyncSettings(live)
  const isOfGroup = group === loadSyncSettings(restored).group
  inTransaction(restored, () => {
    saveSyncSettings(restored, isOfGroup ? { deviceId, deviceCode, deviceName } : { deviceCode: null })
    if (!isOfGroup || deviceCode === null) return
    for (const { key, value } of queryAll(live, 'SELECT key, value FROM counters')) {
      execute(
        restored,
        'INSERT INTO counters (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = max(value, excluded.value)',
        [key, value],
      )
    }
  })
}
