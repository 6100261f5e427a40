/*
 * Brings one package into the file store, over as many requests as it takes, and gives it its
 * final name only when size and SHA-256 match the feed. `fillPart` repeats `attempt` until the
 * `.part` file is full. That file carries the progress: each attempt starts from its bytes and
 * writes back what it has, so a later call can go on from it too.
 */
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes } from '@noble/hashes/utils.js'
import type { FileStore } from '../../platform/files'
import { AppError } from '../../shared/errors'
import type { UpdateFeedFile } from './feed'

export interface Download {
  send: typeof fetch
  url: URL
  file: UpdateFeedFile
  files: FileStore
  cancelled: AbortSignal
  /**
   * Gets the total so far, not the size of a chunk. It can fall when the server starts again from
   * the first byte.
   */
  onProgress(received: number): void
}

const FOLDER = 'updates/'
const HEAD_LIMIT_MS = 30_000
const MOST_FRUITLESS_ATTEMPTS = 5
const PAUSE_STEP_MS = 2000

/** Fetches a package over a line that breaks often, going on from the last byte; answers its path. */
export async function downloadUpdateFile(download: Download): Promise<string> {
  const { files, file } = download
  const target = FOLDER + file.name
  const part = `${target}.part`
  if (isCompleteUpdateFile(files.get(target), file)) {
    download.onProgress(file.size)
    return target
  }
  // Files of other releases go, but the part stays, because resuming depends on it.
  files.deleteAllBut(FOLDER, [part])
  await fillPart(download, part)
  if (!isCompleteUpdateFile(files.get(part), file)) {
    // `fillPart` takes a part of full size as finished, so if it stayed, each new try would fail
    // on the same bytes.
    files.delete(part)
    throw new AppError(
      'UPDATE_CHECKSUM',
      'File pembaruan rusak (tidak cocok dengan sidik sha256). File dihapus; silakan unduh ulang.',
    )
  }
  files.rename(part, target)
  return target
}

const isCompleteUpdateFile = (bytes: Uint8Array | undefined, file: UpdateFeedFile): boolean =>
  bytes?.length === file.size && bytesToHex(sha256(bytes)) === file.sha256

async function fillPart(download: Download, part: string): Promise<void> {
  const { files, file, cancelled } = download
  // More than the whole is another file, and no progress: a site that always sends that would be asked for ever.
  const usable = () => {
    const bytes = files.get(part)
    return bytes && bytes.length <= file.size ? bytes : new Uint8Array()
  }
  let fruitless = 0
  for (let before = usable(); before.length < file.size; before = usable()) {
    const failure = await attempt(download, part, before).catch(error => error)
    // Asked before the length, so a cancel counts even when the last bytes have just arrived.
    if (cancelled.aborted) throw new AppError('UPDATE_CANCELLED', 'Unduhan dibatalkan.')
    const { length } = usable()
    if (length === file.size) return
    // A gain sets the count to 1, not 0, so a pause of 2 seconds still follows. Further attempts
    // without gain wait 4, 6, 8 and 10 seconds, and the next one gives up.
    fruitless = length > before.length ? 1 : fruitless + 1
    if (fruitless > MOST_FRUITLESS_ATTEMPTS) throw newBrokenOffError(failure)
    await pause(fruitless * PAUSE_STEP_MS, cancelled)
  }
}

/** One request; what arrived stays in the part, however it ends. */
async function attempt(download: Download, part: string, before: Uint8Array): Promise<void> {
  const { files, file, onProgress } = download
  const { status, body } = await request(download, before.length)
  if (status !== 200 && status !== 206) {
    await body?.cancel()
    // 416 says that the range does not fit the server's file. Without the part the next attempt
    // asks for the whole.
    if (status === 416) files.delete(part)
    throw newDownloadError(status === 416 ? 'Ukuran file di server berbeda' : `Server menjawab ${status}`)
  }
  // A 200 carries the file from its first byte, even if a range was asked for; putting the old
  // bytes before it would double them.
  const chunks = [status === 206 ? before : new Uint8Array()]
  let received = chunks[0].length
  const reader = body!.getReader()
  try {
    onProgress(received)
    for (let next = await reader.read(); !next.done; next = await reader.read()) {
      chunks.push(next.value)
      received += next.value.length
      // The surplus chunk is already in `chunks` and gets stored, but `usable` treats a part that
      // is too long as empty.
      if (received > file.size) throw newDownloadError('File lebih besar dari seharusnya')
      onProgress(received)
    }
  } finally {
    reader.cancel().catch(() => {})
    files.put(part, concatBytes(...chunks))
  }
  if (received < file.size) throw newDownloadError('Koneksi terputus')
}

/** Only the reply's head has a time limit: its body may take as long as the line needs. */
async function request({ send, url, cancelled }: Download, from: number): Promise<Response> {
  // An abort that has already happened fires no event, so the handler set below would miss it.
  cancelled.throwIfAborted()
  const line = new AbortController()
  // `onabort` holds one handler, which `request` and `pause` set in turn. This one stays after the
  // head has arrived, so a cancel also breaks off the body.
  cancelled.onabort = () => line.abort()
  const limit = setTimeout(() => line.abort(newDownloadError('Koneksi terputus')), HEAD_LIMIT_MS)
  try {
    const headers: HeadersInit = from > 0 ? { Range: `bytes=${from}-` } : {}
    return await send(url, { headers, cache: 'no-store', signal: line.signal })
  } finally {
    clearTimeout(limit)
  }
}

/**
 * A cancel ends the pause early. The next attempt then throws at once, and `fillPart` reports the
 * cancel.
 */
const pause = (ms: number, cancelled: AbortSignal) =>
  new Promise(resolve => {
    setTimeout(resolve, ms)
    cancelled.onabort = resolve
  })

const newDownloadError = (message: string) => new AppError('UPDATE_DOWNLOAD', message)

const newBrokenOffError = (last: unknown) =>
  newDownloadError(
    'Unduhan terputus. Periksa koneksi internet lalu tekan "Coba lagi" — unduhan dilanjutkan dari bagian terakhir. ' +
      `(${last instanceof AppError ? last.message : last})`,
  )
