/** The service worker takes over if it is this build or a later one, and answers whether it does. */
export interface TakeOverRequest {
  takeOverAs: number
}

const TAKE_OVER_LIMIT_MS = 30_000

/**
 * Has the browser fetch the site's present version, and lets that take over: the next load of the page runs it.
 * Answers whether it did. The site may be out of reach, or not have the version that its feed announced.
 */
export async function installNewVersion(versionCode: number): Promise<boolean> {
  const registration = await navigator.serviceWorker?.getRegistration()
  if (!registration) return navigator.onLine // nothing is kept: the site's version comes with the next load
  await registration.update().catch(() => {}) // without a network it may be waiting already
  if (registration.installing) await untilState(registration.installing, state => state !== 'installing')
  const newest = registration.waiting ?? registration.active
  if (!newest) return false
  const tooLate = new Promise<false>(resolve => setTimeout(resolve, TAKE_OVER_LIMIT_MS, false))
  return Promise.race([takeOver(newest, versionCode), tooLate])
}

async function takeOver(worker: ServiceWorker, versionCode: number): Promise<boolean> {
  const { port1, port2 } = new MessageChannel()
  const agrees = await new Promise(resolve => {
    port1.onmessage = ({ data }) => resolve(data)
    worker.postMessage({ takeOverAs: versionCode } satisfies TakeOverRequest, [port2])
  })
  if (agrees) await untilState(worker, state => state === 'activated' || state === 'redundant')
  return agrees === true && worker.state === 'activated'
}

async function untilState(worker: ServiceWorker, isReached: (state: ServiceWorkerState) => boolean) {
  while (!isReached(worker.state))
    await new Promise(resolve => worker.addEventListener('statechange', resolve, { once: true }))
}
