import type { ApprovalCredentials } from '../../access/approvals'
import { read, write } from '../../app/door'
import type { AppEnv } from '../../app/environment'
import { namedFile } from '../../documents/named-file'
import { isStoragePersistent } from '../../platform/persistence'
import { demoModeActive } from '../../sample/demo-mode'
import { AppError } from '../../shared/errors'
import { tryOpening } from '../../shell/answers/opening-trial'
import { backupDatabase, lastBackupAt, listBackupFiles, readBackupFile } from './backups'
import { pack } from './packing'
import { type BackupSource, inspectBackup, restoreBackup } from './restore'
import { mayRestore, mayShareBackups, requireBackupApproval } from './rights'

/** Lets those through who may by themselves, or bring the PIN of somebody who may. */
async function allow(
  may: (env: AppEnv) => boolean,
  env: AppEnv,
  approval: ApprovalCredentials | undefined,
): Promise<void> {
  if (!may(env)) await requireBackupApproval(env, approval)
}

/** Whoever leaves the sample deletes it, with all that lies in it. */
function requireOwnPlace(env: AppEnv, source: BackupSource): void {
  if (source instanceof Blob && demoModeActive(env))
    throw new AppError('SAMPLE_OPEN', 'Ini contoh. Keluar dulu dari contoh, lalu pulihkan backup Anda.')
}

/** A full phone gives up old backups for the daily work, but not for these: the one that is wanted may be among them. */
async function keepingAll<R>(work: () => R): Promise<Awaited<R>> {
  try {
    return await work()
  } catch (error) {
    if (!(error instanceof AppError) || error.code !== 'STORAGE_FAILED') throw error
    throw new AppError('NO_ROOM_FOR_BACKUP', error.message, error.detail)
  }
}

/** Copies of the books. Open before sign-in: a version that must be updated lets nobody in. */
export const backup = {
  page: read.open(async env => ({
    files: listBackupFiles(env),
    lastBackupAt: lastBackupAt(env),
    canShare: mayShareBackups(env),
    canRestore: mayRestore(env),
    canImport: env.session?.permissions.has('settings.manage') === true,
    mayBeCleared: !(await isStoragePersistent()),
    isSample: demoModeActive(env),
  })),
  make: write.open(env => keepingAll(() => backupDatabase(env))),
  /** Tries a PIN while its dialog is open. It grants nothing: each step below checks it again. */
  tryApproval: write.open(requireBackupApproval),
  /** As it lies here, for the downloads, and as what each share sheet takes. */
  file: read.long(async ({ env, progress }, name: string, approval?: ApprovalCredentials) => {
    await allow(mayShareBackups, env, approval)
    const bytes = readBackupFile(env, name) as Uint8Array<ArrayBuffer>
    progress(0, 1) // packing takes a cheap phone some seconds
    return {
      plain: namedFile(name, bytes, 'application/vnd.sqlite3'),
      packed: namedFile(`${name}.txt`, await pack(bytes), 'text/plain'),
    }
  }),
  inspect: write.long(async (work, source: BackupSource, approval?: ApprovalCredentials) => {
    await allow(mayRestore, work.env, approval)
    requireOwnPlace(work.env, source)
    return keepingAll(() => inspectBackup(work, source, tryOpening))
  }),
  restore: write.long(async (work, source: BackupSource, approval?: ApprovalCredentials) => {
    await allow(mayRestore, work.env, approval)
    requireOwnPlace(work.env, source)
    return keepingAll(() => restoreBackup(work, source, tryOpening))
  }),
}
