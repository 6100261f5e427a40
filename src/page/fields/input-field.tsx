import InputAdornment from '@mui/material/InputAdornment'
import OutlinedInput from '@mui/material/OutlinedInput'
import type { ChangeEvent, InputHTMLAttributes, ReactNode } from 'react'
import { FieldFrame, type FieldTexts } from './field-frame'

/** What every field that is typed into can be given. */
export interface TypedFieldProps extends FieldTexts {
  /** An example inside the empty field. */
  hint?: string
  disabled?: boolean
  autoFocus?: boolean
  testId?: string
}

interface InputFieldProps extends TypedFieldProps {
  value: string
  onChange: (event: ChangeEvent<HTMLInputElement>) => void
  /** Before and behind what is typed: "Rp", "%", a button. */
  prefix?: string
  suffix?: ReactNode
  lines?: number
  readOnly?: boolean
  /** Which keyboard opens, what it corrects, how much it takes. */
  typing?: InputHTMLAttributes<HTMLInputElement>
}

/** The common body of the fields in this folder; screens use the fields themselves. */
export function InputField(props: InputFieldProps) {
  const { value, onChange, hint, prefix, suffix, lines, readOnly, autoFocus, typing } = props
  const attributes = { ...typing, 'data-testid': props.testId }
  return (
    <FieldFrame label={props.label} help={props.help} error={props.error} disabled={props.disabled}>
      {ids => (
        <OutlinedInput
          id={ids.field}
          value={value}
          onChange={onChange}
          placeholder={hint}
          readOnly={readOnly}
          autoFocus={autoFocus}
          multiline={lines !== undefined}
          minRows={lines}
          maxRows={8}
          startAdornment={prefix && <InputAdornment position="start">{prefix}</InputAdornment>}
          endAdornment={suffix && <InputAdornment position="end">{suffix}</InputAdornment>}
          slotProps={{ input: { ...attributes, 'aria-describedby': ids.note } }}
          sx={{ bgcolor: readOnly ? 'transparent' : 'background.paper' }}
        />
      )}
    </FieldFrame>
  )
}
