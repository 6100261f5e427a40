import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { AppError } from '../shared/errors'
import { newStorageError } from './sqlite'

/* The files in which the databases lie. They are opened ahead, for a write can't wait for a new one. */

export interface Reserve {
  /** Databases and their journals take a file each, and no file can be added in the middle of a write. */
  free: number
  /** Of all files, also when few are in use. */
  total: number
}

const usualReserve: Reserve = { free: 12, total: 24 }
/** On a full device the room of the others is needed for other things. */
export const smallReserve: Reserve = { free: 6, total: 0 }

const PATIENCE_MS = 8000
/** With which the package begins each file. */
const HEADER_BYTES = 4096

export async function openPool(sqlite: Sqlite3Static, name: string): Promise<SAHPoolUtil> {
  if (!globalThis.navigator?.storage?.getDirectory) throw newUnavailableError()
  const options = {
    name,
    initialCapacity: usualReserve.total,
    // Without it, one file that can't be opened at start makes the package delete every database.
    preserveOnInitFailure: true,
    forceReinitIfPreviouslyFailed: true,
  }
  const install = () => sqlite.installOpfsSAHPoolVfs(options)
  const giveUpAt = Date.now() + PATIENCE_MS
  let isFull = false
  for (;;) {
    try {
      const pool = await (isFull ? withoutNewFiles(name, install) : install())
      await pool.unpauseVfs()
      if (!isFull) await addFreeFiles(pool)
      return pool
    } catch (error) {
      isFull = isDeviceFull(error)
      if (!isFull && !isHeldElsewhere(error)) throw newUnavailableError(String(error)) // a private window, most often
      if (Date.now() > giveUpAt) throw isFull ? newStorageError(String(error)) : newBusyError()
      await new Promise(resolve => setTimeout(resolve, 250))
    }
  }
}

/**
 * Reading needs no room. But the package begins with a new file, only to learn how old the browser is, and wants to
 * finish those that it couldn't when the device filled up. So it is shown a folder that takes a new file without making
 * one, and the unfinished ones go.
 */
async function withoutNewFiles<R>(poolName: string, install: () => Promise<R>): Promise<R> {
  const { storage } = navigator
  const root = await storage.getDirectory()
  await removeUnfinishedFiles(await root.getDirectoryHandle(`.${poolName}`))
  const shown = {
    getDirectoryHandle: (folder: string, how: object) => root.getDirectoryHandle(folder, how),
    getFileHandle: async () => ({ createSyncAccessHandle: async () => ({ close() {} }) }),
    removeEntry: async () => {},
  }
  Object.defineProperty(storage, 'getDirectory', { value: async () => shown, configurable: true })
  try {
    return await install()
  } finally {
    Reflect.deleteProperty(storage, 'getDirectory')
  }
}

const newBusyError = () =>
  new AppError(
    'STORAGE_BUSY',
    'Data masih dipakai tab atau aplikasi lain. Tutup tab atau aplikasi itu, lalu buka lagi.',
  )

export const newClosedError = (detail: string) =>
  new AppError('STORAGE_CLOSED', 'HP menutup penyimpanan selagi aplikasi di latar belakang.', detail)

async function removeUnfinishedFiles(poolFolder: FileSystemDirectoryHandle): Promise<void> {
  const files = await poolFolder.getDirectoryHandle('.opaque')
  for await (const [name, handle] of files)
    if (handle.kind === 'file' && (await handle.getFile()).size < HEADER_BYTES) await files.removeEntry(name)
}

/**
 * Never fails: when there is no more room, the write that needs it says so. Until then some free files give theirs, as
 * one that is open takes up a megabyte.
 */
export async function addFreeFiles(pool: SAHPoolUtil, reserve = usualReserve): Promise<void> {
  try {
    await pool.reserveMinimumCapacity(Math.max(reserve.total, pool.getFileCount() + reserve.free))
  } catch {
    const spare = pool.getCapacity() - pool.getFileCount() - smallReserve.free
    for (let i = 0; i < spare; i++) await removeFreeFile(pool)
  }
}

/** One at a time, the oldest first: asked for several, the package would also close one that was taken meanwhile. */
const removeFreeFile = (pool: SAHPoolUtil) => pool.reduceCapacity(1).catch(() => {})

/**
 * Chrome counts a file with the largest size that it had, for as long as it is open. So the room of what was deleted
 * comes back only when the free files are changed for new ones. Never fails.
 */
export async function renewFreeFiles(pool: SAHPoolUtil, reserve = usualReserve): Promise<void> {
  for (let left = pool.getCapacity() - pool.getFileCount(); left > 0; left--) {
    await removeFreeFile(pool)
    await addFreeFiles(pool, reserve)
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
