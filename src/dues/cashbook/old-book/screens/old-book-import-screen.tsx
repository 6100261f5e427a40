/*
 * Takes an old cash book from the picked file to the finished import. Picking reads the remainder,
 * has the owner confirm it and sets the book; a preview is then asked for, and again after each
 * change that BookContent hands up. Saving is offered only when the preview belongs to exactly the
 * book on screen, while the rows stay visible as long as the file is the same. A finished import
 * clears the book, which takes the rows and the button away and leaves the result.
 */
import SaveIcon from 'icon:save'
import { useEffect, useState } from 'react'
import { SheetImportPage } from '../../../../documents/imports/screens/sheet-import-page'
import type { NamedFile } from '../../../../documents/named-file'
import { ask, useAction, useAnswer } from '../../../../page/door'
import { runWithFeedback } from '../../../../page/feedback'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { NoticeCard, SaveHint } from '../../../../page/rows/notice-card'
import { formatRupiah } from '../../../../shared/money'
import { ChoiceSection, choiceAmong, placeOptions } from '../../screens/choice-section'
import type { OwnersWord } from '../plan-old-book'
import { BookContent, type BookPreview } from './book-content'
import { askRemainder } from './remainder-dialog'

const oldBookImportGuide = [
  'Satu baris = satu uang masuk atau uang keluar dari buku kas lama.',
  'Baris "Saldo awal" berisi saldo tiap pos dana sebelum baris pertama. Tulis di kolom masuk.',
  'Tanggal ditulis seperti 05/07/2026. Nominal tanpa koma desimal, mis. 1.800.000 atau 1800000.',
  'Pos dana ditulis sama dengan nama di aplikasi. Kosong = Kas umum.',
  'Hanya bulan sebelum memakai aplikasi. Uang sesudahnya dicatat lewat aplikasi.',
  'Semua baris harus benar dulu. Impor hanya bisa sekali, sebelum tutup buku pertama.',
]

const template = { build: () => ask('cashbook', 'oldBookTemplate'), subject: 'Templat buku kas' }

/** A picked file, and what its owner says of it. */
interface OldBook {
  file: NamedFile
  /**
   * Changed by making a new OldBook, never in place, since usePreview and the save button compare
   * the object itself.
   */
  word: OwnersWord
}

export function OldBookImportScreen() {
  const { hindrance, accounts, unheardPhone } = useAnswer('cashbook', 'oldBook')
  const [book, setBook] = useState<OldBook>()
  const preview = usePreview(book)
  const [chosenAccount, chooseAccount] = useState<string | null>(null)
  const [saved, setSaved] = useState<number>()
  const options = placeOptions(accounts)
  const accountId = choiceAmong(options, chosenAccount)
  const save = useAction('cashbook', 'importOldBook', {
    then: count => {
      setSaved(count)
      setBook(undefined)
    },
  })

  async function pick(file: NamedFile) {
    setBook(undefined) // or a tap could still save the file before it
    const { isReadable, remainder } = await ask('cashbook', 'oldBookRemainder', file)
    // A file that can't be read gets 0 without a question, so that the preview can tell why. Where
    // the file gives no remainder, the amount named for the book before it is offered: book is
    // still that of the render that made this function, in spite of the setBook above.
    const named = isReadable ? await askRemainder(remainder ?? book?.word.remainder) : 0
    // Without an answer no book is set, and there is nothing to save.
    if (named !== undefined) setBook({ file, word: { remainder: named } })
  }

  // The account is asked for beside the button: below years of months nobody would see the question.
  const saveArea = book && preview?.of === book && preview.canSave && (
    <>
      <ChoiceSection
        title="Uang buku lama ada di"
        options={options}
        value={accountId}
        onChange={chooseAccount}
        testId="import-account"
      />
      {preview.balanceToday !== undefined && (
        <SaveHint tone="info" testId="import-balance">
          Saldo kas hari ini jadi {formatRupiah(preview.balanceToday)}. Kalau terlalu banyak, hapus dari file
          uang yang sudah dicatat di aplikasi.
        </SaveHint>
      )}
      <MainAction
        icon={<SaveIcon />}
        busy={save.busy}
        disabled={!accountId}
        onClick={() => save(book.file, accountId!, book.word)}
        testId="import-save"
      >
        Simpan {preview.entries} baris
      </MainAction>
    </>
  )
  // She may be far down the rows when she switches one.
  const stillOff = book &&
    preview?.of.file === book.file &&
    preview.rows.length > 0 &&
    preview.difference !== 0 && (
      <SaveHint tone="error" testId="import-still-off">
        Masih {formatRupiah(Math.abs(preview.difference))}{' '}
        {preview.difference > 0 ? 'lebih banyak' : 'lebih sedikit'}
      </SaveHint>
    )
  // The save button goes before the hint about the difference, and both may be absent. A hindrance
  // takes away the picking of files, but its notice stays hidden while saving and after it, so
  // that it can't stand beside the result.
  return (
    <SheetImportPage
      title="Impor buku kas lama"
      guide={oldBookImportGuide}
      template={template}
      onFile={hindrance ? undefined : pick}
      save={saveArea || stillOff}
      file={book?.file}
      testId="old-book-import"
    >
      {saved !== undefined && (
        <NoticeCard tone="success" title="Impor selesai" testId="import-result">
          {saved} baris buku kas lama tersimpan. Bulan lama bisa ditutup di Laporan.
        </NoticeCard>
      )}
      {hindrance && saved === undefined && !save.busy && <NoticeCard tone="info">{hindrance}</NoticeCard>}
      {unheardPhone && !hindrance && (
        <NoticeCard tone="warning" testId="import-unheard-phone">
          Ada uang yang dicatat di HP lain? Sinkronkan HP itu dulu, supaya tidak terhitung dua kali.
        </NoticeCard>
      )}
      {book && preview?.of.file === book.file && (
        <BookContent
          fileName={book.file.name}
          preview={preview}
          word={book.word}
          onWord={word => setBook({ file: book.file, word })}
        />
      )}
    </SheetImportPage>
  )
}

/** While a switched row is counted anew, the answer before it stays. */
function usePreview(book: OldBook | undefined) {
  // The book in "of" is the one that the answer was asked for. It may be older than the one on
  // screen, so compare it before using the rest.
  const [preview, show] = useState<BookPreview & { of: OldBook }>()
  useEffect(() => {
    // Each request has its own flag. If she switches rows 4 and 9 quickly, the cleanup turns off
    // that of the first request, and its late answer can't replace the second.
    let isWanted = true
    if (book)
      void runWithFeedback(() => ask('cashbook', 'previewOldBook', book.file, book.word)).then(answer => {
        if (isWanted) show(answer && { ...answer, of: book })
      })
    return () => {
      isWanted = false
    }
  }, [book])
  return preview
}
