import AddIcon from '@mui/icons-material/Add'
import RemoveIcon from '@mui/icons-material/Remove'
import { styled } from '@mui/material/styles'
import { useId } from 'react'
import { StepButton } from './step-button'

interface StepperProps {
  label: string
  value: number
  onChange: (value: number) => void
  min?: number
  max?: number
  step?: number
  /** How the number reads; plain digits otherwise. */
  format?: (value: number) => string
  disabled?: boolean
  /** The buttons carry it with "-minus" and "-plus". */
  testId?: string
}

/** For small numbers that are quicker tapped than typed. */
export function Stepper({ label, value, onChange, min = 0, max, step = 1, ...more }: StepperProps) {
  const { format = String, disabled, testId } = more
  const id = useId()
  const stepTo = (next: number) => onChange(Math.min(Math.max(next, min), max ?? next))
  return (
    <Row role="group" aria-labelledby={id}>
      <Label id={id}>{label}</Label>
      <StepButton
        label="Kurangi"
        onClick={() => stepTo(value - step)}
        disabled={disabled || value <= min}
        testId={testId && `${testId}-minus`}
      >
        <RemoveIcon />
      </StepButton>
      <Value data-testid={testId}>{format(value)}</Value>
      <StepButton
        label="Tambah"
        onClick={() => stepTo(value + step)}
        disabled={disabled || (max !== undefined && value >= max)}
        testId={testId && `${testId}-plus`}
      >
        <AddIcon />
      </StepButton>
    </Row>
  )
}

const Row = styled('div')({
  display: 'flex',
  alignItems: 'center',
  minHeight: 56,
  padding: '4px var(--row-inset, 0px)',
})

const Label = styled('span')(({ theme }) => ({ ...theme.typography.body1, flex: 1, minWidth: 0 }))

/** An `output` is read aloud when it changes. */
const Value = styled('output')(({ theme }) => ({
  ...theme.typography.subtitle1,
  minWidth: 48,
  padding: '0 4px',
  textAlign: 'center',
  fontVariantNumeric: 'tabular-nums',
}))
