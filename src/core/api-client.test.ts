/*
 * Tests the server calls against a local HTTP server whose replies are dictated by the request
 * path. Beside the form with status, type and body, /echo sends back what arrived and /never
 * leaves the request open. The tests cover accepted answers, refusals, raw replies, images and
 * timeouts; the token retry runs without the server.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ApiError, AppError } from '../shared/errors'
import {
  type ApiAccess,
  callApi,
  defaultApiClient,
  downloadApiImage,
  retryOnTokenExpired,
  sendApiMultipart,
  uploadApiBytes,
} from './api-client'

/** Answers with what the path asks for: /status/content-type/body. */
const server = createServer((request, response) => {
  // The path starts with a slash, so the first part is empty and skipped: /409/json/x gives status
  // 409, type json and body x.
  const [, status, type, body] = request.url!.split('/')
  if (status === 'echo') {
    let sent = ''
    request.on('data', part => {
      sent += part
    })
    request.on('end', () =>
      response.end(JSON.stringify({ method: request.method, sent, token: request.headers.authorization })),
    )
  } else if (status !== 'never') {
    response.writeHead(Number(status), { 'content-type': type })
    response.end(decodeURIComponent(body ?? ''))
  }
})
let base = ''
beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  // The client must strip the extra slashes; left in place, they would shift the parts that the
  // server splits off.
  base = `http://127.0.0.1:${(server.address() as AddressInfo).port}//`
})
afterAll(() => server.closeAllConnections())

const client = defaultApiClient(20_000)
const get = (path: string) => callApi(client, base, 'GET', path)
/**
 * Encoded, because a slash inside the JSON would be split off as another part.
 */
const reply = (status: number, body: unknown) => `/${status}/json/${encodeURIComponent(JSON.stringify(body))}`

test('every accepted answer is an object', async () => {
  expect(await get('/204/json')).toEqual({})
  expect(await get(reply(200, [1]))).toEqual({ list: [1] })
  expect(await get(reply(200, { a: 1 }))).toEqual({ a: 1 })
  expect(await get('/200/html/hello')).toEqual({})
})

test.each([
  [reply(500, { code: '', message: '' }), 'HTTP_500', 'Server menolak permintaan (HTTP 500).', 500],
  [reply(409, { code: 'CONFLICT', message: 'x' }), 'CONFLICT', 'x', 409],
  ['/400/html/oops', 'HTTP_400', 'Server menolak permintaan (HTTP 400).', 400],
])('a refusal of %s keeps code and message', async (path, code, message, status) => {
  const error = await get(path).catch(error => error)
  expect(error).toBeInstanceOf(ApiError)
  expect(error).toMatchObject({ code, message, status })
})

test('what is not a reading is posted as JSON, with the token', async () => {
  // callApi sends only GET or POST, so this PUT arrives as POST; uploadApiBytes below keeps its
  // method.
  const sent = await callApi(client, base, 'PUT', '/echo', { body: { a: 1 }, token: 't' })
  expect(sent).toEqual({ method: 'POST', sent: '{"a":1}', token: 'Bearer t' })
  const upload = await uploadApiBytes(client, base, 'PUT', '/echo', undefined, {
    bytes: new Uint8Array([65]),
  })
  expect(upload).toEqual({ method: 'PUT', sent: 'A' })
})

test('a caller that judges the answer itself gets it whole, whatever its status', async () => {
  const send = (method: string, path: string, content = {}) =>
    sendApiMultipart(client, base, method, path, { Authorization: 'Bearer t' }, content)
  expect(await send('GET', reply(409, { code: 'CONFLICT' }))).toMatchObject({
    status: 409,
    json: { code: 'CONFLICT' },
  })
  // This body would parse as JSON, but the html type keeps that from being tried; bytes 123 and
  // 125 are the two braces.
  expect(await send('GET', '/200/html/{}')).toMatchObject({
    json: undefined,
    bytes: new Uint8Array([123, 125]),
  })
  // json wins over bytes when both are given. The echo sets no content type, and such a reply is
  // still decoded.
  const { json } = await send('PUT', '/echo', { json: { a: 1 }, bytes: new Uint8Array([65]) })
  expect(json).toEqual({ method: 'PUT', sent: '{"a":1}', token: 'Bearer t' })
})

test('an image comes with its kind, or is refused', async () => {
  const image = { bytes: new Uint8Array([65]), contentType: 'image/jpeg' }
  // The empty type part leaves the content type blank, so image/jpeg is filled in.
  expect(await downloadApiImage(client, base, '/200//A')).toEqual(image)
  await expect(downloadApiImage(client, base, reply(404, { code: 'GONE' }))).rejects.toMatchObject({
    code: 'GONE',
    message: 'Server menolak permintaan (HTTP 404).',
  })
})

test('no connection and no answer in time are one error', async () => {
  const unreachable = expect.objectContaining({ code: 'SERVER_UNREACHABLE' })
  // No reply comes here, so the 50 ms limit ends the wait; the next case fails to connect instead.
  await expect(callApi(defaultApiClient(50), base, 'GET', '/never')).rejects.toEqual(unreachable)
  await expect(callApi(client, 'http://127.0.0.1:9', 'GET', '/')).rejects.toEqual(unreachable)
})

test('an expired token is renewed once', async () => {
  const events: string[] = []
  const renew = async () => void events.push('renew')
  const access = { credential: { record: {}, renew } } as unknown as ApiAccess
  const request = async () => {
    events.push('request')
    // The number counts the events so far: ke-1 at first, then renew is the second event and the
    // repeat throws ke-3, the error that must reach the caller.
    throw new AppError('TOKEN_EXPIRED', `ke-${events.length}`)
  }
  await expect(retryOnTokenExpired(request, access)).rejects.toThrow('ke-3')
  expect(events).toEqual(['request', 'renew', 'request'])
})
