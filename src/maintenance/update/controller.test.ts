/*
 * Runs the update from the check to the install result against a site played by a replaced
 * `fetch`. A test queues what goes wrong in `site.mishaps`, starts the update, and then compares
 * the requested ranges and what the page shows. Requests and pauses run on faked timeouts, so the
 * growing waits between attempts cost no real time.
 */
import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { AppIdentity, editionProfileVivov } from '../../shared/identity'
import { aGroup, moveClock } from '../../testing/group'
import { listBackupFiles } from '../backup/backups'
import { checkForUpdateIfDue, startUpdate, updateState } from './controller'

// `aPhoneAndASite` turns the fake timers on last, so the setup of the next test must find real
// ones again.
afterEach(() => void vi.useRealTimers())

/** How the site answers a request for the package: with a status, or with so many bytes before the line breaks. */
type Mishap = { status: number } | { breaksAfter: number } | { body: string }

/** A phone with version 1.9, and a site that has 1.10 in a package of 1,000 bytes. */
async function aPhoneAndASite(description: object = {}) {
  // As text 1.10 would sort before 1.9, so these versions are only in order when compared part by
  // part.
  AppIdentity.use({ ...editionProfileVivov, version: '1.9', downloadBaseAddress: 'https://rt.example/kas/' })
  const group = await aGroup()
  // JSON allows blanks after a value: the padding brings the package to the announced size, and it
  // can still be parsed.
  const bytes = JSON.stringify({ package: 'com.lumeka.vivov', versionCode: 7, ...description }).padEnd(1000)
  const sha256 = createHash('sha256').update(bytes).digest('hex')
  const files = [{ abi: 'web', name: 'v.json', size: 1000, sha256, versionCode: 7 }]
  // The site reads this object at each request, so a test can change the feed or its status
  // between two checks.
  const site = {
    feed: { app: 'com.lumeka.vivov', version: '1.10', build: 7, minVersion: '', files },
    feedStatus: 200,
    checks: 0,
    mishaps: [] as Mishap[],
    ranges: [] as (string | null)[],
  }
  const send: typeof fetch = async (url, init) => {
    const { pathname } = new URL(String(url))
    if (pathname === '/kas/stable/latest.json') {
      site.checks++
      return Response.json(site.feed, { status: site.feedStatus })
    }
    if (pathname !== '/kas/stable/v.json') return new Response(null, { status: 404 })
    const range = new Headers(init?.headers).get('Range')
    site.ranges.push(range)
    // With no mishap left, the site sends all that remains from the requested byte.
    const mishap = site.mishaps.shift() ?? { breaksAfter: 1000 }
    if (!('breaksAfter' in mishap))
      return new Response('body' in mishap ? mishap.body : null, mishap as ResponseInit)
    // "bytes=400-" gives 400, and a request without the header gives 0. With `breaksAfter: 1` the
    // reply is then the single byte at 400.
    const from = Number(range?.match(/\d+/) ?? 0)
    return new Response(bytes.slice(from, from + mishap.breaksAfter), { status: range ? 206 : 200 })
  }
  Object.assign(group.env.apiAccess, { client: { timeoutMs: 1000, send } })
  await group.ask('update', 'check', true)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  /** Starts the update, and lets the pauses between its attempts pass. */
  async function update() {
    const started = startUpdate(group.env)
    // `startUpdate` sets the phase before it first waits, so this loop sees a running download at
    // once. If the update was turned down, the loop ends without moving the time.
    while (updateState(group.env).phase === 'downloading') await vi.advanceTimersByTimeAsync(1000)
    return started
  }
  return { ...group, site, bytes, update, page: () => group.ask('update', 'page') }
}

const times = (count: number, mishap: Mishap) => Array.from({ length: count }, () => mishap)

test('an update backs the books up; after a failed install it needs no second download', async () => {
  const { env, ask, site, update, page } = await aPhoneAndASite()
  site.mishaps = [{ breaksAfter: 400 }]
  expect(await update()).toBe(7)
  // The line broke after 400 bytes, numbered 0 to 399, so the second request begins at 400.
  expect(site.ranges).toEqual([null, 'bytes=400-'])
  expect(listBackupFiles(env)[0].name).toContain('sebelum-pembaruan')
  expect(await update()).toBeUndefined() // one at a time
  // The phase stays at `installing` until a result arrives; only then can another update start.
  await ask('update', 'installResult', 'failed')
  expect(await page()).toMatchObject({
    error: expect.stringContaining('gagal dipasang'),
    release: { isReady: true },
  })
  expect(await update()).toBe(7)
  // Still two requests: the finished package was found in the store and used again.
  expect(site.ranges).toHaveLength(2)
})

// Five failures without gain are allowed, a sixth ends the download. In the third row one byte
// arrives after five, which sets the count back to 1; four more bring it to 5, and the eleventh
// request succeeds. In the second row a full reply of three bytes replaces the 400 stored ones, so
// the next range starts at 3.
test.each([
  { mishaps: [{ breaksAfter: 400 }, { status: 416 }], ranges: [null, 'bytes=400-', null] },
  { mishaps: [{ breaksAfter: 400 }, { body: '{"p' }], ranges: [null, 'bytes=400-', 'bytes=3-'] },
  { mishaps: [...times(5, { status: 503 }), { breaksAfter: 1 }, ...times(4, { status: 503 })], attempts: 11 },
  { mishaps: times(6, { status: 503 }), attempts: 6, error: /^Unduhan terputus.*\(Server menjawab 503\)$/ },
  {
    mishaps: times(6, { body: 'x'.repeat(1001) }),
    attempts: 6,
    error: /\(File lebih besar dari seharusnya\)$/,
  },
  { mishaps: [{ body: 'x'.repeat(1000) }], attempts: 1, error: /^File pembaruan rusak/ },
])('a download that meets $mishaps.0', async ({ mishaps, ranges, attempts, error }) => {
  const { site, update, page } = await aPhoneAndASite()
  site.mishaps = mishaps
  expect(await update()).toBe(error ? undefined : 7)
  expect(site.ranges).toEqual(ranges ?? expect.objectContaining({ length: attempts }))
  if (!error) return
  expect((await page()).error).toMatch(error)
  // A failure leaves the phase idle and the mishaps used up, so a new try goes through.
  expect(await update()).toBe(7)
})

test('a cancelled download goes on from its last byte', async () => {
  const { env, ask, site, update, page } = await aPhoneAndASite()
  site.mishaps = [{ breaksAfter: 400 }]
  const started = startUpdate(env)
  // Waits for the first bytes, so that the cancelled download leaves something to go on from.
  await vi.waitUntil(() => updateState(env).receivedBytes === 400)
  await ask('update', 'cancel')
  expect(await started).toBeUndefined()
  expect(await page()).toMatchObject({ phase: 'idle', info: 'Unduhan dibatalkan.', error: undefined })
  await update()
  expect(site.ranges).toEqual([null, 'bytes=400-'])
})

// Size and hash are computed from the altered content and therefore match: these packages are
// refused for what they say, after the download.
test.each([
  [{ package: null }, 'File pembaruan tidak bisa dibaca. Silakan unduh ulang.'],
  [{ package: 'com.lumeka.kos' }, 'File ini bukan pembaruan Lumeka Vivov.'],
  [{ versionCode: 6 }, 'Isi file tidak sesuai info pembaruan. Hubungi penjual.'],
])('a package with %o is not installed', async (description, error) => {
  const { update, page } = await aPhoneAndASite(description)
  expect(await update()).toBeUndefined()
  expect(await page()).toMatchObject({ phase: 'idle', error })
})

test('unasked checks come once a day, keep failures to themselves, and lift a block that was withdrawn', async () => {
  const { env, ask, site, page } = await aPhoneAndASite()
  await ask('update', 'block')
  await checkForUpdateIfDue(env)
  // The setup has already made the day's check, so the count stays at 1. The block does not take
  // hold because this release is not forced.
  expect([site.checks, updateState(env).blocked]).toEqual([1, false])
  site.feed.minVersion = '1.10'
  await ask('update', 'check', true)
  await ask('update', 'block')

  moveClock('2025-01-12')
  site.feedStatus = 500
  await checkForUpdateIfDue(env)
  // The three checks are the one of the setup, the one asked for and the one now due. Its failure
  // neither lifts the block nor shows an error.
  expect([site.checks, updateState(env).blocked, (await page()).error]).toEqual([3, true, undefined])
  await ask('update', 'check', true)
  expect((await page()).error).toBe('Server pembaruan menjawab 500. Coba lagi nanti.')

  // A failed check does not store its time, so the next one is still due. A 404 counts as an
  // answer, "no release", and lifts the block.
  site.feedStatus = 404
  await checkForUpdateIfDue(env)
  expect(updateState(env).blocked).toBe(false)
  expect(await page()).toMatchObject({ release: undefined, info: 'Aplikasi sudah versi terbaru.' })
})

test('another channel forgets the release and its postponement', async () => {
  const { ask, page } = await aPhoneAndASite()
  await ask('update', 'postpone')
  expect(await ask('update', 'action', false)).toBe('nothing')
  await ask('update', 'setChannel', 'beta')
  expect(await page()).toMatchObject({ channel: 'beta', lastCheckAt: null, release: undefined })
  await ask('update', 'setChannel', 'stable')
  await ask('update', 'check', true)
  // The same version was postponed a moment ago, but the change of channel erased that.
  expect(await ask('update', 'action', false)).toBe('offer')
})
