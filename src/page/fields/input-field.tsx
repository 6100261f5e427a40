import type { ChangeEvent, InputHTMLAttributes, ReactNode } from 'react'
import { useUnsaved } from '../stack/layer-place'
import styles from './field.module.css'
import { FieldFrame, type FieldIds, type FieldTexts } from './field-frame'

/** What every field that is typed into can be given. */
export interface TypedFieldProps extends FieldTexts {
  /** An example inside the empty field. */
  hint?: string
  disabled?: boolean
  autoFocus?: boolean
  testId?: string
}

export type TypedElement = HTMLInputElement | HTMLTextAreaElement

interface InputFieldProps extends TypedFieldProps {
  value: string
  onChange: (event: ChangeEvent<TypedElement>) => void
  /** Before and behind what is typed: "Rp", "%", a button. */
  prefix?: string
  suffix?: ReactNode
  lines?: number
  readOnly?: boolean
  /** Which keyboard opens, what it corrects, how much it takes. */
  typing?: InputHTMLAttributes<TypedElement>
}

/** The common body of the fields in this folder; screens use the fields themselves. */
export function InputField(props: InputFieldProps) {
  const { value, onChange, hint, prefix, suffix, lines, readOnly, autoFocus, typing } = props
  const noteChange = useUnsaved<string>()
  const change = (event: ChangeEvent<TypedElement>) => {
    onChange(event)
    noteChange(value, event.target.value)
  }
  const attributes = ({ field, note }: FieldIds) => ({
    ...typing,
    id: field,
    value,
    onChange: change,
    placeholder: hint,
    readOnly,
    autoFocus,
    disabled: props.disabled,
    'aria-invalid': Boolean(props.error),
    'aria-describedby': note,
    'data-testid': props.testId,
  })
  return (
    <FieldFrame label={props.label} help={props.help} error={props.error}>
      {ids => (
        <div className={styles.box} data-read-only={readOnly} data-disabled={props.disabled}>
          {prefix}
          {lines === undefined ? (
            <input {...attributes(ids)} />
          ) : (
            <div className={styles.growing} data-text={value || hint}>
              <textarea {...attributes(ids)} rows={lines} />
            </div>
          )}
          {suffix}
        </div>
      )}
    </FieldFrame>
  )
}
