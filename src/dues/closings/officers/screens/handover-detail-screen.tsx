/*
 * Shows one handover's report and takes it from agreement to completion or cancelling.
 * HandoverDetailScreen reads the handover by its id and spreads the answer into Report and
 * FinishButton, so neither has to handle a missing one. Report draws the lines and one tick row
 * for each side, and both ticks must be set before the button at the bottom can be pressed. The
 * parts keep no copy of their own: what is agreed, finished or left to do comes from the answer,
 * and changes go out as `officers` actions.
 */
import PdfIcon from 'icon:picture_as_pdf'
import { Button } from '../../../../page/buttons/button'
import { type Answer, ask, useAction, useAnswer } from '../../../../page/door'
import { useTask } from '../../../../page/feedback'
import { CheckRow } from '../../../../page/fields/choice-rows'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Card, Divider } from '../../../../page/layout/stacks'
import { Note } from '../../../../page/layout/text'
import { EmptyStateText } from '../../../../page/rows/empty-state'
import { NoticeCard, SaveHint } from '../../../../page/rows/notice-card'
import { RowGroup } from '../../../../page/rows/row-group'
import { LabelValueRow } from '../../../../page/rows/value-rows'
import { shareGeneratedFile } from '../../../../page/sharing'
import type { Close } from '../../../../page/stack/stack'
import { handover as texts } from '../../../../shared/labels/group'
import type { HandoverSide } from '../handovers'

/**
 * The answer without its empty case, which HandoverDetailScreen deals with before it draws a part
 * that takes this type.
 */
type Handover = NonNullable<Answer<'officers', 'handover'>>

/** The report that both sides read and agree to. */
export function HandoverDetailScreen({ id, close }: { id: string; close: Close<void> }) {
  const handover = useAnswer('officers', 'handover', id)
  // Closing is handed over as `then` and not called in the click handler, so the page doesn't go
  // away while `cancel.busy` still has something to show.
  const cancel = useAction('officers', 'cancel', { then: () => close() })
  // Without a handover this is undefined, and both the finish and the cancel button are left out.
  // A finished handover can still be read and shared, but no longer cancelled here.
  const canAct = handover?.canManage && !handover.isFinished
  return (
    <PageFrame title={texts.title} testId="handover-detail" bottom={canAct && <FinishButton {...handover} />}>
      {handover ? <Report {...handover} /> : <EmptyStateText text="Serah terima ini sudah dibatalkan." />}
      {canAct && (
        <Button
          variant="text"
          destructive
          busy={cancel.busy}
          onClick={() => cancel(id)}
          testId="handover-cancel"
        >
          Batalkan serah terima ini
        </Button>
      )}
    </PageFrame>
  )
}

function Report(handover: Handover) {
  const { id, group, fingerprint, lines, on, canManage, isFinished, leftToDo } = handover
  // The PDF is asked for inside the callback, so nothing is generated until the button is pressed.
  // The task's `busy` covers the wait.
  const pdf = useTask(() =>
    shareGeneratedFile(`serah-terima-${on}.pdf`, () => ask('officers', 'handoverPdf', id), texts.title),
  )
  return (
    <>
      <Note>
        {group} · sidik {fingerprint}
      </Note>
      <Card>
        {lines.map(({ spacer, leftText = '', rightText = '', bold, indent }, place) =>
          spacer ? (
            <Divider key={place} />
          ) : (
            <LabelValueRow
              key={place}
              label={leftText}
              value={rightText}
              emphasis={bold}
              indented={!!indent}
            />
          ),
        )}
      </Card>
      <RowGroup>
        <Agreement handover={handover} side="LAMA" />
        <Agreement handover={handover} side="BARU" />
      </RowGroup>
      {leftToDo && (
        <NoticeCard tone="info" testId="handover-left-to-do">
          {leftToDo}
        </NoticeCard>
      )}
      {!canManage && !isFinished && (
        <Note>Persetujuan dicentang oleh pemilik akun. Minta ia masuk dan membuka laporan ini.</Note>
      )}
      <Button icon={<PdfIcon />} busy={pdf.busy} onClick={pdf} testId="handover-pdf">
        Bagikan PDF untuk ditandatangani
      </Button>
    </>
  )
}

/**
 * A tick goes one way: once `agreed[side]` is set the row is disabled, so it can't be taken back
 * here. The row shows the stored answer and not the tap itself.
 */
function Agreement({ handover, side }: { handover: Handover; side: HandoverSide }) {
  const { id, position, from, to, agreed, canManage } = handover
  const agree = useAction('officers', 'agree')
  return (
    <CheckRow
      label={side === 'LAMA' ? `${from} (${position} lama)` : `${to} (${position} baru)`}
      detail={texts.agree}
      value={agreed[side]}
      disabled={agreed[side] || !canManage}
      onChange={() => agree(id, side)}
      testId={side === 'LAMA' ? 'handover-agree-old' : 'handover-agree-new'}
    />
  )
}

/**
 * Tells what is still needed while a tick is missing. With LAMA agreed and BARU not, the hint
 * shows and the button stays disabled.
 */
function FinishButton({ id, position, to, agreed }: Handover) {
  const finish = useAction('officers', 'finish', {
    done: `${position} baru: ${to}. Riwayat pengurus lama tetap tersimpan.`,
  })
  const haveAgreed = agreed.LAMA && agreed.BARU
  return (
    <>
      {!haveAgreed && (
        <SaveHint tone="info">
          Pengurus lama dan baru mencentang persetujuannya dulu, di bawah laporan.
        </SaveHint>
      )}
      <MainAction
        disabled={!haveAgreed}
        busy={finish.busy}
        onClick={() => finish(id)}
        testId="handover-finish"
      >
        Selesaikan serah terima
      </MainAction>
    </>
  )
}
