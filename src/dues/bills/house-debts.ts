import { unpaidRest } from '../../billing/invoices'
import { groupedBy } from '../../shared/grouped'
import { totalOf } from '../../shared/numbers'
import type { DuesInvoiceRow } from './dues-invoices'

/**
 * What a house or member is asked for: one sum, wherever it stands. What somebody owes who lived there before is told
 * beside it: whoever lives there now must not pay it unawares.
 */
export interface HouseDebt {
  bills: number
  rest: number
  apart: { former: string; rest: number }[]
}

/** By the member's id, in the given order. */
export const billsByHouse = (rows: readonly DuesInvoiceRow[]): Map<string, DuesInvoiceRow[]> =>
  groupedBy(rows, ({ memberId }) => memberId)

export function houseDebt(open: readonly DuesInvoiceRow[]): HouseDebt {
  const own = open.filter(isAsked)
  const formers = new Set(open.flatMap(({ former }) => former ?? []))
  return {
    bills: own.length,
    rest: restOf(own),
    apart: [...formers].map(former => ({ former, rest: restOf(open.filter(row => row.former === former)) })),
  }
}

/** Of an owed bill: whether whoever lives there now is asked for it. */
export const isAsked = ({ former }: Pick<DuesInvoiceRow, 'former'>): boolean => former === null

const restOf = (rows: readonly DuesInvoiceRow[]): number =>
  totalOf(rows.map(({ invoice }) => unpaidRest(invoice)))
