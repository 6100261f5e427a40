import { saveOwnerSession } from '../../access/owner-account/session'
import type { AppEnv } from '../../app/environment'
import { openAppDatabase } from '../../core/open-database'
import { type SqliteConnection, SqliteError } from '../../platform/sqlite'
import { AppError } from '../../shared/errors'
import { type Books, backupDatabase, backupDirectory, readBackupFile } from './backups'
import { type BackupContent, validateBackupFile } from './check'
import { keepOwnNumbering } from './own-numbering'

/** The name of a backup on this phone, or a file that somebody picked. */
export type BackupSource = string | Blob

/** What the backup holds; refuses one that can't be restored. Changes nothing. */
export async function inspectBackup(books: Books, source: BackupSource): Promise<BackupContent> {
  const bytes = await bytesOf(books, source)
  try {
    return takeIn(books, bytes)
  } finally {
    removeRestoreCopy(books)
  }
}

/** Puts the backup in the place of the books, which are kept as a backup. Afterwards nobody is signed in. */
export async function restoreBackup(env: AppEnv, source: BackupSource): Promise<void> {
  const checked = restorePath(env)
  const bytes = await bytesOf(env, source)
  try {
    // First: the safety copy deletes the oldest backups, of which this may be one.
    takeIn(env, bytes)
    // Tables that can't be brought up to date must fail here, not when they are the only books.
    withDatabase(env, checked, file => keepOwnNumbering(env.db, openAppDatabase(file)))
    const safetyCopy = backupDatabase(env, 'sebelum-pulihkan')
    await saveOwnerSession(env, undefined) // the backup's owner may be somebody else
    await env
      .reopen(
        () => env.storage.replace(env.databasePath, checked),
        () => putBack(env, safetyCopy),
      )
      .catch(refuseRestore)
  } finally {
    removeRestoreCopy(env)
  }
}

/** Also a job: a restore that was cut off leaves its copy behind. */
export const removeRestoreCopy = (books: Books): void => books.storage.remove(restorePath(books))

const restorePath = (books: Books) => `${backupDirectory(books)}.restore.sqlite`

const bytesOf = async (books: Books, source: BackupSource) =>
  typeof source === 'string' ? readBackupFile(books, source) : new Uint8Array(await source.arrayBuffer())

function takeIn(books: Books, bytes: Uint8Array): BackupContent {
  const refusal = (reason: string) =>
    new AppError('RESTORE_INVALID', `Backup tidak bisa dipulihkan: ${reason}`)
  try {
    books.storage.importBytes(restorePath(books), bytes)
    const check = withDatabase(books, restorePath(books), validateBackupFile)
    if (!check.ok) throw refusal(check.reason)
    return check
  } catch (error) {
    throw error instanceof SqliteError ? refusal(error.message) : error
  }
}

function withDatabase<R>({ storage }: Books, path: string, use: (file: SqliteConnection) => R): R {
  const file = storage.open(path)
  try {
    return use(file)
  } finally {
    file.close()
  }
}

function putBack(books: Books, safetyCopy: string): void {
  const { storage, databasePath } = books
  storage.importBytes(restorePath(books), readBackupFile(books, safetyCopy))
  storage.replace(databasePath, restorePath(books))
}

function refuseRestore(error: unknown): never {
  const cause = error instanceof AppError ? ` ${error.message}` : ''
  const message = `Backup gagal dipulihkan. Data di HP ini tidak berubah.${cause}`
  throw new AppError('RESTORE_FAILED', message, String(error))
}
