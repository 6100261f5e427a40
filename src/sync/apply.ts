/*
 * Writes pulled rows into the synchronised tables inside one `withoutOutbox` call and tallies the
 * outcome in `pulled`.
 */
import { type AppDatabase, execute, sqlPlaceholders } from '../core/database'
import { contractRow } from '../core/schema/contract'
import { withoutOutbox } from '../core/sync-settings'
import type { PulledChange } from './protocol'
import type { Pulled } from './pull'
import { syncedTables } from './rows'

export function applyChanges(db: AppDatabase, changes: PulledChange[], pulled: Pulled): void {
  withoutOutbox(db, () => {
    for (const { table: name, id, row } of changes) {
      const table = syncedTables.get(name)
      pulled.changes++
      // A change for an unknown table, or with an id outside the table's `syncFilter`, is passed
      // over but still counted: 10 changes with 2 such give `changes` 10 and `skipped` 2.
      if (!table || (table.syncFilter && !table.syncFilter.values.includes(id))) {
        pulled.skipped++
        continue
      }
      pulled.tables.add(name)
      if (!row) {
        execute(db, `DELETE FROM "${table.name}" WHERE "${table.syncKey}" = ?`, [id])
        continue
      }
      // The key comes last in the spread, so `id` wins over whatever key the row itself carries.
      const values = { ...contractRow(name, row), [table.syncKey]: id }
      const columns = Object.keys(values).map(column => `"${column}"`)
      execute(
        db,
        `INSERT INTO "${table.name}" (${columns}) VALUES (${sqlPlaceholders(columns)})
         ON CONFLICT ("${table.syncKey}") DO UPDATE SET ${columns.map(column => `${column} = excluded.${column}`)}`,
        Object.values(values),
      )
    }
  })
}
