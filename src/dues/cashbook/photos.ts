/*
 * Stores the receipt photos of expenses and lists their ids. The image is stored under a new id,
 * and the row that ties it to its expense carries the same id, so an id from the list also names
 * the image.
 */
import { type AppDatabase, insertRow, queryAll } from '../../core/database'
import { isUuid, newId } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { storeVivovPhoto } from '../../group/photo-cloud'

/** Keeps the photo of an expense's receipt; part of the caller's transaction. */
export function storeExpensePhoto(
  { db, files }: ServiceContext,
  jpeg: Uint8Array,
  expenseId: string,
): string {
  const id = newId()
  // One time for both columns. `listExpensePhotoIds` sorts by `created_at`, and the id decides
  // between photos of the same moment.
  const now = nowIso()
  const { bytes, sha256 } = storeVivovPhoto(files, id, jpeg)
  insertRow(db, 'vivov_photos', {
    id,
    owner_type: 'EXPENSE',
    owner_id: expenseId,
    show_on_report: 1,
    bytes,
    sha256,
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
