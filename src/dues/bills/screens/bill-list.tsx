import { styled } from '@mui/material/styles'
import { LongList } from '../../../page/rows/long-list'
import type { KitInvoice } from '../kit-invoices'
import { BillRow } from './bill-row'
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
    <LongList items={items} keyOf={item => ('id' in item ? item.id : item.key)} row={row} rowHeight={104} />
  )
}

const row = (item: KitInvoice | BlockHeading) =>
  'id' in item ? (
    <BillRow bill={item} />
  ) : (
    <Heading data-testid={`bills-group-${item.block}`}>
      <strong>{item.title}</strong>
      {item.paidText}
    </Heading>
  )

const Heading = styled('div')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'flex',
  justifyContent: 'space-between',
  alignItems: 'baseline',
  gap: 16,
  padding: '16px var(--row-inset) 8px',
  backgroundColor: theme.vars!.palette.background.raised,
  '& > strong': theme.typography.subtitle1,
}))
