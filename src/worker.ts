import type { ToWorker } from './app/messages'
import { doors } from './doors'
import { openKeyStore } from './platform/key-store'
import { loadSqlite } from './platform/sqlite'
import { openStorage } from './platform/storage'
import { showThatWorkerLives } from './platform/worker-life'
import { AppIdentity, editionProfileVivov } from './shared/identity'
import { jobs } from './shell/jobs'
import { runProgram } from './shell/run-program'
import { buildAppEnvironment } from './shell/start-up'

showThatWorkerLives()
AppIdentity.use(editionProfileVivov)

// Nothing is awaited up here: a message that arrives while the storage opens would be lost.
const keys = openKeyStore()
const storage = loadSqlite().then(openStorage)
const running = runProgram({
  openEnvironment: async host => buildAppEnvironment({ storage: await storage, keys: await keys }, host),
  doors,
  jobs,
  send: message => self.postMessage(message),
})

self.onmessage = async ({ data }: MessageEvent<ToWorker>) => {
  const { reception, setInView } = await running()
  if ('ask' in data) await reception.answer(data.ask)
  else if ('fault' in data) reception.recordPageFault(data.fault)
  else setInView(data.inView)
}

/** Where the books didn't open there is no error log, and the page has been told. */
const recordUncaught = (error: unknown) =>
  running().then(({ reception }) => reception.recordFault(error, 'uncaught'), console.error)

self.addEventListener('unhandledrejection', ({ reason }) => recordUncaught(reason))
self.addEventListener('error', ({ error, message }) => recordUncaught(error ?? message))
