/*
 * Turns the terms of a schedule into the planned lines of one period's bill. Fees whose turn it is
 * are priced first, since a relief is worked out from the finished amount of its fee line. Nothing
 * is stored here; the lines go back to the caller as fees, add-ons, then reliefs.
 */
import { isTurn } from '../../shared/fee-cycles'
import { basisPointsOf } from '../../shared/numbers'
import { lowerFirst } from '../../shared/text'
import type { PlannedBillLine } from './planned-invoices'
import type { ScheduleTerms, TermsFee, TermsRelief } from './schedule-terms'

/** The fees that fall due in a period, the add-ons, and what reliefs take off. */
export function periodFeeLines(terms: ScheduleTerms, firstPeriod: string, period: string): PlannedBillLine[] {
  // A fee with no units, such as one per person with 0 occupants, gets no line and so no relief.
  const fees = (terms.fees ?? []).flatMap(fee => {
    const units = isTurn(fee.cycle, period, firstPeriod) ? feeUnits(fee, terms) : 0
    return units > 0 ? [{ fee, line: feeLine(fee, units) }] : []
  })
  // Add-ons have no cycle and come in every period.
  const addons = (terms.addons ?? []).map(({ code, label = code, amount_idr }) =>
    singleLine('ADDON', `ADDON:${code}`, label, amount_idr),
  )
  const reliefs = fees.flatMap(({ fee, line }) => reliefLine(terms, fee, line, period) ?? [])
  return [...fees.map(({ line }) => line), ...addons, ...reliefs]
}

export const singleLine = (
  kind: string,
  code: string,
  label: string,
  amountIdr: number,
): PlannedBillLine => ({
  kind,
  code,
  label,
  qtyMilli: 1000,
  unitPriceIdr: amountIdr,
  amountIdr,
})

function feeUnits({ per = 'UNIT', qty = 1 }: TermsFee, { occupants = 1 }: ScheduleTerms): number {
  if (per === 'UNIT') return 1
  return per === 'PERSON' ? occupants : qty
}

/**
 * The spread must come first, so that quantity and amount replace those for one unit: 3 units at
 * 10,000 give 3000 and 30,000.
 */
const feeLine = ({ code, label = code, amount_idr }: TermsFee, units: number): PlannedBillLine => ({
  ...singleLine('FEE', `FEE:${code}`, label, amount_idr),
  qtyMilli: units * 1000,
  amountIdr: units * amount_idr,
})

/** Only the first relief listed for a fee counts, whether or not it covers the period. */
function reliefLine(
  terms: ScheduleTerms,
  fee: TermsFee,
  line: PlannedBillLine,
  period: string,
): PlannedBillLine | undefined {
  const relief = terms.relief?.find(({ code }) => code === fee.code)
  // Periods compare as text, which is right for "2024-04"; both bounds are inclusive, and a
  // missing one is open.
  if (!relief || (relief.from && relief.from > period) || (relief.until && relief.until < period)) return
  const amount = reliefAmount(relief, line.amountIdr)
  if (amount <= 0) return
  return {
    ...singleLine('DISCOUNT', `RELIEF:${fee.code}`, `Keringanan ${lowerFirst(line.label)}`, -amount),
    detail: { relief: relief.mode, ...(relief.reason_id && { reasonId: relief.reason_id }) },
  }
}

/**
 * Each mode is capped at the fee, so a discount never exceeds its line.
 */
function reliefAmount({ mode, amount_idr = 0, bps = 0 }: TermsRelief, feeAmount: number): number {
  if (mode === 'FREE') return feeAmount
  if (mode === 'AMOUNT') return Math.min(feeAmount, amount_idr)
  return mode === 'PERCENT' ? basisPointsOf(feeAmount, Math.min(bps, 10_000)) : 0
}
