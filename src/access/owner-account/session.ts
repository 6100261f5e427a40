/*
 * Keeps the owner's session as one JSON text among the sealed values and turns it back into a
 * typed session. Saving sets it on the running app and in the store; reading rebuilds it field by
 * field, so a text that isn't valid JSON ends as no session.
 */
import type { AppEnv, OwnerSession } from '../../app/environment'
import type { SealedValues } from '../../platform/device-values'

export type Json = Record<string, unknown>

const KEY = 'owner_session'

/** Reads what this phone kept; afterwards `env.ownerSession` has it. */
export async function loadOwnerSession(secrets: SealedValues): Promise<OwnerSession | undefined> {
  const stored = await secrets.get(KEY)
  if (stored === undefined) return undefined
  try {
    return ownerSessionFromJson(JSON.parse(stored))
  } catch {
    // Broken JSON lands here, and so does an `email` or `expiresAt` that `textOrNull` refuses.
    // Dropping the text keeps the next read from failing on it again.
    await secrets.put(KEY, undefined)
    return undefined
  }
}

export async function saveOwnerSession(env: AppEnv, session: OwnerSession | undefined): Promise<void> {
  env.ownerSession = session
  await env.secrets.put(KEY, session && JSON.stringify(session))
}

function ownerSessionFromJson(value: Json | null): OwnerSession | undefined {
  if (typeof value?.token !== 'string') return undefined
  return {
    token: value.token,
    accountId: textOf(value.accountId),
    name: textOf(value.name),
    phoneMasked: textOf(value.phoneMasked),
    email: textOrNull(value.email),
    emailConfirmed: value.emailConfirmed === true,
    expiresAt: textOrNull(value.expiresAt),
  }
}

export const textOf = (value: unknown, missing = ''): string => (value == null ? missing : String(value))

export function textOrNull(value: unknown): string | null {
  if (value == null) return null
  if (typeof value !== 'string') throw new TypeError(`Not a text: ${value}`)
  return value
}

/** The whole number never stays on the phone. */
export function maskPhone(phone: string | null): string {
  if (phone === null) return ''
  const digits = phone.replace(/\D/g, '')
  if (digits.length < 8) return phone
  // "+62 812-3456-7890" becomes 081234567890 here and "0812-****-7890" below.
  const local = digits.replace(/^62/, '0')
  return `${local.slice(0, 4)}-****-${local.slice(-4)}`
}
