import { listenToPush } from '../platform/push'
import type { PushNews } from '../shared/push-messages'

export { askForPushPermission, currentPushToken } from '../platform/push'

let waiting: PushNews | undefined
let watcher: ((news: PushNews) => void) | undefined

/** A notification that is tapped while nobody is signed in waits; a newer one takes its place. */
export function startPushMessaging(): void {
  listenToPush(news => {
    watcher?.(news)
    if (!watcher && news.wasOpened) waiting = news
    return watcher !== undefined
  })
}

/** For the time of a session; answers what ends it. */
export function watchPushMessages(take: (news: PushNews) => void): () => void {
  watcher = take
  if (waiting) take(waiting)
  waiting = undefined
  return () => {
    watcher = undefined
  }
}
