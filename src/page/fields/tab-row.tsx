import { useChoice } from './choice'
import type { ChoiceOption } from './choice-chips'
import styles from './choices.module.css'

interface TabRowProps<Value extends string> {
  options: readonly ChoiceOption<Value>[]
  value: Value
  onChange: (value: Value) => void
  /** Each tab carries it with "-" and its value. */
  testId?: string
}

/** The parts of one page, of which it shows one at a time. It stands in the page's `top`. */
export function TabRow<Value extends string>({ options, testId, ...choice }: TabRowProps<Value>) {
  const [chosen, choose] = useChoice(choice.value, choice.onChange)
  return (
    <div role="tablist" className={styles.tabs} data-testid={testId}>
      {options.map(({ value, label }) => (
        <button
          key={value}
          type="button"
          role="tab"
          aria-selected={value === chosen}
          onClick={() => choose(value)}
          data-testid={testId && `${testId}-${value}`}
        >
          {label}
        </button>
      ))}
    </div>
  )
}
