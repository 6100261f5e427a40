/*
 * Measures how long a new phone takes to receive a whole neighbourhood's books, once with bare
 * inserts and once through `continueJoin`. Rows are read from one prepared set of books, cut into
 * batches of 500 and encoded as server replies before timing starts. Both benches then fill a
 * fresh phone from the same batches, so the difference between them is the cost of the service.
 * Creating and closing the phone is timed in both.
 */
import { bench, describe } from 'vitest'
import { inTransaction, queryAll, sqlPlaceholders } from '../core/database'
import { isJoining, saveSyncSettings, setSyncFlag } from '../core/sync-settings'
import { buildAppEnvironment } from '../shell/start-up'
import { noHost } from '../testing/host'
import { memoryKeyStore } from '../testing/key-store'
import { aNeighbourhood } from '../testing/neighbourhood'
import { temporaryStorage } from '../testing/storage'
import { continueJoin } from './join'
import { syncedTables } from './pages/rows'

// A phone joins 1,000 houses with three years of payments. The pages are ready, but still have to be decoded. The
// first line is SQLite alone: prepared inserts of the same rows, 500 to a transaction.

const { db: books } = await aNeighbourhood()
/**
 * Each row takes the shape of a pulled change, with `was` null because nothing preceded it.
 */
const changes = [...syncedTables.values()].flatMap(({ name: table, syncKey }) =>
  queryAll(books, `SELECT * FROM "${table}"`).map(row => ({ table, id: row[syncKey], row, was: null })),
)
const last = changes.length
/**
 * Rounding up keeps the remainder: 1,001 rows make 3 batches of 500, 500 and 1.
 */
const batches = Array.from({ length: Math.ceil(last / 500) }, (_, page) =>
  changes.slice(page * 500, page * 500 + 500),
)
/**
 * `cursor` is the number of rows delivered so far. With 1,001 rows the pages carry 500, 1,000 and
 * 1,001, and the last one equals `last`.
 */
const pages = batches.map((batch, page) =>
  Buffer.from(JSON.stringify({ cursor: page * 500 + batch.length, last, changes: batch })),
)

const aNewPhone = async () =>
  buildAppEnvironment({ storage: await temporaryStorage(), keys: memoryKeyStore() }, noHost)

describe(`joining ${last} rows`, () => {
  // One run without warm-up, as each run fills a whole database. `throws` makes an error fail the
  // bench instead of being passed over.
  const once = { warmupIterations: 0, warmupTime: 0, iterations: 1, time: 0, throws: true }
  bench(
    'SQLite',
    async () => {
      const { db, storage } = await aNewPhone()
      // Prepared once per table and reused for all batches. The statements name no columns, so the
      // values must come in table order, which `SELECT *` gives.
      const inserts = new Map(
        [...syncedTables.values()].map(({ name, columns }) => [
          name,
          db.connection.prepare(`INSERT INTO "${name}" VALUES (${sqlPlaceholders(columns)})`),
        ]),
      )
      for (const batch of batches) {
        inTransaction(db, () => {
          for (const { table, row } of batch) inserts.get(table)!.run(Object.values(row))
        })
      }
      await storage.close()
    },
    once,
  )
  bench(
    'service',
    async () => {
      const { db, storage, apiAccess, syncService } = await aNewPhone()
      // Picks the page by the number after the first "=" in the address: a cursor of 1000 gives
      // `pages[2]`, the third.
      const send = async (address: string) => new Response(pages[Number(address.split('=')[1]) / 500])
      Object.assign(apiAccess, { baseAddress: 'ready', client: { send, timeoutMs: 1000 } })
      apiAccess.credential.record = { token: 't' }
      // With a device code present `fetchBooks` skips `registerDevice`, a call this client has no
      // reply for.
      saveSyncSettings(db, { enabled: true, deviceCode: 'A2' })
      // Without the joining flag `fetchBooks` returns at once and the bench would time nothing.
      for (const flag of ['enabled', 'joining'] as const) setSyncFlag(db, flag, '1')
      let notices = 0
      syncService.onProgress = () => notices++
      await continueJoin(syncService)
      // `continueJoin` doesn't reject when fetching fails, so success has to be checked here: the
      // flag must be cleared and at least one notice must have come per page.
      if (isJoining(db) || notices < pages.length) throw new Error('the join did not go through its pages')
      await storage.close()
    },
    once,
  )
})
