import { setCacheNameDetails } from 'workbox-core'
import { addPlugins, createHandlerBoundToURL, type PrecacheEntry, precacheAndRoute } from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import type { TakeOverRequest } from './platform/new-version'
import { LAUNCH_MARK, type PushData, type PushNews } from './shared/push-messages'

/*
 * Keeps the whole program on the phone. A new version waits until all tabs of the old one were closed, or until the
 * page asks it to take over. It can't open the books: what needs them is handed to the page.
 */

declare const self: ServiceWorkerGlobalScope & { __WB_MANIFEST: PrecacheEntry[] }

/**
 * All but pages and pictures with their hashes. While a new version is uploaded, a host can give half a script, or its
 * page in the place of one that isn't there yet. That ends the installation: the old version goes on, and the next
 * visit tries again.
 */
const files: PrecacheEntry[] = self.__WB_MANIFEST
// Not where earlier versions kept theirs: they took what they got, and a file that is there is never fetched anew.
setCacheNameDetails({ precache: 'checked-files' })
self.addEventListener('activate', event =>
  event.waitUntil(caches.delete(`workbox-precache-v2-${self.registration.scope}`)),
)
addPlugins([
  {
    // What the browser has kept of such an answer must not stand in the way for good.
    requestWillFetch: async ({ request }) => new Request(request, { cache: 'no-cache' }),
    cacheWillUpdate: async ({ request, response }) =>
      response.ok && (!request.url.endsWith('.html') || (await isOfThisVersion(response))) ? response : null,
  },
])
precacheAndRoute(files)
// The program's own address with any query; other pages of the site are none of its business.
const ownAddress = new RegExp(`^${new URL('.', self.location.href).pathname.replace(/\W/g, '\\$&')}(\\?|$)`)
registerRoute(new NavigationRoute(createHandlerBoundToURL('index.html'), { allowlist: [ownAddress] }))

// Already on the first visit, what is loaded late must come without a network.
self.addEventListener('activate', event => event.waitUntil(self.clients.claim()))

self.addEventListener('message', ({ data, ports }) => {
  const { takeOverAs } = data as Partial<TakeOverRequest>
  if (takeOverAs === undefined) return
  const isNewEnough = Number(import.meta.env.VITE_BUILD_NUMBER) >= takeOverAs
  if (isNewEnough) self.skipWaiting()
  ports[0].postMessage(isNewEnough)
})

/**
 * A host can also give this file beside the page of the version before. Kept, that page would stay empty for good, as
 * its scripts are gone. A page has no hash, as hosts add to theirs.
 */
async function isOfThisVersion(page: Response): Promise<boolean> {
  const addressOf = (name: string) => new URL(name, self.location.href).href
  const named = (await page.clone().text()).matchAll(/<script\b[^>]*?\ssrc=["']?([^"'\s>]+)/g)
  // Our own script has another name in each build.
  const scripts = [...named].map(([, name]) => addressOf(name))
  return files.some(({ url }) => url.startsWith('assets/') && scripts.includes(addressOf(url)))
}

self.addEventListener('push', event => event.waitUntil(deliver(event.data?.json() ?? {})))

/** A page in view acts on a message by itself while somebody is signed in; else the phone shows it. */
async function deliver({
  title,
  body,
  data = {},
}: {
  title?: string
  body?: string
  data?: PushData
}): Promise<void> {
  const page = (await openPages()).find(({ visibilityState }) => visibilityState === 'visible')
  if (!page || !(await actsOn(page, data)))
    await self.registration.showNotification(title ?? 'Lumeka Vivov', { body, data, icon: 'icon-192.png' })
}

/** A page that hangs, or has just been left, gives no answer. */
const actsOn = (page: Client, push: PushData): Promise<boolean> =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = ({ data }) => resolve(data)
    setTimeout(() => resolve(false), 1000)
    page.postMessage({ push, wasOpened: false } satisfies PushNews, [port2])
  })

self.addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(openWith(event.notification.data))
})

async function openWith(push: PushData): Promise<void> {
  const [page] = await openPages()
  page?.postMessage({ push, wasOpened: true } satisfies PushNews)
  await (page?.focus() ??
    self.clients.openWindow(`./${LAUNCH_MARK}${encodeURIComponent(JSON.stringify(push))}`))
}

const openPages = () => self.clients.matchAll({ type: 'window' })
