import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import type { FileStore } from '../platform/files'
import { AppError, newInvalidError } from '../shared/errors'
import { type ApiAccess, apiBaseUrl, retryOnTokenExpired, serverToken, uploadApiBytes } from './api-client'
import { type AppDatabase, queryAll, reviseRow, updateRows } from './database'
import { isUuid } from './ids'
import { getMeta, putMeta } from './settings'
import { syncEnabled } from './sync-settings'
import { nowIso } from './time'

/** Photos whose rows travel with the books, while their bytes go by way of the server's own store. */
export interface ExchangedPhotos {
  readonly table: 'payment_proofs' | 'vivov_photos'
  readonly folder: string
  readonly serverPath: string
  /** The marker of this phone for the photos that the server refused for good. */
  readonly refusedMarker: string
}

/** What the exchange works on. */
export interface PhotoPlace {
  readonly db: AppDatabase
  readonly files: FileStore
  readonly apiAccess: ApiAccess
}

export interface PhotoExchange {
  uploaded: number
  deleted: number
  failed: number
}

const AT_ONCE = 10
const UPLOAD_TIMEOUT_MS = 60_000
const REFUSED_FOR_GOOD = ['PHOTO_EXPIRED', 'PHOTO_NOT_CLOUD', 'FILE_TOO_LARGE', 'FILE_TYPE_INVALID']

/** The id stands in paths and addresses, and rows come from other phones: only a real id may do so. */
export function photoPath({ folder }: ExchangedPhotos, id: string): string {
  if (!isUuid(id)) throw new Error(`Not the id of a photo: ${id}`)
  return `${folder}${id}.jpg`
}

const LARGEST_BYTES = 8 * 1024 * 1024

/** Keeps a photo on this phone; answers where it lies and what its row tells of its bytes. */
export function storePhoto(
  files: FileStore,
  photos: ExchangedPhotos,
  id: string,
  photo: Uint8Array,
): { path: string; bytes: number; sha256: string } {
  if (photo.length === 0) throw newInvalidError('Foto kosong')
  if (photo.length > LARGEST_BYTES) throw newInvalidError('Foto terlalu besar (maks. 8 MB)')
  const path = photoPath(photos, id)
  files.put(path, photo)
  return { path, bytes: photo.length, sha256: bytesToHex(sha256(photo)) }
}

export const canReachPhotoServer = ({ db, apiAccess }: PhotoPlace): boolean =>
  serverToken(apiAccess) !== undefined && syncEnabled(db)

/** Removes deleted photos from the server and sends it new ones, some at a time. It never throws. */
export async function exchangePhotos(
  place: PhotoPlace,
  photos: ExchangedPhotos,
  prepare: () => unknown,
): Promise<PhotoExchange> {
  const done: PhotoExchange = { uploaded: 0, deleted: 0, failed: 0 }
  try {
    if (!canReachPhotoServer(place)) return done
    prepare()
    await deleteFromServer(place, photos, done)
    await uploadWaiting(place, photos, done)
  } catch {
    done.failed++
  }
  return done
}

async function deleteFromServer(
  place: PhotoPlace,
  photos: ExchangedPhotos,
  done: PhotoExchange,
): Promise<void> {
  const rows = queryAll<{ id: string }>(
    place.db,
    `SELECT id FROM ${photos.table} WHERE uploaded_at IS NOT NULL AND (deleted_at IS NOT NULL OR purge_at <= ?) ORDER BY updated_at`,
    [nowIso()],
  )
  for (const { id } of rows.filter(row => isUuid(row.id)).slice(0, AT_ONCE)) {
    const refusal = await refusalOf(() => send(place, photos, 'DELETE', id))
    if (refusal && refusal !== 'PHOTO_NOT_FOUND') {
      done.failed++
      return
    }
    updateRows(place.db, photos.table, { uploaded_at: null }, 'id = ?', [id])
    done.deleted++
  }
}

async function uploadWaiting(place: PhotoPlace, photos: ExchangedPhotos, done: PhotoExchange): Promise<void> {
  const { db, files } = place
  for (const id of photosToUpload(db, files, photos).slice(0, AT_ONCE)) {
    const bytes = files.get(photoPath(photos, id))
    if (!bytes) continue // Deleted while the photos before it were on their way.
    let uploadedAt: unknown
    const refusal = await refusalOf(async () => {
      uploadedAt = (await send(place, photos, 'PUT', id, bytes)).uploadedAt
    })
    if (!refusal) {
      const now = nowIso()
      reviseRow(db, photos.table, id, { uploaded_at: typeof uploadedAt === 'string' ? uploadedAt : now })
      done.uploaded++
      continue
    }
    done.failed++
    if (!REFUSED_FOR_GOOD.includes(refusal)) return
    putMeta(db, photos.refusedMarker, [...refusedPhotos(db, photos), id].join(','))
  }
}

/** Only photos whose row has reached the server, and whose file lies on this phone. */
const photosToUpload = (db: AppDatabase, files: FileStore, photos: ExchangedPhotos): string[] => {
  const refused = refusedPhotos(db, photos)
  return queryAll<{ id: string }>(
    db,
    `SELECT p.id FROM ${photos.table} p
     WHERE p.cloud = 1 AND p.uploaded_at IS NULL AND p.deleted_at IS NULL AND (p.purge_at IS NULL OR p.purge_at > ?)
       AND NOT EXISTS (SELECT 1 FROM sync_outbox s WHERE s.table_name = '${photos.table}' AND s.row_id = p.id)
     ORDER BY p.created_at, p.id`,
    [nowIso()],
  )
    .map(({ id }) => id)
    .filter(id => isUuid(id) && !refused.has(id) && files.exists(photoPath(photos, id)))
}

const refusedPhotos = (db: AppDatabase, { refusedMarker }: ExchangedPhotos): Set<string> =>
  new Set((getMeta(db, refusedMarker) ?? '').split(',').filter(id => id !== ''))

/** The code with which the server refuses; nothing when it agrees. */
async function refusalOf(request: () => Promise<unknown>): Promise<string | undefined> {
  try {
    await request()
    return undefined
  } catch (error) {
    if (error instanceof AppError) return error.code
    throw error
  }
}

const send = (
  { apiAccess }: PhotoPlace,
  { serverPath }: ExchangedPhotos,
  method: 'PUT' | 'DELETE',
  id: string,
  bytes?: Uint8Array,
) =>
  retryOnTokenExpired(
    () =>
      uploadApiBytes(
        apiAccess.client,
        apiBaseUrl(apiAccess),
        method,
        `${serverPath}/${id}`,
        serverToken(apiAccess),
        {
          bytes,
          ...(bytes && { contentType: imageType(bytes), timeoutMs: UPLOAD_TIMEOUT_MS }),
        },
      ),
    apiAccess,
  )

/** By its first bytes: every photo is stored as ".jpg". */
const imageType = (bytes: Uint8Array): string =>
  bytes.length >= 4 && bytes[0] === 0x89 && bytes[1] === 0x50 ? 'image/png' : 'image/jpeg'
