import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useChoice } from './choice'
import type { ChoiceOption } from './choice-chips'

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
    <ToggleButtonGroup
      exclusive
      fullWidth
      value={chosen}
      onChange={(_, next: Value | null) => next !== null && choose(next)}
      disabled={disabled}
      aria-label={label}
      data-testid={testId}
    >
      {options.map(option => (
        <ToggleButton
          key={option.value}
          value={option.value}
          data-testid={testId && `${testId}-${option.value}`}
          sx={segment}
        >
          {option.label}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  )
}

const segment = {
  lineHeight: 1.25,
  color: 'text.primary',
  bgcolor: 'background.paper',
  borderColor: 'outline',
  '&&.Mui-selected, &&.Mui-selected:hover': { bgcolor: 'primary.main', color: 'primary.contrastText' },
} as const
