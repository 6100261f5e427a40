import { buildSettings } from '../shared/build-settings'
import { isJsonObject, parseJsonObject } from '../shared/json'
import { LAUNCH_MARK, type PushNews } from '../shared/push-messages'

/* Web Push. The service worker receives the messages; this is the page's side. */

const isPushAvailable = (): boolean => buildSettings.pushPublicKey !== '' && 'PushManager' in globalThis

let asking: Promise<unknown> | undefined

/** Browsers ask only within a tap. */
export function askForPushPermission(): void {
  if (isPushAvailable() && Notification.permission === 'default') asking = Notification.requestPermission()
}

/** The subscription as text; none while the person doesn't allow notifications, or the browser gets none. */
export async function currentPushToken(): Promise<string | undefined> {
  try {
    await asking
    if (!isPushAvailable() || Notification.permission !== 'granted') return undefined
    const { pushManager } = await navigator.serviceWorker.ready
    const applicationServerKey = buildSettings.pushPublicKey
    return JSON.stringify(await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey }))
  } catch (error) {
    console.warn(`Push mati: ${error}`)
    return undefined
  }
}

/**
 * Hands over the notification that started the program, if one did, and every message from then on. `take` answers
 * whether somebody learns of it: else the service worker shows a notification.
 */
export function listenToPush(take: (news: PushNews) => boolean): void {
  navigator.serviceWorker?.addEventListener('message', ({ data, ports }) => {
    if (!isJsonObject(data?.push)) return
    const isNoticed = take(data)
    ports[0]?.postMessage(isNoticed)
  })
  if (!location.hash.startsWith(LAUNCH_MARK)) return
  const push = parseJsonObject(new URLSearchParams(location.hash.slice(1)).get('push'))
  history.replaceState(history.state, '', location.pathname + location.search) // a reload must not open it again
  if (isJsonObject(push)) take({ push, wasOpened: true })
}
