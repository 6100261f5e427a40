import type { FromWorker, ToWorker } from './app/messages'
import { openReception } from './app/reception'
import { doors } from './doors'
import { openKeyStore } from './platform/key-store'
import { loadSqlite } from './platform/sqlite'
import { openStorage } from './platform/storage'
import { showThatWorkerLives } from './platform/worker-life'
import { AppIdentity, editionProfileVivov } from './shared/identity'
import { jobs, startJobs } from './shell/jobs'
import { buildAppEnvironment } from './shell/start-up'

const send = (message: FromWorker) => self.postMessage(message)

// Listening comes first: a message that arrives while the storage opens would otherwise be lost.
const started = start()
started.catch(error => send({ stopped: error instanceof Error ? error.message : String(error) }))

self.onmessage = async ({ data }: MessageEvent<ToWorker>) => {
  const { reception, comeBack } = await started
  if ('ask' in data) await reception.answer(data.ask)
  else if ('fault' in data) reception.recordPageFault(data.fault)
  else comeBack()
}

async function start() {
  showThatWorkerLives()
  AppIdentity.use(editionProfileVivov)
  const keys = openKeyStore()
  const storage = await openStorage(await loadSqlite())
  const env = await buildAppEnvironment({ storage, keys: await keys })
  const reception = openReception(env, doors, send)
  self.addEventListener('unhandledrejection', ({ reason }) => reception.recordFault(reason, 'uncaught'))
  self.addEventListener('error', ({ error, message }) => reception.recordFault(error ?? message, 'uncaught'))
  return { reception, comeBack: startJobs(env, jobs, reception) }
}
