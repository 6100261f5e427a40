import type { AppEnv } from '../../app/environment'
import { getMeta, putMeta } from '../../core/settings'
import { appClock, isDayOld, nowIso } from '../../core/time'
import { holdsGroup } from '../../group/business-profile'
import type { StoredCopy } from '../../platform/copies'
import type { SqliteConnection } from '../../platform/sqlite'
import { formatYmdKey, padTwo } from '../../shared/dates'
import { AppError } from '../../shared/errors'
import { MADE_AT, validateBackupFile } from './check'

/** Where books lie, with their backups. */
export type BackupPlace = Pick<AppEnv, 'storage' | 'databasePath'>

export type Books = BackupPlace & Pick<AppEnv, 'db'>

type BackupTag = 'auto' | 'sebelum-pembaruan' | 'sebelum-pulihkan'

/** So much earlier can it be where somebody travels to. */
const LONGEST_JOURNEY_MS = 12 * 3_600_000
const KEPT = 14
/** A copy made for safety's sake must not push out the one to which somebody wants to go back. */
const KEPT_AFTER_SAFETY_COPY = 30
const backupName = /^lumeka-\d{8}-\d{6}(-[a-z0-9-]+)?\.sqlite$/

/** Beside the database, so that other books have other backups. */
export const backupDirectory = ({ databasePath }: BackupPlace): string =>
  databasePath.replace(/[^/]*$/, 'backups/')

/** The newest first. One that was made while the phone's clock ran ahead counts as the oldest. */
export function listBackupFiles(place: BackupPlace): StoredCopy[] {
  const folder = backupDirectory(place)
  const files = place.storage.copies
    .list(folder)
    .map(({ name, size }) => ({ name: name.slice(folder.length), size }))
    .filter(({ name }) => backupName.test(name))
    .reverse()
  const latest = backupFileName(new Date(appClock().getTime() + LONGEST_JOURNEY_MS))
  const isOfFuture = ({ name }: StoredCopy) => name > latest
  return [...files.filter(file => !isOfFuture(file)), ...files.filter(isOfFuture)]
}

export function readBackupFile(place: BackupPlace, name: string): Uint8Array {
  const bytes = place.storage.copies.get(backupDirectory(place) + name)
  if (!bytes) throw new AppError('BACKUP_GONE', 'File backup ini sudah tidak ada di HP')
  return bytes
}

export const lastBackupAt = ({ db }: Pick<Books, 'db'>): string | undefined => getMeta(db, 'lastBackupAt')

/** Copies the books, checks the copy and deletes the oldest ones; answers the new file's name. */
export function backupDatabase(books: Books, tag?: BackupTag): string {
  const { db, storage } = books
  if (!holdsGroup(db)) throw new AppError('NO_GROUP', 'Belum ada data kelompok di HP ini.')
  const folder = backupDirectory(books)
  const name = backupFileName(appClock(), tag)
  storage.copies.put(folder + name, db.connection, copy => {
    leaveOutOwnMark(copy)
    copy.exec(`INSERT OR REPLACE INTO mobile_meta(key, value) VALUES ('${MADE_AT}', '${nowIso()}')`)
    const check = validateBackupFile(copy)
    if (!check.ok) throw new AppError('BACKUP_FAILED', `File backup rusak: ${check.reason}`, check.detail)
  })
  const keep = tag?.startsWith('sebelum-') ? KEPT_AFTER_SAFETY_COPY : KEPT
  const others = listBackupFiles(books).filter(file => file.name !== name)
  for (const old of others.slice(keep - 1)) storage.copies.delete(folder + old.name)
  // Books that are to be replaced don't need it. If they stay, the copy goes again.
  if (tag !== 'sebelum-pulihkan') putMeta(db, 'lastBackupAt', nowIso())
  return name
}

export function runAutoBackupIfDue(books: Books): void {
  if (isDayOld(lastBackupAt(books))) backupUnasked(books, 'auto', '[backup] gagal: ')
}

export const backupBeforeUpdate = (books: Books): void =>
  backupUnasked(books, 'sebelum-pembaruan', '[update] backup gagal: ')

/** Nobody waits for it, and its failure stops nothing else. */
function backupUnasked(books: Books, tag: BackupTag, failure: string): void {
  try {
    if (holdsGroup(books.db)) backupDatabase(books, tag)
  } catch (error) {
    console.warn(failure + error)
  }
}

function backupFileName(at: Date, tag?: BackupTag): string {
  const day = formatYmdKey(at).replaceAll('-', '')
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(padTwo).join('')
  return `lumeka-${day}-${time}${tag ? `-${tag}` : ''}.sqlite`
}

/**
 * The mark of a push that is on its way belongs to this phone: under it, the server would take other changes for
 * ones that it already has. Tokens need no such care, as they never lie in the books.
 */
function leaveOutOwnMark(copy: SqliteConnection): void {
  copy.exec(`UPDATE settings SET value_json = json_remove(value_json, '$.ownMark')
    WHERE key = 'sync' AND value_json ->> '$.ownMark' IS NOT NULL`)
}
