import type { SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm'
import { AppError } from '../shared/errors'
import { newStorageError } from './sqlite'

/* The files in which the databases lie. They are opened ahead, for a write can't wait for a new one. */

const LEAST_CAPACITY = 24
/** Databases and their journals take a file each, and no file can be added in the middle of a write. */
const FREE_FILES = 12
const PATIENCE_MS = 8000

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
  for (;;) {
    try {
      const pool = await (await sqlite.installOpfsSAHPoolVfs(options)).unpauseVfs()
      await addFreeFiles(pool)
      return pool
    } catch (error) {
      if (isDeviceFull(error)) throw newStorageError(String(error))
      if (!isHeldElsewhere(error)) throw newUnavailableError(String(error)) // a private window, most often
      if (Date.now() > giveUpAt)
        throw new AppError('STORAGE_BUSY', 'Data masih dipakai tab lain. Tutup tab itu, lalu buka lagi.')
      await new Promise(resolve => setTimeout(resolve, 250))
    }
  }
}

/** Never fails: when there is no more room, the write that needs it says so. */
export async function addFreeFiles(pool: SAHPoolUtil): Promise<void> {
  const wanted = Math.max(LEAST_CAPACITY, pool.getFileCount() + FREE_FILES)
  await pool.reserveMinimumCapacity(wanted).catch(() => {})
}

/**
 * Chrome counts a file with the largest size that it had, for as long as it is open. So the room of what was deleted
 * comes back only when the free files are changed for new ones. Never fails.
 */
export async function renewFreeFiles(pool: SAHPoolUtil): Promise<void> {
  for (let left = pool.getCapacity() - pool.getFileCount(); left > 0; left--) {
    // One at a time, the oldest first: asked for several, the package would also close one that was taken meanwhile.
    await pool.reduceCapacity(1).catch(() => {})
    await addFreeFiles(pool)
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
