/*
 * Gathers the sync actions and status for the screens, each wrapped as `read.open` or
 * `write.open`. Actions that change the group or switch sync on go through `thenRun`, which starts
 * a sync once they succeed. Joining has its own pair: `join` starts it and `joinProgress` tells
 * how far it is.
 */
import { read, write } from '../app/door'
import { type AppEnv, requireServiceContext } from '../app/environment'
import { findBarrier, needsJoinCode } from '../core/barriers'
import { hasPermission } from '../core/service-context'
import { isJoining, loadSyncSettings } from '../core/sync-settings'
import { beginJoin, cancelJoin, continueJoin } from './join'
import { syncAfresh, syncStatus } from './run'
import { createJoinCode, rejoinGroup, startNewGroup, switchSyncOff, switchSyncOn } from './switch'

/** The first run can take minutes: the screen shows how it goes, and nobody waits for it. */
const thenRun =
  <Args extends unknown[]>(action: (env: AppEnv, ...args: Args) => Promise<void>) =>
  async (env: AppEnv, ...args: Args) => {
    // Awaited, so a failure reaches the caller and no sync is started after it.
    await action(env, ...args)
    void syncAfresh(env.syncService)
  }

/** One set of books on several phones. */
export const sync = {
  status: read.open(env => ({
    canManage: hasPermission(requireServiceContext(env), 'sync.manage'),
    barrier: findBarrier(env.apiAccess, 'server', env.session),
    needsCode: needsJoinCode(env.apiAccess),
    ...syncStatus(env.syncService),
  })),
  now: write.open(env => {
    // Called for its check alone: it stands before the sync so that a throw keeps the run from
    // starting.
    requireServiceContext(env)
    return syncAfresh(env.syncService)
  }),
  switchOn: write.open(thenRun(switchSyncOn)),
  switchOff: write.open(switchSyncOff),
  joinCode: write.open(createJoinCode),
  rejoin: write.open(thenRun(rejoinGroup)),
  startNewGroup: write.open(thenRun(startNewGroup)),

  // On a phone without a group, where nobody can be signed in.
  joinProgress: read.open(({ db, apiAccess, syncService, session }) => {
    // `beginJoin` sets the cursor to 0 and `cancelJoin` sets `lastInLog` to 0, so neither number
    // carries over from an abandoned join.
    const { cursor, lastError } = loadSyncSettings(db)
    return {
      barrier: findBarrier(apiAccess, 'server', session),
      joining: isJoining(db),
      cursor,
      last: syncService.lastInLog,
      lastError,
    }
  }),
  join: write.open(async ({ syncService }, code: string) => {
    // Awaited, so a wrong code is reported to whoever typed it. The fetching that follows isn't;
    // its failures show up as `lastError` in `joinProgress`.
    await beginJoin(syncService, code)
    void continueJoin(syncService)
  }),
  cancelJoin: write.open(env => cancelJoin(env.syncService)),
}
