import NewPlaceIcon from 'icon:add_location_alt'
import { Button } from '../../../page/buttons/button'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { Inline } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { NoticeCard } from '../../../page/rows/notice-card'
import { formatShortDateTime } from '../../../shared/dates'
import { formatAccuracyMetres, type GeoPointE6 } from '../../../shared/listing/map-point'
import type { PendingPointProposal } from '../../pending-point'
import { CheckOnMapButton } from '../point-field'

interface PendingPointProps {
  /** Without one the card shows nothing, but stays: a decision takes the proposal away before its answer is there. */
  proposal: PendingPointProposal | null
  onApproved: (point: GeoPointE6) => void
}

export function PendingPointCard({ proposal, onApproved }: PendingPointProps) {
  const approve = useAction('listing', 'decidePoint', {
    done: ({ locationName }) => `Titik lokasi ${locationName} disimpan`,
    then: onApproved,
  })
  const reject = useAction('listing', 'decidePoint', { done: 'Titik ditolak' })
  if (!proposal) return null
  const { locationId: id, locationName, byName, accuracyM, at } = proposal

  async function askAndReject() {
    const body = `Titik dari ${byName} dibuang. Titik lokasi ${locationName} yang tersimpan tidak berubah.`
    const options = { body, destructive: true, confirmTestId: 'pending-reject-confirm' }
    if (await confirmDialog('Tolak titik ini?', 'Tolak', options)) reject(id, false, at)
  }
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
              busy={approve.busy}
              onClick={() => approve(id, true, at)}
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
