import { chooseFile } from '../../../page/device'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { AppIdentity } from '../../../shared/identity'
import type { BackupContent } from '../check'
import type { BackupSource } from '../restore'
import { useBackupApproval } from './backup-approval'

/** From a chosen backup to the restored books: consent where it is needed, the check, the question. */
export function useRestore(mayAlone: boolean) {
  const inspect = useAction('backup', 'inspect')
  const restore = useAction('backup', 'restore', { done: 'Backup dipulihkan' })
  const withApproval = useBackupApproval(mayAlone, 'Memulihkan backup mengganti semua data kelompok.')

  const from = (source: BackupSource) =>
    withApproval(async approval => {
      const content = await inspect(source, approval)
      if (content && (await confirmRestore(content))) await restore(source, approval)
    })

  async function fromPickedFile(): Promise<void> {
    const file = await chooseFile({ accept: '' })
    if (file) await from(file)
  }

  return { from, fromPickedFile, busy: inspect.busy || restore.busy }
}

const confirmRestore = ({ businessName = '-', documentCount, salesCount }: BackupContent) =>
  confirmDialog('Pulihkan backup ini?', 'Pulihkan', {
    body:
      `${businessName} · ${documentCount} ${AppIdentity.current.documentWord} · ${salesCount} transaksi.\n\n` +
      'Data di HP ini akan DIGANTI isi backup. Data sekarang disimpan dulu sebagai backup "sebelum-pulihkan". ' +
      'Aplikasi akan ditutup; buka lagi setelahnya.',
  })
