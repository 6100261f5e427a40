import { useChoice } from './choice'
import type { ChoiceOption } from './choice-chips'
import styles from './choices.module.css'

interface SegmentedChoiceProps<Value extends string> {
  /** Two or three; more belong into chips. */
  options: readonly ChoiceOption<Value>[]
  value: Value
  onChange: (value: Value) => void
  /** What is chosen here, for screen readers. */
  label: string
  disabled?: boolean
  /** Each segment carries it with "-" and its value. */
  testId?: string
}

export function SegmentedChoice<Value extends string>(props: SegmentedChoiceProps<Value>) {
  const { options, label, disabled, testId } = props
  const [chosen, choose] = useChoice(props.value, props.onChange)
  return (
    <div role="group" className={styles.segments} aria-label={label} data-testid={testId}>
      {options.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === chosen}
          onClick={() => value !== chosen && choose(value)}
          disabled={disabled}
          data-testid={testId && `${testId}-${value}`}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
