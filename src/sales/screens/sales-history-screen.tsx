/*
 * Lists the sales of a period or of a search, with their totals, and opens the one that is picked.
 * Period and query together form the request for the list, so changing either brings new rows and
 * sums. On a wide layout the picked sale fills the detail pane beside the list; otherwise it is
 * pushed onto the page stack. The selection is kept apart from the list and outlasts a change of
 * period or query.
 */
import BlockIcon from 'icon:block'
import ReceiptIcon from 'icon:receipt'
import ReturnIcon from 'icon:undo'
import { startTransition, useState } from 'react'
import { useAnswer } from '../../page/door'
import { ChipLine, ChoiceChipRow } from '../../page/fields/choice-chips'
import { SearchField } from '../../page/fields/search-field'
import { PageFrame } from '../../page/frame/frame'
import { useIsWideLayout } from '../../page/look/window-size'
import { EmptyStateText } from '../../page/rows/empty-state'
import { ListRow } from '../../page/rows/list-row'
import { LongList } from '../../page/rows/long-list'
import { RowBlock, RowGroup } from '../../page/rows/row-group'
import { LabelValueRow } from '../../page/rows/value-rows'
import { push } from '../../page/stack/stack'
import { formatRupiah } from '../../shared/money'
import type { SalesPeriod } from '../answers/sales-list'
import { SaleDetailScreen } from './sale-detail-screen'

/**
 * The literal types kept by as const let the chip row's values fit SalesPeriod; plain strings
 * would not.
 */
const periods = [
  { value: 'today', label: 'Hari ini' },
  { value: 'yesterday', label: 'Kemarin' },
  { value: 'week', label: '7 hari terakhir' },
  { value: 'month', label: 'Bulan ini' },
] as const

/**
 * Looked up by sale.state and spread into the list row, so the keys must cover the states the
 * answer can give. Only a voided sale sets tones; the others leave them to ListRow.
 */
const looks = {
  whole: { icon: <ReceiptIcon /> },
  refunded: { icon: <ReturnIcon /> },
  voided: { icon: <BlockIcon />, iconTone: 'error', amountTone: 'struck' },
} as const

export function SalesHistoryScreen() {
  const [period, setPeriod] = useState<SalesPeriod>('today')
  const [query, setQuery] = useState('')
  // Stays undefined until a row is picked on a wide layout, and the detail pane shows its hint
  // until then.
  const [selectedId, select] = useState<string>()
  // The query goes out as typed, and the period goes with it even while its chips are hidden.
  const { rows, total, refunded } = useAnswer('sales', 'list', period, query)
  // Blanks alone do not count as a search: a query of three spaces leaves the period chips in
  // place and keeps the period wording for an empty list.
  const isSearching = query.trim() !== ''
  const isWide = useIsWideLayout()
  // As a transition, the selection lets React keep the present pane on screen while the next sale
  // is still loading. The narrow path pushes a screen and leaves selectedId untouched.
  const openSaleFromList = (id: string) =>
    isWide ? startTransition(() => select(id)) : push(() => <SaleDetailScreen saleId={id} />)
  // The key on the detail screen makes React mount it afresh for each sale, so no state of the
  // previous one carries over. A row is marked as selected only on a wide layout, where its detail
  // is visible beside it.
  return (
    <PageFrame
      title="Transaksi & retur"
      testId="sales-list"
      top={
        <SearchField
          label="Cari no. struk atau pelanggan"
          value={query}
          onChange={setQuery}
          testId="sales-search"
        />
      }
      detail={
        selectedId ? (
          <SaleDetailScreen key={selectedId} saleId={selectedId} />
        ) : (
          <EmptyStateText text="Pilih transaksi untuk melihat struk" />
        )
      }
    >
      {!isSearching && (
        <ChipLine>
          <ChoiceChipRow
            label="Periode"
            options={periods}
            value={period}
            onChange={setPeriod}
            testId="sales-period"
          />
        </ChipLine>
      )}
      <RowGroup>
        <RowBlock testId="sales-summary">
          <LabelValueRow label={`${rows.length} transaksi`} value={formatRupiah(total)} emphasis />
          {refunded > 0 && (
            <LabelValueRow label="Diretur" value={`-${formatRupiah(refunded)}`} tone="error" />
          )}
        </RowBlock>
      </RowGroup>
      {rows.length === 0 ? (
        <EmptyStateText
          text={isSearching ? 'Tidak ada yang cocok.' : 'Belum ada transaksi pada periode ini.'}
        />
      ) : (
        <LongList
          items={rows}
          keyOf={sale => sale.id}
          row={sale => (
            <ListRow
              {...looks[sale.state]}
              title={sale.number}
              detail={sale.detail}
              amount={formatRupiah(sale.total)}
              selected={isWide && sale.id === selectedId}
              onClick={() => openSaleFromList(sale.id)}
              testId={`sale-${sale.id}`}
            />
          )}
        />
      )}
    </PageFrame>
  )
}
