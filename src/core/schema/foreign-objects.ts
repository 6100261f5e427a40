import type { SqliteConnection, SqlValue } from '../../platform/sqlite'
import { AppError } from '../../shared/errors'
import { programStatements } from './apply'
import { contractHasTable, editionContract } from './contract'

/** All that the program writes into a table's definition: names, types, keys and defaults. Nothing computes or refuses. */
const ownWords =
  /[`"]\w+[`"]|'(?:[^']|'')*'|\b(?:CREATE|TABLE|TEXT|INTEGER|PRIMARY|KEY|AUTOINCREMENT|DEFAULT|NOT|NULL|true|false|\d+)\b|[\s(),-]/g

/** Views must go before anything is read: one could stand in a table's place, and never come to an end. */
export function dropViews(file: SqliteConnection): void {
  for (const { name } of file.prepare("SELECT name FROM sqlite_master WHERE type = 'view'").all([]))
    file.exec(`DROP VIEW ${quoted(name)}`)
}

/**
 * A database from elsewhere is to bring its rows. Triggers, indexes and rules of its own could delete each new
 * booking, or refuse every sign-in: they are dropped, and the next opening makes the program's own anew.
 */
export function dropForeignObjects(file: SqliteConnection): void {
  const own = new Set(programStatements().map(statement => statement.replace(' IF NOT EXISTS', '')))
  const objects = file
    .prepare("SELECT type, name, sql FROM sqlite_master WHERE sql IS NOT NULL AND name NOT GLOB 'sqlite_*'")
    .all([]) as { type: string; name: string; sql: string }[]
  for (const { type, name, sql } of objects) {
    const isOwnTable = type === 'table' && contractHasTable(editionContract, name)
    if (own.has(sql) || (isOwnTable && sql.replace(ownWords, '') === '')) continue
    if (isOwnTable) throw new AppError('FOREIGN_TABLE', 'file ini diubah program lain')
    file.exec(`DROP ${type} IF EXISTS ${quoted(name)}`)
  }
  file.exec("DELETE FROM mobile_meta WHERE key = 'contract_tables'")
}

const quoted = (name: SqlValue) => `"${String(name).replaceAll('"', '""')}"`
