import { type AppDatabase, execute, queryAll, queryOne } from '../../core/database'
import { type ContractTable, contractRow } from '../../core/schema/contract'
import { withoutOutbox } from '../../core/sync-settings'
import type { TravellingRow } from '../protocol'
import { findRow, syncedTables, upsertRow } from './rows'

/*
 * Phones of one group don't all have the same version of the program. What this one has no place for is kept beside
 * the tables, so that nothing is lost when it pushes the row again.
 */

interface Extras {
  /** The columns that the table lacks. */
  columns?: TravellingRow
  /** The row itself, while it can't be written. */
  held?: TravellingRow
}

export const hasAnyExtras = (db: AppDatabase): boolean =>
  queryOne(db, 'SELECT 1 FROM sync_row_extras LIMIT 1') !== undefined

export function saveExtras(db: AppDatabase, table: string, id: string, extras: Extras): void {
  if (!extras.columns && !extras.held) {
    execute(db, 'DELETE FROM sync_row_extras WHERE table_name = ? AND row_id = ?', [table, id])
    return
  }
  execute(
    db,
    `INSERT INTO sync_row_extras (table_name, row_id, data_json) VALUES (?, ?, ?)
     ON CONFLICT DO UPDATE SET data_json = excluded.data_json`,
    [table, id, JSON.stringify(extras)],
  )
}

export function unknownColumns(table: ContractTable, row: TravellingRow): TravellingRow | undefined {
  const unknown = Object.entries(row).filter(([name]) => !table.columns.some(column => column.name === name))
  return unknown.length > 0 ? Object.fromEntries(unknown) : undefined
}

/** The row as it is now, with the columns that only other phones know. */
export function outgoingRow(db: AppDatabase, tableName: string, id: string): TravellingRow | null {
  const row = findRow(db, syncedTables.get(tableName)!, id)
  const [extras] = listExtras(db, 'table_name = ? AND row_id = ?', [tableName, id])
  return row ? { ...extras?.columns, ...row } : null
}

export const listHeldRows = (db: AppDatabase) => listExtras(db, "data_json ->> 'held' IS NOT NULL")

/** What this phone has pushed is newer than a version of the row that it couldn't write. */
export const forgetHeldRowsUpTo = (db: AppDatabase, outboxId: number): void =>
  execute(
    db,
    `UPDATE sync_row_extras SET data_json = json_remove(data_json, '$.held')
     WHERE json_valid(data_json) AND data_json ->> 'held' IS NOT NULL
     AND (table_name, row_id) IN (SELECT table_name, row_id FROM sync_outbox WHERE id <= ?)`,
    [outboxId],
  )

/** At the start: an update of the program may have brought the columns. */
export function adoptExtraColumns(db: AppDatabase): void {
  const adoptable = listExtras(db, "data_json ->> 'held' IS NULL").filter(({ table, columns = {} }) =>
    table.columns.some(({ name }) => Object.hasOwn(columns, name)),
  )
  if (adoptable.length === 0) return
  withoutOutbox(db, () => {
    for (const { table, id, columns = {} } of adoptable) {
      const row = findRow(db, table, id)
      if (row) upsertRow(db, table, { ...row, ...withoutNulls(contractRow(table.name, columns)) })
      saveExtras(db, table.name, id, { columns: unknownColumns(table, columns) })
    }
  })
}

/** A new column may refuse them, and holds its default already. */
const withoutNulls = <V>(row: Record<string, V>) =>
  Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null))

/** A text that can't be read is passed over: it must stop neither the start nor a run. */
const listExtras = (db: AppDatabase, condition: string, values?: string[]) =>
  queryAll<{ table_name: string; row_id: string; data_json: string }>(
    db,
    `SELECT * FROM sync_row_extras WHERE json_valid(data_json) AND ${condition}`,
    values,
  ).flatMap(({ table_name, row_id: id, data_json }) => {
    const table = syncedTables.get(table_name)
    return table ? { table, id, ...(JSON.parse(data_json) as Extras) } : []
  })
