import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { AppError } from '../shared/errors'
import { newStorageError } from './sqlite'

/* The files in which the databases lie. They are opened ahead, for a write can't wait for a new one. */

const LEAST_CAPACITY = 24
/** Databases and their journals take a file each, and no file can be added in the middle of a write. */
const FREE_FILES = 12
/** On a full device their room is needed for other things. */
export const FEW_FREE_FILES = 6
const PATIENCE_MS = 8000
/** With which the package begins each file. */
const HEADER_BYTES = 4096

export async function openPool(sqlite: Sqlite3Static, name: string): Promise<SAHPoolUtil> {
  if (!globalThis.navigator?.storage?.getDirectory) throw newUnavailableError()
  const options = {
    name,
    initialCapacity: LEAST_CAPACITY,
    // Without it, one file that can't be opened at start makes the package delete every database.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const giveUpAt = Date.now() + PATIENCE_MS
  for (let isFull = false; ; ) {
    try {
      const install = isFull ? installOnFullDevice : sqlite.installOpfsSAHPoolVfs
      const pool = await (await install(options)).unpauseVfs()
      if (!isFull) await addFreeFiles(pool)
      return pool
    } catch (error) {
      isFull = isDeviceFull(error)
      if (!isFull && !isHeldElsewhere(error)) throw newUnavailableError(String(error)) // a private window, most often
      if (Date.now() > giveUpAt) throw isFull ? newStorageError(String(error)) : newBusyError()
      await new Promise(resolve => setTimeout(resolve, 250))
    }
  }

  /**
   * Reading needs no room, but the package begins with a new file, only to learn how old the browser is, and it wants
   * to finish those that it couldn't when the device filled up.
   */
  async function installOnFullDevice(): Promise<SAHPoolUtil> {
    const { storage } = navigator
    const root = await storage.getDirectory()
    await removeUnfinishedFiles(await root.getDirectoryHandle(`.${name}`))
    const withoutNewFiles = {
      getDirectoryHandle: (folder: string, how: object) => root.getDirectoryHandle(folder, how),
      getFileHandle: async () => ({ createSyncAccessHandle: async () => ({ close() {} }) }),
      removeEntry: async () => {},
    }
    Object.defineProperty(storage, 'getDirectory', { value: async () => withoutNewFiles, configurable: true })
    try {
      return await sqlite.installOpfsSAHPoolVfs(options)
    } finally {
      Reflect.deleteProperty(storage, 'getDirectory')
    }
  }
}

const newBusyError = () =>
  new AppError('STORAGE_BUSY', 'Data masih dipakai tab lain. Tutup tab itu, lalu buka lagi.')

async function removeUnfinishedFiles(poolFolder: FileSystemDirectoryHandle): Promise<void> {
  const files = await poolFolder.getDirectoryHandle('.opaque')
  for await (const [name, handle] of files)
    if (handle.kind === 'file' && (await handle.getFile()).size < HEADER_BYTES) await files.removeEntry(name)
}

/**
 * Never fails: when there is no more room, the write that needs it says so. Until then some free files give theirs, as
 * one that is open takes up a megabyte.
 */
export async function addFreeFiles(pool: SAHPoolUtil, free = FREE_FILES): Promise<void> {
  const least = free === FREE_FILES ? LEAST_CAPACITY : 0
  try {
    await pool.reserveMinimumCapacity(Math.max(least, pool.getFileCount() + free))
  } catch {
    const spare = pool.getCapacity() - pool.getFileCount() - FEW_FREE_FILES
    for (let i = 0; i < spare; i++) await removeFreeFile(pool)
  }
}

/** One at a time, the oldest first: asked for several, the package would also close one that was taken meanwhile. */
const removeFreeFile = (pool: SAHPoolUtil) => pool.reduceCapacity(1).catch(() => {})

/**
 * Chrome counts a file with the largest size that it had, for as long as it is open. So the room of what was deleted
 * comes back only when the free files are changed for new ones. Never fails.
 */
export async function renewFreeFiles(pool: SAHPoolUtil, free = FREE_FILES): Promise<void> {
  for (let left = pool.getCapacity() - pool.getFileCount(); left > 0; left--) {
    await removeFreeFile(pool)
    await addFreeFiles(pool, free)
  }
}

export const isDeviceFull = (error: unknown): boolean => hasName(error, 'QuotaExceededError')

/** A worker that was just ended lets go of its files late. */
const isHeldElsewhere = (error: unknown) => hasName(error, 'NoModificationAllowedError', 'InvalidStateError')

const hasName = (error: unknown, ...names: string[]) =>
  error instanceof DOMException && names.includes(error.name)

const newUnavailableError = (detail?: string) =>
  new AppError(
    'STORAGE_UNAVAILABLE',
    'Peramban ini tidak bisa menyimpan data. Perbarui, atau pakai peramban lain.',
    detail,
  )
