import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { loadSqlite } from '../platform/sqlite'

/** The engine under Node, loaded once per process. */
export const sqlite = await loadSqlite(
  await readFile(createRequire(import.meta.url).resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm')),
)
