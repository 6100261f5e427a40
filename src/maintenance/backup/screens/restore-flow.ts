/*
 * Takes a restore from the chosen source to the replaced data. A picked file is copied first and
 * then joins the path of a source that is handed in directly: approval, inspection, a question
 * built from what the inspection found, and the restore. The one approval is passed to both
 * `inspect` and `restore`. A falsy answer at a step ends the chain there.
 */
import { chooseFile, copyPicked } from '../../../page/device'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { formatDayMonthYear } from '../../../shared/dates'
import { AppIdentity } from '../../../shared/identity'
import type { BackupSource, RestorePreview } from '../restore'
import { useBackupApproval } from './backup-approval'

/** From a chosen backup to the restored books: consent where it is needed, the check, the question. */
export function useRestore(mayAlone: boolean, isSample = false) {
  const leaveSample = useAction('sample', 'leave')
  const inspect = useAction('backup', 'inspect')
  const restore = useAction('backup', 'restore', { done: 'Backup dipulihkan' })
  const copy = useTask(copyPicked)
  const withApproval = useBackupApproval(mayAlone, 'Memulihkan backup mengganti semua data kelompok.')

  const from = (source: BackupSource) =>
    withApproval(async approval => {
      // Without a preview there is no question, and without a yes there is no restore: `restore`
      // replaces data, so it must stay last.
      const content = await inspect(source, approval)
      if (content && (await confirmRestore(content))) await restore(source, approval)
    })

  async function fromPickedFile(): Promise<void> {
    // While the sample is open no file is asked for. The user can only leave it here, and starts
    // the restore again from outside.
    if (isSample) {
      if (await confirmLeaving()) await leaveSample()
      return
    }
    // A falsy file skips the copy, and a falsy copy skips the restore.
    const file = await chooseFile({ accept: '' })
    const backup = file && (await copy(file))
    if (backup) await from(backup)
  }

  return { from, fromPickedFile, busy: copy.busy || inspect.busy || restore.busy }
}

const confirmLeaving = () =>
  confirmDialog('Keluar dari contoh dulu?', 'Keluar & hapus contoh', {
    body:
      'Backup Anda dipulihkan ke data kelompok sendiri, bukan ke contoh ini. Setelah keluar, pilih ' +
      '"Pulihkan dari file" di halaman awal. Kalau kelompok Anda sudah ada di HP ini: masuk dengan PIN, lalu buka ' +
      'Pengaturan, Cadangan.',
  })

const confirmRestore = (preview: RestorePreview) =>
  confirmDialog('Pulihkan backup ini?', 'Pulihkan', { body: describe(preview).filter(Boolean).join('\n\n') })

/**
 * A paragraph whose condition fails becomes `false`, which `confirmRestore` filters out. With
 * nothing unbillable, no group to replace and no officers, only the first and last paragraphs
 * remain.
 */
const describe = ({ businessName = '-', documentCount, salesCount, madeAt, ...preview }: RestorePreview) => [
  `${businessName} · ${documentCount} ${AppIdentity.current.documentWord} · ${salesCount} transaksi.` +
    (madeAt ? ` Backup tanggal ${formatDayMonthYear(madeAt)}.` : ''),
  preview.unbillable > 0 &&
    `Sebagian isinya rusak: vivov ${preview.unbillable} rumah atau anggota tidak terbaca, jadi tidak bisa ditagih. Kalau ada backup lain, pakai yang itu.`,
  preview.replacesGroup &&
    'Data di HP ini akan DIGANTI isi backup. Data sekarang disimpan dulu sebagai backup "sebelum-pulihkan".',
  preview.officerNames.length > 0 &&
    `Yang bisa masuk: ${preview.officerNames.join(', ')}. Nama Anda belum ada? Minta pengurus lama membuatkan akun, lalu mengirim file baru.`,
  'Ini bisa makan waktu sampai setengah menit. Setelah itu pengurus masuk lagi dengan PIN.',
]
