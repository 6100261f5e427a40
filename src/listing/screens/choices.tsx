/*
 * Adapts the listing's option catalogues to the page's select, chip and tick-row fields. The
 * fields hold no state: the value comes in from the caller, and each change goes back out as a
 * whole new value.
 */
import { ManyChoiceChipRow } from '../../page/fields/choice-chips'
import { CheckRow } from '../../page/fields/choice-rows'
import { SelectField } from '../../page/fields/select-field'
import { LongList } from '../../page/rows/long-list'
import { storeCategoryCatalog } from '../../shared/listing/categories'
import type { ListingOption } from '../../shared/listing/options'

const choicesOf = (options: readonly ListingOption[]) =>
  options.map(({ code, label }) => ({ value: code, label }))

interface GroupFieldProps {
  value: string | null
  /** Only for another group than before: a change costs the chosen types. */
  onChange: (group: string) => void
  error?: string
}

/**
 * Picking the current group again is swallowed here, which keeps the promise made for `onChange`;
 * otherwise a mere reopening of the list could cost the chosen types.
 */
export const GroupField = ({ value, onChange, error }: GroupFieldProps) => (
  <SelectField
    label="Kategori usaha"
    options={choicesOf(storeCategoryCatalog)}
    value={value}
    onChange={group => group !== value && onChange(group)}
    error={error}
    testId="pp-group"
  />
)

interface ManyProps {
  label: string
  value: readonly string[]
  onChange: (value: readonly string[]) => void
  /** Each choice carries it with "-" and its value. */
  testId: string
}

export const OptionChips = ({ options, ...chips }: ManyProps & { options: readonly ListingOption[] }) => (
  <ManyChoiceChipRow {...chips} options={choicesOf(options)} />
)

interface TickRowsProps extends ManyProps {
  options: readonly { value: string; label: string; detail: string }[]
  /**
   * Once this many are ticked, the unticked rows are disabled while the ticked ones can still be
   * taken out. With a max of 3 and three ticked, one must go before another can come. Left out,
   * nothing is disabled.
   */
  max?: number
}

/** The value keeps the order of the ticks. */
export const TickRows = ({ label, options, value, onChange, max = Infinity, testId }: TickRowsProps) => (
  <LongList
    label={label}
    items={options}
    keyOf={option => option.value}
    row={({ value: code, ...texts }) => (
      <CheckRow
        {...texts}
        value={value.includes(code)}
        onChange={on => onChange(on ? [...value, code] : value.filter(other => other !== code))}
        disabled={!value.includes(code) && value.length >= max}
        testId={`${testId}-${code}`}
      />
    )}
  />
)
