import {
  addDays,
  addDaysToKey,
  daysBetween,
  daysInMonth,
  formatIsoDate,
  parseIsoDate,
} from '../../shared/dates'
import { roundHalfAwayFromZero } from '../../shared/numbers'
import { periodFeeLines, singleLine } from './fee-lines'
import type { PlannedBillLine, PlannedInvoice } from './planned-invoices'
import { type BillPeriod, generateBillPeriods } from './schedule-periods'
import { noLateFee, type ScheduleTerms, type ScheduleTermsVersion, termsInForceAt } from './schedule-terms'

export interface BillSchedulePlanner {
  /** Leads the numbers of its bills. */
  numberBase: string
  startOn: string
  endOn: string | null
  /** Somebody else was billed before it began. A month that was forgotten then is still asked of them. */
  followsOthers?: () => boolean
}

export interface BillPlan {
  /** In the order of their periods. */
  invoices: PlannedInvoice[]
  /** A contract of several months can't fall due on one day for everybody. */
  error?: 'FIXED_DAY_MULTI'
}

/** The bills of all periods that begin by the horizon and aren't issued yet: the same plan on every phone. */
export function planScheduleInvoices(
  planner: BillSchedulePlanner,
  versions: readonly ScheduleTermsVersion[],
  horizon: string,
  issued: ReadonlySet<string> = new Set(),
): BillPlan {
  const { rent, due } = requireTerms(versions, planner.startOn)
  const contractMonths = Math.max(rent.period_months ?? 1, 1)
  if (due.rule === 'FIXED_DAY' && contractMonths > 1) return { invoices: [], error: 'FIXED_DAY_MULTI' }

  const invoices: PlannedInvoice[] = []
  let firstPeriod: string | undefined
  let regularPeriods = 0
  const start = parseIsoDate(planner.startOn)
  // A group that chooses another due day changes it for the members whom it has, too.
  const dueDayIn = (month: string) => (termsInForceAt(versions, `${month}-01`)?.due ?? due).day ?? 1
  const periods = generateBillPeriods(start, due.rule === 'FIXED_DAY' ? dueDayIn : () => start.getUTCDate())
  for (const period of periods) {
    const from = formatIsoDate(period.actualStart ?? period.start)
    if (from > horizon || (planner.endOn && planner.endOn < from)) return { invoices }
    const key = from.slice(0, 7)
    firstPeriod ??= key
    const regularBefore = regularPeriods
    if (!period.firstPart) regularPeriods++
    if (issued.has(key)) continue
    const lastDay = formatIsoDate(addDays(period.next, -1))
    const to = planner.endOn && planner.endOn < lastDay ? planner.endOn : lastDay
    const terms = requireTerms(versions, from)
    const lines = [
      ...rentLines(terms, period, to, contractMonths, regularBefore),
      ...periodFeeLines(terms, firstPeriod, key),
    ]
    if (lines.length === 0) continue
    invoices.push({
      period: key,
      number: `${plainNumber(planner.numberBase)}-${key.slice(2, 4)}${key.slice(5, 7)}`,
      periodFrom: from,
      periodTo: to,
      dueOn: from,
      draftOn: addDaysToKey(from, -(terms.due.draft_days_before ?? 5)),
      graceDays: terms.grace_days ?? 3,
      lateRule: terms.late ?? noLateFee,
      lines,
    })
  }
  return { invoices }
}

/** Only letters and digits, in capitals, so that a number can be read out and typed. */
export const plainNumber = (text: string): string => text.replace(/[^A-Za-z0-9]/g, '').toUpperCase()

function requireTerms(versions: readonly ScheduleTermsVersion[], day: string): ScheduleTerms {
  const terms = termsInForceAt(versions, day)
  if (!terms) throw new Error(`A bill schedule has no terms for ${day}`)
  return terms
}

function rentLines(
  { rent }: ScheduleTerms,
  period: BillPeriod,
  lastDay: string,
  contractMonths: number,
  regularPeriods: number,
): PlannedBillLine[] {
  const { monthly_idr: monthly, period_price_idr: contractPrice } = rent
  if (monthly === 0 && !contractPrice) return []
  const byDayAtStart = rent.prorate_in === true
  const daysUntil = (from: Date) => daysBetween(from, parseIsoDate(lastDay)) + 1

  if (period.firstPart) return [partOfMonth(monthly, period.start, daysUntil(period.start), byDayAtStart)]
  const { actualStart, start, next } = period
  const before = actualStart
    ? [partOfMonth(monthly, actualStart, daysBetween(actualStart, start), byDayAtStart)]
    : []
  if (contractMonths > 1) {
    if (regularPeriods % contractMonths > 0) return before
    if (contractPrice === undefined) throw new Error('A contract of several months has no price')
    const label = `Sewa ${contractMonths} bulan`
    return [
      ...before,
      { ...singleLine('RENT', 'RENT', label, contractPrice), detail: { months: contractMonths } },
    ]
  }
  const endsEarly = daysUntil(start) < daysBetween(start, next)
  return [
    ...before,
    endsEarly && rent.prorate_out === true
      ? partOfMonth(monthly, start, daysUntil(start), true)
      : singleLine('RENT', 'RENT', 'Sewa kamar', monthly),
  ]
}

function partOfMonth(monthly: number, from: Date, days: number, byDay: boolean): PlannedBillLine {
  const monthDays = daysInMonth(from.getUTCFullYear(), from.getUTCMonth() + 1)
  const amount = byDay ? roundHalfAwayFromZero((monthly * days) / monthDays) : monthly
  const label = byDay ? `Sewa kamar (${days} hari)` : 'Sewa kamar'
  return { ...singleLine('RENT', 'RENT', label, amount), detail: { days, prorate: byDay } }
}
