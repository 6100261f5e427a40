import CalendarIcon from 'icon:calendar_month'
import { formatLongDateId } from '../../../shared/dates'
import { FieldButton, type PickedFieldProps } from '../field-button'
import type { DayRange } from './calendar'
import { pickDay } from './day-sheet'

interface DateFieldProps extends PickedFieldProps, DayRange {
  /** "2024-03-05"; none while no day is chosen. */
  value: string | null
  onChange: (day: string) => void
  /** Where the calendar opens while no day is chosen; today unless told otherwise. */
  start?: string
}

export function DateField({
  value,
  onChange,
  start,
  first,
  last,
  hint = 'Pilih tanggal',
  ...field
}: DateFieldProps) {
  const pick = async () => {
    const day = await pickDay(field.label, { value, start, first, last })
    if (day) onChange(day)
  }
  return (
    <FieldButton
      {...field}
      hint={hint}
      text={value ? formatLongDateId(value) : undefined}
      icon={<CalendarIcon />}
      onClick={pick}
    />
  )
}
