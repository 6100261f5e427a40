import {
  type ChangeEvent,
  type CompositionEvent,
  type InputHTMLAttributes,
  type ReactNode,
  useState,
} from 'react'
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
  /** While the keyboard is composing, what stands in the element must stay as it is. */
  onChange: (event: ChangeEvent<TypedElement>, isComposing: boolean) => void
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
  // Some keyboards compose digits as they do words, and write all of them once more if anything comes between them
  // meanwhile. Until such a keyboard is done, the field shows what it wrote; the value counts already.
  const [composed, setComposed] = useState<string>()
  const isComposing = composed !== undefined // the event's own `isComposing` is false when it erases
  const change = (event: ChangeEvent<TypedElement>) => {
    if (isComposing) setComposed(event.target.value)
    onChange(event, isComposing)
    noteChange(value, event.target.value)
  }
  const attributes = ({ field, note }: FieldIds) => ({
    ...typing,
    id: field,
    value: composed ?? value,
    onChange: change,
    onCompositionStart: ({ currentTarget }: CompositionEvent<TypedElement>) =>
      setComposed(currentTarget.value),
    onCompositionEnd(event: CompositionEvent<TypedElement>) {
      setComposed(undefined)
      typing?.onCompositionEnd?.(event)
    },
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
