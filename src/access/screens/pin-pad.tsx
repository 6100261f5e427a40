/*
 * Collects digits in local state and hands them out as one text when OK is tapped. While `busy`,
 * further digits and OK are ignored, though deleting still works.
 */
import BackspaceIcon from 'icon:backspace'
import CheckIcon from 'icon:check'
import HourglassIcon from 'icon:hourglass_empty'
import { type ReactNode, useState } from 'react'
import styles from './pin-pad.module.css'

/**
 * Also the least number of dots: two typed digits show four dots with two filled, six typed digits
 * show six.
 */
const minLength = 4
const maxLength = 8

interface PinPadProps {
  /** The typed PIN is being checked. */
  busy: boolean
  onSubmit: (pin: string) => void
}

/** Keys for a PIN, large enough for a thumb. Every attempt, good or bad, leaves the pad empty. */
export function PinPad({ busy, onSubmit }: PinPadProps) {
  // Kept as text, because a number would lose the leading zero of '0123'.
  const [pin, setPin] = useState('')
  const type = (digit: string) => {
    // At eight digits a further one is dropped without a word.
    if (!busy && pin.length < maxLength) setPin(pin + digit)
  }
  const submit = () => {
    if (busy || pin.length < minLength) return
    // Empties the pad before the result is known. `pin` still holds the typed digits on the next
    // line, since the new state arrives only with the next rendering.
    setPin('')
    onSubmit(pin)
  }
  // Serves as the `map` callback for 1 to 9 and is called by itself for 0, which stands between
  // delete and OK.
  const digit = (value: string) => (
    <button key={value} type="button" onClick={() => type(value)} data-testid={`pin-${value}`}>
      {value}
    </button>
  )
  return (
    <div>
      <div className={styles.dots} role="img" aria-label={`PIN terisi ${pin.length} digit`}>
        {Array.from({ length: Math.max(pin.length, minLength) }, (_, place) => (
          <span key={place} data-typed={place < pin.length} />
        ))}
      </div>
      <div className={styles.keys}>
        {[...'123456789'].map(digit)}
        <SignKey label="Hapus" onClick={() => setPin(pin.slice(0, -1))} testId="pin-delete">
          <BackspaceIcon />
        </SignKey>
        {digit('0')}
        <SignKey label="OK" main onClick={submit} testId="pin-ok">
          {busy ? <HourglassIcon /> : <CheckIcon />}
        </SignKey>
      </div>
    </div>
  )
}

interface SignKeyProps {
  label: string
  /** The way on, once the PIN is typed. */
  main?: boolean
  onClick: () => void
  testId: string
  children: ReactNode
}

/**
 * The key shows only an icon, so the label goes into `aria-label` for screen readers.
 */
const SignKey = ({ label, main, onClick, testId, children }: SignKeyProps) => (
  <button type="button" aria-label={label} data-main={main} onClick={onClick} data-testid={testId}>
    {children}
  </button>
)
