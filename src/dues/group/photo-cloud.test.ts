/*
 * Checks which photos are marked and picked for upload, and that the requests for them go to the
 * right address. The first test works on the rows and files of a test group; the second replaces
 * `fetch` and notes what would have been sent.
 */
import { expect, test } from 'vitest'
import { execute, insertRow } from '../../core/database'
import { newId } from '../../core/ids'
import { putMeta } from '../../core/settings'
import { aGroup } from '../../testing/group'
import {
  deletePhotoFromCloud,
  listPhotosToUpload,
  markPhotosForCloud,
  putPhotoToCloud,
  SKIPPED_PHOTOS,
  vivovPhotoPath,
} from './photo-cloud'

test('only pictures that this phone holds and the server can take are sent', async () => {
  const { db, context } = await aGroup()
  const addPhoto = (id = newId(), { owner = 'EXPENSE', file = true } = {}) => {
    insertRow(db, 'vivov_photos', { id, owner_type: owner, owner_id: 'x', created_at: id, updated_at: id })
    if (file) context.files.put(vivovPhotoPath(id), new Uint8Array([1]))
    return id
  }
  const sent = addPhoto()
  const refused = addPhoto()
  const unpushed = addPhoto()
  addPhoto(undefined, { file: false })
  addPhoto(undefined, { owner: 'NOTE' })
  // An id that is no UUID, though its row and its file exist.
  addPhoto('../../sync/push')
  putMeta(db, SKIPPED_PHOTOS, `x,${refused}`)
  execute(db, "INSERT INTO sync_outbox (table_name, row_id, op, at) VALUES ('vivov_photos', ?, 'U', '')", [
    unpushed,
  ])
  // Six photos were added, and all but the one of a NOTE are marked. The second call finds nothing
  // left to mark.
  expect([markPhotosForCloud(db), markPhotosForCloud(db)]).toEqual([5, 0])
  // Of the five marked, one was refused, one still waits in the outbox, one has no file and one
  // has a bad id.
  expect(listPhotosToUpload(context).map(({ id }) => id)).toEqual([sent])
})

test('an id that is none leads to no other address', async () => {
  const { env } = await aGroup()
  const asked: string[] = []
  const send: typeof fetch = async (address, init) => {
    asked.push(`${init?.method} ${new URL(String(address)).pathname}`)
    return new Response('{"uploadedAt":"now"}')
  }
  const access = { ...env.apiAccess, client: { timeoutMs: 1000, send } }
  const id = newId()
  expect(await putPhotoToCloud(access, id, new Uint8Array([1]))).toEqual({ uploadedAt: 'now' })
  await deletePhotoFromCloud(access, id)
  await expect(putPhotoToCloud(access, '../../sync/push', new Uint8Array())).rejects.toThrow('Foto')
  await expect(deletePhotoFromCloud(access, `${id}/..`)).rejects.toThrow('Foto')
  // Only two requests were noted: the bad ids are refused before anything is sent.
  expect(asked).toEqual([`PUT /api/v1/photos/vivov/${id}`, `DELETE /api/v1/photos/vivov/${id}`])
})
