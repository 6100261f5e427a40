/*
 * Checks how photos of payment proofs travel between phone and server, and when both copies go
 * away. Each test starts with a new group, sync turned on and a local function in place of fetch,
 * which logs each request and refuses the ids named in refusals. The tests insert proofs straight
 * into the table, run the queue or a download, and compare the log, the files and the rows.
 */
import { beforeEach, expect, test } from 'vitest'
import { insertRow, queryOne, updateRows } from '../../core/database'
import { newId } from '../../core/ids'
import { saveSyncSettings } from '../../core/sync-settings'
import { aGroup, type TestGroup } from '../../testing/group'
import {
  downloadProofPhoto,
  type PaymentProof,
  paymentProofPhotoPath,
  prunePaymentProofFiles,
  runProofUploadQueue,
  storePaymentProofPhoto,
} from './payment-proofs'

const png = new Uint8Array([0x89, 0x50, 0x4e, 0x47])
let group: TestGroup
let requests: string[]
/** What the server answers to the photo of an id: a code refuses it. */
let refusals: Record<string, string>

beforeEach(async () => {
  group = await aGroup()
  requests = []
  refusals = {}
  saveSyncSettings(group.db, { enabled: true })
  group.env.apiAccess.credential.record = { token: 't' }
  Object.assign(group.env.apiAccess, { client: { timeoutMs: 1000, send: server } })
})

/**
 * The id is the last part of the address. Downloads come without a method and get the picture,
 * while uploads and deletions get a JSON answer.
 */
const server: typeof fetch = async (address, options) => {
  const id = String(address).split('/').at(-1)!
  const type = new Headers(options?.headers).get('content-type')
  requests.push(`${options?.method ?? 'GET'} ${id}${options?.method === 'PUT' ? ` ${type}` : ''}`)
  if (refusals[id]) return Response.json({ code: refusals[id] }, { status: 400 })
  return options?.method ? Response.json({ uploadedAt: 'then' }) : new Response(png)
}

/**
 * Stores a file only for a proof that is neither deleted nor uploaded; an uploaded one stands for
 * a photo of another phone. The purge time 2026 is compared as text and so lies after every moment
 * of 2025.
 */
function proof(changes: Partial<PaymentProof> = {}, id = newId()): string {
  if (changes.deleted_at === undefined && !changes.uploaded_at) storePaymentProofPhoto(group.files, id, png)
  insertRow(group.db, 'payment_proofs', {
    id,
    payment_id: 'p',
    sale_id: 's',
    source: 'CAMERA',
    taken_at: 'now',
    cloud: 1,
    purge_at: '2026',
    created_at: id,
    updated_at: id,
    ...changes,
  })
  return id
}

const row = (id: string) =>
  queryOne<PaymentProof>(group.db, 'SELECT * FROM payment_proofs WHERE id = ?', [id])!

test('photos go to the server, except those that it refuses for good', async () => {
  const [refused, sent] = [proof(), proof()]
  refusals[refused] = 'FILE_TYPE_INVALID'
  expect(await runProofUploadQueue(group.env)).toEqual({ uploaded: 1, deleted: 0, failed: 1 })
  expect(requests).toEqual([`PUT ${refused} image/png`, `PUT ${sent} image/png`])
  expect(row(sent)).toMatchObject({ uploaded_at: 'then', version: 2 })
  requests = []
  // The second run sends nothing, because the refusal of the file type is remembered as final.
  await runProofUploadQueue(group.env)
  expect(requests).toEqual([])
})

test('what changes of a proof while its photo is on its way counts too', async () => {
  const id = proof()
  const send: typeof fetch = (...request) => {
    // Deletes the proof in the middle of its upload. The result has to be added to the row as it
    // is by then, which makes version 3, or the deletion would be lost.
    updateRows(group.db, 'payment_proofs', { deleted_at: 'now', version: 2 }, 'id = ?', [id])
    return server(...request)
  }
  Object.assign(group.env.apiAccess, { client: { timeoutMs: 1000, send } })
  await runProofUploadQueue(group.env)
  expect(row(id)).toMatchObject({ deleted_at: 'now', uploaded_at: 'then', version: 3 })
})

test('a full server is tried again next time', async () => {
  const id = proof()
  refusals[id] = 'PHOTO_QUOTA_FULL'
  proof()
  await runProofUploadQueue(group.env)
  await runProofUploadQueue(group.env)
  // One request per run: a full server ends the run before the second proof, and the first is not
  // marked as refused for good.
  expect(requests).toEqual([`PUT ${id} image/png`, `PUT ${id} image/png`])
})

test('deleted and outdated proofs leave the phone and the server', async () => {
  const outdated = proof({ purge_at: '2025-01-01' })
  const elsewhere = proof({ uploaded_at: 'then', deleted_at: 'now' })
  refusals[elsewhere] = 'PHOTO_NOT_FOUND'
  expect(prunePaymentProofFiles(group.env)).toBe(1)
  expect(group.files.list('photos/')).toEqual([])
  expect(row(outdated).deleted_at).not.toBeNull()
  // The outdated proof was never sent, so only the other needs a deletion. A photo that the server
  // no longer has counts as deleted too.
  expect(await runProofUploadQueue(group.env)).toEqual({ uploaded: 0, deleted: 1, failed: 0 })
  expect(row(elsewhere).uploaded_at).toBeNull()
})

test('a photo of another phone is fetched once it is on the server', async () => {
  const id = proof({ uploaded_at: 'then' })
  const path = await downloadProofPhoto(group.env, row(id))
  expect(group.files.get(path)).toEqual(png)
  await downloadProofPhoto(group.env, row(id))
  expect(requests).toEqual([`GET ${id}`])

  // This photo has no file on the phone, so the later checks are reached. Without uploaded_at
  // there is nowhere to fetch it from; with the stored row only the disabled sync stands in the
  // way.
  const notSent = row(proof({ uploaded_at: 'then' }))
  await expect(downloadProofPhoto(group.env, { ...notSent, uploaded_at: null })).rejects.toThrow(
    'Foto ada di HP lain',
  )
  saveSyncSettings(group.db, { enabled: false })
  await expect(downloadProofPhoto(group.env, notSent)).rejects.toMatchObject({ code: 'SYNC_REQUIRED' })
})

test('an id that leads elsewhere reaches no path and no address', async () => {
  const id = '../../v1/accounts'
  insertRow(group.db, 'payment_proofs', { ...row(proof({ uploaded_at: 'then', deleted_at: 'now' })), id })
  // Leaves the row with the odd id as the only one whose photo is still to be deleted on the
  // server, so the empty log below is due to that id.
  updateRows(group.db, 'payment_proofs', { uploaded_at: null }, 'id <> ?', [id])
  await runProofUploadQueue(group.env)
  expect(requests).toEqual([])
  expect(() => paymentProofPhotoPath(id)).toThrow()
  await expect(downloadProofPhoto(group.env, { ...row(id), deleted_at: null })).rejects.toThrow()
})

// 8 MB is 8 × 1,024 × 1,024 = 8,388,608 bytes, and exactly that much is still accepted.
test('refuses photos that are empty or larger than 8 MB', () => {
  const store = (size: number) => storePaymentProofPhoto(group.files, newId(), new Uint8Array(size))
  expect(() => store(0)).toThrow('Foto kosong')
  expect(store(8_388_608).bytes).toBe(8_388_608)
  expect(() => store(8_388_609)).toThrow('Foto terlalu besar (maks. 8 MB)')
})
