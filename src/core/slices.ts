import type { AppDatabase } from './database'

const SLICE_MS = 8

/**
 * Takes the steps of long work a few at a time, and lets the worker answer the page in between. It ends early when
 * the books are closed meanwhile.
 */
export async function inSlices(db: AppDatabase, steps: Iterable<unknown>): Promise<void> {
  let since = performance.now()
  for (const _ of steps) {
    if (performance.now() - since < SLICE_MS) continue
    await giveWay()
    if (!db.connection.isOpen()) return
    since = performance.now()
  }
}

/** Behind the questions that wait. A timer would rest 4 ms each time, and a second in the background. */
const giveWay = (): Promise<void> =>
  new Promise(resolve => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })
