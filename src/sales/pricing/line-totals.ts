/*
 * Computes the totals of a cart from priced lines. Each line is worked out alone in whole amounts:
 * gross, then discount, then tax. The cart's sums add up those rounded results, so they agree with
 * the lines. Cash rounding comes last, on the grand total, and its difference is kept as
 * roundingAdjustment.
 */
import { proportion } from '../../shared/numbers'

/** What a price comes to for a quantity in thousandths. */
export const amountForQty = (amount: number, qtyMilli: number): number => proportion(amount, qtyMilli, 1000)

export interface TaxedLine {
  key: string
  unitPrice: number
  qtyMilli: number
  taxable: boolean
  /**
   * An amount for the whole line, not per piece.
   */
  discount: number
}

export interface TaxSetup {
  /**
   * In parts of 10,000: 1100 is 11 percent.
   */
  rateBps: number
  /** Prices contain the tax. */
  inclusive: boolean
}

export interface LineTotals {
  key: string
  gross: number
  lineDiscount: number
  cartDiscountShare: number
  /**
   * What is left after the discount; it still contains the tax when prices are inclusive.
   */
  net: number
  tax: number
  total: number
}

export interface PricingTotals {
  lines: LineTotals[]
  subtotal: number
  discountTotal: number
  taxTotal: number
  roundingAdjustment: number
  grandTotal: number
}

export function computeLineTotals(
  lines: readonly TaxedLine[],
  roundingUnit: number,
  tax: TaxSetup,
): PricingTotals {
  const totals = lines.map(line => lineTotals(line, tax))
  const sum = (amount: (line: LineTotals) => number) => totals.reduce((all, line) => all + amount(line), 0)
  const total = sum(line => line.total)
  const grandTotal = roundToUnit(total, roundingUnit)
  return {
    lines: totals,
    subtotal: sum(line => line.gross),
    discountTotal: sum(line => line.lineDiscount + line.cartDiscountShare),
    taxTotal: sum(line => line.tax),
    roundingAdjustment: grandTotal - total,
    grandTotal,
  }
}

/** Cash has no small coins: 12,350 becomes 12,400 by a unit of 100. */
const roundToUnit = (amount: number, unit: number): number =>
  unit > 1 ? unit * proportion(amount, 1, unit) : amount

function lineTotals(line: TaxedLine, { rateBps, inclusive }: TaxSetup): LineTotals {
  const gross = amountForQty(line.unitPrice, line.qtyMilli)
  // Keeps the discount between zero and the gross. For a gross below zero the inner minimum is
  // negative, and the outer maximum turns it into no discount.
  const lineDiscount = Math.max(0, Math.min(line.discount, gross))
  const net = gross - lineDiscount
  const taxed = line.taxable && rateBps > 0 && net > 0
  const tax = taxed ? taxWithin(net, rateBps, inclusive) : 0
  return {
    key: line.key,
    gross,
    lineDiscount,
    // Nobody gives a discount on a whole cart; reports know the column.
    cartDiscountShare: 0,
    net,
    tax,
    total: inclusive ? net : net + tax,
  }
}

/**
 * Inside the price, the part without tax is rounded and the tax is the rest, so the two add up to
 * net exactly.
 */
const taxWithin = (net: number, rateBps: number, inclusive: boolean) =>
  inclusive ? net - proportion(net, 10_000, rateBps + 10_000) : proportion(net, rateBps, 10_000)
