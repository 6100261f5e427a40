import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { findDefaultLocationId } from '../core/device-location'
import { userLocationScope } from '../core/service-context'
import { arisanGroupLocationId } from '../group/group-kind'
import { AppError } from '../shared/errors'

/** The locations whose documents an officer may see, or nothing for all of them. */
export function restrictedLocationIds(db: AppDatabase, userId: string): string[] | undefined {
  const outlets = userLocationScope(db, userId)
  if (!outlets) return undefined
  const scope = withArisanGroup(db, outlets)
  const live = queryAll<{ id: string }>(db, 'SELECT id FROM locations WHERE deleted_at IS NULL')
  return live.every(({ id }) => scope.includes(id)) ? undefined : scope
}

/** The arisan group has no phones of its own: the main outlet's officers take its money, and must be able to correct it. */
function withArisanGroup(db: AppDatabase, outlets: string[]): string[] {
  const arisan = arisanGroupLocationId(db)
  return arisan && outlets.includes(findDefaultLocationId(db) ?? '') ? [...outlets, arisan] : outlets
}

/** A document without a location belongs to the default one. */
export function userCanAccessLocation(
  db: AppDatabase,
  userId: string,
  locationId: string | null | undefined,
): boolean {
  const restricted = restrictedLocationIds(db, userId)
  return !restricted || restricted.includes(locationId ?? findDefaultLocationId(db) ?? '')
}

export function ensureDocumentInUserScope(
  db: AppDatabase,
  userId: string,
  locationId: string | null | undefined,
): void {
  if (userCanAccessLocation(db, userId, locationId)) return
  const location = queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [
    locationId ?? findDefaultLocationId(db) ?? '',
  ])
  throw new AppError(
    'OTHER_OUTLET',
    `Dokumen ini milik outlet ${location?.name ?? 'lain'} — di luar akses Anda`,
  )
}
