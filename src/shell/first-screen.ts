import type { AppEnv } from '../app/environment'
import { needsBranchChoice } from '../core/device-location'
import { isJoining } from '../core/sync-settings'
import { hasBusinessProfile } from '../group/business-profile'
import { updateState } from '../maintenance/update/controller'

export type FirstScreen = 'update' | 'welcome' | 'branch' | 'signIn' | 'home'

/** What stands below everything else, worked out anew whenever data or the signed-in officer change. */
export function firstScreen(env: AppEnv): FirstScreen {
  const { db, session } = env
  if (updateState(env).blocked) return 'update'
  // While the books still arrive from another phone there may be a profile, but not yet its officers.
  if (!hasBusinessProfile(db) || isJoining(db)) return 'welcome'
  if (needsBranchChoice(db)) return 'branch'
  return session ? 'home' : 'signIn'
}
