/*
 * Decides which step a closing waits for and draws the buttons that take it: send, approve, give
 * back or publish. The screen calls nextStep for its bottom area, while the count form places
 * PublishButton itself where a draft could still go to another approver. Sending and publishing
 * first pass settleOpening, which may stop them, and then take the typed count along, so it
 * needn't be saved before. Approving and giving back go through the chair's PIN dialog where
 * asksChairPin says so.
 */
import ApprovalIcon from 'icon:approval'
import LockIcon from 'icon:lock'
import ReplyIcon from 'icon:reply'
import SendIcon from 'icon:send'
import { Button } from '../../../page/buttons/button'
import { SavingButton } from '../../../page/buttons/saving-button'
import { askKetuaApproval } from '../../../page/dialogs/approval'
import { askReason, confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { Note } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { closingWords } from '../../../shared/labels/closings'
import { periodLabel } from '../../../shared/periods'
import type { TypedCount } from '../closing-steps'
import type { Closing } from './closing-screen'
import { settleOpening } from './missing-opening'

interface ActionProps {
  closing: Closing
  typed: TypedCount
  /** The page forgets what was typed: from now on another phone may change it. */
  onSaved: () => void
}

/** The step that the closing waits for, where this officer can take it. */
export function nextStep(props: ActionProps) {
  const { stage, canEdit, chairHere, otherApprover, isChairsOffice, doFirst } = props.closing
  if (stage === 'published' || !(chairHere || canEdit)) return undefined
  // Comes before the question whether this officer can edit, as the chair may lack that right and
  // a treasurer needs the buttons to let the chair check on this phone.
  if (stage === 'sent') return <CheckButtons {...props.closing} />
  if (stage === 'checked')
    return (
      <>
        {canEdit && <PublishButton {...props} />}
        <GiveBackButton {...props.closing} />
      </>
    )
  // From here on the stage is draft, where someone who is only the chair has nothing to do yet.
  if (!canEdit) return undefined
  if (doFirst) return <SaveHint testId="close-do-first">{doFirst}</SaveHint>
  // Nobody else can approve, so the bottom area offers publishing straight away. Otherwise it
  // offers sending, and publishing unchecked stands under the count form.
  if (!otherApprover) return <PublishButton {...props} />
  return !isChairsOffice && <SendButton {...props} />
}

function SendButton({ closing, typed, onSaved }: ActionProps) {
  const send = useAction('closings', 'send', {
    then: onSaved,
    done: closing.reachesChair
      ? 'Laporan dikirim ke Ketua untuk diperiksa'
      : 'Laporan siap diperiksa Ketua di HP ini',
  })
  // If the opening balance is still to be settled, nothing is sent and the typed count stays as it
  // is.
  const askAndSend = async () => (await settleOpening(closing)) && send(closing.period, typed)
  return (
    <MainAction icon={<SendIcon />} busy={send.busy} onClick={askAndSend} testId="close-send">
      Kirim ke Ketua untuk diperiksa
    </MainAction>
  )
}

/** For the chair, on her own phone or beside the treasurer. */
function CheckButtons(closing: Closing) {
  const { period, chairHere, reachesChair, asksChairPin } = closing
  const approve = useAction('closings', 'approve', { done: 'Laporan disetujui' })

  // With a PIN the approval dialog runs the action through attempt and adds the chair's approval
  // as a last argument; without one the period is enough.
  const askAndApprove = () =>
    asksChairPin
      ? askKetuaApproval(`Ketua memeriksa laporan ${periodLabel(period)} dan menyetujuinya.`, chair =>
          approve.attempt(period, chair),
        )
      : approve(period)
  return (
    <>
      {!chairHere && (
        <Note>
          {reachesChair
            ? 'Ketua memeriksa di HP-nya. Bila Ketua ada di sini, Ketua bisa mengisi PIN.'
            : 'Laporan ini hanya ada di HP ini. Ketua memeriksanya di sini dengan PIN-nya.'}
        </Note>
      )}
      <Button
        variant={chairHere ? 'filled' : 'outlined'}
        icon={<ApprovalIcon />}
        busy={approve.busy}
        onClick={askAndApprove}
        testId={chairHere ? 'close-approve' : 'close-approve-pin'}
      >
        {chairHere ? 'Setujui' : 'Ketua periksa di HP ini'}
      </Button>
      <GiveBackButton {...closing} />
    </>
  )
}

/** Also after the check: something may have been forgotten, or another report may have come out. */
function GiveBackButton({ period, chairHere, asksChairPin }: Closing) {
  const giveBack = useAction('closings', 'giveBack', { done: 'Dikembalikan ke Bendahara' })

  async function askAndGiveBack() {
    const note = await askReason('Minta perbaiki', 'Kirim', { label: 'Apa yang perlu diperbaiki' })
    // A cancelled or empty note ends here: a report isn't given back without saying what to mend.
    if (!note) return
    const message = `Ketua meminta laporan ${periodLabel(period)} diperbaiki.`
    if (asksChairPin) await askKetuaApproval(message, chair => giveBack.attempt(period, note, chair), 'Kirim')
    else await giveBack(period, note)
  }
  return (
    <Button
      variant={chairHere ? 'outlined' : 'text'}
      icon={<ReplyIcon />}
      busy={giveBack.busy}
      onClick={askAndGiveBack}
      testId={chairHere ? 'close-fix' : 'close-fix-pin'}
    >
      Minta perbaiki
    </Button>
  )
}

export function PublishButton({ closing, typed, onSaved }: ActionProps) {
  // A draft with another approver gets the button that asks for a reason. A draft without one, or
  // a checked report, gets the plain confirmation.
  const { period, stage, otherApprover } = closing
  const publish = useAction('closings', 'publish', { done: 'Laporan terbit', then: onSaved })
  const button = { icon: <LockIcon />, busy: publish.busy, testId: 'close-publish' }

  async function confirmAndPublish() {
    // Asked before the confirmation, so that nobody confirms a report that then stops for its
    // opening balance.
    if (!(await settleOpening(closing))) return
    const body = 'Laporan terbit terkunci dan tidak bisa diubah. Koreksi masuk ke laporan berikutnya.'
    // Only a draft takes the typed count along. After the check an empty object goes out, so no
    // new count slips in behind the chair's back.
    if (await confirmDialog('Terbitkan laporan?', 'Terbitkan', { body, confirmTestId: 'close-publish-ok' }))
      await publish(period, stage === 'draft' ? { count: typed } : {})
  }
  async function explainAndPublish() {
    if (!(await settleOpening(closing))) return
    const body = `Alasannya tampil di laporan sebagai "${closingWords.unchecked}".`
    const skipReason = await askReason('Terbitkan tanpa diperiksa Ketua?', 'Terbitkan', { body })
    // An empty or cancelled reason publishes nothing. The reason goes out together with the count,
    // in one call.
    if (skipReason) await publish(period, { count: typed, skipReason })
  }
  return stage === 'draft' && otherApprover ? (
    <SavingButton {...button} onClick={explainAndPublish}>
      Terbitkan tanpa diperiksa
    </SavingButton>
  ) : (
    <MainAction {...button} onClick={confirmAndPublish}>
      Terbitkan
    </MainAction>
  )
}
