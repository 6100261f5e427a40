/*
 * Adds the rights that the edition's configuration lists for collectors to the stored roles of
 * that kind. Rights already held stay, and a second run changes nothing.
 */
import { editionConfig } from '../core/config'
import { type AppDatabase, execute, queryAll } from '../core/database'
import { nowIso } from '../core/time'

/** Collectors take money here, for which the role's preset alone gives no right. */
export function topUpCollectorRolePermissions(db: AppDatabase): void {
  const { role, permissions } = editionConfig.collector
  const rows = queryAll<{ id: string; permissions_json: string }>(
    db,
    'SELECT id, permissions_json FROM roles WHERE system_role = ? AND deleted_at IS NULL',
    [role],
  )
  // With `a` held and `a`, `b` configured, `b` is missing and the role ends up with `a`, `b`.
  for (const { id, permissions_json } of rows) {
    const held: string[] = JSON.parse(permissions_json)
    const missing = permissions.filter(key => !held.includes(key))
    // Skipping complete roles keeps their version and update time from moving without a change.
    if (missing.length === 0) continue
    execute(db, 'UPDATE roles SET permissions_json = ?, updated_at = ?, version = version + 1 WHERE id = ?', [
      JSON.stringify([...held, ...missing]),
      nowIso(),
      id,
    ])
  }
}
