import type { AppDatabase } from '../../core/database'
import { loadSyncSettings, waitsInOutbox } from '../../core/sync-settings'
import type { LocationRow } from '../profile'
import { loadPublicProfilePushState, owesChange, USE_SYNC } from './state'

/** LEAVING: taken off the map here, and maybe still on it. NEEDS_SYNC: only synchronisation can bring the change there. */
export type MapStanding = 'SHOWN' | 'WAITING' | 'HIDDEN' | 'LEAVING' | 'NEEDS_SYNC'

/**
 * How an outlet stands on the map, as far as this phone can know: by the directory's answer. What travels by
 * synchronisation gets none, and counts as shown once it has left.
 */
export function mapStandingOf(db: AppDatabase, row: LocationRow): MapStanding {
  const isListed = row.public_listed === 1
  const { enabled, lastPullAt } = loadSyncSettings(db)
  if (enabled) {
    if (!isListed) return 'HIDDEN'
    return waitsInOutbox(db, 'locations', row.id) ? 'WAITING' : 'SHOWN'
  }
  const state = loadPublicProfilePushState(db)
  if (state.lastError === USE_SYNC && row.updated_at > (lastPullAt ?? '')) return 'NEEDS_SYNC'
  const answer = state.outlets[row.id]
  if (!isListed) return owesChange(state) || (!state.cloud && answer?.url) ? 'LEAVING' : 'HIDDEN'
  if (state.cloud) return owesChange(state) ? 'WAITING' : 'SHOWN'
  if (answer?.url) return 'SHOWN'
  return answer && !state.due && !state.failedAt ? 'HIDDEN' : 'WAITING'
}
