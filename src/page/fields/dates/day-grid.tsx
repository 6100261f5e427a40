/*
 * Draws one month as a table of day buttons and leads the keyboard focus through it. The chosen
 * day and the day the keyboard stands on both belong to the parent: a key goes through `dayByKey`
 * to `onMove`, and the new `current` that comes back decides the month and the button to focus. A
 * tap goes straight to `onPick`.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { dayNames, formatLongDateId, formatYmdKey } from '../../../shared/dates'
import { formatPeriodLabel } from '../../../shared/periods'
import { type DayRange, dayByKey, isInRange, weeksOfMonth } from './calendar'
import styles from './calendar.module.css'

interface DayGridProps {
  value: string | null
  /** The day that the keyboard stands on; its month is the one shown. */
  current: string
  onMove: (day: string) => void
  onPick: (day: string) => void
  range: DayRange
}

/**
 * `weeksOfMonth` puts Sunday in the first column, so the last name moves to the front; headings
 * and cells must keep the same order.
 */
const wallCalendar = [dayNames[6], ...dayNames.slice(0, 6)]

export function DayGrid({ value, current, onMove, onPick, range }: DayGridProps) {
  const table = useRef<HTMLTableElement>(null)
  const month = current.slice(0, 7)
  const today = formatYmdKey(new Date())

  const focusCurrent = () =>
    table.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })

  // Runs once, when the grid appears. A month changed from outside therefore leaves the focus
  // where it is, for instance on the arrow that was pressed.
  useEffect(focusCurrent, [])

  const moveByKey = (event: KeyboardEvent) => {
    const day = dayByKey(current, event.key, range)
    // Enter, Space and Tab get no day and keep what the browser does with them, so Enter still
    // presses the focused button.
    if (!day) return
    event.preventDefault()
    flushSync(() => onMove(day)) // the button to focus may stand in a month that isn't drawn yet
    focusCurrent()
  }

  return (
    <table className={styles.days} ref={table} aria-label={formatPeriodLabel(month)} onKeyDown={moveByKey}>
      <thead>
        <tr>
          {wallCalendar.map(name => (
            <th key={name} abbr={name} scope="col">
              {name.slice(0, 3)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {weeksOfMonth(month).map((week, row) => (
          <tr key={row}>
            {week.map((day, column) => (
              <td key={column}>
                {day && (
                  <button
                    className={styles.pick}
                    type="button"
                    onClick={() => onPick(day)}
                    disabled={!isInRange(day, range)}
                    tabIndex={day === current ? 0 : -1}
                    aria-label={formatLongDateId(day)}
                    aria-pressed={day === value}
                    aria-current={day === today ? 'date' : undefined}
                  >
                    {Number(day.slice(8))}
                  </button>
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
