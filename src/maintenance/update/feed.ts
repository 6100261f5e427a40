/*
 * Builds the addresses of the feed and its packages, fetches the feed and turns its text into
 * checked values. `parseUpdateFeed` builds a new object field by field, so unknown fields are
 * dropped, and the first bad value ends in `refuse` with its reason. Package addresses are derived
 * through `updateFeedUrl`, so the rules for channel and protocol hold for them too. Failures leave
 * as `AppError`, whose code tells callers a missing release from a failed check.
 */
import { AppError } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { isJsonObject, parseJsonObject } from '../../shared/json'
import { isWholeBetween } from '../../shared/numbers'

/* The feed is a small document beside the packages, which names the newest release of a channel. */

export interface UpdateFeed {
  app: string
  version: string
  build: number
  /** Older versions may no longer be used; empty when all may. */
  minVersion: string
  releaseDate: string | null
  notes: string
  signerSha256?: string
  files: UpdateFeedFile[]
}

/**
 * `size` and `sha256` describe the file called `name`; the download is kept only when both match.
 */
export interface UpdateFeedFile {
  abi: string
  name: string
  size: number
  sha256: string
  versionCode: number
  /** Where the package only describes the program: how much the browser fetches to install it. */
  programSize?: number
}

export type UpdateChannelName = 'stable' | 'beta'

const CHECK_LIMIT_MS = 20_000
/**
 * One to four numbers with an optional suffix: 1.10 and 1.9.0-beta pass, v1.9 does not.
 */
const versionPattern = /^\d+(\.\d+){0,3}([-+][0-9A-Za-z.-]+)?$/
const sha256Pattern = /^[0-9a-f]{64}$/
/**
 * Without slashes or a leading dot the name stays a plain file name, which matters because it
 * becomes part of a storage path and of an address.
 */
const packageName = /^(?!\.)[A-Za-z0-9._-]+\.(apk|json)$/

export function updateFeedUrl(base: string, channel: string): URL {
  // The channel becomes a folder in the address, so a value such as ".." would lead out of the
  // base.
  if (channel !== 'stable' && channel !== 'beta')
    throw new AppError('UPDATE_CHANNEL', `Kanal pembaruan tidak dikenal: ${channel}`)
  const folder = new URL(base.endsWith('/') ? base : `${base}/`)
  const isLocal = folder.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(folder.hostname)
  if (folder.protocol !== 'https:' && !isLocal)
    throw new AppError('UPDATE_URL', 'Alamat pembaruan harus https://')
  return new URL(`${channel}/latest.json`, folder)
}

/**
 * Resolved against the feed's address, the name takes the place of `latest.json`:
 * "/kas/stable/latest.json" becomes "/kas/stable/v.json".
 */
export const updateFileUrl = (base: string, channel: string, file: UpdateFeedFile): URL =>
  new URL(encodeURIComponent(file.name), updateFeedUrl(base, channel))

export async function fetchUpdateFeed(
  send: typeof fetch,
  base: string,
  channel: string,
): Promise<UpdateFeed> {
  const url = updateFeedUrl(base, channel)
  url.search = `t=${Date.now()}` // no cache on the way has this address
  const { status, text } = await get(send, url)
  // Has its own code because the controller takes it as an answer, not as a failure.
  if (status === 404)
    throw new AppError('UPDATE_NO_RELEASE', 'Belum ada versi yang diterbitkan di kanal ini.')
  if (status !== 200)
    throw new AppError('UPDATE_OFFLINE', `Server pembaruan menjawab ${status}. Coba lagi nanti.`)
  return parseUpdateFeed(text, AppIdentity.current.androidPackage)
}

async function get(send: typeof fetch, url: URL): Promise<{ status: number; text: string }> {
  // Reading the body is inside the `try` as well, so a line that breaks or runs out of time
  // halfway gives the same error as one that never connects. A status is not judged here.
  try {
    // The browser then says "Cache-Control: no-cache" itself; said by us, another site would first have to allow it.
    const reply = await send(url, { cache: 'no-store', signal: AbortSignal.timeout(CHECK_LIMIT_MS) })
    return { status: reply.status, text: await reply.text() }
  } catch (error) {
    throw new AppError(
      'UPDATE_OFFLINE',
      `Tidak bisa memeriksa pembaruan. Periksa koneksi internet lalu coba lagi. (${error})`,
    )
  }
}

/** What it answers, written as JSON, is a feed again. */
export function parseUpdateFeed(text: string, packageId: string): UpdateFeed {
  // Checked on the text as it came, so that broken JSON is refused with a reason before
  // `JSON.parse` could throw its own error.
  if (parseJsonObject(text) === undefined) refuse('bukan JSON')
  // Numbers written with a point or exponent become 0.5, which no count accepts: a build of 3.0 is
  // refused, not read as 3. Quoted text such as "1.10" is matched first and kept.
  const feed = anObject(JSON.parse(keepFractions(text)), 'bukan objek')
  if (feed.app !== packageId) refuse(`bukan untuk aplikasi ini (${feed.app ?? null})`)
  const { minVersion, signerSha256: signer, notes, releaseDate, files } = feed
  return {
    app: packageId,
    version: aText(feed.version, versionPattern, 'versi'),
    build: aCount(feed.build, 'nomor build'),
    minVersion: (minVersion ?? '') === '' ? '' : aText(minVersion, versionPattern, 'versi minimum'),
    releaseDate: typeof releaseDate === 'string' ? releaseDate : null,
    notes: Array.isArray(notes) ? notes.join('\n') : typeof notes === 'string' ? notes : '',
    signerSha256: signer == null ? undefined : aFingerprint(signer),
    files: Array.isArray(files) && files.length > 0 ? files.map(parseFile) : refuse('daftar file kosong'),
  }
}

/**
 * A missing `abi` means `universal`, and any text is accepted for it. A bad `programSize` is
 * dropped instead of refusing the feed, since it is optional.
 */
function parseFile(entry: unknown): UpdateFeedFile {
  const file = anObject(entry, 'file')
  return {
    name: aText(file.name, packageName, 'nama file'),
    size: aCount(file.size, 'ukuran file'),
    sha256: aText(file.sha256, sha256Pattern, 'sha256'),
    versionCode: aCount(file.versionCode, 'versionCode'),
    abi: aText(file.abi ?? 'universal', /^/, 'abi'),
    programSize: isCount(file.programSize) ? file.programSize : undefined,
  }
}

/** `JSON.parse` reads 3.0 and 3e0 as the integer 3. */
const keepFractions = (json: string): string =>
  json.replace(/("(?:\\.|[^"\\])*")|\d+[.eE][\d.eE+-]+/g, (_, text) => text ?? '0.5')

/**
 * Whole numbers from 1 on: 0, fractions and digits in quotes do not count.
 */
const isCount = (value: unknown): value is number => isWholeBetween(value, 1)

const aCount = (value: unknown, reason: string): number => (isCount(value) ? value : refuse(reason))

const aText = (value: unknown, pattern: RegExp, reason: string): string =>
  typeof value === 'string' && pattern.test(value) ? value : refuse(reason)

/**
 * Colons and capitals are allowed here and removed. A value that is not text becomes `false`,
 * which `aText` refuses.
 */
const aFingerprint = (value: unknown): string =>
  aText(
    typeof value === 'string' && value.toLowerCase().replaceAll(':', ''),
    sha256Pattern,
    'sidik penanda tangan',
  )

const anObject = (value: unknown, reason: string): Record<string, unknown> =>
  isJsonObject(value) ? value : refuse(reason)

/**
 * The type `never` lets the helpers above call this in place of a value.
 */
function refuse(reason: string): never {
  throw new AppError('UPDATE_FEED_INVALID', `Info pembaruan tidak valid: ${reason}`)
}
