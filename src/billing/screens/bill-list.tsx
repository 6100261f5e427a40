/*
 * Lists bills in a long list, with a heading before each block's bills when a block word is given.
 * Headings are mixed into the same flat array as the bills, and both the key and the row are
 * chosen by whether an item has an `id`. The bills keep the order they come in, so those of one
 * block must already stand together.
 */
import { styled } from '@mui/material/styles'
import { LongList } from '../../page/rows/long-list'
import { isPreIssueBillStatus } from '../../shared/labels/billing'
import type { KitInvoice } from '../kit-invoices'
import { BillRow } from './bill-row'

interface BillListProps {
  bills: readonly KitInvoice[]
  /** "Blok", where members are houses: their bills stand under the block's name. */
  blockWord: string | null
}

/**
 * Must not get an `id` field, or it would be drawn and keyed as a bill.
 */
interface BlockHeading {
  block: string
  title: string
  paidText?: string
}

/** A month's bills, those of houses by their blocks. */
export function BillList({ bills, blockWord }: BillListProps) {
  const items = blockWord ? withBlockHeadings(bills, blockWord) : bills
  return (
    <LongList
      items={items}
      keyOf={item => ('id' in item ? item.id : `block ${item.block}`)}
      row={row}
      rowHeight={104}
    />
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

function withBlockHeadings(bills: readonly KitInvoice[], blockWord: string): (KitInvoice | BlockHeading)[] {
  return bills.flatMap((bill, index) => {
    const { block } = bill
    // The first bill has no predecessor, so undefined is compared and its block gets a heading. A
    // null block gets none, but an empty one does.
    if (block === null || block === bills[index - 1]?.block) return bill
    return [blockHeading(block, blockWord, bills), bill]
  })
}

function blockHeading(block: string, blockWord: string, bills: readonly KitInvoice[]): BlockHeading {
  // Counts the block's bills in the whole list, leaving out void ones and those not yet issued.
  // With two PAID, one PART and one VOID the heading says "2 dari 3 lunas".
  const counted = bills.filter(
    bill => bill.block === block && !isPreIssueBillStatus(bill.status) && bill.status !== 'VOID',
  )
  const paid = counted.filter(({ status }) => status === 'PAID' || status === 'PREPAID')
  return {
    block,
    title: block ? `${blockWord} ${block}` : `Tanpa ${blockWord.toLowerCase()}`,
    paidText: counted.length > 0 ? `${paid.length} dari ${counted.length} lunas` : undefined,
  }
}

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
