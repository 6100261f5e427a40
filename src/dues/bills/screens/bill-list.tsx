import { LongList } from '../../../page/rows/long-list'
import { RowHeading } from '../../../page/rows/row-group'
import type { KitInvoice } from '../kit-invoices'
import { BILL_ROW_HEIGHT, BillRow } from './bill-row'
import { type BlockHeading, withBlockHeadings } from './block-headings'

interface BillListProps {
  bills: readonly KitInvoice[]
  /** "Blok", where members are houses: their bills stand under the block's name. */
  blockWord: string | null
}

/** A month's bills, those of houses by their blocks. */
export function BillList({ bills, blockWord }: BillListProps) {
  const items = blockWord ? withBlockHeadings(bills, blockWord) : bills
  return (
    <LongList
      items={items}
      keyOf={item => ('id' in item ? item.id : item.key)}
      row={row}
      rowHeight={BILL_ROW_HEIGHT}
    />
  )
}

const row = (item: KitInvoice | BlockHeading) =>
  'id' in item ? (
    <BillRow bill={item} />
  ) : (
    <RowHeading title={item.title} detail={item.paidText} testId={`bills-group-${item.block}`} />
  )
