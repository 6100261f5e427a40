/*
 * Draws one relief with its period, status and the buttons open to this officer. What may be done
 * was already settled by `showRelief`: the card reads `canManage`, `canEnd`, `approvesAlone` and
 * `rejectsAlone` and works out no rights of its own. A decision goes straight to the server side
 * or first through a dialog where the chair fills in username and PIN.
 */
import StoppedIcon from 'icon:block'
import ApprovedIcon from 'icon:check_circle'
import WaitingIcon from 'icon:hourglass_top'
import type { ComponentProps } from 'react'
import { Button, ButtonRow } from '../../../../page/buttons/button'
import { askKetuaApproval } from '../../../../page/dialogs/approval'
import { askReason, confirmDialog } from '../../../../page/dialogs/dialogs'
import { useAction } from '../../../../page/door'
import { Card, Inline, Stack } from '../../../../page/layout/stacks'
import { Text } from '../../../../page/layout/text'
import { StatusChip } from '../../../../page/rows/status-chip'
import { type ReliefStatus, reliefStatusLabel } from '../../../../shared/labels/community'
import { formatPeriodLabel } from '../../../../shared/periods'
import type { ShownRelief } from '../answers/relief-pages'

const ASK_THE_CHAIR =
  'Keringanan disetujui oleh Ketua, pengurus yang tidak mengajukan. Minta Ketua mengisi username dan PIN-nya di sini.'

/**
 * Keyed by status, so a new status doesn't compile until it has a look here.
 */
const looks: Record<ReliefStatus, Omit<ComponentProps<typeof StatusChip>, 'label'>> = {
  MENUNGGU: { icon: <WaitingIcon />, tone: 'warning' },
  DISETUJUI: { icon: <ApprovedIcon />, tone: 'success' },
  DITOLAK: { icon: <StoppedIcon />, tone: 'error' },
  BERAKHIR: { icon: <StoppedIcon /> },
}

/**
 * Empty parts fall away, so a name or reason hidden from this officer leaves no loose dot behind.
 */
const dotted = (...parts: string[]) => parts.filter(Boolean).join(' · ')

/** "Juni 2025 sampai November 2025" */
function reliefPeriodText({ fromPeriod, untilPeriod }: ShownRelief): string {
  // Without a last month it reads "sampai diakhiri"; without a first month just this half is
  // shown.
  const until = `sampai ${untilPeriod ? formatPeriodLabel(untilPeriod) : 'diakhiri'}`
  return fromPeriod ? `${formatPeriodLabel(fromPeriod)} ${until}` : until
}

/** One relief, with the steps that are open. On the member's own page it doesn't say whose it is. */
export function ReliefCard({ relief, showMember }: { relief: ShownRelief; showMember?: boolean }) {
  // `status` is the shown one, which can be "BERAKHIR" while the stored row still says approved.
  const { id, memberCode, contactName, label, reason, status, canManage, canEnd } = relief
  return (
    <Card testId={`relief-${id}`}>
      <Stack>
        <Stack gap="none">
          {showMember && <Text strong>{dotted(memberCode, contactName)}</Text>}
          <Text strong={!showMember}>{label}</Text>
          <Text tone="muted">{dotted(reliefPeriodText(relief), reason)}</Text>
        </Stack>
        <Inline>
          <StatusChip label={reliefStatusLabel(status)} {...looks[status]} />
        </Inline>
        {canManage && status === 'MENUNGGU' && <Decision relief={relief} />}
        {canEnd && <EndButton id={id} />}
      </Stack>
    </Card>
  )
}

/**
 * Rendered just for a waiting relief and an officer who can manage. The two rights are apart
 * because whoever asked may withdraw a request that they can't approve.
 */
function Decision({ relief: { id, approvesAlone, rejectsAlone } }: { relief: ShownRelief }) {
  const approve = useAction('reliefs', 'approve', {
    done: 'Keringanan disetujui. Tagihan berikutnya ikut berubah.',
  })
  const reject = useAction('reliefs', 'reject', { done: 'Keringanan ditolak' })
  // Called without credentials when this officer can approve alone; otherwise the dialog collects
  // the chair's and passes them on with the id.
  const onApprove = () =>
    approvesAlone
      ? approve(id)
      : askKetuaApproval(ASK_THE_CHAIR, credentials => approve.attempt(id, credentials))
  const onReject = async () => {
    // A minimum of 0 lets the officer refuse without giving a reason.
    const reason = await askReason('Tolak keringanan', 'Tolak', {
      min: 0,
      destructive: true,
      confirmTestId: 'relief-reject-ok',
    })
    // Compared with undefined and not just tested for being falsy, because an empty reason is a
    // valid answer while undefined means the dialog was left.
    if (reason === undefined) return
    // True for the requester as well, so a withdrawal needs no PIN.
    if (rejectsAlone) await reject(id, reason)
    else await askKetuaApproval(ASK_THE_CHAIR, credentials => reject.attempt(id, reason, credentials))
  }
  return (
    <ButtonRow>
      <Button onClick={onReject} busy={reject.busy} testId={`relief-reject-${id}`}>
        Tolak
      </Button>
      <Button variant="filled" onClick={onApprove} busy={approve.busy} testId={`relief-approve-${id}`}>
        Setujui
      </Button>
    </ButtonRow>
  )
}

/**
 * Shown while the last month lies ahead or is open, as in the last month itself ending would
 * change nothing.
 */
function EndButton({ id }: { id: string }) {
  const end = useAction('reliefs', 'end', { done: 'Keringanan diakhiri' })
  const confirmEnd = async () => {
    // Tells what `endVivovRelief` does: ended in July, the July bill keeps its discount and August
    // is billed in full.
    const confirmed = await confirmDialog('Akhiri keringanan', 'Akhiri', {
      body: 'Bulan ini masih dapat keringanan. Mulai bulan depan tagihan kembali penuh.',
      confirmTestId: 'relief-end-ok',
    })
    if (confirmed) await end(id)
  }
  return (
    <Button onClick={confirmEnd} busy={end.busy} testId={`relief-end-${id}`}>
      Akhiri
    </Button>
  )
}
