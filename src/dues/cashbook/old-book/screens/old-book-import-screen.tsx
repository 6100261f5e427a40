import SaveIcon from 'icon:save'
import { useState } from 'react'
import { CheckedRows, FileSummary, rowsToMendText } from '../../../../documents/imports/screens/file-summary'
import { SheetImportPage } from '../../../../documents/imports/screens/sheet-import-page'
import type { NamedFile } from '../../../../documents/named-file'
import { type Answer, ask, useAction, useAnswer } from '../../../../page/door'
import { runWithFeedback } from '../../../../page/feedback'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { ListRow } from '../../../../page/rows/list-row'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { RowGroup } from '../../../../page/rows/row-group'
import { formatRupiah } from '../../../../shared/money'
import { periodLabel } from '../../../../shared/periods'
import { ChoiceSection, choiceAmong, placeOptions } from '../../screens/choice-section'

const oldBookImportGuide = [
  'Satu baris = satu uang masuk atau uang keluar dari buku kas lama.',
  'Baris "Saldo awal" berisi saldo tiap pos dana sebelum baris pertama. Tulis di kolom masuk.',
  'Tanggal ditulis seperti 05/07/2026. Nominal tanpa koma desimal, mis. 1.800.000 atau 1800000.',
  'Pos dana ditulis sama dengan nama di aplikasi. Kosong = Kas umum.',
  'Hanya bulan sebelum memakai aplikasi. Uang sesudahnya dicatat lewat aplikasi.',
  'Semua baris harus benar dulu. Impor hanya bisa sekali, sebelum tutup buku pertama.',
]

const template = { build: () => ask('cashbook', 'oldBookTemplate'), subject: 'Templat buku kas' }

type HeldFile = Answer<'cashbook', 'previewOldBook'> & { file: NamedFile }

export function OldBookImportScreen() {
  const { hindrance, accounts } = useAnswer('cashbook', 'oldBook')
  const [held, hold] = useState<HeldFile>()
  const [chosenAccount, chooseAccount] = useState<string | null>(null)
  const [saved, setSaved] = useState<number>()
  const options = placeOptions(accounts)
  const accountId = choiceAmong(options, chosenAccount)
  const save = useAction('cashbook', 'importOldBook', {
    then: count => {
      setSaved(count)
      hold(undefined)
    },
  })

  async function show(file: NamedFile) {
    const preview = await runWithFeedback(() => ask('cashbook', 'previewOldBook', file))
    hold(preview && { ...preview, file })
  }

  // The account is asked for beside the button: below years of months nobody would see the question.
  const saveArea = held?.canSave && (
    <>
      <ChoiceSection
        title="Uang buku lama ada di"
        options={options}
        value={accountId}
        onChange={chooseAccount}
        testId="import-account"
      />
      <MainAction
        icon={<SaveIcon />}
        busy={save.busy}
        disabled={!accountId}
        onClick={() => save(held.file, accountId!)}
        testId="import-save"
      >
        Simpan {held.entries} baris
      </MainAction>
    </>
  )
  return (
    <SheetImportPage
      title="Impor buku kas lama"
      guide={oldBookImportGuide}
      template={template}
      onFile={hindrance ? undefined : show}
      save={saveArea}
      file={held?.file}
      testId="old-book-import"
    >
      {saved !== undefined && (
        <NoticeCard tone="success" title="Impor selesai" testId="import-result">
          {saved} baris buku kas lama tersimpan. Bulan lama bisa ditutup di Laporan.
        </NoticeCard>
      )}
      {hindrance && saved === undefined && !save.busy && <NoticeCard tone="info">{hindrance}</NoticeCard>}
      {held && <Findings {...held} />}
    </SheetImportPage>
  )
}

function Findings({ file, canSave, refusal, notes, entries, openings, months, wrongRows }: HeldFile) {
  const ofRows = canSave ? `${entries} baris siap disimpan` : rowsToMendText(wrongRows.length)
  return (
    <>
      <FileSummary fileName={file.name} canSave={canSave} notes={notes}>
        {refusal ?? ofRows}
      </FileSummary>
      {openings.length + months.length > 0 && (
        <RowGroup testId="import-months">
          {openings.map(({ fundId, name, amount }) => (
            <ListRow key={fundId} title={`Saldo awal ${name}`} amount={formatRupiah(amount)} />
          ))}
          {months.map(({ month, moneyIn, moneyOut, balance }) => (
            <ListRow
              key={month}
              title={periodLabel(month)}
              detail={`Masuk ${formatRupiah(moneyIn)} · keluar ${formatRupiah(moneyOut)}`}
              amount={formatRupiah(balance)}
            />
          ))}
        </RowGroup>
      )}
      <CheckedRows rows={wrongRows} />
    </>
  )
}
