/*
 * Shows one proposed location point and lets the user look at it on the map, reject it or approve
 * it. The two decisions take different paths: rejecting is confirmed and sent from here, while
 * approving is handed to the parent through `onApprove`. The card changes nothing in the proposal
 * itself.
 */
import NewPlaceIcon from 'icon:add_location_alt'
import { Button } from '../../../page/buttons/button'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { Inline } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { formatShortDateTime } from '../../../shared/dates'
import { formatAccuracyMetres } from '../../../shared/listing/map-point'
import type { PendingPointProposal } from '../../pending-point'
import { CheckOnMapButton } from '../point-field'

interface PendingPointProps {
  proposal: PendingPointProposal
  /**
   * Belongs to the parent, which runs the approval. Rejecting has its own `busy`, so each button
   * shows only its own progress.
   */
  isApproving: boolean
  onApprove: (proposal: PendingPointProposal) => void
}

export function PendingPointCard({ proposal, isApproving, onApprove }: PendingPointProps) {
  const reject = useAction('listing', 'decidePoint', { done: 'Titik ditolak' })
  const { locationId: id, locationName, byName, accuracyM, at } = proposal

  async function askAndReject() {
    const body = `Titik dari ${byName} dibuang. Titik lokasi ${locationName} yang tersimpan tidak berubah.`
    const options = { body, destructive: true, confirmTestId: 'pending-reject-confirm' }
    // The `false` is the decision. The time `at` goes along with the location id, so the action is
    // told which sending the user was looking at.
    if (await confirmDialog('Tolak titik ini?', 'Tolak', options)) reject(id, false, at)
  }
  // The proposal itself serves as the point for the map button. Without a time only the note line
  // drops out; both decisions stay available.
  return (
    <NoticeCard
      tone="info"
      icon={<NewPlaceIcon />}
      testId={`pending-card-${id}`}
      action={
        <>
          <CheckOnMapButton point={proposal} testId={`pending-map-${id}`} />
          <Inline>
            <Button variant="text" busy={reject.busy} onClick={askAndReject} testId={`pending-reject-${id}`}>
              Tolak
            </Button>
            <Button
              variant="filled"
              busy={isApproving}
              onClick={() => onApprove(proposal)}
              testId={`pending-approve-${id}`}
            >
              Setujui
            </Button>
          </Inline>
        </>
      }
    >
      <Text testId={`pending-point-${id}`}>
        Titik lokasi {locationName} dikirim oleh {byName} ({formatAccuracyMetres(accuracyM)})
      </Text>
      {at && <Note>Dikirim {formatShortDateTime(at)} · belum dipakai sampai disetujui</Note>}
    </NoticeCard>
  )
}
