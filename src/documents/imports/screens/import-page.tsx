/*
 * Shows the ways into importing: the move from another application, the guide, and a card for each
 * kind of import on offer. One 'offered' answer supplies the cards and the kind that the guide
 * opens with. A card offers the templates of its kind and starts the flow that picks a file, which
 * then opens its own screens on the stack.
 */
import DownloadIcon from 'icon:download'
import HelpIcon from 'icon:help'
import BookIcon from 'icon:menu_book'
import MoveUpIcon from 'icon:move_up'
import UploadIcon from 'icon:upload'
import { Button, ButtonRow, IconButton } from '../../../page/buttons/button'
import { ask, useAnswer } from '../../../page/door'
import { PageFrame } from '../../../page/frame/frame'
import { Card, Inline, Stack } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { push } from '../../../page/stack/stack'
import type { ImportKind } from '../answers/offered-imports'
import { useImportFlow } from './import-flow'
import { ImportGuideScreen, type OfferedImport } from './import-guide-screen'
import { ImportMigrationScreen, movingOver } from './import-migration-screen'
import { FileButton, NoAccess } from './parts'

/** With blanks that don't break: a number stays with its step, and the two between the steps stay two. */
const inShort = ['Unduh templat', 'Isi di Excel / Google Sheets', 'Pilih file', 'Cek pratinjau', 'Simpan']
  .map((step, index) => `${index + 1}.\u00A0${step}`)
  .join('\u00A0 ')

/**
 * Used by the page for the first kind and by a card for its own, so the guide opens on the columns
 * the person was looking at.
 */
const openGuide = (kind: ImportKind) => push(() => <ImportGuideScreen initial={kind} />)

export function ImportPage() {
  const offered = useAnswer('imports', 'offered')
  // The first kind is looked up on the click, not while rendering, so this needs at least one
  // offered kind only when the guide is opened.
  const guide = () => openGuide(offered[0].kind)
  return (
    <PageFrame
      title="Impor data"
      testId="import-page"
      actions={<IconButton icon={<HelpIcon />} label="Panduan impor" onClick={guide} testId="import-guide" />}
    >
      <NoticeCard tone="info" title="Untuk warga dan tunggakannya">
        Pakai Pengaturan → Impor warga dari Excel. Pelanggan dan piutang yang diimpor di sini tidak tampil di
        daftar warga dan tagihan.
      </NoticeCard>
      <RowGroup>
        <ListRow
          icon={<MoveUpIcon />}
          title={movingOver.title}
          detail={movingOver.text}
          wholeDetail
          onClick={() => push(() => <ImportMigrationScreen />)}
          testId="import-migration"
        />
      </RowGroup>
      <Stack gap="small">
        <Text>Atau isi templat Lumeka: bawa data lama sekaligus dari file Excel / CSV.</Text>
        <Note>{inShort}</Note>
        <Inline>
          <Button variant="text" icon={<BookIcon />} onClick={guide} testId="import-guide-button">
            Baca panduan impor
          </Button>
        </Inline>
      </Stack>
      {offered.map(subject => (
        <KindCard key={subject.kind} {...subject} />
      ))}
      <Note>
        Impor ulang file yang sama aman: data yang sudah ada diperbarui, tidak dobel, dan saldo awal tidak
        dihitung dua kali. Data tersimpan ikut sinkron ke HP / komputer lain.
      </Note>
    </PageFrame>
  )
}

function KindCard({ kind, label, description, allowed }: OfferedImport) {
  // Each card calls the hook for itself, so only the button of the kind being imported turns busy.
  const start = useImportFlow(kind)
  // Gathers the props that differ by format. The file is asked for inside build, so rendering the
  // card makes no template. Kind and format both go into the test id: without the format, the two
  // buttons of a card would share one.
  const template = (format: 'xlsx' | 'csv') => ({
    build: () => ask('imports', 'template', kind, format),
    subject: `Templat impor ${label}`,
    testId: `import-template-${format}-${kind}`,
  })
  // Missing access disables only the picking of a file; the templates and the guide stay open to
  // everyone who sees the card.
  return (
    <Card title={label} testId={`import-kind-${kind}`}>
      <Note>{description}</Note>
      {!allowed && <NoAccess />}
      <FileButton {...template('xlsx')} icon={<DownloadIcon />}>
        Unduh templat Excel
      </FileButton>
      <ButtonRow>
        <FileButton {...template('csv')} variant="text">
          Templat CSV
        </FileButton>
        <Button variant="text" onClick={() => openGuide(kind)} testId={`import-guide-${kind}`}>
          Kolom & contoh
        </Button>
      </ButtonRow>
      <Button
        variant="filled"
        icon={<UploadIcon />}
        disabled={!allowed}
        busy={start.busy}
        onClick={start}
        testId={`import-pick-${kind}`}
      >
        Pilih file
      </Button>
    </Card>
  )
}
