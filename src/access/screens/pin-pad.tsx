import BackspaceIcon from '@mui/icons-material/BackspaceOutlined'
import CheckIcon from '@mui/icons-material/Check'
import HourglassIcon from '@mui/icons-material/HourglassEmpty'
import { styled } from '@mui/material/styles'
import { type ReactNode, useState } from 'react'
import { keepInView } from '../../page/frame/bottom-areas'
import { outlineWithinFill, tapArea } from '../../page/theme-components'

const minLength = 4
const maxLength = 8

interface PinPadProps {
  /** The typed PIN is being checked. */
  busy: boolean
  onSubmit: (pin: string) => void
}

/** Keys for a PIN, large enough for a thumb. Every attempt, good or bad, leaves the pad empty. */
export function PinPad({ busy, onSubmit }: PinPadProps) {
  const [pin, setPin] = useState('')
  const type = (digit: string) => {
    if (!busy && pin.length < maxLength) setPin(pin + digit)
  }
  const submit = () => {
    if (busy || pin.length < minLength) return
    setPin('')
    onSubmit(pin)
  }
  const digit = (value: string) => (
    <Key key={value} type="button" onClick={() => type(value)} data-testid={`pin-${value}`}>
      {value}
    </Key>
  )
  return (
    <div {...keepInView}>
      <Dots role="img" aria-label={`PIN terisi ${pin.length} digit`}>
        {Array.from({ length: Math.max(pin.length, minLength) }, (_, place) => (
          <Dot key={place} data-typed={place < pin.length} />
        ))}
      </Dots>
      <Keys>
        {[...'123456789'].map(digit)}
        <SignKey label="Hapus" onClick={() => setPin(pin.slice(0, -1))} testId="pin-delete">
          <BackspaceIcon />
        </SignKey>
        {digit('0')}
        <SignKey label="OK" main onClick={submit} testId="pin-ok">
          {busy ? <HourglassIcon /> : <CheckIcon />}
        </SignKey>
      </Keys>
    </div>
  )
}

interface SignKeyProps {
  label: string
  /** The way on, once the PIN is typed. */
  main?: boolean
  onClick: () => void
  testId: string
  children: ReactNode
}

const SignKey = ({ label, main, onClick, testId, children }: SignKeyProps) => (
  <Key type="button" aria-label={label} data-main={main} onClick={onClick} data-testid={testId}>
    {children}
  </Key>
)

const Dots = styled('div')({ display: 'flex', justifyContent: 'center', marginBottom: 12 })

const Dot = styled('span')(({ theme }) => ({
  width: 16,
  height: 16,
  margin: 6,
  borderRadius: 8,
  border: `2px solid ${theme.vars!.palette.outline}`,
  '&[data-typed=true]': {
    borderColor: theme.vars!.palette.primary.main,
    backgroundColor: theme.vars!.palette.primary.main,
  },
}))

const Keys = styled('div')({ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)' })

/** Whoever places the pad says by `--key-height` how much room there is. */
const Key = styled('button')(({ theme }) => {
  const { palette } = theme.vars!
  return {
    ...tapArea,
    height: 'var(--key-height, 64px)',
    margin: 6,
    borderRadius: 20,
    border: `1px solid ${palette.divider}`,
    backgroundColor: palette.background.paper,
    fontFamily: theme.typography.fontFamily,
    fontSize: 26,
    fontWeight: 500,
    touchAction: 'manipulation', // two quick taps are two digits, not a zoom
    '&[data-main=true]': {
      borderColor: 'transparent',
      backgroundColor: palette.primary.main,
      color: palette.primary.contrastText,
      ...outlineWithinFill,
    },
  }
})
