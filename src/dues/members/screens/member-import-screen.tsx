/*
 * Brings in members from an Excel file in two steps: a chosen file is first checked and previewed,
 * and the save button appears only if the preview allows saving. The preview and its file are held
 * as one state, so the rows on the screen and the file that is sent belong together. A finished
 * import clears that state and leaves a success text in its place.
 */
import SaveIcon from 'icon:save'
import UploadIcon from 'icon:upload'
import { useState } from 'react'
import { CheckedRows, FileSummary, rowsToMendText } from '../../../documents/imports/screens/file-summary'
import { SheetImportPage } from '../../../documents/imports/screens/sheet-import-page'
import type { NamedFile } from '../../../documents/named-file'
import { Button } from '../../../page/buttons/button'
import { type Answer, ask, useAction } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { NoticeCard } from '../../../page/rows/notice-card'
import { push } from '../../../page/stack/stack'

const memberImportGuide = [
  'Satu baris = satu rumah (Lingkungan) atau satu anggota.',
  'Tulis blok dan nomor rumah, atau kolom kode seperti C-12. Ketik sebagai teks supaya 012 tidak berubah.',
  'Nama boleh kosong untuk rumah yang belum diketahui penghuninya. Bisa diisi nanti.',
  'Nomor HP yang sama dipakai untuk orang yang sama, walau di dua rumah.',
  'Golongan ditulis sama dengan nama di aplikasi, mis. Rumah dihuni. Kosong = ikut status rumah.',
  'Jangan tulis NIK, KK, atau data pribadi lain di catatan.',
  'Lunas sampai = bulan terakhir yang sudah dibayar. Tagihan mulai bulan sesudahnya.',
  'Tunggakan awal = belum bayar sebelum memakai aplikasi. Jadi satu tagihan "Tunggakan sebelum aplikasi".',
  'Saldo titipan = kelebihan bayar dari catatan lama. Dipakai untuk tagihan berikutnya.',
  'Semua baris harus benar dulu. Bila ada yang salah, perbaiki filenya lalu pilih lagi.',
]

/**
 * `build` is a function, so the template is asked for when it is called and not when the module
 * loads.
 */
const template = { build: () => ask('members', 'importTemplate'), subject: 'Templat impor warga' }

export const MemberImportButton = () => (
  <Button
    icon={<UploadIcon />}
    onClick={() => push(() => <MemberImportScreen />)}
    testId="members-empty-import"
  >
    Impor Excel
  </Button>
)

export function MemberImportScreen() {
  // Undefined before the first file, after a check that gave no preview and after a finished
  // import.
  const [held, hold] = useState<Answer<'members', 'previewImport'> & { file: NamedFile }>()
  const [doneText, setDoneText] = useState<string>()
  const check = useAction('members', 'previewImport')
  // The text is stored as a finished string because the word for the members comes from `held`,
  // which is emptied in the same go.
  const save = useAction('members', 'importFile', {
    then: ids => {
      setDoneText(`${ids.length} ${held?.memberWord} tersimpan.`)
      hold(undefined)
    },
  })

  async function show(file: NamedFile) {
    const preview = await check(file)
    // Without a preview `held` is emptied as well, so an earlier file cannot be saved under the
    // impression that it is the one just chosen.
    hold(preview && { ...preview, file })
    setDoneText(undefined)
  }

  // Without `canSave` there is no button at all. A file that may be saved but has 0 ready rows
  // shows it disabled.
  const saveButton = held?.canSave && (
    <MainAction
      icon={<SaveIcon />}
      busy={save.busy}
      disabled={held.readyRows === 0}
      onClick={() => save(held.file)}
      testId="import-save"
    >
      Simpan {held.readyRows} baris
    </MainAction>
  )
  return (
    <SheetImportPage
      title="Impor warga dari Excel"
      guide={memberImportGuide}
      template={template}
      onFile={show}
      save={saveButton}
      file={held?.file}
      testId="member-import"
    >
      {doneText && (
        <NoticeCard tone="success" title="Impor selesai" testId="import-result">
          {doneText}
        </NoticeCard>
      )}
      {held && (
        <>
          <FileSummary fileName={held.file.name} canSave={held.canSave} notes={held.notes}>
            {held.canSave ? `${held.readyRows} baris siap disimpan` : rowsToMendText(held.wrongRows)}
          </FileSummary>
          <CheckedRows rows={held.rows} />
        </>
      )}
    </SheetImportPage>
  )
}
