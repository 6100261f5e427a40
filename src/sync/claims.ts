import type { AppEnv } from '../app/environment'
import type { SyncService } from '../app/sync-service'
import { pendingOutboxCount, syncEnabled } from '../core/sync-settings'
import { ApiError, AppError } from '../shared/errors'
import { syncAfresh } from './run'
import { callAsDevice } from './server-calls'

const CLAIM_SECONDS = 120
const TIMEOUT_MS = 6000
const LONGEST_NAME = 40

type Claimant = Pick<AppEnv, 'syncService' | 'session'>

/**
 * Runs the body while no other phone may work on the sale, and on the newest books. The work of an officer never
 * waits for a server that can't be reached: then the body runs without the claim.
 */
export async function withRecordClaim<R>(env: Claimant, saleId: string, body: () => R): Promise<Awaited<R>> {
  const { syncService } = env
  const key = `sale:${saleId}`
  if (!(await claimRecord(env, key))) return await body()
  try {
    const result = await body()
    await syncAfresh(syncService)
    // Else the claim runs out by itself: the other phones must not act on the sale before they have seen this.
    if (pendingOutboxCount(syncService.db) === 0) await postClaimRelease(syncService, key)
    return result
  } catch (error) {
    await postClaimRelease(syncService, key)
    throw error
  }
}

/** Whether this phone now holds the claim. */
async function claimRecord({ syncService, session }: Claimant, key: string): Promise<boolean> {
  if (!syncEnabled(syncService.db)) return false
  const claim = { key, ttlSeconds: CLAIM_SECONDS, holderName: claimHolderName(session?.name) }
  try {
    await callAsDevice(syncService.apiAccess, 'POST', '/api/v1/sync/claims', claim, TIMEOUT_MS)
  } catch (error) {
    if (error instanceof ApiError && error.code === 'CLAIMED_ELSEWHERE')
      throw new AppError(error.code, claimConflictMessage(error.body.holder as Holder | undefined))
    if (error instanceof AppError) return false
    throw error
  }
  await syncAfresh(syncService)
  return true
}

/** Never fails: a claim that stays runs out by itself. */
export async function postClaimRelease({ db, apiAccess }: SyncService, key: string): Promise<void> {
  if (!syncEnabled(db)) return
  await callAsDevice(apiAccess, 'POST', '/api/v1/sync/claims/release', { key }, TIMEOUT_MS).catch(() => {})
}

interface Holder {
  deviceCode?: string | null
  name?: string | null
}

export function claimConflictMessage(holder: Holder | undefined): string {
  const name = holder?.name ? ` (${holder.name})` : ''
  const device = holder?.deviceCode ? holder.deviceCode + name : 'lain'
  return `Transaksi ini sedang diproses di perangkat ${device}. Coba lagi beberapa detik lagi.`
}

/** The officer's name as other phones show it: short, and without signs that hide or turn text. */
export function claimHolderName(userName = ''): string | undefined {
  const plain = userName
    .replace(/[\p{Cc}\u00ad\u200b-\u200f\u2028-\u202e\u2060-\u2064\ufeff\s]+/gu, ' ')
    .trim()
  return [...plain].slice(0, LONGEST_NAME).join('').trim() || undefined
}
