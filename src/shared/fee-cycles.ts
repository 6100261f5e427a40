import { monthNames } from './dates'
import { monthIndexOfKey, nextMonthKey } from './periods'

/** In which months a fee is asked for. */
export interface FeeCycle {
  /** The month with which it begins, and from which `every_months` counts. */
  from?: string
  /** Calendar months, 1 to 12; they win over `every_months`. */
  months?: readonly number[]
  every_months?: number
}

/** The cycles that a fee can have, each by its months. */
export const feeCycles: readonly number[] = [1, 3, 6, 12]

/** "Tiap 3 bulan", "Tiap tahun bulan Juli" */
export function feeCycleLabel({ months, every_months = 1 }: FeeCycle): string {
  if (months?.length) return `Tiap tahun bulan ${months.map(month => monthNames[month - 1]).join(', ')}`
  if (every_months === 12) return 'Tiap tahun'
  return every_months === 1 ? 'Tiap bulan' : `Tiap ${every_months} bulan`
}

export const isMonthly = ({ months, every_months = 1 }: FeeCycle = {}): boolean =>
  !months?.length && every_months === 1

/** Without a month of its own to count from, a fee of every few months counts from the first that is billed. */
export function isTurn(cycle: FeeCycle | undefined, month: string, firstMonth = month): boolean {
  if (!cycle) return true
  const { from, months, every_months = 1 } = cycle
  if (from && month < from) return false
  if (months?.length) return months.includes(Number(month.slice(5, 7)))
  const passed = monthIndexOfKey(month) - monthIndexOfKey(from ?? firstMonth)
  return passed >= 0 && passed % Math.max(every_months, 1) === 0
}

/** The first month, from one on, in which the fee is asked for. */
export const nextTurn = (cycle: FeeCycle, fromMonth: string): string =>
  isTurn(cycle, fromMonth) ? fromMonth : nextTurn(cycle, nextMonthKey(fromMonth))
