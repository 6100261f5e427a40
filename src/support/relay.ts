/*
 * Posts due rows of `outgoing_messages` to the server in batches and writes back what became of
 * each. The job refreshes the stored relay status when the last check is more than six hours old,
 * then starts a run, which goes no further unless that status says enabled. A run reads the due
 * rows, posts them and applies the results in one transaction. The number of tries lives in the
 * text of the `error` column and the time of the last one in `updated_at`, so both are written in
 * the same update.
 */
import type { AppEnv } from '../app/environment'
import { credentialFitsBooks } from '../core/barriers'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import type { Row } from '../core/schema/rows'
import { getSetting, putSetting } from '../core/settings'
import { appClock, nowIso, wasWithin } from '../core/time'
import { hasBusinessProfile } from '../group/business-profile'
import { ApiError } from '../shared/errors'
import { syncCallWithTokenRetry } from '../sync/server-calls'
import { oneAtATime } from './one-at-a-time'
import { type Json, objectsIn } from './tickets/stores'

/* Sends queued WhatsApp messages through the maker's server. No feature of this edition queues any. */

type Message = Row<'outgoing_messages'>

const KEY = 'whatsapp.relay'
const STATUS_PAUSE_MS = 6 * 3_600_000
/**
 * The wait after the first failed try, the second and so on: a row with the error "#2 timeout"
 * rests 120 seconds from its `updated_at`.
 */
const RETRY_SECONDS = [30, 120, 600, 1800, 3600, 10_800, 21_600, 43_200, 86_400]
const MOST_ATTEMPTS = 5
const BATCH = 20

const lastStatusCheck = new WeakMap<AppEnv, number>()

export async function runWhatsAppRelayJob(env: AppEnv): Promise<void> {
  if (!credentialFitsBooks(env.apiAccess) || !hasBusinessProfile(env.db)) return
  const now = appClock().getTime()
  if (now - (lastStatusCheck.get(env) ?? 0) > STATUS_PAUSE_MS) {
    // Noted before the request goes out, so a failed check waits out the pause too. It is kept in
    // memory only: after a restart the first job asks at once.
    lastStatusCheck.set(env, now)
    await fetchRelayStatus(env).catch(() => {}) // what was known before goes on
  }
  await sendPendingRelayMessages(env)
}

const callRelay = ({ apiAccess }: AppEnv, method: 'GET' | 'POST', path: string, body?: Json) =>
  syncCallWithTokenRetry(apiAccess, method, `/api/v1/devices/whatsapp${path}`, body, 20_000)

const fetchRelayStatus = async (env: AppEnv): Promise<void> =>
  storeRelayStatus(env.db, await callRelay(env, 'GET', ''))

function storeRelayStatus(db: AppDatabase, reply: Json): void {
  // Just a literal true counts, and `enabled` needs `available` as well.
  const available = reply.available === true
  putSetting(
    db,
    KEY,
    { enabled: available && reply.enabled === true, available, checkedAt: nowIso() },
    nowIso(),
  )
}

const relayEnabled = (db: AppDatabase): boolean => getSetting<Json | null>(db, KEY)?.enabled === true

interface RelayRun {
  /** None for a run that came to its end. */
  status?: 'BUSY' | 'DISABLED' | 'ERROR'
  sent: number
  failed: number
  deferred: number
}

const endedAs = (status?: RelayRun['status']): RelayRun => ({ status, sent: 0, failed: 0, deferred: 0 })

/**
 * The BUSY answer is built once and shared by the callers turned away, so they mustn't change it.
 */
export const sendPendingRelayMessages = oneAtATime(endedAs('BUSY'), async env => {
  const { db } = env
  if (!relayEnabled(db)) return endedAs('DISABLED')
  const now = appClock()
  const batch = listDueMessages(db)
  if (batch.length === 0) return endedAs()
  try {
    const results = await postRelayMessages(env, batch)
    return applyRelayResults(db, batch, now, id => results.find(result => String(result.id) === relayId(id)))
  } catch (error) {
    // A try that didn't reach the server is none: else an hour without a network would end every message.
    if (!(error instanceof ApiError)) return endedAs('ERROR')
    // Other refusals by the server count as a try for the whole batch, with their message as the
    // error.
    if (error.code !== 'WHATSAPP_DISABLED')
      return applyRelayResults(db, batch, now, () => ({ error: error.message }))
    // Without `enabled` in the reply false is stored, so later runs stop before posting until a
    // status check turns it on again. The rows stay as they were and no try is counted.
    storeRelayStatus(db, { available: true })
    return endedAs('DISABLED')
  }
})

/** The count stands in front of the last error: "#2 timeout". */
const attemptsOf = ({ error }: Message): number => Number(/^#(\d+) /.exec(error ?? '')?.[1] ?? 0)

function isDue(message: Message): boolean {
  const attempts = Math.min(attemptsOf(message), RETRY_SECONDS.length)
  return attempts === 0 || !wasWithin(RETRY_SECONDS[attempts - 1] * 1000, message.updated_at)
}

/**
 * Whether a row is due is judged after reading, so the cut to a batch comes last: rows still
 * resting take none of its 20 places.
 */
const listDueMessages = (db: AppDatabase): Message[] =>
  queryAll<Message>(
    db,
    "SELECT * FROM outgoing_messages WHERE channel = 'WHATSAPP_CLOUD' AND status = 'PENDING' ORDER BY created_at LIMIT 500",
  )
    .filter(isDue)
    .slice(0, BATCH)

/**
 * Leaves letters, digits, _ and -: "wa:12" goes out as "wa12". Results are matched in the same
 * form, so sending and matching must both use it.
 */
const relayId = (id: string): string => id.replace(/[^\w-]/g, '')

async function postRelayMessages(env: AppEnv, batch: readonly Message[]): Promise<Json[]> {
  const messages = batch.map(({ id, to, body }) => ({ id: relayId(id), to, body }))
  return objectsIn((await callRelay(env, 'POST', '/send', { messages })).results)
}

function applyRelayResults(
  db: AppDatabase,
  batch: readonly Message[],
  now: Date,
  resultOf: (id: string) => Json | undefined,
): RelayRun {
  const run = endedAs()
  inTransaction(db, () => {
    for (const { id } of batch) {
      // Somebody may have changed it while the request was out.
      const message = queryOne<Message>(
        db,
        "SELECT * FROM outgoing_messages WHERE id = ? AND status = 'PENDING'",
        [id],
      )
      if (!message) continue
      // A message that the results leave out gets an empty one, which counts as a failed try.
      const { counted, changes } = outcomeOf(message, resultOf(id) ?? {}, now.toISOString())
      updateRows(db, 'outgoing_messages', { ...changes, updated_at: now.toISOString() }, 'id = ?', [id])
      run[counted]++
    }
  })
  return run
}

/**
 * No status means RETRY. After "#4 timeout" the next RETRY is attempt 5, no longer below the
 * limit, so the message ends as FAILED; after "#1 timeout" it stays PENDING as "#2 …". A status
 * other than SENT and RETRY fails at once.
 */
function outcomeOf(message: Message, result: Json, at: string) {
  const status = result.status ?? 'RETRY'
  if (status === 'SENT')
    return { counted: 'sent', changes: { status: 'SENT', sent_at: at, error: null } } as const
  const attempt = attemptsOf(message) + 1
  // The cut takes from the end, so the count in front survives a long error.
  const error = `#${attempt} ${result.error ?? 'gagal'}`.slice(0, 500)
  return status === 'RETRY' && attempt < MOST_ATTEMPTS
    ? ({ counted: 'deferred', changes: { error } } as const)
    : ({ counted: 'failed', changes: { status: 'FAILED', error } } as const)
}
