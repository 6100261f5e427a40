/*
 * Runs the owner account operations through the same door the pages use, against a test server
 * that records what it is sent. The tests compare three places after each step: the session in the
 * worker's environment, the stored copy of it, and what the page is told. They cover the form
 * checks, refusals, a server that is off, and an answer that overlaps with signing out. The last
 * two try the session reader and the phone mask directly.
 */
import { expect, test } from 'vitest'
import { connect } from '../../testing/connected'
import { aGroup } from '../../testing/group'
import { Refusal } from '../../testing/server/routes'
import { loadOwnerSession, maskPhone } from './session'

/** A group whose owner has an account at the server. */
async function withServer() {
  const group = await aGroup()
  const server = connect(group)
  const account = { id: 7, name: 'Sari', phone: '+62 812-3456-7890', password: ' kata sandi ' }
  server.accounts.known.push({ ...account, email: 'Sari@surat.id', emailConfirmed: false })
  const signIn = (password = account.password) =>
    group.ask('ownerAccount', 'signIn', 'sari@surat.id', password)
  // `account` here is the object in the server's own list, not the literal above, so setting
  // `account.emailConfirmed` changes what the next refresh is told.
  return { ...group, server, sent: server.accounts.bodies, account: server.accounts.known[0], signIn }
}

test('the owner signs in by phone; the token stays in the worker and is sealed', async () => {
  const { ask, env, sent } = await withServer()
  // A login of one space is empty once trimmed, so the service refuses it; the single entry in
  // `sent` below shows that nothing went out.
  await expect(ask('ownerAccount', 'signIn', ' ', 'x')).rejects.toThrow(
    'Isi no. HP atau e-mail, lalu kata sandi.',
  )
  // The login is trimmed but the password is not, since its spaces are part of it.
  expect(await ask('ownerAccount', 'signIn', ' 081234567890 ', ' kata sandi ')).toEqual({
    emailConfirmed: false,
    isOnline: false,
  })
  const { model } = env.deviceIdentity
  const login = { login: '081234567890', phone: '081234567890', password: ' kata sandi ' }
  expect(sent).toEqual([{ ...login, client: 'APP', deviceName: model, app: 'vivov' }])
  const shown = await ask('ownerAccount', 'account')
  expect(shown).toMatchObject({ name: 'Sari', phoneMasked: '0812-****-7890', email: 'Sari@surat.id' })
  expect(JSON.stringify(shown)).not.toContain(env.ownerSession!.token)
  expect(await loadOwnerSession(env.secrets)).toEqual(env.ownerSession)
  // The pattern admits no braces or quotes, so the session's plain JSON would fail here.
  expect(env.storage.deviceValues.get('owner_session')).toMatch(/^[\w+/]+=*$/)
})

test('registration checks the form before anything is sent', async () => {
  const { ask, env, sent } = await withServer()
  expect(await ask('ownerAccount', 'suggestedRegistration')).toEqual({ name: 'Sari', phone: '' })
  // With a device credential in place `isOnline` becomes true, where the sign-in test without one
  // gets false; the token also travels with the registration.
  env.apiAccess.credential.record = { token: 'perangkat' }
  const form = {
    name: 'Sari',
    phone: '0812-3456-7890',
    email: ' sari@surat.id ',
    password: '12345678',
    acceptTerms: true,
  }
  // A refusal becomes its message, so one helper serves both the refused forms and the accepted
  // one.
  const register = (changes: Partial<typeof form>) =>
    ask('ownerAccount', 'register', { ...form, ...changes }).catch(error => error.message)
  // ` S ` trims to one letter, under the minimum of two. The phone is empty as well, yet the name
  // is reported because it is checked first.
  expect(await register({ name: ' S ', phone: '' })).toBe('Isi nama pemilik.')
  expect(await register({ phone: '123' })).toBe('No. HP tidak valid (contoh: 0812-3456-7890).')
  expect(await register({ email: 'sari@surat' })).toBe('Alamat e-mail tidak valid.')
  // Seven characters fail, while the eight of `12345678` in the base form pass.
  expect(await register({ password: '1234567' })).toBe('Kata sandi minimal 8 huruf.')
  expect(await register({ acceptTerms: false })).toBe(
    'Centang persetujuan syarat layanan dan kebijakan privasi.',
  )
  expect(sent).toEqual([])
  expect(await register({})).toEqual({ emailConfirmed: false, isOnline: true })
  expect(sent[0]).toMatchObject({ ...form, email: 'sari@surat.id', deviceToken: 'perangkat' })
})

test('what the server tells anew replaces what the phone knew', async () => {
  const { ask, env, signIn, account, sent } = await withServer()
  await signIn()
  const { token } = env.ownerSession!
  account.emailConfirmed = true
  expect(await ask('ownerAccount', 'refresh')).toBe(true)
  // The refresh replaces the details and keeps the token, which the session goes on using.
  expect(env.ownerSession).toMatchObject({ token, name: 'Sari', email: 'Sari@surat.id' })
  expect(await ask('ownerAccount', 'changeEmail', ' Baru@surat.id ', account.password)).toBe(true)
  // The address is sent trimmed but with its capital; the session then keeps it in lower case and
  // unconfirmed, without another fetch.
  expect(sent.at(-1)).toEqual({ password: account.password, email: 'Baru@surat.id' })
  expect(env.ownerSession).toMatchObject({ email: 'baru@surat.id', emailConfirmed: false })
  // A null address in the reply must overwrite the known one, not count as a missing field.
  account.email = null
  expect(await ask('ownerAccount', 'refresh')).toBe(false)
  expect(env.ownerSession?.email).toBeNull()
  expect(await ask('ownerAccount', 'forgotPassword', 'sari@surat.id')).toMatch(/^Bila akun ini punya e-mail/)
})

test('refusals reach the person; only a token that no longer holds signs the phone out', async () => {
  const { ask, env, signIn, server } = await withServer()
  await expect(signIn('salah')).rejects.toThrow('Akun atau kata sandi salah.')
  // Nobody is signed in yet, so this stops at the missing session.
  await expect(ask('ownerAccount', 'resendConfirmation')).rejects.toMatchObject({ code: 'NO_ACCOUNT' })
  await signIn()
  // A wrong current password has another code than a refused token, so the session survives it.
  await expect(ask('ownerAccount', 'changePassword', 'lama', 'baru')).rejects.toThrow(
    'Akun atau kata sandi salah.',
  )
  expect(env.ownerSession).toBeDefined()
  // The server now knows no token, so the next call is refused and the phone drops its session.
  server.accounts.sessions.clear()
  await expect(ask('ownerAccount', 'signOutEverywhere')).rejects.toMatchObject({ code: 'UNAUTHENTICATED' })
  expect(env.ownerSession).toBeUndefined()

  await signIn()
  server.off = true
  await expect(ask('ownerAccount', 'signOutEverywhere')).rejects.toMatchObject({ code: 'SERVER_UNREACHABLE' })
  expect(env.ownerSession).toBeDefined()
  // The server is still off: signing out swallows the failed call and clears the session all the
  // same.
  await ask('ownerAccount', 'signOut')
  expect(await ask('ownerAccount', 'account')).toBeUndefined()
})

test('an answer that arrives after signing out leaves nobody signed in', async () => {
  const { ask, env, signIn, server } = await withServer()
  await signIn()
  // Signs out while the refresh is under way, before its `/me` call is answered. The refused
  // logout leaves the token valid at the server, so `/me` still succeeds and only the token
  // comparison in the service keeps the late answer from restoring the session.
  server.before = async call => {
    if (!call.endsWith('/me')) return
    server.spoil('logout', new Refusal(503, 'BUSY', 'sibuk')) // the token goes on holding
    await ask('ownerAccount', 'signOut')
  }
  expect(await ask('ownerAccount', 'refresh')).toBe(false)
  expect(env.ownerSession).toBeUndefined()
  expect(await loadOwnerSession(env.secrets)).toBeUndefined()
})

test('the account is the owner’s alone', async () => {
  const { ask, as, env, sent } = await withServer()
  env.session = as('ADMIN').user
  await expect(ask('ownerAccount', 'signIn', 'x', 'y')).rejects.toMatchObject({ code: 'FORBIDDEN' })
  expect(sent).toEqual([])
})

test('a stored session that can’t be read is forgotten', async () => {
  const { env } = await aGroup()
  // Valid JSON, but `email` is a number, so it doesn't pass as a session; loading it also deletes
  // the entry.
  await env.secrets.put('owner_session', '{"token":"t","email":5}')
  expect(await loadOwnerSession(env.secrets)).toBeUndefined()
  expect(await env.secrets.get('owner_session')).toBeUndefined()
})

// `62123456` becomes `0123456`; its first four digits and last four share the 3, so nothing is
// really hidden. A number as short as `12-34` is left as typed, and null gives an empty text.
test.each([
  ['+62 812-3456-7890', '0812-****-7890'],
  ['0812 3456 7890', '0812-****-7890'],
  ['62123456', '0123-****-3456'],
  ['12-34', '12-34'],
  [null, ''],
])('%s is shown as %s', (phone, shown) => expect(maskPhone(phone)).toBe(shown))
