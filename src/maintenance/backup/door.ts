import type { ApprovalCredentials } from '../../access/approvals'
import { read, write } from '../../app/door'
import type { AppEnv } from '../../app/environment'
import { isStoragePersistent } from '../../platform/persistence'
import { tryOpening } from '../../shell/answers/opening-trial'
import { backupDatabase, lastBackupAt, listBackupFiles, readBackupFile } from './backups'
import { type BackupSource, inspectBackup, restoreBackup } from './restore'
import { mayRestore, mayShareBackups, requireBackupApproval } from './rights'

/** For whoever may by themselves, or brings the PIN of somebody who may. */
const approved =
  <What, Result>(may: (env: AppEnv) => boolean, service: (env: AppEnv, what: What) => Result) =>
  async (env: AppEnv, what: What, approval?: ApprovalCredentials) => {
    if (!may(env)) await requireBackupApproval(env, approval)
    return service(env, what)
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
  })),
  make: write.open(env => backupDatabase(env)),
  /** Tries a PIN while its dialog is open. It grants nothing: each step below checks it again. */
  tryApproval: write.open(requireBackupApproval),
  file: read.open(
    approved(mayShareBackups, (env, name: string) => new Blob([readBackupFile(env, name) as BlobPart])),
  ),
  inspect: write.open(
    approved(mayRestore, (env, source: BackupSource) => inspectBackup(env, source, tryOpening)),
  ),
  restore: write.open(
    approved(mayRestore, (env, source: BackupSource) => restoreBackup(env, source, tryOpening)),
  ),
}
