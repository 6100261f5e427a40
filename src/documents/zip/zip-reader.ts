import { concatBytes } from '@noble/hashes/utils.js'
import { Inflate } from 'fflate'
import { newFileError } from '../file-error'

/** Far above any list that people import, and still within a cheap phone's memory. */
const maxInflatedBytes = 100 * 1024 * 1024

/** So that little is inflated past the limit before it is noticed. */
const inflateStep = 16 * 1024

const longestComment = 0xffff

/** The members of a picked spreadsheet file by name; the only archives read are ".xlsx" files, and the messages say so. */
export function readZipEntries(archive: Uint8Array): Map<string, Uint8Array> {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.length)
  const endRecord = findEndRecord(view)
  const entries = new Map<string, Uint8Array>()
  let room = maxInflatedBytes
  let header = view.getUint32(endRecord + 16, true)
  for (let left = view.getUint16(endRecord + 10, true); left > 0; left--) {
    if (!hasSignature(view, header, 46, 0x02014b50)) throw newFileError('File .xlsx rusak (daftar isi zip)')
    const nameSize = view.getUint16(header + 28, true)
    const name = new TextDecoder().decode(archive.subarray(header + 46, header + 46 + nameSize))
    const data = memberData(archive, view, header)
    const method = view.getUint16(header + 10, true)
    if (method === 0) {
      entries.set(name, data)
    } else if (method === 8) {
      const inflated = inflateWithin(room, data)
      room -= inflated.length
      entries.set(name, inflated)
    } else {
      throw newFileError('File .xlsx memakai kompresi yang tidak dikenal')
    }
    header += 46 + nameSize + view.getUint16(header + 30, true) + view.getUint16(header + 32, true)
  }
  return entries
}

/** The record stands at the end, behind it only a comment of unknown length. */
function findEndRecord(view: DataView): number {
  const last = view.byteLength - 22
  for (let at = last; at >= Math.max(0, last - longestComment); at--) {
    if (view.getUint32(at, true) === 0x06054b50) return at
  }
  throw newFileError('File .xlsx rusak (bukan zip yang utuh)')
}

/** A member's bytes as they lie in the archive, found through its header in the directory. */
function memberData(archive: Uint8Array, view: DataView, header: number): Uint8Array {
  const local = view.getUint32(header + 42, true)
  if (!hasSignature(view, local, 30, 0x04034b50)) throw newFileError('File .xlsx rusak (isi zip)')
  const start = local + 30 + view.getUint16(local + 26, true) + view.getUint16(local + 28, true)
  const end = start + view.getUint32(header + 20, true)
  if (end > archive.length) throw newFileError('File .xlsx terpotong')
  return archive.subarray(start, end)
}

function hasSignature(view: DataView, at: number, size: number, signature: number): boolean {
  return at + size <= view.byteLength && view.getUint32(at, true) === signature
}

/** A few kilobytes can hold gigabytes of nothing: stops as soon as more comes out than there is room for. */
function inflateWithin(room: number, data: Uint8Array): Uint8Array {
  const chunks: Uint8Array[] = []
  let size = 0
  const inflate = new Inflate(chunk => {
    size += chunk.length
    if (size > room) throw new RangeError(`More than ${maxInflatedBytes} bytes`)
    chunks.push(chunk)
  })
  try {
    for (let at = 0; at < data.length; at += inflateStep) {
      inflate.push(data.subarray(at, at + inflateStep), at + inflateStep >= data.length)
    }
  } catch (error) {
    throw newFileError('File .xlsx rusak (isi zip)', String(error))
  }
  return concatBytes(...chunks)
}
