/*
 * Draws the month around `current` as a table with a button for each day, styled from the theme by
 * `Table` and `Day` at the end. The parent keeps the state: keys ask for another day through
 * `onMove`, taps report one through `onPick`, and both marks, chosen and today, are worked out
 * anew at each render. One button at a time is in the tab order, and the focus follows it when a
 * key moves it.
 */
import { styled } from '@mui/material/styles'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { dayNames, formatLongDateId, formatYmdKey } from '../../shared/dates'
import { formatPeriodLabel } from '../../shared/periods'
import { outlineWithinFill, tapArea } from '../theme-components'
import { type DayRange, dayByKey, isInRange, weeksOfMonth } from './calendar'

interface DayGridProps {
  value: string | null
  /** The day that the keyboard stands on; its month is the one shown. */
  current: string
  /**
   * Has to set the state behind `current` before it returns; set later, the focus would go to the
   * button of the old day.
   */
  onMove: (day: string) => void
  onPick: (day: string) => void
  range: DayRange
}

const wallCalendar = [dayNames[6], ...dayNames.slice(0, 6)]

export function DayGrid({ value, current, onMove, onPick, range }: DayGridProps) {
  const table = useRef<HTMLTableElement>(null)
  const month = current.slice(0, 7)
  const today = formatYmdKey(new Date())

  // Finds the button by its `tabindex` in the drawn table, so it is right only once React has
  // drawn the new `current`.
  const focusCurrent = () =>
    table.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })

  useEffect(focusCurrent, [])

  const moveByKey = (event: KeyboardEvent) => {
    const day = dayByKey(current, event.key, range)
    // At the end of the range `dayByKey` gives the same day back, not undefined, so the arrow keys
    // don't start to scroll there.
    if (!day) return
    event.preventDefault()
    flushSync(() => onMove(day)) // the button to focus may stand in a month that isn't drawn yet
    focusCurrent()
  }

  return (
    <Table ref={table} aria-label={formatPeriodLabel(month)} onKeyDown={moveByKey}>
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
                  <Day
                    type="button"
                    onClick={() => onPick(day)}
                    disabled={!isInRange(day, range)}
                    tabIndex={day === current ? 0 : -1}
                    aria-label={formatLongDateId(day)}
                    aria-pressed={day === value}
                    aria-current={day === today ? 'date' : undefined}
                  >
                    {Number(day.slice(8))}
                  </Day>
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </Table>
  )
}

/**
 * The fixed layout gives the seven columns equal widths, whatever the names measure. The Sunday
 * rule outweighs the colour of `th` by its pseudo-class. `theme.vars` exists only in a theme with
 * CSS variables; without them these styles throw.
 */
const Table = styled('table')(({ theme }) => ({
  width: '100%',
  tableLayout: 'fixed',
  borderCollapse: 'collapse',
  '& th': {
    ...theme.typography.caption,
    height: 36,
    fontWeight: 500,
    color: theme.vars!.palette.text.secondary,
  },
  '& td': { padding: 0, textAlign: 'center' },
  '& :is(th, td):first-of-type': { color: theme.vars!.palette.error.main }, // Sundays, as on the wall
}))

/**
 * Later entries win over the spread ones. A radius of half the height, 23 of 46, rounds the ends
 * fully, and the inset shadow rings today without taking up room. When today is also the chosen
 * day, the ring has the colour of the fill and merges with it.
 */
const Day = styled('button')(({ theme }) => ({
  ...tapArea,
  ...theme.typography.body1,
  width: '100%',
  height: 46,
  borderRadius: 23,
  fontVariantNumeric: 'tabular-nums',
  '&[aria-current]': { boxShadow: `inset 0 0 0 1.5px ${theme.vars!.palette.primary.main}` },
  '&[aria-pressed=true]': {
    backgroundColor: theme.vars!.palette.primary.main,
    color: theme.vars!.palette.primary.contrastText,
    fontWeight: 600,
    ...outlineWithinFill,
  },
  '&:disabled': { color: theme.vars!.palette.text.disabled, opacity: 0.6 },
}))
