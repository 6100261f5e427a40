import { type AppDatabase, queryOne } from '../core/database'

type SortedTable = 'vivov_funds' | 'vivov_member_classes' | 'vivov_fee_catalog'

/** The place of a new row: behind all that the location ever had. */
export const nextSort = (db: AppDatabase, table: SortedTable, locationId: string): number =>
  queryOne<{ sort: number }>(
    db,
    `SELECT coalesce(max(sort) + 1, 0) AS sort FROM ${table} WHERE location_id = ?`,
    [locationId],
  )!.sort
