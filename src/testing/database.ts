import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import type { AppDatabase } from '../core/database'
import { openAppDatabase } from '../core/open-database'
import { connect, loadSqlite } from '../platform/sqlite'

/** Empty books in memory, on the program's schema. */
export const memoryDatabase = (): AppDatabase => openAppDatabase(connect(sqlite, ':memory:'))

/** The engine under Node, loaded once per process. */
export const sqlite = await loadSqlite(
  await readFile(createRequire(import.meta.url).resolve('@sqlite.org/sqlite-wasm/sqlite3.wasm')),
)
