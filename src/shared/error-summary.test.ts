import { expect, test } from 'vitest'
import { faultSource, summarizeError } from './error-summary'
import { AppError } from './errors'

const stack = (line: number) => `Error: gagal
    at simpan (kas.ts:${line}:7)
    at   jalankan (worker.ts:1:1)
    at c (c.ts:1:1)
    at d (d.ts:${line}:1)`

test('keeps one redacted line and the frames', () => {
  expect(summarizeError('worker', '\n  Error: nomor 081234567890 ganda \nrincian', stack(3))).toEqual({
    hash: expect.stringMatching(/^[0-9a-f]{16}$/),
    message: 'Error: nomor <angka> ganda',
    stack: 'at simpan (kas.ts:3:7)\nat jalankan (worker.ts:1:1)\nat c (c.ts:1:1)\nat d (d.ts:3:1)',
  })
})

test('the fingerprint is that of other phones', () => {
  // printf 'sync|Error: baris #|' | sha256sum
  expect(summarizeError('sync', 'Error: baris 12')?.hash).toBe('4d1b00a56c98d271')
})

test('repeats share a fingerprint; another place, source or text does not', () => {
  const hashOf = (source: string, text: string, stackTrace: string) =>
    summarizeError(source, text, stackTrace)?.hash
  const first = hashOf('worker', 'baris 12 gagal', stack(3))
  expect(hashOf('worker', 'baris 345 gagal', stack(3))).toBe(first)
  expect(hashOf('worker', 'baris 12 gagal', stack(3).replace('d.ts', 'e.ts'))).toBe(first)
  expect(hashOf('worker', 'baris 12 gagal', stack(4))).not.toBe(first)
  expect(hashOf('page', 'baris 12 gagal', stack(3))).not.toBe(first)
  expect(hashOf('worker', 'kolom 12 gagal', stack(3))).not.toBe(first)
})

test('long errors are cut and empty ones left out', () => {
  const frames = Array.from({ length: 20 }, (_, i) => `#${i}  ${'x'.repeat(600)}`).join('\n')
  const summary = summarizeError('worker', 'x'.repeat(600), frames)
  expect(summary?.message).toHaveLength(500)
  expect(summary?.stack).toHaveLength(4000)
  expect(summarizeError('worker', ' \n\n ', frames)).toBeUndefined()
  expect(summarizeError('worker', 'gagal', 'simpan@kas.ts:3')?.stack).toBeUndefined()
})

test.each([
  ['PRINTER_OFFLINE', 'printer'],
  ['BT_OFF', 'printer'],
  ['PRINT_OFF', undefined],
  ['SYNC_UNREACHABLE', 'sync'],
  ['SYNC_REQUIRED', undefined],
  ['FORBIDDEN', undefined],
])('a refusal of %s is logged under %s', (code, source) => {
  expect(faultSource(new AppError(code, 'x'), 'page')).toBe(source)
})

test('the frames of Safari and Firefox are kept too', () => {
  const trace = 'pay@https://rt.example/index.js:1:20\nmap@[native code]\n@https://rt.example/index.js:2:7'
  expect(summarizeError('page', 'TypeError: rusak', trace)?.stack).toBe(
    'at pay (https://rt.example/index.js:1:20)\nat (https://rt.example/index.js:2:7)',
  )
})
