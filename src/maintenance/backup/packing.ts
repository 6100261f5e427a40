import { CORRUPT, SqliteError } from '../../platform/sqlite'
import { isDatabaseFile } from '../../platform/storage'

/*
 * A shared backup travels packed: share sheets take 50 MB at most, and data costs money. Its name can't tell that, as
 * phones and messengers change it.
 */

type Bytes = Uint8Array<ArrayBuffer>

/** Ten times what the books of 100 houses hold after three years. */
const MOST_UNPACKED = 300 * 2 ** 20
/** At worst, a step unpacks to a thousand times its size. */
const STEP = 16 * 2 ** 10

/** Leaves as they are books that would be refused when they come back. */
export async function pack(bytes: Bytes): Promise<Blob> {
  if (bytes.length > MOST_UNPACKED) return new Blob([bytes])
  const parts: Bytes[] = []
  for await (const part of passThrough(new CompressionStream('gzip'), bytes)) parts.push(part)
  return new Blob(parts)
}

/** A picked file as it was before it was packed, or as it is. */
export async function unpack(file: Blob): Promise<Bytes> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (bytes[0] !== 0x1f || bytes[1] !== 0x8b) return bytes
  try {
    return await inflate(bytes)
  } catch (error) {
    throw new SqliteError(CORRUPT, `cannot unpack: ${error}`)
  }
}

async function inflate(packed: Bytes): Promise<Bytes> {
  const size = new DataView(packed.buffer).getUint32(packed.length - 4, true) // as gzip ends
  if (size > MOST_UNPACKED) throw new RangeError(`${size} bytes`)
  const unpacked = new Uint8Array(size)
  let at = 0
  for await (const part of passThrough(new DecompressionStream('gzip'), packed)) {
    if (at === 0 && !isDatabaseFile(part)) return part // enough to be refused by
    unpacked.set(part, at) // fails when more comes than the file has told
    at += part.length
  }
  return unpacked
}

async function* passThrough(codec: CompressionStream | DecompressionStream, bytes: Bytes) {
  let at = 0
  const steps = new ReadableStream<Bytes>({
    pull(stream) {
      if (at >= bytes.length) return stream.close()
      stream.enqueue(bytes.subarray(at, at + STEP))
      at += STEP
    },
  })
  const reader = steps.pipeThrough(codec).getReader()
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return
    yield value
  }
}
