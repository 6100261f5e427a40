/*
 * Lists the requests that wait for an officer and opens the review screen when one is tapped. Both
 * screens read the same inbox answer, and only the id is handed over, so the review screen looks
 * the request up for itself. What blocks residents from sending is shown only while the list is
 * empty.
 */
import DoneIcon from 'icon:check_circle'
import ProofIcon from 'icon:receipt_long'
import GiftIcon from 'icon:volunteer_activism'
import { useAnswer } from '../../../../page/door'
import { PageFrame } from '../../../../page/frame/frame'
import { Note } from '../../../../page/layout/text'
import { BarrierNotice } from '../../../../page/rows/barrier-notice'
import { EmptyState } from '../../../../page/rows/empty-state'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { push } from '../../../../page/stack/stack'
import { formatRequestTime } from '../../../../shared/dates'
import { formatRupiah } from '../../../../shared/money'
import { openSync } from '../../../../sync/screens/sync-screen'
import type { WaitingLinkRequest } from '../inbox'
import { LinkRequestReviewScreen } from './link-request-review-screen'

export const openLinkRequests = () => push(() => <LinkRequestsScreen />)

/** What residents sent from their pages and no officer has decided yet. */
export function LinkRequestsScreen() {
  // Requests take precedence over a barrier: as long as there are any, the list appears alone and
  // they can still be decided. An empty list without a barrier explains what will appear here;
  // with one, the notice takes the place of that explanation and offers the way to the sync
  // screen.
  const { requests, barrier } = useAnswer('links', 'inbox')
  return (
    <PageFrame title="Cek bukti transfer" testId="link-requests">
      {requests.length > 0 ? (
        <LongList items={requests} keyOf={({ id }) => id} row={requestRow} />
      ) : (
        <EmptyState icon={<DoneIcon />} text="Tidak ada bukti yang menunggu">
          {!barrier && <Note>Bukti transfer dan sumbangan dari tautan warga muncul di sini.</Note>}
        </EmptyState>
      )}
      {barrier && requests.length === 0 && (
        <BarrierNotice
          barrier={barrier}
          title="Warga belum bisa mengirim bukti transfer lewat aplikasi."
          onSwitchOn={openSync}
        />
      )}
    </PageFrame>
  )
}

function requestRow(request: WaitingLinkRequest) {
  // The default keeps the first place of the title filled, while an empty typed name is filtered
  // out. No code and the name "Ani" give "- · Ani"; no code and no name give "-".
  const { id, kind, memberCode = '-', typedName, amount, periodLabels, campaignName, at } = request
  // A proof without period labels gives an empty string, which the filter on the detail line
  // removes, so no stray separator is left between amount and time.
  const purpose = kind === 'BUKTI' ? periodLabels.join(', ') : (campaignName ?? 'Sumbangan')
  return (
    <ListRow
      icon={kind === 'BUKTI' ? <ProofIcon /> : <GiftIcon />}
      title={[memberCode, typedName].filter(Boolean).join(' · ')}
      detail={[formatRupiah(amount), purpose, formatRequestTime(at)].filter(Boolean).join(' · ')}
      onClick={() => push<void>(close => <LinkRequestReviewScreen requestId={id} close={close} />)}
      wholeDetail
      testId={`proof-${id}`}
    />
  )
}
