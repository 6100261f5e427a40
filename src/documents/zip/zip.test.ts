/*
 * Builds small archives with the writer, hands them to the reader, and checks the bytes written
 * and the members read back. Damaged archives come from overwriting single bytes at fixed offsets,
 * so the tests depend on the writer's layout: local header, name and data, then the directory,
 * then the end record.
 */
import { deflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { readZipEntries } from './zip-reader'
import { buildZipArchive } from './zip-writer'

const utf8 = (text: string) => new TextEncoder().encode(text)
const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')

const abc = () => buildZipArchive([{ name: 'a.txt', data: utf8('abc') }])
/**
 * The local header's 30 bytes, 5 of the name and 3 of data come first.
 */
const directoryOfAbc = 38

/** The archive of "abc" with one byte changed. */
function abcWith(at: number, byte: number): Uint8Array {
  const archive = abc()
  archive[at] = byte
  return archive
}

/** An archive whose only member, "a.txt", claims to be deflated. */
function deflated(data: Uint8Array): Uint8Array {
  const archive = buildZipArchive([{ name: 'a.txt', data }])
  // Changes the method field 10 bytes into the directory entry, where 8 means deflate. The local
  // header stays as written.
  archive[30 + 'a.txt'.length + data.length + 10] = 8
  return archive
}

test('an archive has the same bytes on every run', () => {
  const archive = abc()
  expect(archive).toHaveLength(111)
  // The date and then the checksum of "abc". A date taken from the clock would differ between
  // runs.
  expect(hex(archive.subarray(12, 18))).toBe('2100c2412435')
  expect(hex(archive.subarray(-22))).toBe('504b0506000000000100010033000000260000000000')
  expect(hex(buildZipArchive([]))).toBe(`504b0506${'00'.repeat(18)}`)
})

test('members come back under their names, whatever comment follows', () => {
  const members = [
    { name: 'lengkap/kosong.csv', data: utf8('') },
    { name: 'lengkap/é.csv', data: utf8('isi') },
    { name: 'b.txt', data: Uint8Array.from({ length: 300 }, (_, index) => index) },
  ]
  const archive = buildZipArchive(members)
  // 65,535 bytes is the longest comment the format allows. One byte more is refused below.
  const withComment = new Uint8Array(archive.length + 0xffff)
  withComment.set(archive)
  const expected = members.map(({ name, data }) => [name, data])
  expect(Array.from(readZipEntries(archive))).toEqual(expected)
  expect(Array.from(readZipEntries(withComment))).toEqual(expected)
})

test('a deflated member is inflated', () => {
  const data = Uint8Array.from({ length: 200_000 }, (_, index) => (index * index) >> 7)
  expect(hex(readZipEntries(deflated(deflateRawSync(data))).get('a.txt')!)).toBe(hex(data))
})

// The byte at 111 - 3 is the highest of the directory's offset in the end record, so 0xff there
// points far behind the file.
test.each([
  [
    'an end that lies too far up',
    'bukan zip yang utuh',
    () => new Uint8Array([...abc(), ...Array(0x10000).fill(0)]),
  ],
  ['less than an end record', 'bukan zip yang utuh', () => utf8('PK\x05\x06')],
  ['a broken directory', 'daftar isi zip', () => abcWith(directoryOfAbc, 0)],
  ['a directory outside of the file', 'daftar isi zip', () => abcWith(111 - 3, 0xff)],
  ['a broken member', 'isi zip', () => abcWith(0, 0)],
  ['a broken stream', 'isi zip', () => deflated(new Uint8Array(50).fill(0xff))],
  [
    'a stream that was cut off',
    'isi zip',
    () => deflated(deflateRawSync(utf8('Iuran Maret')).subarray(0, -2)),
  ],
  [
    'a few kilobytes that would fill the memory',
    'isi zip',
    () => deflated(deflateRawSync(new Uint8Array(101 << 20), { level: 1 })),
  ],
])('refuses %s', (_, fault, archive) => {
  expect(() => readZipEntries(archive())).toThrow(
    expect.objectContaining({ code: 'VALIDATION', message: `File .xlsx rusak (${fault})` }),
  )
})

test('refuses a member that ends behind the file and an unknown compression', () => {
  // Offset 20 holds the low byte of the compressed size: 3 becomes 200, more than the whole
  // archive's 111 bytes.
  expect(() => readZipEntries(abcWith(directoryOfAbc + 20, 200))).toThrow('File .xlsx terpotong')
  expect(() => readZipEntries(abcWith(directoryOfAbc + 10, 12))).toThrow(
    'File .xlsx memakai kompresi yang tidak dikenal',
  )
})
