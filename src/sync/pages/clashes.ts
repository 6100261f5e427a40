import type { SyncService } from '../../app/sync-service'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, execute, queryOne } from '../../core/database'
import type { ContractTable } from '../../core/schema/contract'
import { setSyncFlag } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import type { SqlRow } from '../../platform/sqlite'

/* Two phones that are offline can give one code, name or number to two rows. */

/** The column that must be unique, and the one within which it must. */
const uniqueColumns = {
  vivov_members: ['code', 'location_id'],
  users: ['username'],
  shifts: ['number'],
  refunds: ['number'],
  expenses: ['number'],
} as const

type ClashingTable = keyof typeof uniqueColumns

export interface Rival {
  table: ClashingTable
  id: string
}

/** This phone's row that holds what the given one needs. */
export function findRival(db: AppDatabase, { name }: ContractTable, row: SqlRow): Rival | undefined {
  if (!Object.hasOwn(uniqueColumns, name)) return undefined
  const table = name as ClashingTable
  const columns: readonly string[] = uniqueColumns[table]
  const rival = queryOne<{ id: string }>(
    db,
    `SELECT id FROM ${table} WHERE id <> ? AND ${columns.map(column => `${column} = ?`).join(' AND ')}`,
    [row.id, ...columns.map(column => row[column] ?? null)],
  )
  return rival && { table, id: rival.id }
}

/** For a row that is about to be written anew: two rows that swapped their codes would block each other. */
export const stepAside = (db: AppDatabase, { table, id }: Rival): void =>
  execute(db, `UPDATE ${table} SET ${uniqueColumns[table][0]} = id WHERE id = ?`, [id])

export const giveWay = ({ db, rules }: SyncService, rival: Rival): void =>
  asOwnChange(db, () => {
    if (rival.table === 'vivov_members') rules.recodeMember(db, rival.id)
    else countUp(db, rival)
  })

/** In the middle of a page, but an ordinary change: the other phones must hear of it. */
export function asOwnChange(db: AppDatabase, change: () => void): void {
  setSyncFlag(db, 'applying', '0')
  change()
  setSyncFlag(db, 'applying', '1')
}

function countUp(db: AppDatabase, { table, id }: Rival): void {
  const [column] = uniqueColumns[table]
  const row = queryOne(db, `SELECT * FROM ${table} WHERE id = ?`, [id])!
  let count = 2
  while (queryOne(db, `SELECT 1 FROM ${table} WHERE ${column} = ?`, [`${row[column]}-${count}`])) count++
  const value = `${row[column]}-${count}`
  execute(db, `UPDATE ${table} SET ${column} = ? WHERE id = ?`, [value, id])
  if ('updated_at' in row) execute(db, `UPDATE ${table} SET updated_at = ? WHERE id = ?`, [nowIso(), id])
  insertAuditLog(db, undefined, 'UPDATE', table, {
    entityId: id,
    before: { [column]: row[column] },
    after: { [column]: value },
    note: 'Sudah dipakai di HP lain',
  })
}
