import type { SqliteConnection } from './sqlite'

export interface StoredFile {
  path: string
  size: number
  /** The instant of the last write, as UTC text. */
  modifiedAt: string
}

/**
 * Photos and pictures. They lie apart from the database, so that its copies stay small. Put a file
 * before writing the row that names it, and delete a replaced one only after the commit: a cut-off
 * then leaves a file without a row, which `deleteAllBut` sweeps away, never a row without its file.
 */
export interface FileStore {
  /** Writes the file, in place of an older one, and returns once it is safe from a power cut. */
  put(path: string, bytes: Uint8Array): void
  get(path: string): Uint8Array | undefined
  exists(path: string): boolean
  /** The files whose path begins so, by path. */
  list(prefix?: string): StoredFile[]
  /** A file already at the new path is replaced. */
  rename(from: string, to: string): void
  /** Answers whether there was such a file. */
  delete(path: string): boolean
  /** Deletes the files whose path begins so, except those named; answers how many. */
  deleteAllBut(prefix: string, keep: Iterable<string>): number
}

const LAST_CHARACTER = '\u{10FFFF}'

export function createFileStore(db: SqliteConnection): FileStore {
  db.exec(`CREATE TABLE IF NOT EXISTS files (
    path TEXT PRIMARY KEY, modified_at TEXT NOT NULL, bytes BLOB NOT NULL)`)
  const insert = db.prepare('INSERT OR REPLACE INTO files (path, modified_at, bytes) VALUES (?, ?, ?)')
  const select = db.prepare('SELECT bytes FROM files WHERE path = ?')
  const find = db.prepare('SELECT 1 FROM files WHERE path = ?')
  const selectPrefix = db.prepare(`SELECT path, length(bytes) AS size, modified_at AS modifiedAt
    FROM files WHERE path >= ? AND path < ? ORDER BY path`)
  const move = db.prepare('UPDATE OR REPLACE files SET path = ? WHERE path = ?')
  const remove = db.prepare('DELETE FROM files WHERE path = ?')
  const removePrefix = db.prepare(`DELETE FROM files WHERE path >= ? AND path < ?
    AND path NOT IN (SELECT value FROM json_each(?))`)

  const exists = (path: string) => find.all([path]).length > 0
  const changesOf = (write: () => void) => {
    const before = db.totalChanges()
    write()
    return db.totalChanges() - before
  }

  return {
    exists,
    put: (path, bytes) => insert.run([path, new Date().toISOString(), bytes]),
    get: path => select.all([path])[0]?.bytes as Uint8Array | undefined,
    list: (prefix = '') => selectPrefix.all([prefix, prefix + LAST_CHARACTER]) as unknown as StoredFile[],
    rename(from, to) {
      if (!exists(from)) throw new Error(`Berkas tidak ada: ${from}`)
      move.run([to, from])
    },
    delete: path => changesOf(() => remove.run([path])) > 0,
    deleteAllBut: (prefix, keep) =>
      changesOf(() => removePrefix.run([prefix, prefix + LAST_CHARACTER, JSON.stringify([...keep])])),
  }
}
