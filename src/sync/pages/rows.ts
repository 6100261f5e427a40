import { type AppDatabase, execute, queryOne, sqlPlaceholders } from '../../core/database'
import { type ContractTable, contractTables, editionContract } from '../../core/schema/contract'
import type { SqlRow } from '../../platform/sqlite'

/** Only names from this list, and their columns, ever reach a statement. */
export const syncedTables = new Map<string, ContractTable>(
  contractTables(editionContract).map(table => [table.name, table]),
)

/** The FROM of a statement over all rows of the table that travel. */
export function travellingRows({ name, syncFilter }: ContractTable): string {
  const values = syncFilter?.values.map(value => `'${value}'`)
  return syncFilter ? `"${name}" WHERE "${syncFilter.column}" IN (${values})` : `"${name}"`
}

export const findRow = (db: AppDatabase, table: ContractTable, id: string): SqlRow | undefined =>
  queryOne(db, `SELECT * FROM "${table.name}" WHERE "${table.syncKey}" = ?`, [id])

export const deleteRow = (db: AppDatabase, table: ContractTable, id: string): void =>
  execute(db, `DELETE FROM "${table.name}" WHERE "${table.syncKey}" = ?`, [id])

/** Nearly every row has all its columns, and a join writes hundreds of thousands. */
const wholeRowStatements = new Map<ContractTable, string>()

/**
 * Writes a row whose columns stand in the table's order. Never with REPLACE: the row would lose its place among
 * the others, stock would count twice, and the kept balances wouldn't notice.
 */
export function upsertRow(db: AppDatabase, table: ContractTable, row: SqlRow): void {
  const values = Object.values(row)
  const isWhole = values.length === table.columns.length
  const sql = (isWhole && wholeRowStatements.get(table)) || upsertStatement(table, Object.keys(row))
  if (isWhole) wholeRowStatements.set(table, sql)
  execute(db, sql, values)
}

function upsertStatement({ name, syncKey }: ContractTable, columns: string[]): string {
  const names = columns.map(column => `"${column}"`)
  return `INSERT INTO "${name}" (${names}) VALUES (${sqlPlaceholders(names)})
    ON CONFLICT ("${syncKey}") DO UPDATE SET ${names.map(column => `${column} = excluded.${column}`)}`
}

/** Whether this phone has a change of the row that the server hasn't got. */
export const isWaiting = (db: AppDatabase, table: string, id: string): boolean =>
  queryOne(db, 'SELECT 1 FROM sync_outbox WHERE table_name = ? AND row_id = ? LIMIT 1', [table, id]) !==
  undefined

export const dropFromOutbox = (db: AppDatabase, table: string, id: string): void =>
  execute(db, 'DELETE FROM sync_outbox WHERE table_name = ? AND row_id = ?', [table, id])
