import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { AppError } from '../shared/errors'
import { createDeviceValues, type DeviceValues } from './device-values'
import { createFileStore, type FileStore } from './files'
import { connect, engineError, type SqliteConnection, SqliteError } from './sqlite'

/**
 * The databases and files of this device. Names may hold folders: "lumeka.db",
 * "backups/lumeka-20240305-003000.sqlite".
 */
export interface DeviceStorage {
  /** Opens the database, making it when there is none. Each can be open once. */
  open(name: string): SqliteConnection
  exists(name: string): boolean
  /** The databases whose name begins so, by name. */
  list(prefix?: string): string[]
  remove(name: string): void
  /** Copies a database, open or not, in place of one that is already at the new name. */
  copy(from: string, to: string): void
  /** The database as a file for other programs, newest commits included. */
  exportBytes(name: string): Uint8Array
  /** Takes in a database file under a name that is not open, in place of an older one. */
  importBytes(name: string, bytes: Uint8Array): void
  /** Puts the content of one closed database in place of another's: all of it or, if cut off, nothing. */
  replace(name: string, source: string): void
  files: FileStore
  deviceValues: DeviceValues
  /** Closes every database and lets go of the storage. */
  close(): Promise<void>
}

const DEVICE_FILE = 'device.db'
const LEAST_CAPACITY = 24
/** Databases and their journals take a file each, and no file can be added in the middle of a write. */
const FREE_FILES = 12
const PATIENCE_MS = 8000
const NOT_A_DATABASE = 26

export async function openStorage(sqlite: Sqlite3Static, name = 'lumeka'): Promise<DeviceStorage> {
  const pool = await openPool(sqlite, name)
  await makeRoom(pool)
  return createStorage(sqlite, pool)
}

async function openPool(sqlite: Sqlite3Static, name: string): Promise<SAHPoolUtil> {
  if (!globalThis.navigator?.storage?.getDirectory)
    throw new AppError(
      'STORAGE_UNAVAILABLE',
      'Peramban ini tidak bisa menyimpan data. Perbarui, atau pakai peramban lain.',
    )
  const options = {
    name,
    initialCapacity: LEAST_CAPACITY,
    // Without it, one file that can't be opened at start makes the package delete every database.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const giveUpAt = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      const pool = await sqlite.installOpfsSAHPoolVfs(options)
      return await pool.unpauseVfs()
    } catch (error) {
      if (!isHeldElsewhere(error)) throw error
      if (Date.now() > giveUpAt)
        throw new AppError('STORAGE_BUSY', 'Data masih dipakai tab lain. Tutup tab itu, lalu buka lagi.')
      await new Promise(resolve => setTimeout(resolve, 250))
    }
  }
}

/** A worker that was just ended lets go of its files late. */
const isHeldElsewhere = (error: unknown) =>
  error instanceof DOMException && ['NoModificationAllowedError', 'InvalidStateError'].includes(error.name)

async function makeRoom(pool: SAHPoolUtil): Promise<void> {
  await pool.reserveMinimumCapacity(Math.max(LEAST_CAPACITY, pool.getFileNames().length + FREE_FILES))
}

function createStorage(sqlite: Sqlite3Static, pool: SAHPoolUtil): DeviceStorage {
  const connections = new Map<string, SqliteConnection>()
  let growing = Promise.resolve()

  const device = open(DEVICE_FILE)
  device.exec('PRAGMA journal_mode = TRUNCATE; PRAGMA synchronous = FULL')

  function grow(): void {
    // When there is no more room, the write that needs it says so.
    growing = growing.then(() => makeRoom(pool)).catch(() => {})
  }

  function open(name: string): SqliteConnection {
    requireClosed(name)
    const db = connect(sqlite, pathOf(name), pool.vfsName)
    // Must come first: the write-ahead log would otherwise ask for shared memory, which is not there.
    db.exec('PRAGMA locking_mode = EXCLUSIVE')
    grow()
    const close = () => {
      connections.delete(name)
      db.close()
    }
    connections.set(name, { ...db, close })
    return connections.get(name)!
  }

  const exists = (name: string) => pool.getFileNames().includes(pathOf(name))

  function requireClosed(name: string): void {
    if (connections.has(name)) throw new Error(`Basis data masih terbuka: ${name}`)
  }

  function requireExisting(name: string): void {
    if (!exists(name)) throw new Error(`Basis data tidak ada: ${name}`)
  }

  function remove(name: string): void {
    requireClosed(name)
    for (const suffix of ['', '-journal', '-wal']) pool.unlink(pathOf(name) + suffix)
  }

  function copy(from: string, to: string): void {
    requireExisting(from)
    remove(to)
    const live = connections.get(from)
    const db = live ?? open(from)
    try {
      // The file alone lacks the newest commits, which are still in the write-ahead log.
      db.prepare('VACUUM INTO ?').run([pathOf(to)])
    } catch (error) {
      remove(to)
      throw error
    } finally {
      if (!live) db.close()
    }
    grow()
  }

  function exportBytes(name: string): Uint8Array {
    const temporary = `${name}.export`
    copy(name, temporary)
    try {
      return pool.exportFile(pathOf(temporary))
    } finally {
      remove(temporary)
    }
  }

  function importBytes(name: string, bytes: Uint8Array): void {
    if (!isDatabaseFile(bytes)) throw new SqliteError(NOT_A_DATABASE, 'file is not a database')
    remove(name)
    // Takes the place first, so that what a full disk leaves behind can be removed by its name.
    open(name).close()
    try {
      pool.importDb(pathOf(name), bytes)
    } catch (error) {
      remove(name)
      throw error
    }
  }

  function replace(name: string, source: string): void {
    requireClosed(name)
    requireClosed(source)
    requireExisting(source)
    const target = new pool.OpfsSAHPoolDb(pathOf(name))
    const from = new pool.OpfsSAHPoolDb(pathOf(source))
    try {
      for (const db of [target, from]) db.exec('PRAGMA locking_mode = EXCLUSIVE')
      // The old journal kind lets the page size differ, and undoes a copy that was cut off.
      target.exec('PRAGMA journal_mode = DELETE')
      const { sqlite3_backup_init, sqlite3_backup_step, sqlite3_backup_finish } = sqlite.capi
      const backup = sqlite3_backup_init(target, 'main', from, 'main')
      sqlite3_backup_step(backup, -1)
      const code = sqlite3_backup_finish(backup)
      if (code !== 0) throw engineError(code, `cannot replace ${name}`)
    } finally {
      from.close()
      target.close()
    }
  }

  return {
    open,
    exists,
    remove,
    copy,
    exportBytes,
    importBytes,
    replace,
    list: (prefix = '') =>
      pool
        .getFileNames()
        .map(path => path.slice(1))
        .filter(name => name.startsWith(prefix) && name !== DEVICE_FILE && !/-(wal|journal)$/.test(name))
        .sort(),
    files: createFileStore(device),
    deviceValues: createDeviceValues(device),
    async close() {
      for (const db of connections.values()) db.close()
      await growing
      pool.pauseVfs()
    },
  }
}

/** The package reads paths as addresses: it would drop "..", and all that follows a "?". */
function pathOf(name: string): string {
  const path = `/${name}`
  if (new URL(path, 'file://').pathname !== path) throw new Error(`Nama basis data tidak sah: ${name}`)
  return path
}

const isDatabaseFile = (bytes: Uint8Array) =>
  bytes.length >= 512 &&
  bytes.length % 512 === 0 &&
  new TextDecoder().decode(bytes.subarray(0, 16)) === 'SQLite format 3\0'
