import { appClock } from '../core/time'
import type { FileStore } from '../platform/files'

const FOLDER = 'photos/'
const KEPT_MS = 180 * 24 * 60 * 60 * 1000

/** Payment proofs are worth their space for half a year; answers how many were deleted. */
export function deleteOldPhotos(files: FileStore): number {
  const oldest = new Date(appClock().getTime() - KEPT_MS).toISOString()
  const liesInFolder = (path: string) => !path.includes('/', FOLDER.length)
  const old = files.list(FOLDER).filter(({ path, modifiedAt }) => liesInFolder(path) && modifiedAt < oldest)
  for (const { path } of old) files.delete(path)
  return old.length
}
