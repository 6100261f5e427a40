/*
 * Small helpers for tests that need a second outlet or a role's id, working straight on the
 * database without permission checks.
 */
import { type AppDatabase, insertRow, queryOne } from '../core/database'
import { newId } from '../core/ids'
import { nowIso } from '../core/time'
import type { SystemRole } from '../shared/labels/access'

/** Another outlet of the group; answers its id. */
export function addLocation(db: AppDatabase, name: string): string {
  const id = newId()
  insertRow(db, 'locations', { id, name, created_at: nowIso(), updated_at: nowIso() })
  return id
}

/**
 * Throws when no role has this system role.
 */
export const roleIdOf = (db: AppDatabase, role: SystemRole): string =>
  queryOne<{ id: string }>(db, 'SELECT id FROM roles WHERE system_role = ?', [role])!.id
