import { apiBaseUrl, downloadApiImage, retryOnTokenExpired, serverToken } from '../../core/api-client'
import { queryAll, reviseRows } from '../../core/database'
import {
  canReachPhotoServer,
  type ExchangedPhotos,
  exchangePhotos,
  type PhotoExchange,
  type PhotoPlace,
  photoPath,
  storePhoto,
} from '../../core/photo-exchange'
import type { Row } from '../../core/schema/rows'
import { nowIso } from '../../core/time'
import type { FileStore } from '../../platform/files'
import { AppError } from '../../shared/errors'

/** Photos that prove a transfer: kept for 90 days, on the phone that took them and on the server. */
export const proofs: ExchangedPhotos = {
  table: 'payment_proofs',
  folder: 'photos/',
  serverPath: '/api/v1/photos/payment',
  refusedMarker: 'payment_proof_upload_skip',
}

export type PaymentProof = Row<'payment_proofs'>

export const paymentProofPhotoPath = (id: string): string => photoPath(proofs, id)

export const storePaymentProofPhoto = (files: FileStore, id: string, photo: Uint8Array) =>
  storePhoto(files, proofs, id, photo)

/** The path of the photo on this phone; one that another phone took is fetched from the server first. */
export async function downloadProofPhoto(place: PhotoPlace, proof: PaymentProof): Promise<string> {
  const { files, apiAccess } = place
  const path = paymentProofPhotoPath(proof.id)
  if (files.exists(path)) return path
  if (!proof.cloud || !proof.uploaded_at) throw new AppError('NOT_FOUND', 'Foto ada di HP lain')
  if (!canReachPhotoServer(place)) {
    const message = 'Foto ada di server. Nyalakan sinkron dan internet untuk melihatnya.'
    throw new AppError('SYNC_REQUIRED', message)
  }
  const address = `${proofs.serverPath}/${proof.id}`
  const { bytes } = await retryOnTokenExpired(
    () => downloadApiImage(apiAccess.client, apiBaseUrl(apiAccess), address, serverToken(apiAccess)),
    apiAccess,
  )
  return storePaymentProofPhoto(files, proof.id, bytes).path
}

/** Deletes what is past its time, and the photos of all deleted proofs; answers how many photos. */
export function prunePaymentProofFiles({ db, files }: Pick<PhotoPlace, 'db' | 'files'>): number {
  const now = nowIso()
  reviseRows(db, 'payment_proofs', { deleted_at: now }, 'deleted_at IS NULL AND purge_at <= ?', [now])
  const stored = files.list(proofs.folder).map(({ path }) => path.slice(proofs.folder.length, -'.jpg'.length))
  const deleted = queryAll<{ id: string }>(
    db,
    'SELECT id FROM payment_proofs WHERE deleted_at IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(stored)],
  )
  for (const { id } of deleted) files.delete(paymentProofPhotoPath(id))
  return deleted.length
}

/** To be run after each exchange with the group's other phones. */
export const runProofUploadQueue = (place: PhotoPlace): Promise<PhotoExchange> =>
  exchangePhotos(place, proofs, () => prunePaymentProofFiles(place))
