import type { AppEnv } from '../app/environment'
import { needsBranchChoice } from '../core/device-location'
import { holdsGroup } from '../group/business-profile'
import { updateState } from '../maintenance/update/controller'

export type FirstScreen = 'update' | 'welcome' | 'branch' | 'signIn' | 'home'

/** What stands below everything else, worked out anew whenever data or the signed-in officer change. */
export function firstScreen(env: AppEnv): FirstScreen {
  const { db, session } = env
  if (updateState(env).blocked) return 'update'
  if (!holdsGroup(db)) return 'welcome'
  if (needsBranchChoice(db)) return 'branch'
  return session ? 'home' : 'signIn'
}
