import type { SAHPoolUtil } from '@sqlite.org/sqlite-wasm'
import { newStorageError, type SqliteConnection } from './sqlite'
import { type Reserve, smallReserve } from './storage-pool'

/*
 * The storage can't rename a file. So a copy is written under a path that nobody knows, and gets its name by one
 * row of a catalogue when it is whole. What was cut off has no row, and is swept away at the next start.
 */

export interface StoredCopy {
  name: string
  size: number
}

/** Copies of databases, which are never written again. Each is whole, or not there. */
export interface CopyStore {
  /**
   * Copies an open database, in place of an older copy of that name. `finish` may change the copy, or refuse it by
   * throwing. A copy that would leave no room for the daily work fails as on a full device.
   */
  put(name: string, source: SqliteConnection, finish?: (copy: SqliteConnection) => void): void
  /** The copy as a file for other programs. Needs no room. */
  get(name: string): Uint8Array | undefined
  /** The copies whose name begins so, by name. */
  list(prefix?: string): StoredCopy[]
  /** Also on a full device. */
  delete(name: string): void
  /** When the daily work has no room, deletes as many of these copies as that takes, the first first; answers how many. */
  makeRoom(names: readonly string[]): Promise<number>
}

export const COPIES_FOLDER = '/.copies/'
/** What stays free after a copy: the books' write-ahead log at its longest and some photos, and their journals. */
const SPARE_BYTES = 7 * 2 ** 20
const SPARE_FILES = 6
/** For the daily work, and for the free files: at the next start they take theirs first. */
const ROOM_TO_MAKE = SPARE_BYTES + 17 * 2 ** 20

interface Entry extends StoredCopy {
  path: string
}

export function createCopyStore(
  catalogue: SqliteConnection,
  pool: SAHPoolUtil,
  openPath: (path: string) => SqliteConnection,
  giveRoomBack: (reserve?: Reserve) => Promise<void>,
): CopyStore {
  catalogue.exec(
    'CREATE TABLE IF NOT EXISTS copies (name TEXT PRIMARY KEY, path TEXT NOT NULL, size INTEGER NOT NULL)',
  )
  const selectAll = catalogue.prepare('SELECT name, path, size FROM copies ORDER BY name')
  const upsert = catalogue.prepare('INSERT OR REPLACE INTO copies (name, path, size) VALUES (?, ?, ?)')
  const remove = catalogue.prepare('DELETE FROM copies WHERE name = ?')

  function entries(): Entry[] {
    const paths = pool.getFileNames()
    return (selectAll.all([]) as unknown as Entry[]).filter(({ path }) => paths.includes(path))
  }

  const pathOf = (name: string) => entries().find(entry => entry.name === name)?.path

  function sweep(): void {
    const named = entries().map(({ path }) => path)
    for (const path of pool.getFileNames())
      if (path.startsWith(COPIES_FOLDER) && !named.includes(path)) pool.unlink(path)
  }

  /** Answers the copy's size. */
  function write(path: string, source: SqliteConnection, finish?: (copy: SqliteConnection) => void): number {
    // The source's file alone lacks the newest commits, which are still in the write-ahead log.
    source.exec(`VACUUM INTO '${path}'`)
    const copy = openPath(path)
    try {
      finish?.(copy)
      const pragma = (name: string) => Number(copy.prepare(`PRAGMA ${name}`).all([])[0][name])
      return pragma('page_count') * pragma('page_size')
    } finally {
      copy.close()
    }
  }

  /** Browsers don't tell truly how much room is left: only writing does. */
  function requireSpareRoom(): void {
    const probe = openPath(newPath())
    try {
      const wholePages = 'PRAGMA page_size = 65536; PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF'
      probe.exec(`${wholePages}; CREATE TABLE spare AS SELECT zeroblob(${SPARE_BYTES})`)
    } finally {
      probe.close()
    }
  }

  function hasSpareRoom(): boolean {
    try {
      requireSpareRoom()
      return true
    } catch {
      return false
    } finally {
      sweep()
    }
  }

  sweep()
  return {
    put(name, source, finish) {
      try {
        const path = newPath()
        const size = write(path, source, finish)
        if (pool.getCapacity() - pool.getFileCount() < SPARE_FILES) throw newStorageError('no files to spare')
        requireSpareRoom()
        upsert.run([name, path, size])
      } finally {
        sweep()
        void giveRoomBack() // once this turn is over: also that of the copies which the caller deletes next
      }
    },
    get(name) {
      const path = pathOf(name)
      return path ? pool.exportFile(path) : undefined
    },
    list: (prefix = '') =>
      entries()
        .filter(({ name }) => name.startsWith(prefix))
        .map(({ name, size }) => ({ name, size })),
    delete(name) {
      const path = pathOf(name)
      if (path) pool.unlink(path)
      try {
        remove.run([name])
      } catch {
        // On a full device the catalogue can't write. It takes no notice of a row without a file.
      }
    },
    async makeRoom(names) {
      let deleted = 0
      if (!hasSpareRoom()) {
        const known = new Map(entries().map(entry => [entry.name, entry]))
        let freed = 0
        for (const { path, size } of names.flatMap(name => known.get(name) ?? [])) {
          if (freed >= ROOM_TO_MAKE) break
          pool.unlink(path) // as above, the row stays
          freed += size
          deleted++
        }
      }
      await giveRoomBack(smallReserve)
      return deleted
    },
  }
}

const newPath = () => COPIES_FOLDER + crypto.randomUUID()
