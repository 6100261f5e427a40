import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { type AppDatabase, insertRow, queryAll } from '../../core/database'
import { isUuid, newId } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { newInvalidError } from '../../shared/errors'
import { vivovPhotoPath } from '../group/photo-cloud'

const MOST_BYTES = 8 * 1024 * 1024

/** Keeps the photo of an expense's receipt; part of the caller's transaction. */
export function storeExpensePhoto(
  { db, files }: ServiceContext,
  jpeg: Uint8Array,
  expenseId: string,
): string {
  if (jpeg.length === 0) throw newInvalidError('Foto kosong')
  if (jpeg.length > MOST_BYTES) throw newInvalidError('Foto terlalu besar (maks. 8 MB)')
  const id = newId()
  const now = nowIso()
  files.put(vivovPhotoPath(id), jpeg)
  insertRow(db, 'vivov_photos', {
    id,
    owner_type: 'EXPENSE',
    owner_id: expenseId,
    show_on_report: 1,
    bytes: jpeg.length,
    sha256: bytesToHex(sha256(jpeg)),
    created_at: now,
    updated_at: now,
  })
  return id
}

/** The oldest first. */
export const listExpensePhotoIds = (db: AppDatabase, expenseId: string): string[] =>
  queryAll<{ id: string }>(
    db,
    "SELECT id FROM vivov_photos WHERE owner_type = 'EXPENSE' AND owner_id = ? AND deleted_at IS NULL ORDER BY created_at, id",
    [expenseId],
  )
    .map(({ id }) => id)
    .filter(isUuid)
