/*
 * Runs sign-in through the same ask calls that the screens use, against a fresh group in each
 * test. Covered are the lock after wrong PINs, the hint for a forgotten PIN, the traces a sign-in
 * leaves, and who is refused because of their branch. The lock depends on time, so those tests
 * move the clock instead of waiting.
 */
import { expect, test } from 'vitest'
import { queryOne, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { aGroup, moveClock, PIN } from '../testing/group'
import { addLocation } from './testing'

const WRONG = '9999'

test('five wrong PINs lock a username for 30 seconds; the right one starts the count anew', async () => {
  const { ask, as, env } = await aGroup()
  as('CASHIER', 'Budi')
  // Cleared so that a name read from the session later can only come from a sign-in in this test.
  env.session = undefined
  // Answers the officer's name or the error code, so that success and failure can be compared in
  // the same way.
  const signIn = (pin: string, username = 'budi') =>
    ask('access', 'signIn', username, pin).then(
      () => env.session?.name,
      error => error.code,
    )
  for (let n = 0; n < 4; n++) expect(await signIn(WRONG)).toBe('LOGIN_FAILED')
  // Spaces and capitals around the stored name "budi" do not matter, because the typed name is
  // trimmed and put in lower case.
  expect(await signIn(PIN, ' BUDI ')).toBe('Budi')
  // All five fail in the ordinary way only because the success above cleared the count; with the
  // four earlier failures kept, the lock would come sooner.
  for (let n = 0; n < 5; n++) expect(await signIn(WRONG)).toBe('LOGIN_FAILED')
  expect(await signIn(PIN)).toBe('LOGIN_LOCKED')
  moveClock('2025-01-10T09:00:31')
  // Waiting ends the lock but does not clear the count, so a single further wrong PIN locks again.
  expect(await signIn(WRONG)).toBe('LOGIN_FAILED')
  expect(await signIn(PIN)).toBe('LOGIN_LOCKED')
  // From 09:00:31 to 09:01:02 is 31 seconds, just past the second lock.
  moveClock('2025-01-10T09:01:02')
  expect(await signIn(PIN)).toBe('Budi')
  expect(await signIn(WRONG)).toBe('LOGIN_FAILED')
  expect(await signIn(PIN)).toBe('Budi')
})

test('after a wrong PIN an officer learns who can give a new one, where somebody can', async () => {
  const { ask, as, env, context } = await aGroup()
  const fail = (username: string) => ask('access', 'signIn', username, WRONG).catch(error => error.message)
  // The warning concerns the officer who is signed in, so the session is set back to Sari, the
  // owner, before asking.
  const warned = async () => {
    env.session = context.user
    return (await ask('access', 'onlyPinWarning')) !== undefined
  }
  as('CASHIER', 'Budi')
  as('ADMIN')
  expect(await fail('budi')).toBe(
    'Username atau PIN salah. Lupa PIN? Pemilik atau admin bisa menggantinya di Akun masuk & PIN.',
  )
  // An admin may not change the owner's account.
  expect([await fail('sari'), await warned()]).toEqual(['Username atau PIN salah', true])
  // With a second owner somebody can replace Sari's PIN: the hint appears for her and the warning
  // goes away.
  as('OWNER', 'Hendra')
  expect([await fail('sari'), await warned()]).toEqual([
    'Username atau PIN salah. Lupa PIN? Pemilik lain bisa menggantinya di Akun masuk & PIN.',
    false,
  ])
})

test('a clock that is set back keeps nobody locked out', async () => {
  const { ask } = await aGroup()
  for (let n = 0; n < 5; n++) await expect(ask('access', 'signIn', 'sari', WRONG)).rejects.toThrow()
  // A whole day back, the end of the lock lies much further ahead than 30 seconds, and the right
  // PIN must still get in.
  moveClock('2025-01-09')
  await ask('access', 'signIn', 'sari', PIN)
})

test('a sign-in is noted; a former officer is refused like a stranger', async () => {
  const { ask, as, db, env } = await aGroup()
  const { id } = as('PETUGAS', 'Joko').user
  const joko = () => queryOne<Row<'users'>>(db, 'SELECT * FROM users WHERE id = ?', [id])!
  // Taken before the sign-in, so that the comparison below proves that no column but last_login_at
  // changes.
  const before = joko()
  await ask('access', 'signIn', 'joko', PIN)
  expect(env.session).toMatchObject({ id, systemRole: 'PETUGAS' })
  expect(joko()).toEqual({ ...before, last_login_at: expect.any(String) })
  expect(queryOne(db, "SELECT user_id FROM audit_logs WHERE action = 'LOGIN'")).toEqual({ user_id: id })

  await ask('access', 'lock')
  expect(env.session).toBeUndefined()
  updateRows(db, 'users', { active: 0 }, 'id = ?', [id])
  // Code and message are the same for a switched-off officer and for an unknown username, so the
  // answer does not tell which names exist.
  const refused = { code: 'LOGIN_FAILED', message: 'Username atau PIN salah' }
  await expect(ask('access', 'signIn', 'joko', PIN)).rejects.toMatchObject(refused)
  await expect(ask('access', 'signIn', 'siapa', PIN)).rejects.toMatchObject(refused)
})

test('officers of another branch are neither offered nor let in; owners are, everywhere', async () => {
  const { ask, as, db, env, context } = await aGroup()
  const elsewhere = JSON.stringify([addLocation(db, 'Cabang Timur')])
  for (const user of [context.user, as('CASHIER', 'Budi').user])
    updateRows(db, 'users', { location_ids_json: elsewhere }, 'id = ?', [user.id])
  // An empty list stands for all outlets, so ani may work here although no branch is named.
  updateRows(db, 'users', { location_ids_json: '[]' }, 'id = ?', [as('CASHIER', 'ani').user.id])
  updateRows(db, 'locations', { name: 'Pos Barat' }, 'id = ?', [requireStoreLocationId(db)])
  env.session = undefined

  const { officers } = await ask('access', 'signInPage')
  // Sari is listed despite her assignment elsewhere, because owners are not bound to branches.
  // Sorting ignores case; otherwise "Sari" would come before "ani".
  expect(officers.map(({ name }) => name)).toEqual(['ani', 'Sari'])
  await expect(ask('access', 'signIn', 'budi', PIN)).rejects.toMatchObject({
    code: 'LOCATION_NOT_ALLOWED',
    message: 'Anda tidak ditugaskan di cabang "Pos Barat". Hubungi pemilik untuk mengatur cabang penempatan.',
  })
  // The branch is checked before anything is written, so a refusal leaves neither a session nor an
  // audit entry.
  expect(env.session).toBeUndefined()
  expect(queryOne(db, "SELECT id FROM audit_logs WHERE action = 'LOGIN'")).toBeUndefined()
})
