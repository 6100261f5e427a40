import type { ApiAccess } from '../../core/api-client'
import type { AppDatabase } from '../../core/database'
import { syncEnabled } from '../../core/sync-settings'
import { nowIso, wasWithin } from '../../core/time'
import { hasBusinessProfile } from '../../group/business-profile'
import { buildSettings } from '../../shared/build-settings'
import { AppError } from '../../shared/errors'
import { isJsonObject, parseJsonObject } from '../../shared/json'
import { syncCallWithTokenRetry } from '../../sync/server-calls'
import { buildPublicProfilePayload, type PublicProfilePayload } from './payload'
import {
  loadPublicProfilePushState,
  type OutletListingResult,
  owesChange,
  type PublicProfilePushState,
  USE_SYNC,
  updatePublicProfilePushState,
} from './state'

const HOUR_MS = 3_600_000
const LONGEST_WAIT_MS = 24 * HOUR_MS
/** The directory hears at least weekly that a listed business is still there. */
const HEARTBEAT_MS = 7 * 24 * HOUR_MS

type NothingSent = 'BUSY' | 'CLOUD' | 'NO_STORE' | 'NOT_LISTED' | 'UNCHANGED' | 'WAIT'

export interface PublicProfilePushOutcome {
  status: 'SENT' | 'FAILED' | 'STOPPED' | NothingSent
  reason?: string
}

const sending = new WeakSet<AppDatabase>()

/** The hourly look: sends what has changed, and tries again what has failed. */
export async function runPublicProfilePushJob(access: ApiAccess): Promise<void> {
  logPublicProfilePushResult(await pushPublicProfile(access))
}

/** A change that was saved doesn't wait for the hour, nor for the pause after a failure. */
export async function pushDuePublicProfile(access: ApiAccess): Promise<void> {
  if (loadPublicProfilePushState(access.db).due)
    logPublicProfilePushResult(await pushPublicProfile(access, { force: true }))
}

function logPublicProfilePushResult({ status, reason }: PublicProfilePushOutcome): void {
  if (status === 'SENT') console.debug('[direktori] profil peta terkirim')
  if (status === 'FAILED') console.debug(`[direktori] kirim profil peta tertunda (${reason})`)
}

/** Tells the directory of the listing. With synchronisation on, the server has the rows already. */
export async function pushPublicProfile(
  access: ApiAccess,
  { force = false } = {},
): Promise<PublicProfilePushOutcome> {
  const { db } = access
  if (sending.has(db)) return { status: 'BUSY' }
  if (syncEnabled(db)) return recordPushCloud(db)
  if (!hasBusinessProfile(db)) return { status: 'NO_STORE' }
  const now = nowIso()
  const payload = buildPublicProfilePayload(db, now)
  const state = loadPublicProfilePushState(db)
  // Who has just left the map must say so once.
  if (!listsAnything(payload) && !listsAnything(parseJsonObject(state.sentBody)) && !owesChange(state))
    return { status: 'NOT_LISTED' }
  if (!force && state.lastError === USE_SYNC) return { status: 'CLOUD' }
  if (!force && isUnchanged(state, payload)) return { status: 'UNCHANGED' }
  if (!force && isPausing(state)) return { status: 'WAIT' }

  sending.add(db)
  try {
    return recordPushSuccess(db, payload, now, readResults(await sendPublicProfile(access, payload)))
  } catch (error) {
    if (!(error instanceof AppError)) throw error
    return error.code === USE_SYNC
      ? recordPushRefusal(db, payload, now)
      : recordPushFailure(db, payload, now, error.code)
  } finally {
    sending.delete(db)
  }
}

const listsAnything = (payload: PublicProfilePayload | undefined): boolean =>
  payload?.outlets.some(({ listed }) => listed) ?? false

const isUnchanged = (state: PublicProfilePushState, payload: PublicProfilePayload): boolean =>
  JSON.stringify(payload) === state.sentBody && wasWithin(HEARTBEAT_MS, state.lastHeartbeatAt)

/** One hour after the first failure, twice as long after each further one. */
const isPausing = ({ failedAt, failures }: PublicProfilePushState): boolean =>
  wasWithin(Math.min(2 ** Math.max(failures - 1, 0) * HOUR_MS, LONGEST_WAIT_MS), failedAt)

const sendPublicProfile = (access: ApiAccess, payload: PublicProfilePayload) =>
  syncCallWithTokenRetry(access, 'POST', '/api/v1/devices/public-profile', payload, 30_000)

/** A reply that can't be read is a failure like any other: unrecorded, the request would go out every minute. */
function readResults(reply: Record<string, unknown>): PublicProfilePushState['outlets'] {
  const results = reply.results ?? []
  const isResult = (result: unknown) => isJsonObject(result) && typeof result.locationId === 'string'
  if (!Array.isArray(results) || !results.every(isResult))
    throw new AppError('BAD_REPLY', 'Jawaban server tidak bisa dibaca.')
  return Object.fromEntries(results.map(result => [result.locationId, readResult(result)]))
}

function readResult(result: Record<string, unknown>): OutletListingResult {
  const text = (value: unknown) => (typeof value === 'string' && value !== '' ? value : null)
  const state = text(result.state) ?? text(result.status)
  const [city, slug] = [text(result.citySlug), text(result.slug)]
  const isListed = state === 'LISTED'
  return {
    state,
    url: isListed && city && slug ? `${buildSettings.websiteAddress}/toko/${city}/${slug}` : null,
    warnings: Array.isArray(result.warnings) ? result.warnings.map(String) : [],
    hiddenReason: isListed ? null : text(result.stateReason),
  }
}

function recordPushSuccess(
  db: AppDatabase,
  payload: PublicProfilePayload,
  at: string,
  outlets: PublicProfilePushState['outlets'],
): PublicProfilePushOutcome {
  updatePublicProfilePushState(db, {
    sentBody: JSON.stringify(payload),
    sentAt: at,
    lastHeartbeatAt: at,
    failedAt: null,
    lastError: null,
    failures: 0,
    cloud: false,
    due: wasOvertaken(db, payload, at),
    outlets,
  })
  return { status: 'SENT' }
}

function recordPushFailure(
  db: AppDatabase,
  payload: PublicProfilePayload,
  at: string,
  code: string,
): PublicProfilePushOutcome {
  const failures = loadPublicProfilePushState(db).failures + 1
  updatePublicProfilePushState(db, {
    failedAt: at,
    lastError: code,
    failures,
    due: wasOvertaken(db, payload, at),
  })
  return { status: code === 'STORE_DELETED' ? 'STOPPED' : 'FAILED', reason: code }
}

function recordPushCloud(db: AppDatabase): PublicProfilePushOutcome {
  updatePublicProfilePushState(db, { cloud: true, lastError: null })
  return { status: 'CLOUD' }
}

/** The server takes the listing from its log alone: it is asked again only when something else was saved. */
function recordPushRefusal(
  db: AppDatabase,
  payload: PublicProfilePayload,
  at: string,
): PublicProfilePushOutcome {
  const due = wasOvertaken(db, payload, at)
  updatePublicProfilePushState(db, { cloud: true, failedAt: null, lastError: USE_SYNC, failures: 0, due })
  return { status: 'CLOUD' }
}

/** What was saved while the request was under way is still due. */
const wasOvertaken = (db: AppDatabase, payload: PublicProfilePayload, at: string): boolean =>
  JSON.stringify(buildPublicProfilePayload(db, at)) !== JSON.stringify(payload)
