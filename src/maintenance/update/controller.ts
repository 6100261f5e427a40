import type { AppEnv } from '../../app/environment'
import { isDayOld, nowIso } from '../../core/time'
import { AppError } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { backupBeforeUpdate } from '../backup/backups'
import { downloadUpdateFile } from './download'
import {
  fetchUpdateFeed,
  type UpdateChannelName,
  type UpdateFeed,
  type UpdateFeedFile,
  updateFileUrl,
} from './feed'
import { queryInstalledPackage, verifyUpdateApk } from './package'
import { decideUpdateAction, evaluateUpdate, type UpdateAction, type UpdateCheckResult } from './policy'
import { loadUpdateSettings, saveUpdateSettings } from './settings'

/* The update from the check to the install, one step at a time. Every outcome becomes a sentence for the screens. */

export type UpdatePhase = 'idle' | 'checking' | 'downloading' | 'verifying' | 'installing'

/** What only this run knows; the settings hold the rest. */
export interface UpdateState {
  phase: UpdatePhase
  receivedBytes: number
  error?: string
  info?: string
  /** The running version may no longer be used. */
  blocked: boolean
  /** A check has ended in this run. */
  feedChecked: boolean
  /** The version code of the package that was downloaded and checked. */
  readyCode?: number
  download?: AbortController
}

const states = new WeakMap<AppEnv, UpdateState>()

export const updateState = (env: AppEnv): UpdateState =>
  states.get(env) ?? { phase: 'idle', receivedBytes: 0, blocked: false, feedChecked: false }

function change(env: AppEnv, changes: Partial<UpdateState>): void {
  states.set(env, { ...updateState(env), ...changes })
  env.tellChanged()
}

const isIdle = (env: AppEnv) => updateState(env).phase === 'idle'

const noMessage = { error: undefined, info: undefined }

/** What the last feed has for this phone. */
export function availableUpdate({ db }: Pick<AppEnv, 'db'>): UpdateCheckResult | undefined {
  const { lastFeed } = loadUpdateSettings(db)
  return lastFeed ? evaluateUpdate(lastFeed, queryInstalledPackage()) : undefined
}

export const updateAction = (env: AppEnv, busy: boolean): UpdateAction =>
  decideUpdateAction(availableUpdate(env), busy, loadUpdateSettings(env.db))

/** The first time in each run, and then once a day. */
export async function checkForUpdateIfDue(env: AppEnv): Promise<void> {
  const isDue = !updateState(env).feedChecked || isDayOld(loadUpdateSettings(env.db).lastCheckAt)
  if (isDue) await checkForUpdate(env, false)
}

export async function checkForUpdate(env: AppEnv, showMessages: boolean): Promise<void> {
  if (!isIdle(env)) return
  change(env, { phase: 'checking', ...noMessage })
  const outcome = await checkFeed(env).catch(error => ({
    error: showMessages ? sentenceOf(error, 'Tidak bisa memeriksa pembaruan: ') : undefined,
  }))
  change(env, { ...outcome, phase: 'idle', feedChecked: true })
}

async function checkFeed(env: AppEnv): Promise<Partial<UpdateState>> {
  const lastFeed = await newestRelease(env)
  saveUpdateSettings(env.db, { lastCheckAt: nowIso(), lastFeed })
  const result = availableUpdate(env)
  const installed = lastFeed ? ` (${queryInstalledPackage().versionName})` : ''
  return {
    blocked: updateState(env).blocked && result?.kind === 'forced', // a check can lift the block, never set it
    info: result ? undefined : `Aplikasi sudah versi terbaru${installed}.`,
  }
}

async function newestRelease({ db, apiAccess }: AppEnv): Promise<UpdateFeed | null> {
  const { downloadBaseAddress } = AppIdentity.current
  try {
    return await fetchUpdateFeed(apiAccess.client.send, downloadBaseAddress, loadUpdateSettings(db).channel)
  } catch (error) {
    if (error instanceof AppError && error.code === 'UPDATE_NO_RELEASE') return null
    throw error
  }
}

export function markUpdateBlocked(env: AppEnv): void {
  if (availableUpdate(env)?.kind === 'forced') change(env, { blocked: true })
}

export function postponeOfferedUpdate(env: AppEnv): void {
  const result = availableUpdate(env)
  if (result) saveUpdateSettings(env.db, { postponedVersion: result.feed.version, postponedAt: nowIso() })
}

export function setUpdateChannel(env: AppEnv, channel: UpdateChannelName): void {
  if (!isIdle(env) || channel === loadUpdateSettings(env.db).channel) return
  const forgotten = { lastCheckAt: null, postponedVersion: null, postponedAt: null, lastFeed: null }
  saveUpdateSettings(env.db, { channel, ...forgotten })
  change(env, { blocked: false, ...noMessage })
}

/**
 * Downloads and checks the package, and backs the books up. Answers the version code that is now to be installed:
 * only the page reaches the service worker. It tells the outcome with `onInstallResult`.
 */
export async function startUpdate(env: AppEnv): Promise<number | undefined> {
  const file = availableUpdate(env)?.file
  if (!file || !isIdle(env)) return undefined
  try {
    const path = await download(env, file)
    change(env, { phase: 'verifying' })
    verifyUpdateApk(env.files, path, file)
    backupBeforeUpdate(env)
    change(env, { phase: 'installing', readyCode: file.versionCode })
    return file.versionCode
  } catch (error) {
    const wasCancelled = error instanceof AppError && error.code === 'UPDATE_CANCELLED'
    change(env, { phase: 'idle', [wasCancelled ? 'info' : 'error']: sentenceOf(error, 'Pembaruan gagal: ') })
    return undefined
  }
}

function download(env: AppEnv, file: UpdateFeedFile): Promise<string> {
  const download = new AbortController()
  change(env, { phase: 'downloading', receivedBytes: 0, download, ...noMessage })
  return downloadUpdateFile({
    send: env.apiAccess.client.send,
    url: updateFileUrl(AppIdentity.current.downloadBaseAddress, loadUpdateSettings(env.db).channel, file),
    file,
    files: env.files,
    cancelled: download.signal,
    onProgress: received => onDownloadProgress(env, received, file.size),
  })
}

/** Each change draws the screen anew: a hundred are enough. */
function onDownloadProgress(env: AppEnv, receivedBytes: number, total: number): void {
  const isNews = receivedBytes - updateState(env).receivedBytes >= Math.trunc(total / 100)
  if (isNews || receivedBytes === total) change(env, { receivedBytes })
}

export const cancelUpdateDownload = (env: AppEnv): void => updateState(env).download?.abort()

export function onInstallResult(env: AppEnv, status: 'ok' | 'failed'): void {
  const failure = 'Pembaruan gagal dipasang. Coba lagi, atau hubungi penjual bila terus gagal.'
  change(env, { phase: 'idle', ...(status === 'ok' ? { info: 'Pembaruan terpasang.' } : { error: failure }) })
}

const sentenceOf = (error: unknown, opening: string): string =>
  error instanceof AppError ? error.message : opening + error
