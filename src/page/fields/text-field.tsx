import type { CSSProperties, ReactNode } from 'react'
import { InputField, type TypedFieldProps } from './input-field'

export interface TextFieldProps extends TypedFieldProps {
  value: string
  onChange: (value: string) => void
  /** Several lines; the field grows with its text. */
  lines?: number
  maxLength?: number
  readOnly?: boolean
  /** Before and behind what is typed: "@", "km", an icon. */
  prefix?: string
  suffix?: ReactNode
  /** What the phone's keyboard writes with a capital by itself. */
  capitalize?: 'characters' | 'words' | 'sentences' | 'none'
  /** Opens the fitting keyboard. Codes and addresses are neither corrected nor capitalised. */
  kind?: 'text' | 'digits' | 'decimal' | 'search' | 'email' | 'address' | 'code'
}

const typingPerKind = {
  text: {},
  digits: { inputMode: 'numeric', autoComplete: 'off' },
  decimal: { inputMode: 'decimal', autoComplete: 'off' },
  search: { enterKeyHint: 'search', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
  email: { inputMode: 'email', autoComplete: 'email', autoCorrect: 'off', spellCheck: false },
  address: { inputMode: 'url', autoCorrect: 'off', spellCheck: false },
  code: { autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
} as const

export function TextField({ onChange, maxLength, capitalize, kind = 'text', ...field }: TextFieldProps) {
  const autoCapitalize = capitalize ?? (kind === 'text' ? 'sentences' : 'none')
  return (
    <InputField
      {...field}
      onChange={event => onChange(event.target.value)}
      typing={{ ...typingPerKind[kind], maxLength, autoCapitalize }}
    />
  )
}

export interface PlainFieldProps extends TypedFieldProps {
  value: string
  onChange: (value: string) => void
}

/** Numbers stay as they are typed; the service that stores one brings it into its form. */
export function PhoneField({ onChange, hint = 'mis. 0812-3456-7890', ...field }: PlainFieldProps) {
  return (
    <InputField
      {...field}
      hint={hint}
      onChange={event => onChange(event.target.value)}
      typing={{ type: 'tel', autoComplete: 'off', maxLength: 30 }}
    />
  )
}

/** Digits that nobody beside the person may read. No password field: the browser would offer to keep the chair's PIN. */
export function PinField({ onChange, ...field }: PlainFieldProps) {
  return (
    <InputField
      {...field}
      onChange={event => onChange(event.target.value.replace(/\D/g, ''))}
      typing={{
        ...typingPerKind.code,
        inputMode: 'numeric',
        maxLength: 8,
        style: { WebkitTextSecurity: 'disc' } as CSSProperties,
      }}
    />
  )
}
