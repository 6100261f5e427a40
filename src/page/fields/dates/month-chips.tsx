import { addMonthsToKey, formatPeriodLabel } from '../../../shared/periods'
import { ChoiceChipRow } from '../choice-chips'

interface MonthChipsProps {
  /** "2024-11", as all months here. */
  first: string
  count: number
  value: string
  onChange: (monthKey: string) => void
  /** What is chosen here, for screen readers. */
  label: string
  /** Each chip carries it with "-" and its month. */
  testId?: string
}

/** One of a few months in a row, all in sight: the last ones to look at, or the next ones to begin with. */
export function MonthChips({ first, count, ...chips }: MonthChipsProps) {
  const months = Array.from({ length: count }, (_, index) => addMonthsToKey(first, index))
  return (
    <ChoiceChipRow {...chips} options={months.map(value => ({ value, label: formatPeriodLabel(value) }))} />
  )
}
