/*
 * Answers the bare page's questions in a worker, with little more than SQLite beneath it. A
 * question that carries `importFrom` opens the books; any other lists fifty payments from them. So
 * the books have to be opened before the first list is asked for.
 */
import { loadSqlite, type SqliteConnection } from '../src/platform/sqlite'
import { openStorage } from '../src/platform/storage'
import { MAIN_DATABASE } from '../src/shell/start-up'

const storage = loadSqlite().then(sqlite => openStorage(sqlite))
let books: SqliteConnection

self.onmessage = async ({ data: { ask } }: MessageEvent<{ ask: { id: number; importFrom?: string } }>) => {
  // The key decides, not its value: `importBooks()` sends `importFrom: undefined`, which a message
  // keeps, so the books are opened without a fetch.
  const answer = 'importFrom' in ask ? await importBooks(ask.importFrom) : listPayments()
  self.postMessage({ id: ask.id, answer })
}

/** Without an address it opens those that are there. */
async function importBooks(address?: string): Promise<void> {
  const { importBytes, open } = await storage
  if (address) importBytes(MAIN_DATABASE, new Uint8Array(await (await fetch(address)).arrayBuffer()))
  books = open(MAIN_DATABASE)
}

const listPayments = () =>
  books
    .prepare('SELECT number, amount_idr FROM bill_payments ORDER BY id LIMIT 50')
    .all([])
    .map(({ number, amount_idr }) => `${number} ${amount_idr}`)
