/*
 * Lists the locations that aren't deleted, mapped from database rows to plain objects with real
 * booleans. Callers may narrow the list to active ones or to stores.
 */
import { type AppDatabase, queryAll } from '../core/database'
import type { Row } from '../core/schema/rows'

export interface StoreLocation {
  id: string
  name: string
  code: string | null
  address: string | null
  active: boolean
  isDefault: boolean
}

/** The default location first, then the active ones. */
export function listLocations(
  db: AppDatabase,
  { activeOnly = false, storeOnly = false } = {},
): StoreLocation[] {
  const conditions = ['deleted_at IS NULL']
  // Without this option closed locations are listed too, marked by `active`.
  if (activeOnly) conditions.push('active = 1')
  if (storeOnly) conditions.push("type = 'STORE'")
  // The comparisons yield 1 or 0, so `DESC` puts matches first. The default location leads even
  // when inactive; names are sorted regardless of case.
  return queryAll<Row<'locations'>>(
    db,
    `SELECT * FROM locations WHERE ${conditions.join(' AND ')} ORDER BY is_default = 1 DESC, active = 1 DESC, lower(name)`,
  ).map(storeLocationFromRow)
}

const storeLocationFromRow = (row: Row<'locations'>): StoreLocation => ({
  id: row.id,
  name: row.name,
  code: row.code,
  address: row.address,
  active: row.active === 1,
  isDefault: row.is_default === 1,
})
