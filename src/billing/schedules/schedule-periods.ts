import { addMonthsClamped, formatIsoDate } from '../../shared/dates'
import { addMonthsToKey } from '../../shared/periods'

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

/** The periods of a schedule, without end. Each month ("2024-03") may have a due day of its own. */
export function* generateBillPeriods(
  start: Date,
  dueDayIn: (month: string) => number,
): Generator<BillPeriod, never> {
  const firstMonth = formatIsoDate(start).slice(0, 7)
  const dueDate = (monthsLater: number) =>
    addMonthsClamped(
      start.getUTCFullYear(),
      start.getUTCMonth() + 1 + monthsLater,
      dueDayIn(addMonthsToKey(firstMonth, monthsLater)),
    )

  let due = dueDate(0)
  let next = dueDate(1)
  if (start > due) yield { start, next, firstPart: true }
  else yield { start: due, next, firstPart: false, ...(start < due && { actualStart: start }) }
  for (let monthsLater = 2; ; monthsLater++) {
    due = next
    next = dueDate(monthsLater)
    yield { start: due, next, firstPart: false }
  }
}
