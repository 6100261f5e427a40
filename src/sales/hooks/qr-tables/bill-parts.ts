import { proportion } from '../../../shared/numbers'
import { compareByCodeUnits } from '../../../shared/text'
import type { CartPricing, PricedLine } from '../../cart'

/*
 * A guest's bill has a part for each receipt, and one for what is still open. The keys of all these objects stand
 * in the order in which they are stored: an unchanged bill is known by its text.
 */

export const SERVICE_CHARGE_KEY = 'fnb-service-charge'

export interface BillTotals {
  subtotal: number
  discount: number
  serviceCharge: number
  tax: number
  rounding: number
  total: number
  discounts: BillDiscount[]
}

export interface BillPart extends BillTotals {
  lines: BillLine[]
}

interface BillDiscount {
  label: string
  amount: number
}

export interface BillLine {
  /** Of the online order's item. */
  id: string
  unitPrice: number
  qtyMilli: number
  discount: number
  total: number
  paid?: true
}

const sumOf = <T>(list: readonly T[], amount: (element: T) => number | undefined): number =>
  list.reduce((sum, element) => sum + (amount(element) ?? 0), 0)

/**
 * One guest's lines of a priced cart, with their share of its service charge and rounding; none when it has none of
 * them. `itemMap` gives the online item for the key of each such line.
 */
export function receiptPartFromPricing(
  pricing: CartPricing,
  itemMap: ReadonlyMap<string, string>,
): BillPart | undefined {
  const selected = pricing.lines.filter(({ key }) => itemMap.has(key))
  if (selected.length === 0) return undefined
  const service = pricing.lines.find(({ key }) => key === SERVICE_CHARGE_KEY)?.totals
  const share = sharing(
    selected,
    pricing.lines.filter(({ key }) => key !== SERVICE_CHARGE_KEY),
  )
  const lines = selected.map(({ key, unitPrice, enteredQtyMilli, totals }) => ({
    id: itemMap.get(key)!,
    unitPrice,
    qtyMilli: enteredQtyMilli,
    discount: totals.gross - totals.net,
    total: totals.total,
  }))
  const rounding = share(pricing.roundingAdjustment)
  return {
    subtotal: sumOf(selected, line => line.totals.gross),
    discount: sumOf(lines, line => line.discount),
    serviceCharge: share(service?.net),
    tax: share(service?.tax) + sumOf(selected, line => line.totals.tax),
    rounding,
    total: share(service?.total) + sumOf(lines, line => line.total) + rounding,
    discounts: discountBreakdown(pricing, selected),
    lines: mergeBillLines(lines),
  }
}

function sharing(selected: readonly PricedLine[], all: readonly PricedLine[]): (amount?: number) => number {
  const [part, whole] = [selected, all].map(lines => sumOf(lines, line => line.totals.net))
  return (amount = 0) => {
    if (selected.length === all.length) return amount
    return whole < 1 ? 0 : proportion(amount, part, whole)
  }
}

function discountBreakdown({ adjustments }: CartPricing, selected: readonly PricedLine[]): BillDiscount[] {
  const granted = adjustments.filter(({ amount }) => amount > 0).map(({ label }) => label)
  const entries = selected.flatMap(({ automaticDiscount, promotionName, totals }) => {
    const automatic = Math.min(automaticDiscount, totals.lineDiscount)
    return [
      { label: promotionName ?? (granted.join(', ') || 'Promo'), amount: automatic },
      { label: 'Diskon kasir', amount: totals.lineDiscount + totals.cartDiscountShare - automatic },
    ]
  })
  return sortDiscountLabels(entries.filter(({ amount }) => amount > 0))
}

/** One entry for each label, the largest first. */
function sortDiscountLabels(entries: readonly BillDiscount[]): BillDiscount[] {
  const amounts = new Map<string, number>()
  for (const { label, amount } of entries) amounts.set(label, (amounts.get(label) ?? 0) + amount)
  return [...amounts]
    .map(([label, amount]) => ({ label, amount }))
    .sort(
      (a, b) =>
        b.amount - a.amount ||
        compareByCodeUnits(a.label.toLowerCase(), b.label.toLowerCase()) ||
        compareByCodeUnits(a.label, b.label),
    )
}

/** A line is paid when all its portions are. */
export function mergeBillLines(lines: readonly BillLine[]): BillLine[] {
  const merged = new Map<string, BillLine>()
  for (const line of lines) {
    const before = merged.get(line.id)
    merged.set(line.id, before ? addBillLines(before, line) : line)
  }
  return [...merged.values()]
}

const addBillLines = (first: BillLine, second: BillLine): BillLine => ({
  id: first.id,
  unitPrice: first.unitPrice,
  qtyMilli: first.qtyMilli + second.qtyMilli,
  discount: first.discount + second.discount,
  total: first.total + second.total,
  ...(first.paid && second.paid && { paid: true }),
})

/** A stored part may lack a figure. */
export const sumBillParts = (parts: readonly Partial<BillTotals>[]): BillTotals => ({
  subtotal: sumOf(parts, part => part.subtotal),
  discount: sumOf(parts, part => part.discount),
  serviceCharge: sumOf(parts, part => part.serviceCharge),
  tax: sumOf(parts, part => part.tax),
  rounding: sumOf(parts, part => part.rounding),
  total: sumOf(parts, part => part.total),
  discounts: sortDiscountLabels(parts.flatMap(part => part.discounts ?? [])),
})
