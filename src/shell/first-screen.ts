import type { AppEnv } from '../app/environment'
import { needsBranchChoice } from '../core/device-location'
import { isJoining } from '../core/sync-settings'
import { hasBusinessProfile } from '../group/business-profile'

export type FirstScreen = 'welcome' | 'branch' | 'signIn' | 'home'

/** What stands below everything else, worked out anew whenever data or the signed-in officer change. */
export function firstScreen({ db, session }: Pick<AppEnv, 'db' | 'session'>): FirstScreen {
  // While the books still arrive from another phone there may be a profile, but not yet its officers.
  if (!hasBusinessProfile(db) || isJoining(db)) return 'welcome'
  if (needsBranchChoice(db)) return 'branch'
  return session ? 'home' : 'signIn'
}
