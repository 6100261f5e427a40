/**
 * A photo of a payment proof can tell where and when it was taken, with which phone, and what somebody wrote
 * into it. Everything of that kind is cut out before the photo is stored; the picture itself is not touched.
 */
type Bytes = Uint8Array<ArrayBuffer>

/** The photo without metadata; what is no sound JPEG or PNG comes back as it is. */
export function stripPhotoMetadata(image: Bytes): Bytes {
  if (image.length >= 4 && startsWith(image, [0xff, 0xd8])) return stripJpeg(image) ?? image
  if (image.length >= 9 && startsWith(image, [0x89, 0x50, 0x4e, 0x47])) return stripPng(image) ?? image
  return image
}

const startOfScan = 0xda
const endOfImage = 0xd9
const app1 = 0xe1 // Exif and XMP
const app13 = 0xed // IPTC
const comment = 0xfe

/** Keeps the orientation, or photos taken upright would lie on their side. */
function stripJpeg(image: Bytes): Bytes | undefined {
  const view = new DataView(image.buffer, image.byteOffset, image.length)
  const kept = [image.subarray(0, 2)]
  let orientation: number | undefined
  let exifPlace: number | undefined
  let at = 2
  while (at + 4 <= image.length && image[at] === 0xff) {
    const marker = image[at + 1]
    if (marker === startOfScan || marker === endOfImage) {
      if (exifPlace && orientation && orientation > 1) {
        kept.splice(exifPlace, 0, exifOrientationSegment(orientation))
      }
      return concat([...kept, image.subarray(at)])
    }
    if (marker === 0xff) {
      at += 1 // a fill byte
      continue
    }
    const length = view.getUint16(at + 2)
    const end = at + 2 + length
    if (length < 2 || end > image.length) return undefined
    if (marker === app1) {
      orientation ??= readExifOrientation(image.subarray(at + 4, end))
      exifPlace ??= kept.length
    } else if (marker !== app13 && marker !== comment) {
      kept.push(image.subarray(at, end))
    }
    at = end
  }
  return undefined
}

const orientationTag = 0x0112

function readExifOrientation(segment: Bytes): number | undefined {
  if (segment.length < 14 || asciiAt(segment, 0) !== 'Exif') return undefined
  const tiff = new DataView(segment.buffer, segment.byteOffset + 6, segment.length - 6)
  const littleEndian = tiff.getUint8(0) === 0x49
  const uint16 = (at: number) => (at + 2 <= tiff.byteLength ? tiff.getUint16(at, littleEndian) : -1)

  const directory = tiff.getUint32(4, littleEndian)
  if (directory < 8) return undefined
  const end = directory + 2 + 12 * uint16(directory)
  for (let entry = directory + 2; entry < end; entry += 12) {
    if (uint16(entry) !== orientationTag) continue
    const value = uint16(entry + 8)
    return value >= 1 && value <= 8 ? value : undefined
  }
  return undefined
}

/** The smallest Exif block there is: big-endian, one directory with this one entry. */
function exifOrientationSegment(orientation: number): Bytes {
  const header = [0xff, app1, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0]
  const tiff = [0x4d, 0x4d, 0, 42, 0, 0, 0, 8]
  const entry = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0]
  return Uint8Array.from([...header, ...tiff, 0, 1, ...entry, 0, 0, 0, 0])
}

const pngMetadata = new Set(['eXIf', 'tEXt', 'zTXt', 'iTXt', 'tIME'])

function stripPng(image: Bytes): Bytes | undefined {
  const view = new DataView(image.buffer, image.byteOffset, image.length)
  const kept = [image.subarray(0, 8)]
  let at = 8
  while (at + 12 <= image.length) {
    const end = at + 12 + view.getUint32(at) // length, type and checksum frame the data
    if (end > image.length) return undefined
    const type = asciiAt(image, at + 4)
    if (!pngMetadata.has(type)) kept.push(image.subarray(at, end))
    if (type === 'IEND') return concat(kept)
    at = end
  }
  return undefined
}

function startsWith(bytes: Bytes, start: number[]): boolean {
  return start.every((byte, index) => bytes[index] === byte)
}

/** The four letters that name a block. */
function asciiAt(bytes: Bytes, at: number): string {
  return String.fromCharCode(...bytes.subarray(at, at + 4))
}

function concat(parts: Bytes[]): Bytes {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}
