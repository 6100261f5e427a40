import Checkbox from '@mui/material/Checkbox'
import FormHelperText from '@mui/material/FormHelperText'
import Radio from '@mui/material/Radio'
import Switch from '@mui/material/Switch'
import { styled } from '@mui/material/styles'
import { type ReactNode, useId } from 'react'
import { RowGroup } from '../rows/row-group'

interface SettingRowProps {
  label: ReactNode
  /** What the choice does, in a quieter line below. */
  detail?: string
  value: boolean
  onChange: (value: boolean) => void
  disabled?: boolean
  testId?: string
}

/** On or off, at once or with the form. */
export function SwitchRow({ label, detail, value, onChange, disabled, testId }: SettingRowProps) {
  return (
    <ControlRow label={label} detail={detail} disabled={disabled}>
      {names => (
        <Switch
          checked={value}
          onChange={(_, checked) => onChange(checked)}
          disabled={disabled}
          slotProps={{ input: { ...names, ...testIdOf(testId) } }}
          sx={{ order: 1, mr: 0 }}
        />
      )}
    </ControlRow>
  )
}

/** One of several things to tick. */
export function CheckRow({ label, detail, value, onChange, disabled, testId }: SettingRowProps) {
  return (
    <ControlRow label={label} detail={detail} disabled={disabled}>
      {names => (
        <Checkbox
          checked={value}
          onChange={(_, checked) => onChange(checked)}
          disabled={disabled}
          slotProps={{ input: { ...names, ...testIdOf(testId) } }}
          sx={{ ml: -1.5 }}
        />
      )}
    </ControlRow>
  )
}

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
          <ControlRow key={option.value} {...option}>
            {names => (
              <Radio
                name={group}
                checked={option.value === value}
                onChange={() => onChange(option.value)}
                disabled={option.disabled}
                slotProps={{
                  input: { ...names, ...testIdOf(option.testId ?? (testId && `${testId}-${option.value}`)) },
                }}
                sx={{ ml: -1.5 }}
              />
            )}
          </ControlRow>
        ))}
      </RowGroup>
      {error && <FormHelperText error>{error}</FormHelperText>}
    </div>
  )
}

interface ControlRowProps {
  label: ReactNode
  detail?: string
  disabled?: boolean
  children: (names: { 'aria-labelledby': string; 'aria-describedby'?: string }) => ReactNode
}

/** The whole row answers a tap, not only the small control in it. */
function ControlRow({ label, detail, disabled, children }: ControlRowProps) {
  const id = useId()
  const detailId = detail && `${id}-detail`
  return (
    <Row data-disabled={disabled || undefined}>
      {children({ 'aria-labelledby': id, 'aria-describedby': detailId })}
      <Texts>
        <span id={id}>{label}</span>
        {detail && <Detail id={detailId}>{detail}</Detail>}
      </Texts>
    </Row>
  )
}

/** Spread into the input, whose type knows no such attribute. */
const testIdOf = (testId?: string): object => ({ 'data-testid': testId })

const Row = styled('label')(({ theme }) => ({
  display: 'flex',
  alignItems: 'center',
  minHeight: 56,
  padding: '6px var(--row-inset, 0px)',
  cursor: 'pointer',
  '&[data-disabled]': { cursor: 'default', color: theme.vars!.palette.text.disabled },
}))

const Texts = styled('span')(({ theme }) => ({
  ...theme.typography.body1,
  flex: 1,
  minWidth: 0,
  overflowWrap: 'break-word',
}))

const Detail = styled('span')(({ theme }) => ({
  ...theme.typography.body2,
  display: 'block',
  color: theme.vars!.palette.text.secondary,
  '[data-disabled] &': { color: 'inherit' },
}))
