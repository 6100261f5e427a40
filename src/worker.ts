import type { FromWorker, ToWorker } from './app/messages'
import { openReception } from './app/reception'
import { buildAppEnvironment } from './app/start-up'
import { doors } from './doors'
import { openKeyStore } from './platform/key-store'
import { loadSqlite } from './platform/sqlite'
import { openStorage } from './platform/storage'
import { AppIdentity, editionProfileVivov } from './shared/identity'

const send = (message: FromWorker) => self.postMessage(message)

/** Listening comes first: a message that arrives while the storage opens would otherwise be lost. */
const reception = start()
reception.catch(error => send({ stopped: String(error) }))
self.onmessage = async ({ data }: MessageEvent<ToWorker>) => {
  const { answer } = await reception
  if ('ask' in data) await answer(data.ask)
}

async function start() {
  AppIdentity.use(editionProfileVivov)
  const storage = await openStorage(await loadSqlite())
  const env = await buildAppEnvironment({ storage, keys: await openKeyStore() })
  return openReception(env, doors, send, error => console.error(error))
}
