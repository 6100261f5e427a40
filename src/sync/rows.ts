/*
 * Looks up a table's contract by name and reads its current row by sync key, ready to travel.
 */
import type { AppDatabase } from '../core/database'
import { queryOne } from '../core/database'
import { type ContractTable, contractTables, editionContract } from '../core/schema/contract'
import type { TravellingRow } from './protocol'

/** Only a name from this list ever reaches a statement. */
export const syncedTables = new Map<string, ContractTable>(
  contractTables(editionContract).map(table => [table.name, table]),
)

export function outgoingRow(db: AppDatabase, tableName: string, id: string): TravellingRow | null {
  // An unlisted name gives undefined here, so the next line throws before any query runs.
  const table = syncedTables.get(tableName)!
  // No row found becomes null, which in a `Change` means deleted.
  return queryOne(db, `SELECT * FROM "${table.name}" WHERE "${table.syncKey}" = ?`, [id]) ?? null
}
