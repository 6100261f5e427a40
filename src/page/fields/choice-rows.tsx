import { type ComponentProps, type ReactNode, useId } from 'react'
import { Note } from '../layout/text'
import { RowGroup } from '../rows/row-group'
import styles from './choices.module.css'

interface OnOff {
  value: boolean
  onChange: (value: boolean) => void
  disabled?: boolean
  testId?: string
}

interface SettingRowProps extends OnOff {
  label: ReactNode
  /** What the choice does, in a quieter line below. */
  detail?: string
}

/** On or off, at once or with the form. */
export const SwitchRow = ({ label, detail, ...state }: SettingRowProps) => (
  <ControlRow label={label} detail={detail} input={switchInput(state)} />
)

/** A switch without a row of its own: the `action` of a row that opens something else. */
export const Switch = ({ label, ...state }: OnOff & { label: string }) => (
  <label className={styles.alone}>
    <input {...switchInput(state)} aria-label={label} />
  </label>
)

/** One of several things to tick. */
export const CheckRow = ({ label, detail, ...state }: SettingRowProps) => (
  <ControlRow label={label} detail={detail} input={checkInput(state)} />
)

type Input = ComponentProps<'input'> & { 'data-testid'?: string }

const checkInput = ({ value, onChange, disabled, testId }: OnOff): Input => ({
  type: 'checkbox',
  checked: value,
  onChange: ({ target }) => onChange(target.checked),
  disabled,
  'data-testid': testId,
})

const switchInput = (state: OnOff): Input => ({
  ...checkInput(state),
  role: 'switch',
  className: styles.switch,
})

interface RadioOption<Value extends string> {
  value: Value
  label: ReactNode
  detail?: string
  disabled?: boolean
  /** Where the value says nothing to whoever writes a test. */
  testId?: string
}

interface RadioRowsProps<Value extends string> {
  /** What is chosen here, for screen readers. */
  label: string
  options: readonly RadioOption<Value>[]
  value: Value | null
  onChange: (value: Value) => void
  error?: string
  /** Each row without its own carries it with "-" and its value. */
  testId?: string
}

/** One choice of several that need a word of explanation. */
export function RadioRows<Value extends string>(props: RadioRowsProps<Value>) {
  const { label, options, value, onChange, error, testId } = props
  const group = useId()
  return (
    <div role="radiogroup" aria-label={label}>
      <RowGroup>
        {options.map(option => (
          <ControlRow
            key={option.value}
            label={option.label}
            detail={option.detail}
            input={{
              type: 'radio',
              name: group,
              checked: option.value === value,
              onChange: () => onChange(option.value),
              disabled: option.disabled,
              'data-testid': option.testId ?? (testId && `${testId}-${option.value}`),
            }}
          />
        ))}
      </RowGroup>
      {error && <Note tone="error">{error}</Note>}
    </div>
  )
}

/** The whole row answers a tap, not only the small control in it. */
function ControlRow({ label, detail, input }: { label: ReactNode; detail?: string; input: Input }) {
  const id = useId()
  const detailId = detail && `${id}-detail`
  return (
    <label className={styles.row} data-disabled={input.disabled}>
      <input {...input} aria-labelledby={id} aria-describedby={detailId} />
      <span>
        <span id={id}>{label}</span>
        {detail && (
          <span className={styles.detail} id={detailId}>
            {detail}
          </span>
        )}
      </span>
    </label>
  )
}
