import type { ReactElement } from 'react'
import styles from './field.module.css'
import { FieldFrame, type FieldTexts } from './field-frame'

export interface PickedFieldProps extends FieldTexts {
  /** Stands in the field while nothing is chosen. */
  hint?: string
  /** Above a list: lower, and without its label, as what is chosen says enough. */
  compact?: boolean
  disabled?: boolean
  testId?: string
}

interface FieldButtonProps extends PickedFieldProps {
  /** What is chosen, as people read it. */
  text?: string
  icon: ReactElement
  onClick: () => void
}

/** A field that is not typed into: a tap opens what it offers. */
export function FieldButton({ text, hint, icon, onClick, disabled, testId, ...texts }: FieldButtonProps) {
  return (
    <FieldFrame {...texts}>
      {ids => (
        <button
          type="button"
          className={styles.box}
          id={ids.field}
          onClick={onClick}
          disabled={disabled}
          aria-haspopup="dialog"
          aria-labelledby={`${ids.label} ${ids.field}-text`}
          aria-describedby={ids.note}
          data-disabled={disabled}
          data-testid={testId}
        >
          <span className={styles.chosen} id={`${ids.field}-text`} data-empty={!text}>
            {text || hint}
          </span>
          {icon}
        </button>
      )}
    </FieldFrame>
  )
}
