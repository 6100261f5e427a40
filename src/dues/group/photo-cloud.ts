import { type ApiAccess, apiBaseUrl, serverToken, uploadApiBytes } from '../../core/api-client'
import { type AppDatabase, queryAll } from '../../core/database'
import { isUuid } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { getMeta } from '../../core/settings'
import { nowIso } from '../../core/time'
import { newInvalidError } from '../../shared/errors'

/*
 * A photo that backs the group's books stays on the phone that took it; its row travels like every other. For the
 * residents' pages the server needs the picture too.
 */

/** The photos that the server refused for good. */
export const SKIPPED_PHOTOS = 'vivov_photo_upload_skip'

export const vivovPhotoPath = (id: string): string => `vivov_photos/${id}.jpg`

/** Answers how many photos weren't marked yet. */
export const markPhotosForCloud = (db: AppDatabase): number =>
  queryAll(
    db,
    `UPDATE vivov_photos SET cloud = 1, updated_at = ?, version = version + 1
     WHERE cloud = 0 AND deleted_at IS NULL AND owner_type IN ('EXPENSE', 'BOX', 'PAYOUT') RETURNING id`,
    [nowIso()],
  ).length

/** The oldest first. The server takes a picture only after its row, and only this phone's pictures can be sent. */
export function listPhotosToUpload({
  db,
  files,
}: Pick<ServiceContext, 'db' | 'files'>): Row<'vivov_photos'>[] {
  const skipped = (getMeta(db, SKIPPED_PHOTOS) ?? '').split(',')
  return queryAll<Row<'vivov_photos'>>(
    db,
    `SELECT * FROM vivov_photos p WHERE cloud = 1 AND uploaded_at IS NULL AND deleted_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM sync_outbox o WHERE o.table_name = 'vivov_photos' AND o.row_id = p.id)
     ORDER BY created_at, id`,
  ).filter(({ id }) => isUuid(id) && !skipped.includes(id) && files.exists(vivovPhotoPath(id)))
}

/** The answer says when the server got it (`uploadedAt`). */
export const putPhotoToCloud = async (access: ApiAccess, id: string, bytes: Uint8Array) =>
  uploadApiBytes(access.client, apiBaseUrl(access), 'PUT', serverPath(id), serverToken(access), {
    bytes,
    contentType: 'image/jpeg',
    timeoutMs: 60_000,
  })

export const deletePhotoFromCloud = async (access: ApiAccess, id: string) =>
  uploadApiBytes(access.client, apiBaseUrl(access), 'DELETE', serverPath(id), serverToken(access))

/** Rows come from other phones too: an id that is none could lead the request to another address. */
function serverPath(id: string): string {
  if (!isUuid(id)) throw newInvalidError('Foto tidak dikenal')
  return `/api/v1/photos/vivov/${id}`
}
