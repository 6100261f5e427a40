import { type ChangeEvent, useState } from 'react'
import { amountFieldText, amountFromFieldText, formatGroupedInt } from '../../shared/money'
import { regroupAmount } from './amount-edit'
import { InputField, type TypedElement, type TypedFieldProps } from './input-field'

interface RupiahAmountFieldProps extends TypedFieldProps {
  /** Whole rupiah; an empty field is 0. */
  value: number
  onChange: (amount: number) => void
}

export function RupiahAmountField({ value, onChange, ...field }: RupiahAmountFieldProps) {
  const [typed, setTyped] = useState('') // only this knows whether 0 is an empty field or a typed "0"
  const text = amountFromFieldText(typed) === value ? typed : amountFieldText(value)
  const change = (next: string) => {
    setTyped(next)
    onChange(amountFromFieldText(next))
  }
  return <AmountInput {...field} text={text} onChange={change} />
}

interface CountedAmountFieldProps extends TypedFieldProps {
  /** None while nothing was counted, which is not the same as having counted Rp0. */
  value: number | null
  onChange: (amount: number | null) => void
}

/** For money that somebody counts: cash in a box, the balance of an account. */
export function CountedAmountField({ value, onChange, ...field }: CountedAmountFieldProps) {
  const text = value === null ? '' : formatGroupedInt(value)
  return (
    <AmountInput
      {...field}
      text={text}
      onChange={next => onChange(next ? amountFromFieldText(next) : null)}
    />
  )
}

interface AmountInputProps extends TypedFieldProps {
  text: string
  onChange: (text: string) => void
}

function AmountInput({ text, onChange, ...field }: AmountInputProps) {
  const edit = ({ target, nativeEvent }: ChangeEvent<TypedElement>) => {
    const forward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
    const next = regroupAmount(text, { text: target.value, caret: target.selectionStart ?? 0 }, forward)
    target.value = next.text // before React does it, which would throw the caret to the end
    target.setSelectionRange(next.caret, next.caret)
    onChange(next.text)
  }
  return (
    <InputField
      {...field}
      value={text}
      onChange={edit}
      prefix="Rp"
      typing={{ inputMode: 'numeric', autoComplete: 'off', style: { fontVariantNumeric: 'tabular-nums' } }}
    />
  )
}
