/*
 * Plays the publishing of listings against a test server while the clock is moved by hand. Pushes
 * are started in two ways: `pushAt` calls the push directly and tells its outcome, `publish` goes
 * through the service as the editor does. What came of them is read from the payloads that the
 * server received and from the texts on the editor's card and the tile. Steps within a test build
 * on each other, since the time and result of one push decide what the next may do.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { execute } from '../../core/database'
import { saveSyncSettings, setSyncFlag } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { connect } from '../../testing/connected'
import { moveClock } from '../../testing/group'
import { Refusal } from '../../testing/server/routes'
import { anOutlet } from '../testing'
import { pushPublicProfile } from './push'

// `void` keeps the spy from being returned: Vitest would take a returned function for a clean-up
// and call it after the test.
beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}))

/**
 * Lists the outlet but sends nothing yet, so that each test chooses how its first push goes.
 * `received` is the server's own array and grows as pushes arrive.
 */
async function aListedOutlet() {
  const outlet = await anOutlet()
  const server = connect(outlet)
  outlet.save()
  return {
    ...outlet,
    server,
    received: server.directory.received,
    /** As the hourly job does. */
    async pushAt(time: string) {
      moveClock(time)
      return (await pushPublicProfile(outlet.env.apiAccess)).status
    },
    /** As the editor does after saving, and the job of every minute. */
    publish: () => outlet.ask('listing', 'publish'),
    /** The editor's card. */
    status: async () => (await outlet.ask('listing', 'editor', outlet.id)).status!,
    tile: async () => (await outlet.ask('listing', 'tile'))?.status,
  }
}

test('a saved change goes at once; unchanged data wait seven days', async () => {
  const { received, publish, pushAt, save, status } = await aListedOutlet()
  await publish()
  // Nothing has changed since, so this one doesn't reach the server.
  await publish()
  expect(received).toHaveLength(1)
  expect(await status()).toEqual({
    url: 'https://lumeka.example/toko/kota-bandung/rt-05-griya-melati',
    isHidden: false,
    warnings: ['Alamat belum diisi'],
    push: 'Terakhir dikirim ke lumeka.example 10/01/2025 09.00.',
  })
  // The first push went at 09:00 on the 10th: a minute short of seven days nothing is sent, a
  // minute past them it is.
  expect([await pushAt('2025-01-17T08:59'), await pushAt('2025-01-17T09:01')]).toEqual(['UNCHANGED', 'SENT'])
  save({ name: 'Kopi' })
  await publish()
  expect((await status()).url).toMatch(/\/kopi$/)
})

test('a failing push is tried again after one hour, then after two; a saved change doesn’t wait', async () => {
  const { server, received, publish, pushAt, save, status } = await aListedOutlet()
  // Must come before the first publish, whose failure at 09:00 starts the pauses.
  server.off = true
  await publish()
  const outcomes = []
  // 09:59 is within the first hour and 10:01 past it. That second failure starts two hours, up to
  // 12:01, so 12:00 waits and 12:02 tries.
  for (const time of ['09:59', '10:01', '12:00', '12:02']) outcomes.push(await pushAt(`2025-01-10T${time}`))
  expect(outcomes).toEqual(['WAIT', 'FAILED', 'WAIT', 'FAILED'])
  expect((await status()).push).toBe(
    'Belum terkirim ke lumeka.example (belum tersambung ke internet atau server sibuk). Dicoba lagi otomatis. Terakhir dicoba 10/01/2025 12.02.',
  )

  server.off = false
  // The server is back, but the pause holds for `publish` too as long as nothing was saved.
  await publish()
  expect(received).toEqual([])
  save({ name: 'Kopi' })
  await publish()
  expect((await status()).push).toMatch(/^Terakhir dikirim/)
})

test('the pause never grows beyond a day', async () => {
  const { server, pushAt } = await aListedOutlet()
  // A refusal with 410 gives STOPPED, and yet the pushes of later days are tried again.
  server.spoil('public-profile', new Refusal(410, 'STORE_DELETED', 'Tutup'))
  expect(await pushAt('2025-01-10T09:00')).toBe('STOPPED')
  server.off = true
  // The day also serves as the minute, so each try is a little more than 24 hours after the last:
  // 09:11, then 09:12 the next day. Were the pause to go on doubling from one hour, the sixth
  // would last 32 hours and give WAIT.
  for (let day = 11; day < 19; day++) expect(await pushAt(`2025-01-${day}T09:${day}`)).toBe('FAILED')
})

test('the directory hears once that the last outlet has left the map', async () => {
  const { received, publish, pushAt, save, status } = await aListedOutlet()
  await publish()
  save({ listed: false })
  // Both are sent without a saved change in between. The second is a month later, so the seven
  // days alone would have let it go; it stays because the directory already knows.
  expect([await pushAt('2025-01-11'), await pushAt('2025-02-11')]).toEqual(['SENT', 'NOT_LISTED'])
  expect(received[1].outlets).toEqual([
    { locationId: expect.any(String), updatedAt: expect.any(String), listed: false },
  ])
  expect((await status()).url).toBeNull()
})

test('an expired token is renewed', async () => {
  const { server, publish, pushAt } = await aListedOutlet()
  await publish()
  server.devices.expireTokens()
  // Ten days on, so that even unchanged data are due and the token is needed.
  expect(await pushAt('2025-01-20')).toBe('SENT')
})

test('a reply that can’t be read counts as a failure, and isn’t asked for again each minute', async () => {
  const { env, publish, save, status } = await aListedOutlet()
  await publish()
  save({ name: 'Kopi' })
  // The id is a number where a text belongs, so the reply arrives but can't be read.
  const send = vi.fn(async () => Response.json({ results: [{ locationId: 5 }] }))
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  await publish()
  await publish()
  // Called once for two publishes: the saved change was tried, and the failure now makes it wait.
  expect(send).toHaveBeenCalledOnce()
  expect((await status()).push).toMatch(/^Belum terkirim/)
})

test('what is saved while a push is under way goes with the next one', async () => {
  const { server, publish, pushAt, save, status } = await aListedOutlet()
  // Runs in the middle of a push. It removes itself first, so that the later push isn't disturbed
  // again.
  server.before = async call => {
    if (!call.includes('public-profile')) return
    server.before = undefined
    save({ name: 'Kopi' })
    // The push that is under way keeps a second one out, even though there is a new change to
    // send.
    expect(await pushAt('2025-01-10T09:01')).toBe('BUSY')
  }
  await publish()
  // Sends the name that was saved meanwhile: the end of the first push mustn't mark it as sent.
  await publish()
  expect((await status()).url).toMatch(/\/kopi$/)
})

test('with synchronisation nothing is sent, and no card waits for an answer', async () => {
  const { db, server, publish, pushAt, status } = await aListedOutlet()
  await publish()
  // A month has passed by the next push, so it does ask the server, and gets this refusal.
  server.spoil('public-profile', new Refusal(409, 'USE_SYNC', 'Lewat sinkronisasi'))
  expect(await pushAt('2025-02-10')).toBe('CLOUD')
  expect(await status()).toBeNull()

  saveSyncSettings(db, { enabled: true })
  // Counted after the refusal, so the last line proves that no further request of any kind goes
  // out while synchronisation is on.
  const calls = server.calls.length
  expect(await pushAt('2025-03-10')).toBe('CLOUD')
  expect(server.calls).toHaveLength(calls)
})

test('who leaves the map after synchronisation was switched off says so until it has arrived', async () => {
  // Synchronisation is on during the first publish, so `received` stays empty until the outlet has
  // left the map. That it was listed must be told all the same.
  const { db, server, received, publish, pushAt, save, tile } = await aListedOutlet()
  saveSyncSettings(db, { enabled: true })
  await publish()
  saveSyncSettings(db, { enabled: false })
  save({ listed: false })
  server.off = true
  await publish()
  expect(await tile()).toBe('Perubahan belum sampai ke peta · akan terkirim sendiri')
  server.off = false
  // The failed try was on the 10th, so its pause is over. Once the news has arrived, a month
  // changes nothing.
  expect([await pushAt('2025-01-11'), await pushAt('2025-02-11')]).toEqual(['SENT', 'NOT_LISTED'])
  expect(received).toMatchObject([{ outlets: [{ listed: false }] }])
  expect(await tile()).toBe('Belum tampil di peta')
})

test('a server that takes the listing only by synchronisation is asked once for each change', async () => {
  const { db, server, publish, pushAt, save, tile } = await aListedOutlet()
  saveSyncSettings(db, { enabled: true })
  await publish()
  // The pull is set to this moment and the clock then moves five minutes on, so that the outlet
  // leaves the map after the last synchronisation.
  saveSyncSettings(db, { enabled: false, lastPullAt: nowIso() })
  moveClock('2025-01-10T09:05')
  save({ listed: false })
  // Prepares the refusal anew before each push, so that a second request would be refused as well,
  // and counted.
  server.before = call => {
    if (call.includes('public-profile'))
      server.spoil(call, new Refusal(409, 'USE_SYNC', 'Lewat sinkronisasi'))
  }
  const asked = () => server.calls.filter(call => call.includes('public-profile')).length
  await publish()
  await publish()
  // The refusal is remembered for this change, so the second publish stays away from the server.
  expect(asked()).toBe(1)
  expect(await tile()).toBe('Perubahan belum sampai ke peta · nyalakan sinkronisasi dulu')
  save({ name: 'Kopi' })
  await publish()
  // The new name was worth one more request, making two. The push a month later answers CLOUD
  // without asking.
  expect([await pushAt('2025-02-10'), asked()]).toEqual(['CLOUD', 2])
  saveSyncSettings(db, { enabled: true })
  expect(await tile()).toBe('Tampil di peta Lumeka')
})

test('an outlet is said to be on the map only once the server has it and the directory shows it', async () => {
  const { db, env, id, server, publish, pushAt, save, status, tile } = await aListedOutlet()
  // The first text promises that the outlet will appear, the second says that it has.
  const [waits, shown] = ['Belum tampil di peta · akan tampil setelah terkirim', 'Tampil di peta Lumeka']
  server.off = true
  await publish()
  expect(await tile()).toBe(waits)
  server.off = false
  // Two hours after the failure, so its pause is over.
  expect([await pushAt('2025-01-10T11:00'), await tile()]).toEqual(['SENT', shown])

  // The server accepts the push, but the directory doesn't show the outlet: delivery alone isn't
  // enough for the tile.
  const send = async () => Response.json({ results: [{ locationId: id, state: 'HIDDEN' }] })
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  save({ name: 'Kopi' })
  await publish()
  expect([await tile(), (await status()).isHidden]).toEqual(['Belum tampil di peta', true])

  saveSyncSettings(db, { enabled: true })
  setSyncFlag(db, 'enabled', '1')
  save({ name: 'Teh' })
  expect(await tile()).toBe(waits)
  // Empties the queue as a finished synchronisation would; from then on the change counts as
  // delivered.
  execute(db, 'DELETE FROM sync_outbox')
  expect(await tile()).toBe(shown)
})
