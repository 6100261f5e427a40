/*
 * Shows a number between a minus and a plus button. The number belongs to the caller: a tap only
 * reports the next value through `onChange`, and the display follows once the caller passes it
 * back. Each button is disabled when the value has reached the limit on its side.
 */
import AddIcon from 'icon:add'
import RemoveIcon from 'icon:remove'
import { useId } from 'react'
import { IconButton } from '../buttons/button'
import styles from './steps.module.css'

interface StepperProps {
  label: string
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number
  /** How the number reads; plain digits otherwise. */
  format?: (value: number) => string
  disabled?: boolean
  /** The buttons carry it with "-minus" and "-plus". */
  testId?: string
}

/** For small numbers that are quicker tapped than typed. */
export function Stepper({ label, value, onChange, min = 0, max, step = 1, ...more }: StepperProps) {
  const { format = String, disabled, testId } = more
  const id = useId()
  // A last step may be shorter than `step`: with `max` 10 and `step` 4, plus at 8 asks for 12 and
  // reports 10.
  const stepTo = (next: number) => onChange(Math.min(Math.max(next, min), max ?? next))
  return (
    <div className={styles.stepper} role="group" aria-labelledby={id}>
      <span id={id}>{label}</span>
      <IconButton
        icon={<RemoveIcon />}
        tinted
        label="Kurangi"
        onClick={() => stepTo(value - step)}
        disabled={disabled || value <= min}
        testId={testId && `${testId}-minus`}
      />
      <output data-testid={testId}>{format(value)}</output>
      <IconButton
        icon={<AddIcon />}
        tinted
        label="Tambah"
        onClick={() => stepTo(value + step)}
        disabled={disabled || (max !== undefined && value >= max)}
        testId={testId && `${testId}-plus`}
      />
    </div>
  )
}
