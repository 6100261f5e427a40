/*
 * Shows the months of one year as buttons and hands the tapped one to `onPick` as a key like
 * "2024-03". The year on show is state of its own, begun from `value`, so that leafing through
 * years chooses nothing.
 */
import { useState } from 'react'
import { monthNames, padTwo } from '../../../shared/dates'
import { formatPeriodLabel } from '../../../shared/periods'
import { BackForward } from '../back-forward'
import { type DayRange, isInRange } from './calendar'
import styles from './calendar.module.css'

interface MonthGridProps {
  /** Months as "2024-03", also in the range. */
  value: string
  range: DayRange
  onPick: (monthKey: string) => void
}

/** The twelve months of a year; arrows lead to the years around it. */
export function MonthGrid({ value, range, onPick }: MonthGridProps) {
  const [year, setYear] = useState(Number(value.slice(0, 4)))
  // Two digits keep the order of the texts right: "2024-9" would sort after "2024-10".
  const months = monthNames.map((name, index) => ({ name, key: `${year}-${padTwo(index + 1)}` }))
  // With `first` "2024-03", the year 2025 has an earlier one, as "2024-03" sorts before "2025-01";
  // 2024 has none.
  const hasEarlier = !range.first || range.first < months[0].key
  const hasLater = !range.last || range.last > months[11].key
  return (
    <>
      <BackForward
        label={String(year)}
        unit="Tahun"
        onBack={hasEarlier ? () => setYear(year - 1) : undefined}
        onForward={hasLater ? () => setYear(year + 1) : undefined}
      />
      <div className={styles.months}>
        {months.map(({ name, key }) => (
          <button
            key={key}
            type="button"
            className={styles.pick}
            onClick={() => onPick(key)}
            disabled={!isInRange(key, range)}
            aria-label={formatPeriodLabel(key)}
            aria-pressed={key === value}
            // biome-ignore lint/a11y/noAutofocus: the keyboard begins at the chosen month
            autoFocus={key === value}
          >
            {name}
          </button>
        ))}
      </div>
    </>
  )
}
