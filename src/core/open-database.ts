import type { SqliteConnection } from '../platform/sqlite'
import type { AppDatabase } from './database'
import { ensureSchema, ensureStockPullTriggers } from './schema/apply'
import { editionContract } from './schema/contract'

/** Makes the handle on a group's books; a handle that exists is on the program's schema. */
export function openAppDatabase(
  connection: SqliteConnection,
  beforeUpgrade?: (older: AppDatabase) => void,
): AppDatabase {
  const db: AppDatabase = {
    connection,
    contract: editionContract,
    depth: 0,
    statements: new Map(),
    inserts: new Map(),
  }
  connection.exec('PRAGMA journal_mode = WAL')
  connection.exec('PRAGMA cache_size = -4096') // kB; small phones end what takes much memory
  connection.exec('PRAGMA foreign_keys = ON')
  connection.exec('PRAGMA synchronous = NORMAL')
  connection.exec('PRAGMA busy_timeout = 5000')
  ensureSchema(db, beforeUpgrade)
  ensureStockPullTriggers(db)
  return db
}
