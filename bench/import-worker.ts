/*
 * Fetches a database file from the address it is sent and stores it as the main database. The
 * storage is closed before the answer, because the page terminates this worker on hearing it.
 */
import { MAIN_DATABASE } from '../src/app/start-up'
import { loadSqlite } from '../src/platform/sqlite'
import { openStorage } from '../src/platform/storage'

self.onmessage = async ({ data: address }: MessageEvent<string>) => {
  const storage = await openStorage(await loadSqlite())
  storage.importBytes(MAIN_DATABASE, new Uint8Array(await (await fetch(address)).arrayBuffer()))
  await storage.close()
  self.postMessage('imported')
}
