/*
 * Shows what an import would do and lets the person save it, change the pairing or fetch the wrong
 * rows. The 'preview' answer is asked for on opening, and until it comes the screen shows
 * progress; a failure takes the place of the findings. Findings and the save area read the same
 * preview, so the counts and the state of the button agree. Saving sends the file and the choice
 * again, not the preview, and the result dialog comes before the screen closes.
 */
import DownloadIcon from 'icon:download'
import ErrorIcon from 'icon:error'
import SaveIcon from 'icon:save'
import SwapIcon from 'icon:swap_horiz'
import { useEffect, useState } from 'react'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { type Answer, ask, useAction } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Columns, Emblem, Stack } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { useOwnProgress } from '../../../page/progress'
import { NoticeCard, SaveHint } from '../../../page/rows/notice-card'
import { ProgressBar } from '../../../page/rows/progress-bar'
import { type Close, push } from '../../../page/stack/stack'
import { errorMessageText } from '../../../shared/errors'
import type { NamedFile } from '../../named-file'
import type { ImportChoice } from '../answers/import-steps'
import type { OpenedImport } from './column-mapping-screen'
import { FileButton, ImportStatBox } from './parts'
import { type ImportPreview, PreviewRows } from './preview-rows'

interface ImportPreviewScreenProps {
  file: NamedFile
  opened: OpenedImport
  choice: ImportChoice
  isRemembered: boolean
  isMigrationStep: boolean
  /**
   * Closing with the word asks the flow to go back to the pairing; closing without a value ends
   * it.
   */
  close: Close<'ubah-pasangan'>
}

/** A dry run of the import, made once: saving plans again anyway. */
export function ImportPreviewScreen(props: ImportPreviewScreenProps) {
  const { file, opened, choice } = props
  // Undefined while the rows are being checked, then either a preview or an error. Keeping both in
  // one value means they can't be set together.
  const [run, setRun] = useState<{ preview: ImportPreview } | { error: unknown }>()
  // The effect compares file and choice by identity, so the caller must pass the same objects on
  // every render. A choice built anew each time would start the check over and over.
  useEffect(() => {
    ask('imports', 'preview', file, choice).then(
      preview => setRun({ preview }),
      error => setRun({ error }),
    )
  }, [file, choice])
  // Stays empty while checking and after an error, which keeps the save area off the screen in
  // both cases.
  const preview = run && 'preview' in run && run.preview
  return (
    <PageFrame
      title={`Pratinjau ${opened.kindLabel.toLowerCase()}`}
      testId="import-preview"
      bottom={preview && <SaveArea {...props} preview={preview} />}
    >
      {!run && <Checking total={opened.dataRows} />}
      {run && 'error' in run && <FileError error={run.error} />}
      {preview && <Findings {...props} preview={preview} />}
    </PageFrame>
  )
}

function Checking({ total }: { total: number }) {
  // Counts as 0 until the first progress report, and is capped so the label can't say more rows
  // than the total: 520 done of 500 would show as 500.
  const done = Math.min(useOwnProgress()?.done ?? 0, total)
  return (
    <ProgressBar
      done={done}
      total={total}
      label={`Memeriksa ${done} dari ${total} baris…`}
      testId="import-progress"
    />
  )
}

/**
 * Stands in for the findings when the preview as a whole was refused. Errors of single rows don't
 * come here but are listed in the preview.
 */
const FileError = ({ error }: { error: unknown }) => (
  <Stack centered>
    <Emblem icon={<ErrorIcon />} tone="error" />
    <Text strong testId="import-file-error">
      {errorMessageText(error)}
    </Text>
    <Text tone="muted">Periksa baris judul kolom atau unduh templat lagi, lalu pilih file kembali.</Text>
  </Stack>
)

type PlannedProps = ImportPreviewScreenProps & { preview: ImportPreview }

function Findings({ file, opened, choice, isRemembered, preview, close }: PlannedProps) {
  const errorRowCount = preview.lists.problems.count
  // The note is added to a copy, because opened is used again when the person goes back to the
  // pairing and returns; pushing onto its notes would repeat the line.
  const importPreviewNotes = isRemembered
    ? [...opened.fileNotes, 'Memakai pasangan kolom yang sama dengan impor sebelumnya.']
    : opened.fileNotes
  // The button for the wrong rows appears only when there are some, and builds its file from the
  // same file and choice as the preview. The box of wrong rows turns red only above 0.
  return (
    <>
      <Stack gap="none">
        <Note>
          {file.name} · {preview.total} baris data
        </Note>
        <Text strong testId="import-dry-run">
          Uji coba: belum ada yang disimpan.
        </Text>
      </Stack>
      {importPreviewNotes.length > 0 && (
        <NoticeCard tone="success">{importPreviewNotes.join(' ')}</NoticeCard>
      )}
      <ButtonRow>
        <Button icon={<SwapIcon />} onClick={() => close('ubah-pasangan')} testId="import-change-mapping">
          Ubah pasangan
        </Button>
        {errorRowCount > 0 && (
          <FileButton
            icon={<DownloadIcon />}
            build={() => ask('imports', 'wrongRows', file, choice)}
            subject="Baris yang salah"
            testId="import-error-rows"
          >
            Unduh baris yang salah
          </FileButton>
        )}
      </ButtonRow>
      <Columns least={76}>
        <ImportStatBox label="Baru" count={preview.created} tone="success" testId="stat-new" />
        <ImportStatBox label="Diperbarui" count={preview.updated} tone="info" testId="stat-update" />
        <ImportStatBox label="Tidak berubah" count={preview.unchanged} testId="stat-same" />
        <ImportStatBox
          label="Baris salah"
          count={errorRowCount}
          tone={errorRowCount > 0 ? 'error' : undefined}
          testId="stat-error"
        />
      </Columns>
      {preview.warnings.map((warning, index) => (
        <NoticeCard key={index} tone="warning">
          {warning}
        </NoticeCard>
      ))}
      <PreviewRows lists={preview.lists} />
    </>
  )
}

function SaveArea({ file, choice, isMigrationStep, preview, close }: PlannedProps) {
  const { problems, changes } = preview.lists
  const save = useAction('imports', 'save', {
    // The result dialog opens on top of the preview, which closes only once the dialog has. It
    // closes without a value, so the flow ends instead of returning to the pairing.
    then: outcome => push(done => <ImportResultDialog outcome={outcome} close={done} />).then(() => close()),
  })
  async function saveImportFromPreview() {
    // The numbers come from the preview; what was really stored is told afterwards by the outcome.
    const body = `${preview.created} data baru dan ${preview.updated} data diperbarui akan disimpan sekaligus. Bila ada yang gagal, tidak ada yang tersimpan.`
    if (await confirmDialog('Simpan impor?', 'Simpan', { body, confirmTestId: 'import-confirm' }))
      await save(file, choice, isMigrationStep)
  }
  // One wrong row blocks the saving of all the others: 1 problem and 50 changes can't be saved, 0
  // and 50 can. With 0 and 0 there is nothing to write, so the hint is information and not an
  // error.
  const canSaveImportPlan = problems.count === 0 && changes.count > 0
  return (
    <>
      {!canSaveImportPlan && (
        <SaveHint tone={problems.count > 0 ? 'error' : 'info'} testId="import-blocked">
          {problems.count > 0
            ? `Perbaiki ${problems.count} baris yang salah di file, simpan, lalu pilih file lagi. Tidak ada yang disimpan sebelum semua baris benar.`
            : 'Semua data sudah sama dengan yang tersimpan. Tidak ada yang perlu disimpan.'}
        </SaveHint>
      )}
      <MainAction
        icon={<SaveIcon />}
        busy={save.busy}
        disabled={!canSaveImportPlan}
        onClick={saveImportFromPreview}
        testId="import-save"
      >
        {save.busy ? 'Menyimpan…' : `Simpan ${changes.count} data`}
      </MainAction>
    </>
  )
}

function ImportResultDialog({ outcome, close }: { outcome: Answer<'imports', 'save'>; close: Close<void> }) {
  const { total, created, updated, unchanged, openingBalances } = outcome
  // There is nothing left to cancel after saving, so the dialog has no cancel label, and leaving
  // it either way does the same. Opening balances are mentioned only when some were recorded.
  return (
    <DialogFrame
      title="Impor selesai"
      confirmLabel="Selesai"
      confirmTestId="import-done"
      cancelLabel={null}
      onConfirm={close}
      onCancel={close}
      testId="import-result"
    >
      <Text>{total} baris diperiksa.</Text>
      <Text>
        {created} data baru, {updated} diperbarui, {unchanged} tidak berubah.
      </Text>
      {openingBalances > 0 && <Text>{openingBalances} saldo awal dicatat ("Saldo awal impor").</Text>}
      <Note>Data ikut sinkron ke HP / komputer lain saat sinkronisasi aktif.</Note>
    </DialogFrame>
  )
}
