import { monthIndexOfKey, nextMonthKey } from './periods'

/** In which months a fee is asked for. */
export interface FeeCycle {
  /** The month with which it begins, and from which `every_months` counts. */
  from?: string
  /** Calendar months, 1 to 12; they win over `every_months`. */
  months?: readonly number[]
  every_months?: number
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
