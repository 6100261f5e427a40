import { addMonthsToKey, formatPeriodLabel } from '../../../shared/periods'
import { SheetFrame } from '../../dialogs/sheet-frame'
import { push } from '../../stack/stack'
import { BackForward } from '../back-forward'
import { useChoice } from '../choice'
import type { DayRange } from './calendar'
import { MonthGrid } from './month-grid'

interface MonthStepperProps extends DayRange {
  /** "2024-03"; the first and the last month are written alike. */
  value: string
  onChange: (monthKey: string) => void
  /** The arrows carry it with "-back" and "-forward", unless they have keys of their own. */
  testId?: string
  arrowTestIds?: readonly [back: string, forward: string]
}

/** The month that a page shows, with the one before and after a tap away. */
export function MonthStepper({ value, onChange, first, last, ...testIds }: MonthStepperProps) {
  const [month, setMonth] = useChoice(value, onChange)
  const step = (months: number) => () => setMonth(addMonthsToKey(month, months))
  const pick = async () => {
    const picked = await pickMonth('Pilih bulan', { value: month, first, last })
    if (picked) setMonth(picked)
  }
  return (
    <BackForward
      label={formatPeriodLabel(month)}
      unit="Bulan"
      onBack={first && month <= first ? undefined : step(-1)}
      onForward={last && month >= last ? undefined : step(1)}
      onPick={pick}
      {...testIds}
    />
  )
}

/** The months of a year to tap one of; none when it was left. */
export function pickMonth(title: string, { value, ...range }: DayRange & { value: string }) {
  return push<string>(close => (
    <SheetFrame title={title} onClose={close} testId="month-sheet">
      <MonthGrid value={value} range={range} onPick={close} />
    </SheetFrame>
  ))
}
