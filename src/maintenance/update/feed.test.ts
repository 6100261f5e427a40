/*
 * Follows a feed from its text to the decision about it: what is accepted and how it is
 * normalised, which addresses are allowed, and what a phone with version 1.9 is told to do. The
 * cases change single fields of one valid feed, so a result can be traced to the change.
 */
import { expect, test } from 'vitest'
import { moveClock } from '../../testing/group'
import { parseUpdateFeed, updateFeedUrl } from './feed'
import { decideUpdateAction, evaluateUpdate } from './policy'

const APP = 'com.lumeka.vivov'
const file = { abi: 'web', name: 'v.json', size: 10, sha256: 'ab'.repeat(32), versionCode: 5 }
const textOf = (changes: object) =>
  JSON.stringify({ app: APP, version: '1.10', build: 3, files: [file], ...changes })
/**
 * Replaces the whole list by one altered entry.
 */
const withFile = (changes: object) => textOf({ files: [{ ...file, ...changes }] })

test('a feed is normalised, and reads the same when it was stored', () => {
  // Thirty-two pairs with colons between them, in capitals, must come out as 64 small hex digits.
  const signerSha256 = Array(32).fill('AB').join(':')
  const files = [{ ...file, abi: null, name: 'v.apk' }]
  const feed = parseUpdateFeed(textOf({ notes: ['Kas "1.0"', 'Arisan'], signerSha256, files }), APP)
  expect(feed).toMatchObject({ notes: 'Kas "1.0"\nArisan', minVersion: '', signerSha256: 'ab'.repeat(32) })
  expect(feed.files[0].abi).toBe('universal')
  // The settings keep the parsed feed, so normalising it a second time must change nothing.
  expect(parseUpdateFeed(JSON.stringify(feed), APP)).toEqual(feed)
})

// The row for the version also has a bad build, yet the version is named, since it is read first.
// The fraction 3.0 is put in by text, because `JSON.stringify` would write it as 3. Capitals are
// refused in a file's hash, although a signer's fingerprint may have them.
test.each([
  ['bukan JSON', '<html>'],
  ['bukan objek', '[]'],
  ['bukan untuk aplikasi ini (com.lumeka.kos)', textOf({ app: 'com.lumeka.kos' })],
  ['versi', textOf({ version: 'baru', build: 0 })],
  ['nomor build', textOf({}).replace('"build":3', '"build":3.0')],
  ['versi minimum', textOf({ minVersion: 1 })],
  ['sidik penanda tangan', textOf({ signerSha256: 'ab' })],
  ['daftar file kosong', textOf({ files: [] })],
  ['file', textOf({ files: [null] })],
  ['nama file', withFile({ name: '.v.json' })],
  ['nama file', withFile({ name: 'x/v.json' })],
  ['nama file', withFile({ name: 'v.exe' })],
  ['ukuran file', withFile({ size: '10' })],
  ['sha256', withFile({ sha256: 'AB'.repeat(32) })],
  ['versionCode', withFile({ versionCode: 0 })],
  ['abi', withFile({ abi: 64 })],
])('a feed is refused: %s', (reason, text) => {
  const message = `Info pembaruan tidak valid: ${reason}`
  expect(() => parseUpdateFeed(text, APP)).toThrow(expect.objectContaining({ message }))
})

test('the feed lies in the folder of its channel, and comes over https', () => {
  expect(updateFeedUrl('https://rt.example/kas', 'beta').href).toBe('https://rt.example/kas/beta/latest.json')
  // Port 80 is the default for http, so `URL` drops it.
  expect(updateFeedUrl('http://localhost:80/', 'stable').href).toBe('http://localhost/stable/latest.json')
  expect(() => updateFeedUrl('http://rt.example', 'stable')).toThrow('Alamat pembaruan harus https://')
  expect(() => updateFeedUrl('https://rt.example', '..')).toThrow('Kanal pembaruan tidak dikenal: ..')
})

// The number in `postponed` is hours: after 23 the offer still rests, after 24 it returns, and a
// postponed 1.9.1 does not silence 1.10. A minimum above 1.9 overrides the postponement, but a
// busy program still waits. An equal version is offered only for its higher version code, 6
// against 5.
test.each([
  { action: 'offer' },
  { action: 'wait', busy: true },
  { action: 'nothing', postponed: ['1.10', 23] },
  { action: 'offer', postponed: ['1.10', 24] },
  { action: 'offer', postponed: ['1.9.1', 1] },
  { action: 'offer', feed: { minVersion: '1.9' } },
  { action: 'block', feed: { minVersion: '1.9.1' }, postponed: ['1.10', 1] },
  { action: 'wait', feed: { minVersion: '1.10' }, busy: true },
  { action: 'nothing', feed: { version: '1.8.9' } },
  { action: 'nothing', feed: { version: '1.9.0-beta' } },
  { action: 'offer', feed: { version: '1.9.0', files: [{ ...file, versionCode: 6 }] } },
  { action: 'nothing', feed: { files: [{ ...file, abi: 'arm64-v8a' }] } },
  { action: 'offer', feed: { files: [{ ...file, abi: 'universal' }] } },
] as const)('installed 1.9, feed 1.10 with $feed, busy $busy, postponed $postponed: $action', row => {
  const { action, feed = {}, busy = false, postponed = [null, 0] } = { ...row }
  moveClock('2025-01-10T09:00Z')
  // With 23 hours this is 10:00 UTC on the day before.
  const postponedAt = new Date(Date.parse('2025-01-10T09:00Z') - postponed[1] * 3_600_000).toISOString()
  // This phone takes packages for `web` or `universal`, so one for another `abi` leads to nothing.
  const result = evaluateUpdate(parseUpdateFeed(textOf(feed), APP), {
    versionName: 'v1.9',
    versionCode: 5,
    abis: ['web'],
  })
  const settings = {
    channel: 'stable',
    lastCheckAt: null,
    lastFeed: null,
    postponedVersion: postponed[0],
    postponedAt,
  } as const
  expect(decideUpdateAction(result, busy, settings)).toBe(action)
})
