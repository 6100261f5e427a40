/*
 * Sends HTTP requests to the server and turns failures into errors with a code. An address first
 * goes through addressOf, which refuses books without a server before anything is sent; the
 * client's send then runs inside reach, which makes a failed exchange SERVER_UNREACHABLE. callApi,
 * downloadApiImage and uploadApiBytes throw on a refused status, while sendApiMultipart hands the
 * status back. Tokens are passed in per call, and retryOnTokenExpired wraps a whole request to
 * renew the token once.
 */
import { barrierTexts } from '../shared/barriers'
import { ApiError, AppError } from '../shared/errors'
import { asJsonObject } from '../shared/json'
import type { AppDatabase } from './database'
import type { DeviceIdentity } from './device-identity'
import type { ServerCredential } from './server-credential'

type Json = Record<string, unknown>

/** Sends requests to the maker's server. */
export interface ApiClient {
  readonly send: typeof fetch
  readonly timeoutMs: number
}

/** What a job needs to reach the server on this device's behalf. */
export interface ApiAccess {
  readonly db: AppDatabase
  readonly deviceIdentity: DeviceIdentity
  readonly app: string
  readonly baseAddress: string
  readonly client: ApiClient
  readonly credential: ServerCredential
}

const serverAccountRecord = (access: ApiAccess): Json => access.credential.record

export function serverToken(access: ApiAccess): string | undefined {
  const { token } = serverAccountRecord(access)
  return typeof token === 'string' ? token : undefined
}

/** Stands in the place of a server's address while the sample is open. */
export const SAMPLE_ADDRESS = 'sample:'

/** Why these books have no server, if they have none: then nothing is sent, and each call fails with NO_SERVER. */
export function missingServer({ baseAddress }: Pick<ApiAccess, 'baseAddress'>) {
  // The answer doubles as the key into barrierTexts: the sample and an empty address get different
  // words under the one code NO_SERVER.
  if (baseAddress === SAMPLE_ADDRESS) return 'SAMPLE'
  return baseAddress === '' ? 'NO_SERVER' : undefined
}

export function requireServer(access: Pick<ApiAccess, 'baseAddress'>): void {
  const missing = missingServer(access)
  if (missing) throw new AppError('NO_SERVER', barrierTexts[missing])
}

export const apiBaseUrl = (access: ApiAccess): string => withoutTrailingSlashes(access.baseAddress)

export const defaultApiClient = (timeoutMs = 10_000): ApiClient => ({
  send: (input, init) => fetch(input, init),
  timeoutMs,
})

interface CallOptions {
  body?: unknown
  token?: string
  timeoutMs?: number
}

/** A JSON request; the answer is always an object, a list under the key "list". */
export async function callApi(
  client: ApiClient,
  baseAddress: string,
  method: string,
  path: string,
  { body = {}, token, timeoutMs = client.timeoutMs }: CallOptions = {},
): Promise<Json> {
  // Kept outside reach, which would turn NO_SERVER into SERVER_UNREACHABLE.
  const address = addressOf(baseAddress, path)
  // Any method but GET goes out as POST, with {} as the body if none is given.
  const isRead = method === 'GET'
  // The body is read within the same exchange, so the timeout signal covers it too and a
  // connection lost halfway counts as unreachable.
  const { response, bytes } = await reach(async () => {
    const response = await client.send(address, {
      method: isRead ? 'GET' : 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json', ...authorization(token) },
      body: isRead ? undefined : JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    })
    return { response, bytes: await response.arrayBuffer() }
  })
  // Decoded before the status is looked at, because a refusal has its code and message in the
  // body.
  const reply = decodeJson(bytes)
  if (!response.ok) {
    const { code, message, body } = refusal(response.status, reply)
    throw new ApiError(code, message, response.status, body)
  }
  return Array.isArray(reply) ? { list: reply } : asJsonObject(reply)
}

export interface RawReply {
  bytes: Uint8Array
  headers: Headers
  json: unknown
  status: number
}

/** A request whose caller judges the status itself. */
export async function sendApiMultipart(
  client: ApiClient,
  baseAddress: string,
  method: string,
  path: string,
  extraHeaders: Record<string, string>,
  options: { json?: unknown; bytes?: Uint8Array; contentType?: string; timeoutMs?: number } = {},
): Promise<RawReply> {
  const address = addressOf(baseAddress, path)
  const { json, bytes, contentType = 'application/octet-stream', timeoutMs } = options
  // json wins if both are given, and null is sent as JSON since only undefined counts as absent.
  // With neither, the request has no body and gets no content type from here.
  const content =
    json !== undefined
      ? { type: 'application/json', body: JSON.stringify(json) }
      : bytes && { type: contentType, body: bytes }
  // The order of the headers matters: the caller's may replace accept, but when there is content
  // its own type comes last and wins.
  const response = await reachWithin(timeoutMs ?? client.timeoutMs, signal =>
    client.send(address, {
      method,
      headers: {
        accept: 'application/json',
        ...lowerCaseKeys(extraHeaders),
        ...(content && { 'content-type': content.type }),
      },
      body: content?.body as BodyInit | undefined,
      signal,
    }),
  )
  // The timer of reachWithin has stopped by now, so a large body may take longer than the limit.
  const reply = await reach(() => response.arrayBuffer())
  // A reply that names no type is tried as JSON; one that names another kind leaves json
  // undefined, and the caller has the bytes.
  const replyType = response.headers.get('content-type') ?? ''
  return {
    bytes: new Uint8Array(reply),
    headers: response.headers,
    json: replyType === '' || replyType.includes('json') ? decodeJson(reply) : undefined,
    status: response.status,
  }
}

export async function downloadApiImage(
  client: ApiClient,
  baseAddress: string,
  path: string,
  token?: string,
): Promise<{ bytes: Uint8Array; contentType: string }> {
  const address = addressOf(baseAddress, path)
  const response = await reachWithin(client.timeoutMs, signal =>
    client.send(address, {
      headers: { accept: 'image/*, application/json', ...authorization(token) },
      signal,
    }),
  )
  const bytes = await acceptedBody(response)
  // With || instead of ??, a blank content type falls back as well as a missing one.
  return { bytes: new Uint8Array(bytes), contentType: response.headers.get('content-type') || 'image/jpeg' }
}

export async function uploadApiBytes(
  client: ApiClient,
  baseAddress: string,
  method: 'PUT' | 'DELETE',
  path: string,
  token: string | undefined,
  options: { bytes?: Uint8Array; contentType?: string; timeoutMs?: number } = {},
): Promise<Json> {
  const address = addressOf(baseAddress, path)
  const { bytes, contentType = 'application/octet-stream', timeoutMs } = options
  const response = await reachWithin(timeoutMs ?? client.timeoutMs, signal =>
    client.send(address, {
      method,
      headers: { 'content-type': contentType, accept: 'application/json', ...authorization(token) },
      body: bytes as BodyInit | undefined,
      signal,
    }),
  )
  return asJsonObject(decodeJson(await acceptedBody(response)))
}

/** Runs the request; when the device's token has expired, once more with a new one. */
export async function retryOnTokenExpired<R>(request: () => Promise<R>, access: ApiAccess): Promise<R> {
  try {
    // The await is needed: a bare return would let the rejection pass by the catch.
    return await request()
  } catch (error) {
    // Taken off its object, so renew must not rely on "this". A credential without renew cannot
    // recover, and the error goes on to the caller.
    const { renew } = access.credential
    if (!(error instanceof AppError && error.code === 'TOKEN_EXPIRED' && renew)) throw error
    await renew()
    // Not caught again, so a second TOKEN_EXPIRED reaches the caller. The same function runs once
    // more and must look up the token itself, or it would send the old one.
    return request()
  }
}

function addressOf(baseAddress: string, path: string): string {
  requireServer({ baseAddress })
  return withoutTrailingSlashes(baseAddress) + path
}

const UNREACHABLE = 'Server tidak bisa dihubungi. Periksa koneksi internet Anda.'

async function reach<R>(exchange: () => Promise<R>): Promise<R> {
  try {
    // Whatever is thrown inside counts as unreachable, so checks of the status belong after this
    // call.
    return await exchange()
  } catch {
    throw new AppError('SERVER_UNREACHABLE', UNREACHABLE)
  }
}

/** Bounds the wait for the reply to begin, not the reading of a long body. */
function reachWithin(timeoutMs: number, send: (signal: AbortSignal) => Promise<Response>): Promise<Response> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(new Error('time-out')), timeoutMs)
  // Cleared on success and failure alike; a timer left running could abort a body that is still
  // being read.
  return reach(() => send(abort.signal)).finally(() => clearTimeout(timer))
}

async function acceptedBody(response: Response): Promise<ArrayBuffer> {
  const bytes = await reach(() => response.arrayBuffer())
  if (response.ok) return bytes
  const { code, message } = refusal(response.status, decodeJson(bytes))
  throw new AppError(code, message)
}

/** What a server that says no has said, or the general words for it. */
export function refusal(status: number, reply: unknown) {
  const body = asJsonObject(reply)
  // An empty string counts as missing too: code "" with status 500 becomes HTTP_500.
  const textOr = (value: unknown, fallback: string) =>
    typeof value === 'string' && value !== '' ? value : fallback
  return {
    body,
    code: textOr(body.code, `HTTP_${status}`),
    message: textOr(body.message, `Server menolak permintaan (HTTP ${status}).`),
  }
}

/** A body that is no JSON counts as no body. */
function decodeJson(bytes: ArrayBuffer): unknown {
  if (bytes.byteLength === 0) return undefined
  try {
    // With fatal, bytes that are not valid UTF-8 throw and so end as undefined, instead of passing
    // with replacement characters.
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch {
    return undefined
  }
}

const authorization = (token?: string) => (token ? { authorization: `Bearer ${token}` } : undefined)

/**
 * Names need one case before they are merged: "Accept" and "accept" would be two keys of the
 * object, and fetch would join their values.
 */
const lowerCaseKeys = (headers: Record<string, string>) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))

/**
 * Paths bring their own leading slash: "host//" and "/status" give "host/status".
 */
const withoutTrailingSlashes = (address: string) => address.replace(/\/+$/, '')
