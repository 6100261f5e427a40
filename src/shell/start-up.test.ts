/*
 * Starts the program on data that an earlier start left behind: once on the same storage, once on
 * exported books opened by another phone. The first test compares what a restart keeps with what
 * an export contains; the second damages stored JSON and then signs in each listed officer.
 */
import { expect, test } from 'vitest'
import { execute } from '../core/database'
import { AppIdentity, editionProfileVivov } from '../shared/identity'
import { aGroup, aPhone, PIN } from '../testing/group'
import { noHost } from '../testing/host'
import { memoryKeyStore } from '../testing/key-store'
import { temporaryStorage } from '../testing/storage'
import { buildAppEnvironment, MAIN_DATABASE } from './start-up'

// Set before both tests, because opening the books reads the version, app id and server address
// from the current identity.
AppIdentity.use(editionProfileVivov)

test('a phone stays itself, and takes what proves it into no copy of the books', async () => {
  const keys = memoryKeyStore()
  const start = async () =>
    buildAppEnvironment({ storage: await temporaryStorage('same-phone'), keys }, noHost)
  const first = await start()
  // An id without its dashes has 32 digits; the last 16 give four groups of four.
  expect(first.deviceIdentity.deviceId).toMatch(/^ZD(-[0-9A-F]{4}){4}$/)
  await first.apiAccess.credential.save({ token: 'rahasia-perangkat' })
  // Latin-1 turns each byte into one character, so plain text can be searched for in the binary
  // database.
  const copy = Buffer.from(first.storage.exportBytes(MAIN_DATABASE)).toString('latin1')
  for (const own of [first.deviceIdentity.deviceId, 'rahasia']) expect(copy).not.toContain(own)
  // Decoded first, since base64 alone would hide the word from this check even if the token were
  // not sealed.
  expect(atob(first.storage.deviceValues.get('server_account')!)).not.toContain('rahasia')
  await first.storage.close()

  const again = await start()
  expect(again.deviceIdentity).toEqual(first.deviceIdentity)
  expect(again.apiAccess.credential.record).toEqual({ token: 'rahasia-perangkat' })
  await again.storage.close()
})

// A restored backup may hold it, or another phone may send it.
test('a damaged text among roles, settings or kept columns keeps no officer out', async () => {
  const { env: before, db, as } = await aGroup()
  as('PETUGAS', 'Budi')
  execute(db, "DELETE FROM mobile_meta WHERE key LIKE 'upgrade_%'")
  // A longer list breaks off in the middle and no longer parses; the permission expected at the
  // end must be there all the same.
  execute(db, 'UPDATE roles SET permissions_json = substr(permissions_json, 1, 250)')
  execute(db, "INSERT INTO sync_row_extras VALUES ('roles', 'x', '{')")
  for (const key of ['sync', 'vivov', 'device.location', 'update.mobile', 'loyalty'])
    execute(db, "INSERT OR REPLACE INTO settings (key, value_json, updated_at) VALUES (?, '{', '')", [key])

  const { env, ask } = await aPhone(before.storage.exportBytes(MAIN_DATABASE))
  expect(await ask('shell', 'firstScreen')).toMatchObject({ screen: 'signIn' })
  for (const { username } of (await ask('access', 'signInPage')).officers) {
    await ask('access', 'signIn', username, PIN)
    await ask('home', 'page')
    expect(env.session?.permissions, username).toContain('sales.checkout')
  }
})
