/*
 * Keeps text by key in one SQLite table, and lays an asynchronous layer over it that encrypts.
 * That layer answers from a map first; a key the map doesn't have is read from the table, decoded
 * from base64 and unwrapped under its own name. A put changes the map at once, but the table only
 * after the wrapping.
 */
import type { KeyStore } from './key-store'
import type { SqliteConnection } from './sqlite'

/** What belongs to this device alone and must never travel in a copy of the database. */
export interface DeviceValues {
  get(key: string): string | undefined
  put(key: string, value: string): void
  delete(key: string): void
}

export function createDeviceValues(db: SqliteConnection): DeviceValues {
  db.exec('CREATE TABLE IF NOT EXISTS device_values (key TEXT PRIMARY KEY, value TEXT NOT NULL)')
  const select = db.prepare('SELECT value FROM device_values WHERE key = ?')
  const upsert = db.prepare('INSERT OR REPLACE INTO device_values (key, value) VALUES (?, ?)')
  const remove = db.prepare('DELETE FROM device_values WHERE key = ?')
  return {
    get: key => select.all([key])[0]?.value as string | undefined,
    put: (key, value) => upsert.run([key, value]),
    delete: key => remove.run([key]),
  }
}

/** Secrets: stored only under a key that never leaves the device, otherwise held in memory. */
export interface SealedValues {
  get(key: string): Promise<string | undefined>
  /** Nothing takes the value away. */
  put(key: string, value: string | undefined): Promise<void>
}

export function createSealedValues(values: DeviceValues, keys: KeyStore | undefined): SealedValues {
  // Undefined is kept as well, for what was removed or not found, so presence is tested with
  // has().
  const known = new Map<string, string | undefined>()

  async function unseal(key: string): Promise<string | undefined> {
    const sealed = values.get(key)
    if (!sealed || !keys) return undefined
    try {
      return new TextDecoder().decode(await keys.unwrap(key, fromBase64(sealed)))
    } catch {
      // A put may have replaced the row during the unwrapping; only the text that failed is
      // deleted.
      if (values.get(key) === sealed) values.delete(key)
      return undefined
    }
  }

  return {
    async get(key) {
      if (!known.has(key)) {
        const value = await unseal(key)
        // A value put meanwhile is the newer one.
        if (!known.has(key)) known.set(key, value)
      }
      return known.get(key)
    },
    async put(key, value) {
      known.set(key, value)
      const sealed =
        value === undefined
          ? undefined
          : await keys?.wrap(key, new TextEncoder().encode(value)).catch(() => undefined)
      // A later put has changed the value during the wrapping, and sees to the row itself.
      if (known.get(key) !== value) return
      // Without keys, or when wrapping failed, the old row goes: otherwise an outdated secret
      // would return after a restart.
      if (sealed) values.put(key, toBase64(sealed))
      else values.delete(key)
    },
  }
}

/**
 * One character for each byte, 0 to 255, the range that btoa accepts.
 */
const toBase64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))
const fromBase64 = (text: string) => Uint8Array.from(atob(text), character => character.charCodeAt(0))
