import { type AppDatabase, queryOne } from '../core/database'
import { hasSeveralStoreLocations, requireStoreLocationId } from '../core/device-location'
import { businessName } from './business-profile'
import { isArisanGroupLocation } from './group-kind'
import { loadDuesSettings } from './settings'

/** What the group is called in messages. */
export const communityShortName = (db: AppDatabase): string =>
  loadDuesSettings(db).shortName?.trim() || businessName(db)

/** Under the group's name on papers. */
export function businessAddressLine(db: AppDatabase): string {
  const { address, area } = loadDuesSettings(db)
  return [address, area].filter(part => part?.trim()).join(', ')
}

/** At the top of the home: the group, and with several places also the one for which this phone works. */
export function homeTitle(db: AppDatabase): string {
  const group = businessName(db)
  const sql = 'SELECT name FROM locations WHERE id = ?'
  const here = queryOne<{ name: string }>(db, sql, [requireStoreLocationId(db)])?.name
  if (isArisanGroupLocation(db)) return here || group
  return here && hasSeveralStoreLocations(db) ? `${group} · ${here}` : group
}
