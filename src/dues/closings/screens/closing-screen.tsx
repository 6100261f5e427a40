/*
 * Shows one period's closing from draft to publication: its state, the report, the count form, the
 * sharing buttons and the next step at the bottom. One answer feeds the whole page. The typed
 * count lives in this screen's state, because the form edits it while the bottom button sends it.
 * When the answer holds no report, its refusal stands in its place.
 */
import CopyIcon from 'icon:content_copy'
import DevicesIcon from 'icon:devices'
import PdfIcon from 'icon:picture_as_pdf'
import ReplyIcon from 'icon:reply'
import { useState } from 'react'
import { Button, ButtonRow } from '../../../page/buttons/button'
import { type Answer, ask, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { NoticeCard } from '../../../page/rows/notice-card'
import { RowGroup } from '../../../page/rows/row-group'
import { SectionHeader } from '../../../page/rows/section-header'
import { shareGeneratedFile, shareText } from '../../../page/sharing'
import { push } from '../../../page/stack/stack'
import { m5Texts } from '../../../shared/labels/cashbook'
import { closingWords } from '../../../shared/labels/closings'
import { periodLabel } from '../../../shared/periods'
import type { TypedCount } from '../closing-steps'
import { CashCountFields } from './cash-count-fields'
import { nextStep } from './closing-actions'
import { ReportCard } from './report-card'
import { stageSign } from './stage-sign'

type Page = Answer<'closings', 'page'>

/**
 * What the parts of the page work with: a report that is surely there, joined with its stage and
 * period, so that none of them has to test for a missing one.
 */
export type Closing = NonNullable<Page['shown']> & Pick<Page, 'stage'> & { period: string }

/**
 * Also the value that the state returns to after a save, so that the fields show the saved count
 * again.
 */
const nothingTyped: TypedCount = { actual: {} }

export const openClosing = (period: string) => push(() => <ClosingScreen period={period} />)

/** Where one period is counted, sent to the chair, checked and published. */
function ClosingScreen({ period }: { period: string }) {
  const page = useAnswer('closings', 'page', period)
  const { stage, shown } = page
  const [typed, setTyped] = useState(nothingTyped)
  // Stays empty when the answer has no report; the bottom step, the form and the sharing buttons
  // then fall away together.
  const closing = shown && { ...shown, stage, period }
  const onSaved = () => setTyped(nothingTyped)
  // The count form needs three things at once: the right to edit, the draft stage and nothing to
  // do first. While doFirst is set, the bottom area shows that hint instead of a button.
  return (
    <PageFrame
      title={`Tutup buku ${periodLabel(period)}`}
      testId="close-screen"
      bottom={closing && nextStep({ closing, typed, onSaved })}
    >
      <Status {...page} />
      {closing && stage !== 'published' && <ForgottenBills {...closing} />}
      {closing ? (
        <>
          <ReportCard {...closing.report} />
          {closing.canEdit && stage === 'draft' && !closing.doFirst && (
            <CashCountFields closing={closing} typed={typed} onChange={setTyped} onSaved={onSaved} />
          )}
          <Sharing {...closing} />
        </>
      ) : (
        <EmptyStateText text={page.refusal ?? ''} testId="close-error" />
      )}
    </PageFrame>
  )
}

function Status({ stage, fingerprint, publishedElsewhere, isRecalled, shown }: Page) {
  const texts = {
    draft: 'Draf',
    sent: closingWords.sent,
    checked: closingWords.checked,
    published: `Terbit, terkunci · sidik ${fingerprint}`,
  }
  // The recall and the chair's wish for a fix matter only to a draft, so they vanish once the
  // report is sent again. The notice about the other device isn't bound to a stage.
  return (
    <>
      <RowGroup>
        <ListRow {...stageSign(stage)} title={texts[stage]} titleTone="strong" testId="close-status" />
      </RowGroup>
      {publishedElsewhere && (
        <NoticeCard tone="info" icon={<DevicesIcon />} testId="close-other-device">
          {m5Texts.closeOtherDevice}
        </NoticeCard>
      )}
      {stage === 'draft' && isRecalled && (
        <NoticeCard tone="error" icon={<DevicesIcon />} testId="close-recalled">
          {closingWords.recalled}
        </NoticeCard>
      )}
      {stage === 'draft' && shown?.fixNote && (
        <NoticeCard tone="error" icon={<ReplyIcon />} testId="close-fix-note">
          {closingWords.fixWanted}: {shown.fixNote}
        </NoticeCard>
      )}
    </>
  )
}

/** After the report is out, nobody is reminded of them. */
const ForgottenBills = ({ period, forgottenBills }: Closing) =>
  forgottenBills && (
    <NoticeCard tone="warning" testId="close-forgotten-bills">
      {forgottenBills.count} tagihan {forgottenBills.month < period && 'sejak '}
      {periodLabel(forgottenBills.month)} belum terbit. Kalau terlupa, terbitkan dulu di Tagihan. Kalau memang
      tidak ditagih, lanjutkan saja.
    </NoticeCard>
  )

function Sharing({ period, stage }: Closing) {
  const subject = 'Laporan kas'
  // Text and PDF are asked for on the tap, not when the page opens, and come from the period
  // alone. A count that is typed but not saved is therefore not passed to them.
  const text = useTask(async () => shareText(await ask('closings', 'text', period), subject))
  const pdf = useTask(() =>
    shareGeneratedFile(`laporan-kas-${period}.pdf`, () => ask('closings', 'pdf', period), subject),
  )
  // Sharing is open at every stage; the note below the buttons goes away with publication. Before
  // that it tells the officer that the files are marked as unchecked.
  return (
    <>
      <SectionHeader title="Bagikan" />
      <ButtonRow>
        <Button icon={<CopyIcon />} busy={text.busy} onClick={text} testId="close-wa">
          Teks grup WA
        </Button>
        <Button icon={<PdfIcon />} busy={pdf.busy} onClick={pdf} testId="close-pdf">
          PDF
        </Button>
      </ButtonRow>
      {stage !== 'published' && <Note>Teks dan PDF sebelum terbit ditandai belum diperiksa.</Note>}
    </>
  )
}
