import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import type { AppError } from '../shared/errors'
import { COPIES_FOLDER, type CopyStore, createCopyStore } from './copies'
import { createDeviceValues, type DeviceValues } from './device-values'
import { createFileStore, type FileStore } from './files'
import {
  CORRUPT,
  connect,
  engineError,
  NOT_A_DATABASE,
  newStorageError,
  type SqliteConnection,
  SqliteError,
} from './sqlite'
import {
  addFreeFiles,
  isDeviceFull,
  newClosedError,
  openPool,
  type Reserve,
  renewFreeFiles,
} from './storage-pool'

/** The databases and files of this device. Names may hold folders: "backups/.restore.sqlite". */
export interface DeviceStorage {
  /** Opens the database, making it when there is none. Each can be open once. */
  open(name: string): SqliteConnection
  exists(name: string): boolean
  /** The databases whose name begins so, by name. */
  list(prefix?: string): string[]
  remove(name: string): void
  /** The database as a file for other programs, newest commits included. */
  exportBytes(name: string): Uint8Array
  /** Takes in a database file under a name that is not open, in place of an older one. */
  importBytes(name: string, bytes: Uint8Array): void
  /** Makes a new database in memory and stores it in one go: for thousands of small writes, several times faster. */
  build<R>(name: string, fill: (db: SqliteConnection) => R): R
  /** Puts the content of one closed database in place of another's: all of it or, if cut off, nothing. */
  replace(name: string, source: string): void
  copies: CopyStore
  files: FileStore
  deviceValues: DeviceValues
  /** For other books, whose names begin with the folder's: the same storage, with files and values of their own. */
  inFolder(folder: string): DeviceStorage
  /** Closes and deletes all that lies in the folder; its values first, which can so tell that it is whole. */
  removeFolder(folder: string): void
  /**
   * Why the program must be opened anew, once the phone has closed the files. Short of memory, an iPhone does that to
   * programs in the background, and the same worker never gets them back. Asking writes nothing: a full phone has its
   * files.
   */
  closedByPhone(): AppError | undefined
  /** Closes every database and lets go of the storage. */
  close(): Promise<void>
}

const DEVICE_FILE = 'device.db'
/** A database has whole ones. */
const SECTOR = 512
/** Where a database names the encoding of its texts, and UTF-8 there: the only one that the engine knows. */
const ENCODING_AT = 56
const UTF_8 = 1

export async function openStorage(sqlite: Sqlite3Static, name = 'lumeka'): Promise<DeviceStorage> {
  return createStorage(sqlite, await openPool(sqlite, name))
}

function createStorage(sqlite: Sqlite3Static, pool: SAHPoolUtil): DeviceStorage {
  const connections = new Map<string, SqliteConnection>()
  let growing = Promise.resolve()

  const device = openDeviceFile(DEVICE_FILE)
  const copies = createCopyStore(device, pool, path => open(path.slice(1)), giveRoomBack)

  function giveRoomBack(reserve?: Reserve): Promise<void> {
    growing = growing.then(() => renewFreeFiles(pool, reserve))
    return growing
  }

  function open(name: string): SqliteConnection {
    requireClosed(name)
    const db = connect(sqlite, pathOf(name), pool.vfsName)
    // Must come first: the write-ahead log would otherwise ask for shared memory, which is not there.
    db.exec('PRAGMA locking_mode = EXCLUSIVE')
    growing = growing.then(() => addFreeFiles(pool))
    const close = () => {
      connections.delete(name)
      db.close()
    }
    connections.set(name, { ...db, close })
    return connections.get(name)!
  }

  function openDeviceFile(name: string): SqliteConnection {
    const db = connections.get(name) ?? open(name)
    db.exec('PRAGMA journal_mode = TRUNCATE; PRAGMA synchronous = FULL')
    return db
  }

  function inFolder(folder: string): DeviceStorage {
    const own = openDeviceFile(`${folder}/${DEVICE_FILE}`)
    return { ...storage, files: createFileStore(own), deviceValues: createDeviceValues(own) }
  }

  function removeFolder(folder: string): void {
    const prefix = `${folder}/`
    for (const [name, db] of connections) if (name.startsWith(prefix)) db.close()
    pool.unlink(pathOf(prefix + DEVICE_FILE))
    for (const { name } of copies.list(prefix)) copies.delete(name)
    for (const path of pool.getFileNames()) if (path.startsWith(pathOf(prefix))) pool.unlink(path)
    void giveRoomBack()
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
    const removed = ['', '-journal', '-wal'].filter(suffix => pool.unlink(pathOf(name) + suffix))
    if (removed.length > 0) void giveRoomBack()
  }

  function exportBytes(name: string): Uint8Array {
    requireExisting(name)
    const temporary = `${name}.export`
    remove(temporary)
    const live = connections.get(name)
    const db = live ?? open(name)
    try {
      // The file alone lacks the newest commits, which are still in the write-ahead log.
      db.prepare('VACUUM INTO ?').run([pathOf(temporary)])
      return pool.exportFile(pathOf(temporary))
    } finally {
      if (!live) db.close()
      remove(temporary)
    }
  }

  function importBytes(name: string, bytes: Uint8Array): void {
    if (!isDatabaseFile(bytes)) throw new SqliteError(NOT_A_DATABASE, 'file is not a database')
    if (bytes.length % SECTOR > 0) throw new SqliteError(CORRUPT, 'file is cut off')
    // It reads the texts of a file that names another one all the same, but could never copy it again.
    new DataView(bytes.buffer, bytes.byteOffset).setUint32(ENCODING_AT, UTF_8)
    remove(name)
    // Takes the place first, so that what a full disk leaves behind can be removed by its name.
    open(name).close()
    try {
      void pool.importDb(pathOf(name), bytes) // only a stream would take its time
    } catch (error) {
      remove(name)
      throw isDeviceFull(error) ? newStorageError(String(error)) : error
    }
  }

  function build<R>(name: string, fill: (db: SqliteConnection) => R): R {
    const db = connect(sqlite, ':memory:', pool.vfsName)
    try {
      const result = fill(db)
      db.prepare('VACUUM INTO ?').run([pathOf(name)])
      return result
    } finally {
      db.close()
    }
  }

  function replace(name: string, source: string): void {
    requireClosed(name)
    requireClosed(source)
    requireExisting(source)
    const opened: { close(): void }[] = []
    const openRaw = (path: string) => {
      const db = new pool.OpfsSAHPoolDb(path)
      opened.push(db)
      db.exec('PRAGMA locking_mode = EXCLUSIVE')
      return db
    }
    try {
      const target = openRaw(pathOf(name))
      const from = openRaw(pathOf(source))
      // The old journal kind lets the page size differ, and undoes a copy that was cut off.
      target.exec('PRAGMA journal_mode = DELETE')
      const { sqlite3_backup_init, sqlite3_backup_step, sqlite3_backup_finish } = sqlite.capi
      const backup = sqlite3_backup_init(target, 'main', from, 'main')
      sqlite3_backup_step(backup, -1)
      const code = sqlite3_backup_finish(backup)
      if (code !== 0) throw engineError(code, `cannot replace ${name}`)
    } catch (error) {
      throw error instanceof sqlite.SQLite3Error ? engineError(error.resultCode, error.message) : error
    } finally {
      for (const db of opened) db.close()
    }
  }

  function closedByPhone(): AppError | undefined {
    try {
      // A connection that has been open for a while answers from memory. "Immutable" lets another one read beside it.
      const fresh = connect(sqlite, `file:${pathOf(DEVICE_FILE)}?immutable=1`, pool.vfsName)
      fresh.exec('SELECT 1 FROM sqlite_schema')
      fresh.close()
      return undefined
    } catch (error) {
      // On a full phone a change may stay half done until there is room: what can be read, in whatever state, is open.
      return error instanceof SqliteError ? undefined : newClosedError(String(error))
    }
  }

  const storage: DeviceStorage = {
    open,
    inFolder,
    removeFolder,
    exists,
    remove,
    exportBytes,
    importBytes,
    build,
    replace,
    list: (prefix = '') =>
      pool
        .getFileNames()
        .filter(path => !path.startsWith(COPIES_FOLDER))
        .map(path => path.slice(1))
        .filter(name => name.startsWith(prefix) && name !== DEVICE_FILE && !/-(wal|journal)$/.test(name))
        .sort(),
    copies,
    files: createFileStore(device),
    deviceValues: createDeviceValues(device),
    closedByPhone,
    async close() {
      for (const db of connections.values()) db.close()
      await growing
      pool.pauseVfs()
    },
  }
  return storage
}

/** The package reads paths as addresses: it would drop "..", and all that follows a "?". */
function pathOf(name: string): string {
  const path = `/${name}`
  if (new URL(path, 'file://').pathname !== path) throw new Error(`Nama basis data tidak sah: ${name}`)
  return path
}

export const isDatabaseFile = (bytes: Uint8Array) =>
  bytes.length >= SECTOR && new TextDecoder().decode(bytes.subarray(0, 16)) === 'SQLite format 3\0'
