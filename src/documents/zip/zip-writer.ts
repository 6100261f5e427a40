import { concatBytes } from '@noble/hashes/utils.js'

/** One member of an archive: its path with "/" between folders, and its bytes. */
export interface ZipEntry {
  readonly name: string
  readonly data: Uint8Array
}

const localHeaderSize = 30
const directoryHeaderSize = 46
const endRecordSize = 22

/** 1 January 1980: without a real time the same entries always give the same bytes. */
const fixedDate = 0x0021
const version = 20

interface Member<Content> {
  readonly name: string
  readonly size: number
  readonly checksum: number
  readonly content: Content
}

/** Members are stored uncompressed, which keeps writing cheap. */
export function buildZipArchive(entries: readonly ZipEntry[]): Uint8Array<ArrayBuffer> {
  const members = entries.map(({ name, data }) => ({
    name,
    size: data.length,
    checksum: crc32(data),
    content: data,
  }))
  return concatBytes(...archiveParts(members))
}

/** A member of an archive too large for the memory: the browser keeps its bytes, on the disk if it must. */
export type LargeZipEntry = Member<Blob>

export function largeZipEntry(name: string, portions: Iterable<Uint8Array<ArrayBuffer>>): LargeZipEntry {
  const blobs: Blob[] = []
  let checksum = 0
  for (const portion of portions) {
    checksum = crc32(portion, checksum)
    blobs.push(new Blob([portion]))
  }
  const content = new Blob(blobs)
  return { name, size: content.size, checksum, content }
}

export const buildLargeZipArchive = (entries: readonly LargeZipEntry[]): Blob =>
  new Blob(archiveParts(entries), { type: 'application/zip' })

/** Each member behind its header, then the directory of them all. */
function archiveParts<Content>(members: readonly Member<Content>[]): (Uint8Array<ArrayBuffer> | Content)[] {
  const directory: Uint8Array[] = []
  let offset = 0
  const parts = members.flatMap(member => {
    const header = localHeader(member)
    directory.push(directoryHeader(header, offset))
    offset += header.length + member.size
    return [header, member.content]
  })
  const listed = concatBytes(...directory)
  return [...parts, listed, endRecord(members.length, listed.length, offset)]
}

function localHeader({ name, size, checksum }: Member<unknown>): Uint8Array<ArrayBuffer> {
  const nameBytes = new TextEncoder().encode(name)
  const header = concatBytes(new Uint8Array(localHeaderSize), nameBytes)
  const view = new DataView(header.buffer)
  view.setUint32(0, 0x04034b50, true)
  view.setUint16(4, version, true)
  view.setUint16(12, fixedDate, true)
  view.setUint32(14, checksum, true)
  view.setUint32(18, size, true)
  view.setUint32(22, size, true)
  view.setUint16(26, nameBytes.length, true)
  return header
}

function directoryHeader(local: Uint8Array, offset: number): Uint8Array {
  const header = concatBytes(new Uint8Array(directoryHeaderSize), local.subarray(localHeaderSize))
  const view = new DataView(header.buffer)
  view.setUint32(0, 0x02014b50, true)
  view.setUint16(4, version, true)
  // From here to the name's length the directory repeats the member's own header.
  header.set(local.subarray(4, 28), 6)
  view.setUint32(42, offset, true)
  return header
}

function endRecord(members: number, directorySize: number, directoryStart: number): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(endRecordSize))
  view.setUint32(0, 0x06054b50, true)
  view.setUint16(8, members, true)
  view.setUint16(10, members, true)
  view.setUint32(12, directorySize, true)
  view.setUint32(16, directoryStart, true)
  return new Uint8Array(view.buffer)
}

const crc32Table = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

/** Goes on from the checksum of the bytes before. */
export function crc32(data: Uint8Array, before = 0): number {
  let register = ~before
  for (let at = 0; at < data.length; at++) {
    register = (register >>> 8) ^ crc32Table[(register ^ data[at]) & 0xff]
  }
  return (register ^ 0xffffffff) >>> 0
}
