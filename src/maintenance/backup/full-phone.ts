import { AppError } from '../../shared/errors'
import { type BackupPlace, backupDirectory, listBackupFiles } from './backups'

const KEPT = 3

/**
 * On a full phone nobody could even sign in to read. So its oldest backups make room, and the error says that they did;
 * every other error comes back as it is.
 */
export async function makeRoomOnFullPhone(place: BackupPlace, error: unknown): Promise<unknown> {
  if (!(error instanceof AppError) || error.code !== 'STORAGE_FAILED') return error
  const deleted = await deleteOldest(place)
  if (deleted === 0) return error
  const message = `Penyimpanan HP ini penuh, jadi ${deleted} backup lama di HP ini dihapus. Coba lagi, lalu kosongkan ruang di HP.`
  return new AppError(error.code, message, error.detail)
}

async function deleteOldest(place: BackupPlace): Promise<number> {
  try {
    const spare = listBackupFiles(place).slice(KEPT).reverse()
    return await place.storage.copies.makeRoom(spare.map(({ name }) => backupDirectory(place) + name))
  } catch {
    return 0 // the first error is the one to tell
  }
}
