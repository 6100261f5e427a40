import { saveOwnerSession } from '../../access/owner-account/session'
import type { LongWork } from '../../app/door'
import type { AppEnv } from '../../app/environment'
import type { AppDatabase } from '../../core/database'
import { openAppDatabase } from '../../core/open-database'
import { dropForeignObjects, dropViews } from '../../core/schema/foreign-objects'
import { holdsGroup } from '../../group/business-profile'
import { type SqliteConnection, SqliteError } from '../../platform/sqlite'
import { AppError } from '../../shared/errors'
import { type Books, backupDatabase, backupDirectory, readBackupFile } from './backups'
import { type BackupContent, DAMAGED, reasonOf, validateBackupFile } from './check'
import { keepOwnNumbering } from './own-numbering'
import { unpack } from './packing'

/** The name of a backup on this phone, or a file that somebody picked. */
export type BackupSource = string | Blob

/**
 * Takes books through all that a start does with them, and throws what would fail there. It comes from above: only the
 * shell knows the first screens.
 */
export type OpeningTrial = (env: AppEnv, db: AppDatabase) => TrialResult

interface TrialResult {
  /** Who can sign in to these books. */
  officers: readonly { id: string; name: string }[]
  /** Of so many payers the terms are damaged, so that they get no bills. */
  unbillable: number
}

/** What a person is told before the restore. */
export interface RestorePreview extends BackupContent, Omit<TrialResult, 'officers'> {
  /** Of all who can sign in afterwards. None if the officer who is signed in now is one of them. */
  officerNames: string[]
  /** This phone's own group makes way, and is kept as a backup. */
  replacesGroup: boolean
}

/** What the backup holds; refuses one that can't be restored. Changes nothing. */
export async function inspectBackup(
  work: LongWork,
  source: BackupSource,
  tryOpening: OpeningTrial,
): Promise<RestorePreview> {
  const { env } = work
  try {
    const { officers, ...content } = await takeIn(work, 2, source, tryOpening)
    const isOneOfThem = officers.some(({ id }) => id === env.session?.id)
    const officerNames = isOneOfThem ? [] : officers.map(({ name }) => name)
    return { ...content, officerNames, replacesGroup: holdsGroup(env.db) }
  } finally {
    removeRestoreCopy(env)
  }
}

/** Puts the backup in the place of the books. A group's are kept as a backup. Afterwards nobody is signed in. */
export async function restoreBackup(
  work: LongWork,
  source: BackupSource,
  tryOpening: OpeningTrial,
): Promise<void> {
  const { env, progress } = work
  const checked = restorePath(env)
  try {
    // First: the safety copy deletes the oldest backups, of which this may be one.
    await takeIn(work, 4, source, tryOpening)
    progress(2, 4)
    withDatabase(env, checked, file => keepOwnNumbering(env.db, openAppDatabase(file)))
    const safetyCopy = holdsGroup(env.db) ? backupDatabase(env, 'sebelum-pulihkan') : undefined
    progress(3, 4)
    await saveOwnerSession(env, undefined) // the backup's owner may be somebody else
    await env
      .reopen(
        () => env.storage.replace(env.databasePath, checked),
        () => putBack(env, safetyCopy),
        () => safetyCopy && env.storage.copies.delete(backupDirectory(env) + safetyCopy),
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
  typeof source === 'string' ? readBackupFile(books, source) : unpack(source)

/** Leaves the backup as a database that is ready to take the place of the books. These are the first two steps. */
async function takeIn(
  { env, progress }: LongWork,
  steps: number,
  source: BackupSource,
  tryOpening: OpeningTrial,
): Promise<BackupContent & TrialResult> {
  try {
    progress(0, steps)
    env.storage.importBytes(restorePath(env), await bytesOf(env, source))
    return withDatabase(env, restorePath(env), file => {
      dropViews(file)
      const check = validateBackupFile(file)
      if (!check.ok) throw newRefusal(check.reason, check.detail)
      progress(1, steps)
      return { ...check, ...openAsAtStart(env, file, tryOpening) }
    })
  } catch (error) {
    throw error instanceof SqliteError ? newRefusal(reasonOf(error), error.message) : error
  }
}

function openAsAtStart(env: AppEnv, file: SqliteConnection, tryOpening: OpeningTrial): TrialResult {
  try {
    dropForeignObjects(file)
    return tryOpening(env, openAppDatabase(file))
  } catch (error) {
    if (!(error instanceof AppError)) throw newRefusal(DAMAGED, String(error))
    throw error.code === 'STORAGE_FAILED' ? error : newRefusal(error.message)
  }
}

const newRefusal = (reason: string, detail?: string) =>
  new AppError('RESTORE_INVALID', `Backup tidak bisa dipulihkan: ${reason}`, detail)

function withDatabase<R>({ storage }: Books, path: string, use: (file: SqliteConnection) => R): R {
  const file = storage.open(path)
  try {
    return use(file)
  } finally {
    file.close()
  }
}

function putBack(books: Books, safetyCopy: string | undefined): void {
  const { storage, databasePath } = books
  if (safetyCopy) {
    storage.importBytes(restorePath(books), readBackupFile(books, safetyCopy))
    storage.replace(databasePath, restorePath(books))
  } else storage.remove(databasePath) // there was no group: opening makes new books
}

function refuseRestore(error: unknown): never {
  const cause = error instanceof AppError ? ` ${error.message}` : ''
  const message = `Backup gagal dipulihkan. Data di HP ini tidak berubah.${cause}`
  throw new AppError('RESTORE_FAILED', message, String(error))
}
