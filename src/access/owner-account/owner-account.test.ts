import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { defaultApiClient } from '../../core/api-client'
import { aGroup } from '../../testing/group'
import { loadOwnerSession, maskPhone } from './session'

type Reply = { status?: number; body: unknown }

const account = {
  id: 7,
  name: 'Sari',
  phone: '+62 812-3456-7890',
  email: 'Sari@surat.id',
  emailConfirmed: false,
}
const signedIn = { body: { token: 'rahasia', expiresAt: '2025-02-01', account } }

/** A group whose phone reaches a server that gives these replies, by the last part of the path. */
async function withServer(replies: Record<string, Reply | (() => Promise<Reply>)>) {
  const requests: { path: string; token?: string; sent: unknown }[] = []
  const server = createServer(async (request, response) => {
    let sent = ''
    for await (const part of request) sent += part
    const path = request.url!.replace('/api/v1/accounts/auth/', '')
    requests.push({ path, token: request.headers.authorization, sent: sent && JSON.parse(sent) })
    const reply = replies[path]
    const { status = 200, body } = typeof reply === 'function' ? await reply() : reply
    response.writeHead(status).end(JSON.stringify(body))
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const disconnect = () => {
    server.close()
    server.closeAllConnections()
  }
  onTestFinished(disconnect)
  const group = await aGroup()
  const baseAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  Object.assign(group.env, { apiAccess: { ...group.env.apiAccess, baseAddress, client: defaultApiClient() } })
  const signIn = () => group.ask('ownerAccount', 'signIn', 'sari@surat.id', 'kata sandi')
  return { ...group, replies, requests, signIn, disconnect }
}

test('the owner signs in by phone; the token stays in the worker and is sealed', async () => {
  const { ask, env, requests } = await withServer({ login: signedIn })
  await expect(ask('ownerAccount', 'signIn', ' ', 'x')).rejects.toThrow(
    'Isi no. HP atau e-mail, lalu kata sandi.',
  )
  expect(await ask('ownerAccount', 'signIn', ' 08123456 ', ' kata sandi ')).toEqual({
    emailConfirmed: false,
    isOnline: false,
  })
  const { model } = env.deviceIdentity
  const sent = { login: '08123456', phone: '08123456', password: ' kata sandi ' }
  expect(requests).toEqual([
    { path: 'login', sent: { ...sent, client: 'APP', deviceName: model, app: 'vivov' } },
  ])
  const shown = await ask('ownerAccount', 'account')
  expect(shown).toMatchObject({ name: 'Sari', phoneMasked: '0812-****-7890', email: 'Sari@surat.id' })
  expect(JSON.stringify(shown)).not.toContain('rahasia')
  expect(await loadOwnerSession(env.secrets)).toEqual(env.ownerSession)
  expect(env.storage.deviceValues.get('owner_session')).toMatch(/^[\w+/]+=*$/)
})

test('registration checks the form before anything is sent', async () => {
  const { ask, env, requests } = await withServer({ register: signedIn })
  expect(await ask('ownerAccount', 'suggestedRegistration')).toEqual({ name: 'Sari', phone: '' })
  env.apiAccess.credential.record = { token: 'perangkat' }
  const form = {
    name: 'Sari',
    phone: '0812-3456-7890',
    email: ' sari@surat.id ',
    password: '12345678',
    acceptTerms: true,
  }
  const register = (changes: Partial<typeof form>) =>
    ask('ownerAccount', 'register', { ...form, ...changes }).catch(error => error.message)
  expect(await register({ name: ' S ', phone: '' })).toBe('Isi nama pemilik.')
  expect(await register({ phone: '123' })).toBe('No. HP tidak valid (contoh: 0812-3456-7890).')
  expect(await register({ email: 'sari@surat' })).toBe('Alamat e-mail tidak valid.')
  expect(await register({ password: '1234567' })).toBe('Kata sandi minimal 8 huruf.')
  expect(await register({ acceptTerms: false })).toBe(
    'Centang persetujuan syarat layanan dan kebijakan privasi.',
  )
  expect(requests).toEqual([])
  expect(await register({})).toEqual({ emailConfirmed: false, isOnline: true })
  expect(requests[0].sent).toMatchObject({ ...form, email: 'sari@surat.id', deviceToken: 'perangkat' })
})

test('what the server tells anew replaces what the phone knew', async () => {
  const { ask, env, signIn, replies, requests } = await withServer({
    login: signedIn,
    me: { body: { id: 7, emailConfirmed: true } },
    email: { body: { emailSent: true } },
    forgot: { body: { message: null } },
  })
  await signIn()
  expect(await ask('ownerAccount', 'refresh')).toBe(true)
  expect(env.ownerSession).toMatchObject({ token: 'rahasia', name: 'Sari', email: 'Sari@surat.id' })
  expect(await ask('ownerAccount', 'changeEmail', ' Baru@surat.id ', 'kata sandi')).toBe(true)
  expect(requests.at(-1)).toEqual({
    path: 'email',
    token: 'Bearer rahasia',
    sent: { password: 'kata sandi', email: 'Baru@surat.id' },
  })
  expect(env.ownerSession).toMatchObject({ email: 'baru@surat.id', emailConfirmed: false })
  replies.me = { body: { email: null } }
  expect(await ask('ownerAccount', 'refresh')).toBe(false)
  expect(env.ownerSession?.email).toBeNull()
  expect(await ask('ownerAccount', 'forgotPassword', 'sari@surat.id')).toMatch(/^Bila akun ini punya e-mail/)
})

test('refusals reach the person; only a token that no longer holds signs the phone out', async () => {
  const refusal = (code: string) => ({ status: 401, body: { code, message: `ditolak: ${code}` } })
  const { ask, env, signIn, replies, disconnect } = await withServer({
    login: refusal('BAD_LOGIN'),
    password: refusal('BAD_PASSWORD'),
    'logout-all': refusal('UNAUTHENTICATED'),
  })
  await expect(signIn()).rejects.toThrow('ditolak: BAD_LOGIN')
  await expect(ask('ownerAccount', 'resendConfirmation')).rejects.toMatchObject({ code: 'NO_ACCOUNT' })
  replies.login = signedIn
  await signIn()
  await expect(ask('ownerAccount', 'changePassword', 'lama', 'baru')).rejects.toThrow('ditolak: BAD_PASSWORD')
  expect(env.ownerSession).toBeDefined()
  await expect(ask('ownerAccount', 'signOutEverywhere')).rejects.toMatchObject({ code: 'UNAUTHENTICATED' })
  expect(env.ownerSession).toBeUndefined()

  await signIn()
  disconnect()
  await expect(ask('ownerAccount', 'signOutEverywhere')).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' })
  expect(env.ownerSession).toBeDefined()
  await ask('ownerAccount', 'signOut')
  expect(await ask('ownerAccount', 'account')).toBeUndefined()
})

test('an answer that arrives after signing out leaves nobody signed in', async () => {
  let asked = () => {}
  let reply = (_: Reply) => {}
  const wasAsked = new Promise<void>(resolve => {
    asked = resolve
  })
  const late = () => {
    asked()
    return new Promise<Reply>(resolve => {
      reply = resolve
    })
  }
  const { ask, env, signIn } = await withServer({ login: signedIn, me: late, logout: { body: {} } })
  await signIn()
  const refreshing = ask('ownerAccount', 'refresh')
  await wasAsked
  await ask('ownerAccount', 'signOut')
  reply({ body: account })
  expect(await refreshing).toBe(false)
  expect(env.ownerSession).toBeUndefined()
  expect(await loadOwnerSession(env.secrets)).toBeUndefined()
})

test('the account is the owner’s alone', async () => {
  const { ask, as, env, requests } = await withServer({})
  env.session = as('ADMIN').user
  await expect(ask('ownerAccount', 'signIn', 'x', 'y')).rejects.toMatchObject({ code: 'FORBIDDEN' })
  expect(requests).toEqual([])
})

test('a stored session that can’t be read is forgotten', async () => {
  const { env } = await aGroup()
  await env.secrets.put('owner_session', '{"token":"t","email":5}')
  expect(await loadOwnerSession(env.secrets)).toBeUndefined()
  expect(await env.secrets.get('owner_session')).toBeUndefined()
})

test.each([
  ['+62 812-3456-7890', '0812-****-7890'],
  ['0812 3456 7890', '0812-****-7890'],
  ['62123456', '0123-****-3456'],
  ['12-34', '12-34'],
  [null, ''],
])('%s is shown as %s', (phone, shown) => expect(maskPhone(phone)).toBe(shown))
