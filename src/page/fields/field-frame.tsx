import { type ReactNode, useId } from 'react'
import styles from './field.module.css'

/** The texts around a field. The label stands above it, where it stays readable while one types. */
export interface FieldTexts {
  label: string
  /** One or more lines below the field. */
  help?: string
  /** Takes the place of the help. */
  error?: string
}

interface FieldFrameProps extends FieldTexts {
  compact?: boolean
  children: (ids: FieldIds) => ReactNode
}

export interface FieldIds {
  field: string
  label: string
  /** Help or error, for `aria-describedby`. */
  note?: string
}

export function FieldFrame({ label, help, error, compact, children }: FieldFrameProps) {
  const id = useId()
  const note = error || help
  const ids: FieldIds = { field: id, label: `${id}-label`, note: note && `${id}-note` }
  return (
    <div className={styles.field} data-invalid={Boolean(error)} data-compact={compact}>
      <label id={ids.label} htmlFor={ids.field}>
        {label}
      </label>
      {children(ids)}
      {note && <p id={ids.note}>{note}</p>}
    </div>
  )
}

/** Short fields in one line, with an icon button at its end. */
export const FieldLine = ({ children }: { children: ReactNode }) => (
  <div className={styles.line}>{children}</div>
)
