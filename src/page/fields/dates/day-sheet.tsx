/*
 * Opens a calendar in a sheet and answers with the day picked in it. `pickDay` pushes the sheet,
 * whose `current` day decides the month on show, while `choosesMonth` swaps the days for a grid of
 * months. Arrows, keys and a picked month change `current`; a tapped day or the button for today
 * closes the sheet with that day.
 */
import { useState } from 'react'
import { formatYmdKey } from '../../../shared/dates'
import { formatPeriodLabel } from '../../../shared/periods'
import { Button } from '../../buttons/button'
import { SheetFrame } from '../../dialogs/sheet-frame'
import { type Close, push } from '../../stack/stack'
import { BackForward } from '../back-forward'
import { clampDay, type DayRange, isInRange, moveMonths } from './calendar'
import { DayGrid } from './day-grid'
import { MonthGrid } from './month-grid'

interface PickDayOptions extends DayRange {
  value?: string | null
  /** The day that the calendar opens at while none is chosen; today unless told otherwise. */
  start?: string
}

/** A calendar to tap a day in; none when it was left. */
export function pickDay(title: string, options: PickDayOptions = {}) {
  return push<string>(close => <DaySheet title={title} {...options} close={close} />)
}

function DaySheet({ title, value = null, start, first, last, close }: DaySheetProps) {
  const range = { first, last }
  const today = formatYmdKey(new Date())
  // Clamped because the grid focuses the button of `current`, and a disabled one takes no focus:
  // with `last` "2024-03-10" and today "2024-05-02", the calendar opens at 10 March.
  const [current, setCurrent] = useState(clampDay(value ?? start ?? today, range))
  const [choosesMonth, setChoosesMonth] = useState(false)
  const month = current.slice(0, 7)
  // Since `current` stays within the range, its month can't pass either end, so the arrows need to
  // test only for equality.
  const months = monthsOf(range)
  const pickMonth = (picked: string) => {
    // The first of the month may lie before the range: with `first` "2024-03-15", picking
    // "2024-03" leads to the 15th.
    setCurrent(clampDay(`${picked}-01`, range))
    setChoosesMonth(false)
  }
  return (
    <SheetFrame title={title} onClose={close} testId="day-sheet">
      {choosesMonth ? (
        <MonthGrid value={month} range={months} onPick={pickMonth} />
      ) : (
        <>
          <BackForward
            label={formatPeriodLabel(month)}
            unit="Bulan"
            onBack={months.first === month ? undefined : () => setCurrent(moveMonths(current, -1, range))}
            onForward={months.last === month ? undefined : () => setCurrent(moveMonths(current, 1, range))}
            onPick={() => setChoosesMonth(true)}
          />
          <DayGrid value={value} current={current} onMove={setCurrent} onPick={close} range={range} />
          {isInRange(today, range) && (
            <Button variant="text" onClick={() => close(today)}>
              Hari ini
            </Button>
          )}
        </>
      )}
    </SheetFrame>
  )
}

interface DaySheetProps extends PickDayOptions {
  title: string
  close: Close<string>
}

/**
 * Months must be compared with months: as text "2024-03" sorts before "2024-03-15", so an uncut
 * `first` would shut out its own month. An open end stays undefined.
 */
function monthsOf({ first, last }: DayRange): DayRange {
  return { first: first?.slice(0, 7), last: last?.slice(0, 7) }
}
