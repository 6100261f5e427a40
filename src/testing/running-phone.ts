import { onTestFinished } from 'vitest'
import { runProgram } from '../shell/run-program'
import { buildAppEnvironment, MAIN_DATABASE } from '../shell/start-up'
import { memoryKeyStore } from './key-store'
import { temporaryStorage } from './storage'

/**
 * A phone whose environment may be replaced, as in the worker; without jobs. A storage of that name is opened
 * again as it was left.
 */
export async function aRunningPhone({ books, name }: { books?: Uint8Array; name?: string } = {}) {
  const storage = await temporaryStorage(name)
  onTestFinished(() => storage.close())
  if (books) storage.importBytes(MAIN_DATABASE, books)
  const keys = memoryKeyStore()
  const running = runProgram({
    openEnvironment: host => buildAppEnvironment({ storage, keys }, host),
    doors: {},
    jobs: [],
    send() {},
  })
  return {
    storage,
    currentEnv: async () => (await running()).env,
    setInView: async (isInView: boolean) => (await running()).setInView(isInView),
  }
}
