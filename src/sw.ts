import { createHandlerBoundToURL, type PrecacheEntry, precacheAndRoute } from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import type { TakeOverRequest } from './platform/new-version'

/*
 * Keeps the whole program on the phone. A new version waits until all tabs of the old one were closed, or until the
 * page asks it to take over. It can't open the books: what needs them is handed to the page.
 */

declare const self: ServiceWorkerGlobalScope & { __WB_MANIFEST: PrecacheEntry[] }

precacheAndRoute(self.__WB_MANIFEST)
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
