import { renewSession } from '../access/sign-in'
import type { AppEnv } from '../app/environment'
import { isJoining, pendingOutboxCount, syncEnabled } from '../core/sync-settings'
import {
  duesNotificationLevel,
  type NotificationLevel,
  urgentNewsWaits,
} from '../dues/community/announcements/announcements'
import { continueJoin } from '../sync/join'
import { syncAfresh, syncNow } from '../sync/run'

const FIRST_TICK_S = 3
/** Each notice makes every screen ask again, and a first run has a thousand pages. */
const NOTICE_PAUSE_MS = 500

/** A group in which nothing happens asks less often. */
function delaySeconds(level: NotificationLevel, idleTicks: number): number {
  if (level === 'alert') return 5
  return idleTicks < 6 ? 10 : 30
}

interface SyncLoop {
  /** The program has left the view, or is back. */
  setInView(isInView: boolean): void
  /** An action has ended. */
  noticeAction(): void
}

/** Synchronises by itself while the program is in view, and once more when something would stay behind. */
export function startSyncLoop(env: AppEnv, noticeChanges: () => void, ended: AbortSignal): SyncLoop {
  const { db, syncService } = env
  let inView = true
  let idleTicks = 0
  let nextNotice: ReturnType<typeof setTimeout> | undefined
  let timer: ReturnType<typeof setTimeout> | undefined

  function schedule(seconds: number): void {
    clearTimeout(timer)
    if (inView && !ended.aborted) timer = setTimeout(tick, seconds * 1000)
  }

  async function tick(): Promise<void> {
    try {
      if (isJoining(db)) await continueJoin(syncService)
      else if (syncEnabled(db)) {
        const { pending } = await syncNow(syncService)
        idleTicks = syncService.lastPulled > 0 || pending > 0 ? 0 : idleTicks + 1
      }
      schedule(delaySeconds(duesNotificationLevel(db), idleTicks))
    } catch {
      schedule(delaySeconds('quiet', idleTicks)) // the books can't be read, or were closed under the run
    }
  }

  /**
   * Residents look for an emergency at once. And a phone that is put away may sleep for days: what was recorded last
   * leaves before that, also a payment that was held back until nobody could undo it any more.
   */
  function sendWhatCannotWait(): void {
    if (ended.aborted || !syncEnabled(db)) return
    const isUrgent = inView ? urgentNewsWaits(db) : pendingOutboxCount(db) > 0
    if (isUrgent) syncAfresh(syncService).catch(() => {}) // the books were closed under it
  }

  function notice(): void {
    clearTimeout(nextNotice)
    nextNotice = undefined
    if (!ended.aborted) noticeChanges()
  }

  syncService.onProgress = () => {
    if (ended.aborted) return
    renewSession(env) // at each page: listeners wait for a whole run, and a bad line may not let one end
    if (syncService.running) nextNotice ??= setTimeout(notice, NOTICE_PAUSE_MS)
    else notice()
  }
  ended.addEventListener('abort', () => clearTimeout(timer))
  schedule(isJoining(db) ? 0 : FIRST_TICK_S)
  return {
    setInView(isInView) {
      inView = isInView
      idleTicks = 0
      schedule(0)
      if (!inView) sendWhatCannotWait()
    },
    noticeAction: sendWhatCannotWait,
  }
}
