import { parseJsonObject } from '../shared/json'
import { type AppDatabase, execute, queryOne } from './database'

/**
 * A value of the group's or the device's configuration, typed by the caller. A text that can't be read counts as
 * absent: it may have come from another phone, and must not close the books.
 */
export function getSetting<T = unknown>(db: AppDatabase, key: string): T | undefined {
  const row = queryOne<{ value_json: string }>(db, 'SELECT value_json FROM settings WHERE key = ?', [key])
  return parseJsonObject<T>(row?.value_json)
}

/** Replaces the whole value: whoever changes one field reads the value first, in the same transaction. */
export function putSetting(db: AppDatabase, key: string, value: unknown, updatedAt: string): void {
  execute(
    db,
    'INSERT INTO settings(key, value_json, updated_at) VALUES(?, ?, ?) ON CONFLICT(key) DO UPDATE SET value_json = excluded.value_json, updated_at = excluded.updated_at',
    [key, JSON.stringify(value), updatedAt],
  )
}

/** Plain markers of this database, which never travel to other devices. */
export const getMeta = (db: AppDatabase, key: string): string | undefined =>
  queryOne<{ value: string }>(db, 'SELECT value FROM mobile_meta WHERE key = ?', [key])?.value

export function putMeta(db: AppDatabase, key: string, value: string): void {
  execute(
    db,
    'INSERT INTO mobile_meta(key, value) VALUES(?, ?) ON CONFLICT(key) DO UPDATE SET value = excluded.value',
    [key, value],
  )
}
