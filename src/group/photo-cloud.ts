import { type AppDatabase, reviseRows } from '../core/database'
import {
  type ExchangedPhotos,
  exchangePhotos,
  type PhotoExchange,
  type PhotoPlace,
  photoPath,
  storePhoto,
} from '../core/photo-exchange'
import type { FileStore } from '../platform/files'

/** Photos that back the group's books. The residents' pages show them, so the server needs them too. */
export const bookPhotos: ExchangedPhotos = {
  table: 'vivov_photos',
  folder: 'vivov_photos/',
  serverPath: '/api/v1/photos/vivov',
  refusedMarker: 'vivov_photo_upload_skip',
}

export const vivovPhotoPath = (id: string): string => photoPath(bookPhotos, id)

export const storeVivovPhoto = (files: FileStore, id: string, photo: Uint8Array) =>
  storePhoto(files, bookPhotos, id, photo)

/** To be run after each exchange with the group's other phones. */
export const uploadDuesPhotos = (place: PhotoPlace): Promise<PhotoExchange> =>
  exchangePhotos(place, bookPhotos, () => markPhotosForCloud(place.db))

const markPhotosForCloud = (db: AppDatabase): void =>
  reviseRows(
    db,
    'vivov_photos',
    { cloud: 1 },
    "cloud = 0 AND deleted_at IS NULL AND owner_type IN ('EXPENSE', 'BOX', 'PAYOUT')",
  )
