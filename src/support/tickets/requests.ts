import type { AppEnv } from '../../app/environment'
import {
  type RawReply,
  refusal,
  retryOnTokenExpired,
  sendApiMultipart,
  serverToken,
} from '../../core/api-client'
import { ApiError } from '../../shared/errors'
import { asJsonObject } from '../../shared/json'
import { cacheSupportTicket, type Json } from './stores'

const INSTALL_KEY = 'support_install_key'

export const hasInstallKey = ({ storage }: AppEnv): boolean =>
  storage.deviceValues.get(INSTALL_KEY) !== undefined

/** By it the server knows whose tickets these are. It is this device's, so that no backup carries it. */
function supportInstallKey({ storage: { deviceValues } }: AppEnv): string {
  const stored = deviceValues.get(INSTALL_KEY)
  if (stored && /^[\w-]{32,128}$/.test(stored)) return stored
  const random = String.fromCharCode(...crypto.getRandomValues(new Uint8Array(32)))
  const key = btoa(random).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '')
  deviceValues.put(INSTALL_KEY, key)
  return key
}

type Options = Parameters<typeof sendApiMultipart>[5] & { etag?: string | null }

/** Works without a token too. A refusal is thrown; "nothing new" (304) is an answer. */
export function callSupport(
  env: AppEnv,
  method: string,
  path: string,
  { etag, ...options }: Options = {},
): Promise<RawReply> {
  const { apiAccess } = env
  return retryOnTokenExpired(async () => {
    const token = serverToken(apiAccess)
    const headers = {
      'X-Lumeka-Install': supportInstallKey(env),
      ...(token && { authorization: `Bearer ${token}` }),
      ...(etag && { 'if-none-match': etag }),
    }
    const { client, baseAddress } = apiAccess
    return checkSupportReply(
      await sendApiMultipart(client, baseAddress, method, `/api/v1/support/tickets${path}`, headers, options),
    )
  }, apiAccess)
}

export const bodyOf = ({ json }: RawReply): Json => asJsonObject(json)

const TOO_MANY_TICKETS = 'Terlalu banyak laporan hari ini. Coba lagi besok atau chat WhatsApp tim Lumeka.'

function checkSupportReply(reply: RawReply): RawReply {
  const { status } = reply
  if ((status >= 200 && status < 300) || status === 304) return reply
  const { code, message, body } = refusal(status, reply.json)
  throw new ApiError(code, code === 'TOO_MANY_TICKETS' ? TOO_MANY_TICKETS : message, status, body)
}

/** A ticket's number comes from the server, and is one part of a path whatever it holds. */
export const ticketPath = (number: string): string => `/${encodeURIComponent(number)}`

/** Sends what changes a ticket, and keeps the ticket as the server answers it; gives its number. */
export async function postTicket(env: AppEnv, path: string, json: Json): Promise<string> {
  const ticket = bodyOf(await callSupport(env, 'POST', path, { json }))
  if (typeof ticket.number !== 'string')
    throw new ApiError('BAD_ANSWER', 'Jawaban server tidak dikenal.', 502, {})
  cacheSupportTicket(env.db, ticket)
  return ticket.number
}
