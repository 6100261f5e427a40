import type { AppDatabase } from '../../core/database'
import { syncEnabled, waitsInOutbox } from '../../core/sync-settings'
import { loadPublicProfilePushState } from './state'

/**
 * How a listed outlet stands on the map, as far as this phone can know: by the directory's answer. What travels by
 * synchronisation gets none, and counts as shown once it has left.
 */
export function mapStandingOf(db: AppDatabase, locationId: string): 'SHOWN' | 'WAITING' | 'HIDDEN' {
  if (syncEnabled(db)) return waitsInOutbox(db, 'locations', locationId) ? 'WAITING' : 'SHOWN'
  const { cloud, due, failedAt, outlets } = loadPublicProfilePushState(db)
  if (cloud) return due ? 'WAITING' : 'SHOWN'
  const answer = outlets[locationId]
  if (answer?.url) return 'SHOWN'
  return answer && !due && !failedAt ? 'HIDDEN' : 'WAITING'
}
