import { addMonthsClamped } from '../shared/dates'
import type { ScheduleTerms } from './schedule-terms'

export interface BillPeriod {
  /** Its first day, on which its bill is due. */
  start: Date
  /** The first day of the next one. */
  next: Date
  /** On a first period: the schedule began some days earlier, and its bill covers them too. */
  actualStart?: Date
  /** From a start between two due days to the second of them. */
  firstPart: boolean
}

/** The periods of a schedule, without end. */
export function* generateBillPeriods(
  start: Date,
  rule: ScheduleTerms['due']['rule'],
  dueDay: number,
): Generator<BillPeriod, never> {
  const day = rule === 'FOLLOW_START' ? start.getUTCDate() : dueDay
  const dueDate = (monthsLater: number) =>
    addMonthsClamped(start.getUTCFullYear(), start.getUTCMonth() + 1 + monthsLater, day)
  const month = (monthsLater: number) => ({
    start: dueDate(monthsLater),
    next: dueDate(monthsLater + 1),
    firstPart: false,
  })

  if (start > dueDate(0)) yield { start, next: dueDate(1), firstPart: true }
  else yield start < dueDate(0) ? { ...month(0), actualStart: start } : month(0)
  for (let monthsLater = 1; ; monthsLater++) yield month(monthsLater)
}
