import { type ApiAccess, callApi } from '../core/api-client'
import { credentialFitsBooks, needsJoinCode } from '../core/barriers'
import { deviceFingerprint } from '../core/device-identity'
import { saveSyncSettings } from '../core/sync-settings'
import { AppError, newInvalidError } from '../shared/errors'

/** What the server gives a phone: the token for its calls, the secret for the next token, and its group there. */
export type Credential = { token: string; secret: string; group: string }

export const newSyncReplyError = () =>
  new AppError('SYNC_REPLY', 'Jawaban server tidak lengkap. Coba lagi sebentar lagi.')

/** As typed, perhaps in two groups of digits. */
export function checkJoinCode(typed: string): string {
  const code = typed.replace(/[\s-]/g, '')
  if (!/^\d{8}$/.test(code)) throw newInvalidError('Kode terdiri dari 8 angka')
  return code
}

/** Without a proof the server opens a new group. */
export async function fetchCredential(
  { client, baseAddress, deviceIdentity }: ApiAccess,
  proof?: { code: string } | { secret: unknown },
): Promise<Credential> {
  const { token, secret, group } = await callApi(client, baseAddress, 'POST', '/api/v1/devices/token', {
    body: { deviceFingerprint: deviceFingerprint(deviceIdentity), ...proof },
  })
  if (typeof token !== 'string' || typeof secret !== 'string' || typeof group !== 'string')
    throw newSyncReplyError()
  return { token, secret, group }
}

/** Calls that come at the same time must share one answer: each new token ends the one before. */
const asking = new WeakMap<ApiAccess, Promise<void>>()

function askOnce(access: ApiAccess, ask: () => Promise<void>): Promise<void> {
  const answer = asking.get(access) ?? ask().finally(() => asking.delete(access))
  asking.set(access, answer)
  return answer
}

/** Gives the phone a token if it has none. Whoever calls the server with `serverToken` awaits this first. */
export async function ensureServerToken(access: ApiAccess): Promise<void> {
  if (credentialFitsBooks(access)) return
  if (needsJoinCode(access))
    throw new AppError('CODE_REQUIRED', 'HP ini belum tersambung ke kelompok. Buka Sinkronisasi.')
  await askOnce(access, async () => {
    const credential = await fetchCredential(access)
    await access.credential.save(credential)
    saveSyncSettings(access.db, { group: credential.group })
  })
}

export const renewServerToken = (access: ApiAccess): Promise<void> =>
  askOnce(access, async () => {
    const { credential } = access
    try {
      await credential.save(await fetchCredential(access, { secret: credential.record.secret ?? '-' }))
    } catch (error) {
      // Without the useless credential the screen offers the ways back into the group.
      if (error instanceof AppError && error.code === 'SECRET_UNKNOWN') await credential.save({})
      throw error
    }
  })
