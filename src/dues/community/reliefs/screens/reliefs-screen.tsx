/*
 * Shows the group's reliefs as cards under a row of status chips, with a notice for each relief
 * that is about to end. One answer brings both lists, and the chosen chip is the only state kept
 * here. The chip narrows the cards but not the notices, so an ending is seen whichever chip is on.
 */
import EndingIcon from 'icon:event_note'
import { useState } from 'react'
import { useAnswer } from '../../../../page/door'
import { ChipLine, ChoiceChipRow } from '../../../../page/fields/choice-chips'
import { PageFrame } from '../../../../page/frame/frame'
import { EmptyStateText } from '../../../../page/rows/empty-state'
import { NoticeCard } from '../../../../page/rows/notice-card'
import { ReliefCard } from './relief-card'

type Filter = 'MENUNGGU' | 'DISETUJUI' | 'SEMUA'

/** The group's reliefs. A new one is asked for on the member's page. */
export function ReliefsScreen() {
  const { reliefs, ending } = useAnswer('reliefs', 'list')
  const [filter, setFilter] = useState<Filter>('MENUNGGU')
  // SEMUA is no status of a relief but lets all of them through. The count on the first chip comes
  // from here too, so it stays the same whichever chip is chosen.
  const having = (wanted: Filter) => reliefs.filter(({ status }) => wanted === 'SEMUA' || status === wanted)
  const shown = having(filter)
  // Only the waiting filter has words of its own; the other two share the general ones.
  const none = filter === 'MENUNGGU' ? 'Tidak ada keringanan yang menunggu.' : 'Belum ada keringanan.'
  return (
    <PageFrame title="Keringanan" testId="reliefs">
      <ChipLine>
        <ChoiceChipRow<Filter>
          label="Status"
          options={[
            { value: 'MENUNGGU', label: `Menunggu (${having('MENUNGGU').length})` },
            { value: 'DISETUJUI', label: 'Berjalan' },
            { value: 'SEMUA', label: 'Semua' },
          ]}
          value={filter}
          onChange={setFilter}
          testId="reliefs-filter"
        />
      </ChipLine>
      {ending.map(({ id, text, detail }) => (
        <NoticeCard key={id} tone="info" icon={<EndingIcon />} title={text} testId={`relief-ending-${id}`}>
          {detail}
        </NoticeCard>
      ))}
      {shown.length === 0 && (
        <EmptyStateText text={`${none} Ajukan dari halaman rumah atau anggota.`} testId="reliefs-empty" />
      )}
      {shown.map(relief => (
        <ReliefCard key={relief.id} relief={relief} showMember />
      ))}
    </PageFrame>
  )
}
