import { unpaidRest } from '../../billing/invoices'
import type { ServiceContext } from '../../core/service-context'
import { totalOf } from '../../shared/numbers'
import { type DuesInvoiceRow, listOpenDuesInvoices } from './dues-invoices'

/** What a house or member is asked for: one sum, wherever it stands. */
export interface HouseDebt {
  bills: number
  rest: number
  /** Whose bills these are, where nothing is open of who lives there now. */
  formers: string[]
  /** What is owed beside it by who lived there before. */
  apart: { former: string; rest: number }[]
}

/** By the member's id, the oldest debt first. */
export function openBillsByHouse(context: ServiceContext): Map<string, DuesInvoiceRow[]> {
  const houses = new Map<string, DuesInvoiceRow[]>()
  for (const row of listOpenDuesInvoices(context)) {
    const bills = houses.get(row.memberId)
    if (bills) bills.push(row)
    else houses.set(row.memberId, [row])
  }
  return houses
}

export function houseDebt(open: readonly DuesInvoiceRow[]): HouseDebt {
  const asked = askedFirst(open)
  const apart = open.filter(row => !asked.includes(row))
  return {
    bills: asked.length,
    rest: restOf(asked),
    formers: formersAmong(asked),
    apart: formersAmong(apart).map(former => ({
      former,
      rest: restOf(apart.filter(row => row.former === former)),
    })),
  }
}

/**
 * What somebody owes who lived there before is asked for when nothing else is open: whoever lives there now must not
 * pay it unawares.
 */
export function askedFirst<B extends Pick<DuesInvoiceRow, 'former'>>(open: readonly B[]): readonly B[] {
  const own = open.filter(({ former }) => !former)
  return own.length > 0 ? own : open
}

const restOf = (rows: readonly DuesInvoiceRow[]): number =>
  totalOf(rows.map(({ invoice }) => unpaidRest(invoice)))

const formersAmong = (rows: readonly DuesInvoiceRow[]): string[] => [
  ...new Set(rows.flatMap(({ former }) => former ?? [])),
]
