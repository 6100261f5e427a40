import { expect, test } from 'vitest'
import { execute, insertRow } from '../core/database'
import { newId } from '../core/ids'
import { saveSyncSettings } from '../core/sync-settings'
import { listExpensePhotoIds } from '../dues/cashbook/photos'
import { aGroup } from '../testing/group'
import { uploadDuesPhotos, vivovPhotoPath } from './photo-cloud'

test('the photos that back the books go to the server, once their rows are there', async () => {
  const { db, files, env } = await aGroup()
  saveSyncSettings(db, { enabled: true })
  env.apiAccess.credential.record = { token: 't' }
  const asked: string[] = []
  const send: typeof fetch = async (address, init) => {
    asked.push(`${init?.method} ${new URL(String(address)).pathname}`)
    return Response.json({ uploadedAt: 'then' })
  }
  Object.assign(env.apiAccess, { client: { timeoutMs: 1000, send } })
  const addRow = (id: string, owner_type = 'EXPENSE') =>
    insertRow(db, 'vivov_photos', { id, owner_type, owner_id: 'x', created_at: id, updated_at: id })
  // All three get a file, so a photo that stays behind does so because of its row and not for want
  // of a picture.
  const [sent, unpushed, note] = [newId(), newId(), newId()]
  for (const id of [sent, unpushed, note]) files.put(vivovPhotoPath(id), new Uint8Array([1]))
  addRow(sent)
  addRow(unpushed)
  addRow(note, 'NOTE')
  // Put into the photo address, this id would resolve to /api/v1/sync/push. The list of requests
  // below shows that nothing is sent for it.
  addRow('../../sync/push')
  // A row still waiting in the outbox holds its photo back, in the second run too.
  execute(db, "INSERT INTO sync_outbox (table_name, row_id, op, at) VALUES ('vivov_photos', ?, 'U', '')", [
    unpushed,
  ])
  expect(await uploadDuesPhotos(env)).toEqual({ uploaded: 1, deleted: 0, failed: 0 })
  execute(db, "UPDATE vivov_photos SET deleted_at = 'now' WHERE id = ?", [sent])
  expect(await uploadDuesPhotos(env)).toEqual({ uploaded: 0, deleted: 1, failed: 0 })
  expect(asked).toEqual([`PUT /api/v1/photos/vivov/${sent}`, `DELETE /api/v1/photos/vivov/${sent}`])
  // An id that is none leads to no file either: the expense shows its other photos.
  expect(listExpensePhotoIds(db, 'x')).toEqual([unpushed])
  // Work in the background fails silently, also at its first step.
  execute(db, 'DROP TABLE vivov_photos')
  expect(await uploadDuesPhotos(env)).toEqual({ uploaded: 0, deleted: 0, failed: 1 })
})
