/*
 * Shows a collector the houses to visit, under a search field and a summary of what is unpaid. The
 * search text is held in CollectTab and passed down to CollectRound, which asks for the round anew
 * with it; the filtering is done by the answer, not on the screen. The part that needs the answer
 * sits inside the fault boundary, so the search field and the emergency button remain when the
 * houses can't be loaded. A tap on a house opens the screen that receives its payment.
 */
import CheckCircleIcon from 'icon:check_circle'
import ScheduleIcon from 'icon:schedule'
import { useState } from 'react'
import { useAnswer } from '../../../../page/door'
import { FaultBoundary } from '../../../../page/fault'
import { SearchField } from '../../../../page/fields/search-field'
import { PageFrame } from '../../../../page/frame/frame'
import { Note, Text } from '../../../../page/layout/text'
import { EmptyStateText } from '../../../../page/rows/empty-state'
import { ListRow } from '../../../../page/rows/list-row'
import { LongList } from '../../../../page/rows/long-list'
import { push } from '../../../../page/stack/stack'
import { formatRupiah } from '../../../../shared/money'
import { besideFormers } from '../../../bills/screens/bill-row'
import { ReceivePaymentScreen } from '../../../bills/screens/receive-payment-screen'
import { CollectorEmergencyButton } from '../../../community/announcements/screens/announcements-screen'
import type { HouseToCollect } from '../houses-to-collect'

export function CollectTab({ memberWord }: { memberWord: string }) {
  const [search, setSearch] = useState('')
  return (
    <PageFrame
      header={null}
      top={
        <SearchField
          label={`Cari nomor ${memberWord} atau nama`}
          value={search}
          onChange={setSearch}
          testId="collect-search"
        />
      }
    >
      <CollectorEmergencyButton />
      {/* A collector who may not see the houses must still reach the menu and the other tab. */}
      <FaultBoundary>
        <CollectRound search={search} memberWord={memberWord} />
      </FaultBoundary>
    </PageFrame>
  )
}

/** The houses on the collector's way; a tap takes the money. */
function CollectRound({ search, memberWord }: { search: string; memberWord: string }) {
  // The count and the total come with the answer and follow the search: if it finds two houses of
  // which one owes 50,000, the summary says 1 and 50,000. The blocks don't depend on it.
  const { blocks, houses, unpaidCount, unpaidTotal, waitingBills } = useAnswer(
    'cashbook',
    'collectRound',
    search,
  )
  return (
    <>
      <div>
        <Note>{blocks.length > 0 ? `Blok tugas: ${blocks.join(', ')}` : 'Semua blok'}</Note>
        <Text strong testId="collect-summary">
          {unpaidCount} {memberWord} belum lunas · {formatRupiah(unpaidTotal)}
        </Text>
        {waitingBills && <Text>{waitingBills}</Text>}
      </div>
      {houses.length === 0 ? (
        <EmptyStateText text={`Tidak ada ${memberWord} di blok tugas ini.`} />
      ) : (
        <LongList items={houses} keyOf={({ memberId }) => memberId} row={houseRow} label={memberWord} />
      )}
    </>
  )
}

/**
 * Paid houses can be tapped as well: the row opens the payment screen whatever the standing.
 */
function houseRow(house: HouseToCollect) {
  const { memberId, code, name, phone, standing, standingText } = house
  // What the old records say is a whole sentence.
  const facts = [standingText, ...besideFormers(house), ...(phone ? [phone] : [])]
  // A sentence's full stop would clash with the dot that separates the facts, so "Sudah lunas. ·
  // 0812" becomes "Sudah lunas · 0812". Only the first such place is changed, and a full stop at
  // the very end stays.
  return (
    <ListRow
      {...signs[standing]}
      title={`${code} · ${name}`}
      detail={facts.join(' · ').replace('. ·', ' ·')}
      wholeDetail
      onClick={() => push<void>(close => <ReceivePaymentScreen memberId={memberId} close={close} />)}
      testId={`collect-${code}`}
    />
  )
}

/**
 * Needs an entry for each standing, because houseRow looks its icon up by that key. The const
 * assertion keeps the tones as literal types instead of plain strings.
 */
const signs = {
  OWES: { icon: <ScheduleIcon />, iconTone: 'error' },
  UNBILLED: { icon: <ScheduleIcon />, iconTone: 'neutral' },
  PAID: { icon: <CheckCircleIcon />, iconTone: 'success' },
} as const
