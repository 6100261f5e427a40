import { type AppDatabase, queryOne } from '../core/database'
import { hasSeveralStoreLocations, requireStoreLocationId } from '../core/device-location'
import { businessName } from './business-profile'
import { isArisanGroupLocation } from './group-kind'
import { loadDuesSettings } from './settings'

/** What the group is called on its papers. Its arisan has a name of its own. */
export const groupName = (db: AppDatabase): string =>
  (isArisanGroupLocation(db) && locationName(db)) || businessName(db)

const locationName = (db: AppDatabase): string | undefined =>
  queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [requireStoreLocationId(db)])
    ?.name

/** What it is called in messages. */
export const communityShortName = (db: AppDatabase): string =>
  (!isArisanGroupLocation(db) && loadDuesSettings(db).shortName?.trim()) || groupName(db)

/** Under the group's name on papers. */
export function businessAddressLine(db: AppDatabase): string {
  const { address, area } = loadDuesSettings(db)
  return [address, area].filter(part => part?.trim()).join(', ')
}

/** At the top of the home: the group, and with several places also the one for which this phone works. */
export function homeTitle(db: AppDatabase): string {
  const group = groupName(db)
  if (isArisanGroupLocation(db) || !hasSeveralStoreLocations(db)) return group
  return [group, locationName(db)].filter(Boolean).join(' · ')
}
