import { type ChangeEvent, useState } from 'react'
import { amountFieldText, amountFromFieldText, formatGroupedInt } from '../../shared/money'
import { type FieldText, regroupAmount } from './amount-edit'
import { InputField, type TypedElement, type TypedFieldProps } from './input-field'

interface AmountFieldProps<Amount> extends TypedFieldProps {
  value: Amount
  onChange: (amount: Amount) => void
}

/** In whole rupiah; an empty field is 0. */
export const RupiahAmountField = (props: AmountFieldProps<number>) => (
  <AmountInput {...props} read={amountFromFieldText} write={amountFieldText} />
)

/**
 * For money that somebody counts: cash in a box, the balance of an account. None while nothing was counted, which is
 * not the same as having counted Rp0.
 */
export const CountedAmountField = (props: AmountFieldProps<number | null>) => (
  <AmountInput
    {...props}
    read={text => (text ? amountFromFieldText(text) : null)}
    write={amount => (amount === null ? '' : formatGroupedInt(amount))}
  />
)

interface AmountInputProps<Amount> extends AmountFieldProps<Amount> {
  read: (text: string) => Amount
  write: (amount: Amount) => string
}

function AmountInput<Amount>({ value, onChange, read, write, ...field }: AmountInputProps<Amount>) {
  const [typed, setTyped] = useState('') // tells a typed "0" from an empty field, and keeps "85.000," for the cents
  const text = read(typed) === value ? typed : write(value)
  const edit = ({ target, nativeEvent }: ChangeEvent<TypedElement>, isComposing: boolean) => {
    const forward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
    const next = regroupAmount(isComposing ? undefined : text, whatStandsIn(target), forward)
    if (!isComposing) show(next, target)
    setTyped(next.text)
    onChange(read(next.text))
  }
  return (
    <InputField
      {...field}
      value={text}
      onChange={edit}
      prefix="Rp"
      typing={{
        inputMode: 'numeric',
        autoComplete: 'off',
        style: { fontVariantNumeric: 'tabular-nums' },
        onCompositionEnd: ({ currentTarget }) =>
          show(regroupAmount(undefined, whatStandsIn(currentTarget)), currentTarget),
        onBlur: () => setTyped(text.split(',')[0]), // so that it shows what counts
      }}
    />
  )
}

const whatStandsIn = ({ value, selectionStart }: TypedElement): FieldText => ({
  text: value,
  caret: selectionStart ?? 0,
})

/** Before React does it, which would throw the caret to the end. */
function show({ text, caret }: FieldText, field: TypedElement) {
  field.value = text
  field.setSelectionRange(caret, caret)
}
