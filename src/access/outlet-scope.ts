import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { findDefaultLocationId } from '../core/device-location'
import { userLocationScope } from '../core/service-context'
import { AppError } from '../shared/errors'

/** The locations whose documents an officer may see, or nothing for all of them. */
export function restrictedLocationIds(db: AppDatabase, userId: string): string[] | undefined {
  const scope = userLocationScope(db, userId)
  if (!scope) return undefined
  const live = queryAll<{ id: string }>(db, 'SELECT id FROM locations WHERE deleted_at IS NULL')
  return live.every(({ id }) => scope.includes(id)) ? undefined : scope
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
