/*
 * Shows one waiting request with its pictures, and lets an officer accept it for a corrected
 * amount or reject it with a reason. The request is looked up by id in the inbox answer, so one
 * that is no longer listed there is shown as already decided. The amount is state of the screen:
 * the field edits it, and the decision buttons receive it next to the untouched request. Each
 * picture is fetched separately from the inbox and has its own loading and failure state.
 */
import CheckIcon from 'icon:check'
import DoneIcon from 'icon:check_circle'
import RejectIcon from 'icon:close'
import { useEffect, useState } from 'react'
import { guardMoneyInShift } from '../../../../cash/screens/money-in-guard'
import { Button, ButtonRow, Spinner } from '../../../../page/buttons/button'
import { askReason, confirmDialog } from '../../../../page/dialogs/dialogs'
import { ask, useAction, useAnswer } from '../../../../page/door'
import { useOneAtATime } from '../../../../page/feedback'
import { RupiahAmountField } from '../../../../page/fields/amount-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Stack } from '../../../../page/layout/stacks'
import { Heading, Text } from '../../../../page/layout/text'
import { showErrorSnackbar } from '../../../../page/messages/messages'
import { PagePhoto } from '../../../../page/photos/photo'
import type { PhotoBytes } from '../../../../page/photos/photo-url'
import { BarrierNotice } from '../../../../page/rows/barrier-notice'
import { EmptyState, EmptyStateText } from '../../../../page/rows/empty-state'
import { NoticeCard } from '../../../../page/rows/notice-card'
import type { Close } from '../../../../page/stack/stack'
import { formatRequestTime } from '../../../../shared/dates'
import { AppError } from '../../../../shared/errors'
import { linkTexts, moneyNote } from '../../../../shared/labels/community'
import { formatRupiah } from '../../../../shared/money'
import type { WaitingLinkRequest } from '../inbox'

/** One request: the officer compares it with the bank's statement, and accepts what really arrived or rejects it. */
export function LinkRequestReviewScreen({ requestId, close }: { requestId: string; close: Close<void> }) {
  const { requests, memberKind, noServer } = useAnswer('links', 'inbox')
  const request = requests.find(({ id }) => id === requestId)
  // Starts with what the resident wrote, or 0 if the request is gone. React uses this value on the
  // first render only, so a later inbox answer doesn't overwrite what the officer has typed.
  const [amount, setAmount] = useState(request?.amount ?? 0)
  // Has to stay below the hooks above: React needs the same hooks in the same order on every
  // render, whether the request is found or not.
  if (!request)
    return (
      <PageFrame title="Bukti transfer">
        <EmptyState icon={<DoneIcon />} text="Bukti ini sudah diputuskan" />
      </PageFrame>
    )
  // The "-" is for the heading only. DecisionButtons gets the request as it came and puts "tautan"
  // in its dialog when there is no member code.
  const { kind, problem, notedTransfer, memberCode = '-', fileIds } = request
  return (
    <PageFrame
      title={kind === 'SUMBANG' ? 'Sumbangan dari tautan' : 'Bukti transfer'}
      testId="link-request"
      bottom={
        <>
          <RupiahAmountField
            label="Jumlah yang masuk di rekening"
            value={amount}
            onChange={setAmount}
            testId="proof-amount"
          />
          <DecisionButtons request={request} amount={amount} close={close} />
        </>
      }
    >
      <NoticeCard tone="warning" testId="proof-warning">
        <strong>{moneyNote.checkProof}</strong>
      </NoticeCard>
      {problem && (
        <NoticeCard tone="error" testId="proof-problem">
          <strong>{linkTexts.proofProblems[problem]}</strong>
        </NoticeCard>
      )}
      {notedTransfer && (
        <NoticeCard tone="error" testId="proof-noted">
          {notedTransfer}
        </NoticeCard>
      )}
      <div>
        <Heading size="large">{`${memberKind === 'RUMAH' ? 'Rumah' : 'Anggota'} ${memberCode}`}</Heading>
        <RequestFacts {...request} />
      </div>
      {noServer ? (
        <BarrierNotice barrier={noServer} title="Foto dari warga tidak bisa diambil." />
      ) : (
        fileIds.map(id => <SentPicture key={id} fileId={id} />)
      )}
    </PageFrame>
  )
}

/**
 * Takes the amount from the request and not from the screen's state, so the resident's figure
 * stays visible for comparison while the officer changes the field.
 */
function RequestFacts(request: WaitingLinkRequest) {
  const { kind, typedName, at, periodLabels, campaignName, amount, anonymous, note } = request
  // A proof is described by the periods of its bills, a donation by its campaign name, with a
  // fixed text if that name is missing.
  const purpose = kind === 'BUKTI' ? `Tagihan ${periodLabels.join(', ')}` : (campaignName ?? 'Vivov khusus')
  return (
    <>
      <Text tone="muted">Dikirim {[typedName, formatRequestTime(at)].filter(Boolean).join(' · ')}</Text>
      <Text>{`${purpose} · ditulis ${formatRupiah(amount)}`}</Text>
      {kind === 'SUMBANG' && anonymous && <Text>Minta tidak ditulis namanya di laporan.</Text>}
      {note && <Text>Catatan: {note}</Text>}
    </>
  )
}

/** Fetched each time the request is opened, and kept nowhere. Whatever the bytes are, they only ever get into a picture. */
function SentPicture({ fileId }: { fileId: string }) {
  // Three states: undefined while the picture is being fetched, null when fetching failed,
  // otherwise the bytes. The strict comparisons below keep the first two apart, so a failure
  // doesn't leave the spinner turning.
  const [bytes, setBytes] = useState<PhotoBytes | null>()
  useEffect(() => {
    // The failure handler is the second argument of `then`, so a rejected request ends in the text
    // about the internet connection. It affects this picture alone; the others and the decision
    // buttons go on working.
    ask('links', 'file', fileId).then(
      fetched => setBytes(fetched as PhotoBytes),
      () => setBytes(null),
    )
  }, [fileId])
  if (bytes === undefined)
    return (
      <Stack centered>
        <Spinner />
      </Stack>
    )
  if (bytes === null)
    return <EmptyStateText text="Foto belum bisa diunduh. Periksa internet lalu buka lagi." />
  return <PagePhoto photo={bytes} maxHeight={800} label="Foto bukti transfer" testId="proof-photo" />
}

/**
 * `amount` is what stands in the field now, `request.amount` what the resident wrote. Only the
 * first is sent when accepting.
 */
interface DecisionButtonsProps {
  request: WaitingLinkRequest
  amount: number
  close: Close<void>
}

/**
 * Turns the officer's choice into an action. The kind selects the name of the action and its
 * message, never whether a hook is called, so the order of hooks stays the same for proofs and
 * donations.
 */
function DecisionButtons({ request: { id, kind, memberCode }, amount, close }: DecisionButtonsProps) {
  const isProof = kind === 'BUKTI'
  const accept = useAction('links', isProof ? 'acceptProof' : 'acceptGift', {
    done: isProof ? 'Pembayaran dicatat' : 'Sumbangan dicatat',
    then: () => close(),
  })
  const reject = useAction('links', isProof ? 'rejectProof' : 'rejectGift', {
    done: 'Bukti ditolak',
    then: () => close(),
  })
  // The steps go from cheap to final: the amount, the shift guard, the question to the officer,
  // and only then the action. Stopping at any of them records nothing, and the request keeps
  // waiting.
  const askToAccept = useOneAtATime(async () => {
    // The field can stand at 0, for instance when it started there. acceptLinkProof has the same
    // lower limit of 1.
    if (amount < 1) return showErrorSnackbar(new AppError('VALIDATION', linkTexts.amountHint))
    if (!(await guardMoneyInShift())) return
    // Names the corrected amount, so that the officer confirms the figure that will be booked.
    const body = `Catat transfer ${formatRupiah(amount)} dari ${memberCode ?? 'tautan'}. Pastikan sudah terlihat di mutasi rekening.`
    if (await confirmDialog('Uang sudah masuk?', 'Sudah masuk', { body })) await accept(id, amount)
  })
  async function askToReject() {
    // The limit of 120 matches the length to which rejectLinkRequest cuts the reason for the
    // resident's page, so what is typed here fits without being shortened.
    const reason = await askReason('Tolak bukti', 'Kirim', {
      label: 'Alasan (tampil di tautan warga)',
      hint: 'Belum masuk di mutasi',
      max: 120,
      confirmTestId: 'prompt-ok',
    })
    // An empty answer sends nothing. rejectLinkRequest also has its own minimum of three
    // characters after trimming.
    if (reason) await reject(id, reason)
  }
  // Rejecting is disabled while an acceptance is being saved, so that the two decisions don't
  // compete for the same request.
  return (
    <ButtonRow>
      <Button
        destructive
        icon={<RejectIcon />}
        disabled={accept.busy}
        onClick={askToReject}
        testId="proof-reject"
      >
        Tolak
      </Button>
      <MainAction icon={<CheckIcon />} busy={accept.busy} onClick={askToAccept} testId="proof-accept">
        Sudah masuk
      </MainAction>
    </ButtonRow>
  )
}
