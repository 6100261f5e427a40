/*
 * Shows the chosen option's label in a button and lets a tap open a sheet with all options as
 * rows. The sheet is pushed onto the page stack, and the tap waits for the value it closes with.
 * Only then does the choice reach the caller, who holds the value; nothing is kept here.
 */
import CheckIcon from 'icon:check'
import UnfoldMoreIcon from 'icon:unfold_more'
import { SheetFrame } from '../dialogs/sheet-frame'
import { ListRow } from '../rows/list-row'
import { RowGroup } from '../rows/row-group'
import { push } from '../stack/stack'
import { FieldButton, type PickedFieldProps } from './field-button'

export interface SelectOption<Value extends string> {
  value: Value
  label: string
  detail?: string
  disabled?: boolean
}

interface SelectFieldProps<Value extends string> extends PickedFieldProps {
  options: readonly SelectOption<Value>[]
  value: Value | null
  onChange: (value: Value) => void
}

/** One choice of more than chips could hold. The options carry the field's `testId` with "-" and their value. */
export function SelectField<Value extends string>(props: SelectFieldProps<Value>) {
  const { options, value, onChange, hint = 'Pilih', ...field } = props
  const pick = async () => {
    const picked = await pickOption(field.label, options, value, field.testId)
    // Undefined means that the sheet gave no value, so the earlier choice stands. Tapping the row
    // already chosen still reports its value.
    if (picked !== undefined) onChange(picked)
  }
  return (
    <FieldButton
      {...field}
      hint={hint}
      text={options.find(option => option.value === value)?.label}
      icon={<UnfoldMoreIcon />}
      onClick={pick}
    />
  )
}

function pickOption<Value extends string>(
  title: string,
  options: readonly SelectOption<Value>[],
  chosen: Value | null,
  testId?: string,
) {
  return push<Value>(close => (
    <SheetFrame title={title} onClose={close}>
      <RowGroup ref={goToChosen}>
        {options.map(({ value, label, ...option }) => (
          <ListRow
            key={value}
            {...option}
            title={label}
            selected={value === chosen}
            trailing={value === chosen ? <CheckIcon /> : null}
            onClick={() => close(value)}
            testId={testId && `${testId}-${value}`}
          />
        ))}
      </RowGroup>
    </SheetFrame>
  ))
}

/**
 * Stands outside the component so that its identity stays the same: a ref function made anew on
 * each render would run again and pull the list back. Null comes when the rows unmount.
 */
function goToChosen(rows: HTMLElement | null) {
  const chosen = rows?.querySelector<HTMLElement>('[aria-current=true]')
  chosen?.focus({ preventScroll: true })
  chosen?.scrollIntoView({ block: 'center' })
}
