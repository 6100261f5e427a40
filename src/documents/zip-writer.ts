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

/** Members are stored uncompressed, which keeps writing cheap. */
export function buildZipArchive(entries: readonly ZipEntry[]): Uint8Array<ArrayBuffer> {
  // Names are encoded first because the headers count bytes, not characters: "é" takes two.
  const members = entries.map(({ name, data }) => ({ name: new TextEncoder().encode(name), data }))
  const nameSizes = members.reduce((sum, { name }) => sum + name.length, 0)
  const dataSizes = members.reduce((sum, { data }) => sum + data.length, 0)
  const directoryStart = members.length * localHeaderSize + nameSizes + dataSizes
  const directorySize = members.length * directoryHeaderSize + nameSizes

  // Sized exactly in advance: one member with a 5-byte name and 10 bytes of data puts the
  // directory at 45, makes it 51 long and the archive 118.
  const archive = new Uint8Array(directoryStart + directorySize + endRecordSize)
  const view = new DataView(archive.buffer)
  let local = 0
  let directory = directoryStart
  for (const { name, data } of members) {
    // Has to be written before the directory entry, which copies from it.
    writeLocalHeader(view, local, name.length, data)
    archive.set(name, local + localHeaderSize)
    archive.set(data, local + localHeaderSize + name.length)

    view.setUint32(directory, 0x02014b50, true)
    view.setUint16(directory + 4, version, true)
    // From here to the name's length the directory repeats the member's own header.
    archive.copyWithin(directory + 6, local + 4, local + 28)
    // Where the member's own header starts; readers find the data through it.
    view.setUint32(directory + 42, local, true)
    archive.set(name, directory + directoryHeaderSize)

    local += localHeaderSize + name.length + data.length
    directory += directoryHeaderSize + name.length
  }

  // After the loop `directory` stands right behind the last entry, where the end record belongs.
  view.setUint32(directory, 0x06054b50, true)
  view.setUint16(directory + 8, members.length, true)
  view.setUint16(directory + 10, members.length, true)
  view.setUint32(directory + 12, directorySize, true)
  view.setUint32(directory + 16, directoryStart, true)
  return archive
}

/**
 * Fields not set here stay zero from the new array, among them the compression method, where 0
 * means stored. Both sizes are therefore the same.
 */
function writeLocalHeader(view: DataView, at: number, nameSize: number, data: Uint8Array): void {
  view.setUint32(at, 0x04034b50, true)
  view.setUint16(at + 4, version, true)
  view.setUint16(at + 12, fixedDate, true)
  view.setUint32(at + 14, crc32(data), true)
  view.setUint32(at + 18, data.length, true)
  view.setUint32(at + 22, data.length, true)
  view.setUint16(at + 26, nameSize, true)
}

/**
 * The remainder for each possible byte, so that `crc32` takes one step per byte instead of eight.
 */
const crc32Table = Uint32Array.from({ length: 256 }, (_, index) => {
  let value = index
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

function crc32(data: Uint8Array): number {
  let register = 0xffffffff
  for (let at = 0; at < data.length; at++) {
    register = (register >>> 8) ^ crc32Table[(register ^ data[at]) & 0xff]
  }
  // The shift makes the signed result of `^` unsigned again. Empty data gives 0.
  return (register ^ 0xffffffff) >>> 0
}
