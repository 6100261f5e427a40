import { useState } from 'react'
import { InputField, type TypedFieldProps } from './input-field'
import { cleanTypedPercent, percentFieldText, percentFromFieldText } from './percent-text'

interface PercentFieldProps extends TypedFieldProps {
  /** Hundredths of a percent, as rates are stored: 1050 is 10,5 %. None while the field is empty. */
  value: number | null
  onChange: (hundredths: number | null) => void
}

export function PercentField({ value, onChange, ...field }: PercentFieldProps) {
  const [typed, setTyped] = useState('') // keeps "12," while the decimals are still to come
  const text = percentFromFieldText(typed) === value ? typed : percentFieldText(value)
  return (
    <InputField
      {...field}
      value={text}
      onChange={event => {
        const next = cleanTypedPercent(event.target.value)
        setTyped(next)
        onChange(percentFromFieldText(next))
      }}
      suffix="%"
      typing={{ inputMode: 'decimal', autoComplete: 'off' }}
    />
  )
}
