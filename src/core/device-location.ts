import { AppError } from '../shared/errors'
import { type AppDatabase, queryOne } from './database'
import { getSetting } from './settings'
import { loadSyncSettings } from './sync-settings'

/** The location a person switched to until signing out: the group's own or that of its arisan. */
const managedOutlet = new WeakMap<AppDatabase, string>()

export const setManagedOutlet = (db: AppDatabase, locationId: string): void => {
  managedOutlet.set(db, locationId)
}

export const managedOutletId = (db: AppDatabase): string | undefined => managedOutlet.get(db)

export const clearDeviceLocationCache = (db: AppDatabase): void => {
  managedOutlet.delete(db)
}

/** Answers a question in a location's own books, whichever are open; without one, in those of the phone's location. */
export function inBooksOf<Answer>(db: AppDatabase, locationId: string | null, ask: () => Answer): Answer {
  const open = managedOutlet.get(db)
  const use = (id: string | null | undefined) => (id ? managedOutlet.set(db, id) : managedOutlet.delete(db))
  use(locationId)
  try {
    return ask()
  } finally {
    use(open)
  }
}

/** The location chosen for this phone, if one was. */
export function resolveDeviceLocationId(db: AppDatabase): string | undefined {
  const managed = managedOutlet.get(db)
  return managed && isUsable(db, managed) ? managed : storedLocationId(db)
}

function storedLocationId(db: AppDatabase): string | undefined {
  const sync = getSetting<{ enabled?: unknown; locationId?: unknown } | null>(db, 'sync')
  const chosen =
    sync?.enabled === true ? sync : getSetting<{ locationId?: unknown } | null>(db, 'device.location')
  return existingId(db, chosen?.locationId)
}

/** The location this phone works for. */
export const requireStoreLocationId = (db: AppDatabase): string =>
  resolveDeviceLocationId(db) ?? requireFirstLocationId(db)

/** Where officers sign in on this phone, also while one of them has switched to the arisan's books. */
export const requireOwnBranchId = (db: AppDatabase): string =>
  storedLocationId(db) ?? requireFirstLocationId(db)

function requireFirstLocationId(db: AppDatabase): string {
  const id =
    firstId(db, 'SELECT id FROM locations WHERE is_default = 1 AND deleted_at IS NULL LIMIT 1') ??
    firstId(db, 'SELECT id FROM locations WHERE deleted_at IS NULL ORDER BY created_at LIMIT 1')
  if (!id) throw new AppError('SETUP_REQUIRED', 'Lokasi toko belum diatur')
  return id
}

/** This phone's location or nothing, for writers that also work before a group exists. */
export function currentStoreLocationId(db: AppDatabase): string | undefined {
  try {
    return requireStoreLocationId(db)
  } catch (error) {
    if (error instanceof AppError) return undefined
    throw error
  }
}

export const findDefaultLocationId = (db: AppDatabase): string | undefined =>
  firstId(db, 'SELECT id FROM locations WHERE is_default = 1 LIMIT 1')

/** A phone that shares its books must say for which branch it works, when there are several. */
export function needsBranchChoice(db: AppDatabase): boolean {
  const { enabled, branchChosen } = loadSyncSettings(db)
  return enabled === true && branchChosen !== true && hasSeveralStoreLocations(db)
}

/** The arisan of a group has a location of its own, which is no branch to choose. */
export function hasSeveralStoreLocations(db: AppDatabase): boolean {
  const arisan = getSetting<{ arisanGroup?: { id?: unknown } | null } | null>(db, 'vivov')?.arisanGroup?.id
  const row = queryOne<{ n: number }>(
    db,
    "SELECT COUNT(*) AS n FROM locations WHERE deleted_at IS NULL AND active = 1 AND type = 'STORE' AND id <> ?",
    [typeof arisan === 'string' ? arisan : ''],
  )
  return row!.n >= 2
}

const firstId = (db: AppDatabase, sql: string, values?: string[]): string | undefined =>
  queryOne<{ id: string }>(db, sql, values)?.id

const existingId = (db: AppDatabase, id: unknown): string | undefined =>
  typeof id === 'string' && id !== '' ? firstId(db, 'SELECT id FROM locations WHERE id = ?', [id]) : undefined

const isUsable = (db: AppDatabase, id: string): boolean =>
  firstId(
    db,
    'SELECT id FROM locations WHERE id = ? AND active = 1 AND archived_at IS NULL AND deleted_at IS NULL',
    [id],
  ) !== undefined
