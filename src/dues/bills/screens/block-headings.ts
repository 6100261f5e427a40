/*
 * Puts a heading above each run of neighbouring bills of one block, with how many of that block's
 * bills are paid.
 */
import { isPreIssueBillStatus } from '../../../shared/labels/billing'
import type { KitInvoice } from '../kit-invoices'

export interface BlockHeading {
  /** Its own, though a block can have several: a house without one stands where its code belongs. */
  key: string
  block: string
  title: string
  paidText?: string
}

export const withBlockHeadings = (
  bills: readonly KitInvoice[],
  blockWord: string,
): (KitInvoice | BlockHeading)[] =>
  bills.flatMap((bill, index) => {
    const { id, block } = bill
    // Null gets no heading, while an empty block does. Above the first bill there is nothing to
    // compare with, so even '' differs from undefined and is headed.
    if (block === null || block === bills[index - 1]?.block) return bill
    return [{ key: `above ${id}`, ...blockHeading(block, blockWord, bills) }, bill]
  })

function blockHeading(block: string, blockWord: string, bills: readonly KitInvoice[]) {
  // Counts over the whole list, so a block that comes up twice shows the same figures both times.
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
