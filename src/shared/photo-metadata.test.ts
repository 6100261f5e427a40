/*
 * Builds tiny JPEG and PNG files as hex strings, runs them through `stripPhotoMetadata` and
 * compares the bytes that come back. The pieces are joined in the order they have in a file, so
 * each case shows which blocks go, which stay and where the orientation is put back.
 */
import { expect, test } from 'vitest'
import { stripPhotoMetadata } from './photo-metadata'

const strip = (hex: string) =>
  Buffer.from(stripPhotoMetadata(Uint8Array.from(Buffer.from(hex, 'hex')))).toString('hex')
const hexOf = (text: string) => Buffer.from(text, 'latin1').toString('hex')

const start = 'ffd8'
const jfif = 'ffe00004aabb'
const tables = 'ffdb000301'
const xmp = `ffe10007${hexOf('http:')}`
const caption = 'ffed0004aabb'
const comment = 'fffe00044849'
const picture = 'ffda0102fffe0004ffd9' // what looks like a comment in here is picture
/**
 * The length 0x22 is 34: 2 for itself, 6 for "Exif" with two zeros, 26 for the directory. "II"
 * makes this one little-endian, while the block written back is big-endian.
 */
const phoneExif = (orientation: number) =>
  `ffe10022${hexOf('Exif\0\0II*\0')}08000000010012010300010000000${orientation}00000000000000`
const ownExif = (orientation: number) =>
  `ffe10022${hexOf('Exif\0\0MM\0*')}0000000800010112000300000001000${orientation}000000000000`

// The new Exif block takes the place of the first APP1 block, here the XMP, even though the
// orientation comes from a later one. Orientation 1 needs no block, and 9 lies outside 1 to 8.
test.each([
  [
    'taken sideways',
    [start, jfif, xmp, tables, phoneExif(6), caption, comment, picture],
    [start, jfif, ownExif(6), tables, picture],
  ],
  ['taken upright', [start, jfif, phoneExif(1), comment, picture], [start, jfif, picture]],
  ['with an unknown orientation', [start, phoneExif(9), tables, picture], [start, tables, picture]],
  ['without Exif', [start, jfif, xmp, tables, picture], [start, jfif, tables, picture]],
  ['with fill bytes', [start, 'ffff', comment, tables, picture], [start, tables, picture]],
])('a JPEG %s keeps only its orientation', (_, photo, expected) => {
  expect(strip(photo.join(''))).toBe(expected.join(''))
})

/**
 * The length counts the data alone, two hex digits to a byte. The checksum can be made up, since
 * chunks are copied without verifying it.
 */
const chunk = (type: string, data = '') => {
  const length = (data.length / 2).toString(16).padStart(8, '0')
  return `${length}${hexOf(type)}${data}c0ffee00`
}
const signature = '89504e470d0a1a0a'
const header = chunk('IHDR', '0102')
const pixels = chunk('IDAT', 'aabbcc')

test('a PNG loses its texts, time and Exif', () => {
  const metadata = ['eXIf', 'tEXt', 'zTXt', 'iTXt', 'tIME'].map(type => chunk(type, 'abcd')).join('')
  expect(strip(signature + header + metadata + pixels + chunk('IEND'))).toBe(
    signature + header + pixels + chunk('IEND'),
  )
})

// All or nothing: in the damaged files a comment or text was already skipped when the fault shows,
// yet the whole image returns.
test.each([
  ['a JPEG cut off before its picture', start + comment + tables],
  ['a JPEG with an impossible length', `${start}${comment}ffdb0001${picture}`],
  ['a JPEG whose block runs past the end', `${start}${comment}ffdbffff${picture}`],
  ['a JPEG with something between its blocks', `${start}${comment}00${picture}`],
  ['a PNG without an end', signature + header + chunk('tEXt', 'abcd') + pixels],
  ['a PNG whose chunk runs past the end', `${signature}${chunk('tEXt')}ffffffff${hexOf('IDAT')}00000000`],
  ['a GIF', hexOf('GIF89a, not for us')],
  ['nothing', ''],
])('%s comes back as it was', (_, image) => {
  expect(strip(image)).toBe(image)
})
