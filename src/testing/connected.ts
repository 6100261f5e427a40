import { expect } from 'vitest'
import { loadSessionUser } from '../access/session-user'
import { type AppEnv, requireServiceContext } from '../app/environment'
import { type AppDatabase, queryAll } from '../core/database'
import type { ContractTable } from '../core/schema/contract'
import { loadSyncSettings, pendingOutboxCount } from '../core/sync-settings'
import { beginJoin, continueJoin } from '../sync/join'
import { syncedTables, travellingRows } from '../sync/pages/rows'
import { syncAfresh } from '../sync/run'
import { createJoinCode, switchSyncOn } from '../sync/switch'
import { aPhone, type TestGroup } from './group'
import { createStandIn, type StandIn } from './server/stand-in'

type Phone = { env: AppEnv }

/** Lets a phone reach a stand-in server, a new one unless it is given. No socket is opened. */
export function connect({ env }: Phone, server: StandIn = createStandIn()): StandIn {
  const send: typeof fetch = (address, init) => server.answer(new Request(address, init))
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  return server
}

/**
 * Switches the group's synchronisation on and lets a second phone join, with the owner signed in on both. The two are
 * as good as offline until they come `together`.
 */
export async function twoPhones(a: TestGroup) {
  const server = connect(a)
  await switchSyncOn(a.env)
  await together(a)
  return { a, b: await oneMorePhone(a, server), server }
}

export async function oneMorePhone(a: TestGroup, server: StandIn) {
  const phone = await aPhone()
  connect(phone, server)
  await beginJoin(phone.env.syncService, await createJoinCode(a.env))
  await continueJoin(phone.env.syncService)
  phone.env.session = loadSessionUser(phone.db, a.context.user.id)
  const joined = { ...phone, context: requireServiceContext(phone.env) }
  await together(a, joined)
  return joined
}

/** Runs in turn until nothing waits and nothing comes. A run that fails, fails the test. */
export async function together(...phones: Phone[]): Promise<void> {
  for (let round = 0; round < 10; round++) {
    let isQuiet = true
    for (const { env } of phones) {
      const before = loadSyncSettings(env.db).cursor
      const { settings } = await syncAfresh(env.syncService)
      expect(settings.lastError).toBeNull()
      isQuiet &&= settings.cursor === before && pendingOutboxCount(env.db) === 0
    }
    if (isQuiet) return
  }
  throw new Error('the phones never come to rest')
}

/** All that travels, to compare two phones by. */
export function sharedRows(db: AppDatabase) {
  const rowsOf = (table: ContractTable) =>
    queryAll(db, `SELECT * FROM ${travellingRows(table)} ORDER BY "${table.syncKey}"`)
  return Object.fromEntries([...syncedTables].map(([name, table]) => [name, rowsOf(table)]))
}
