import ButtonBase from '@mui/material/ButtonBase'
import { styled } from '@mui/material/styles'
import type { ReactElement } from 'react'
import { FieldFrame, type FieldTexts } from './field-frame'

export interface PickedFieldProps extends FieldTexts {
  /** Stands in the field while nothing is chosen. */
  hint?: string
  disabled?: boolean
  testId?: string
}

interface FieldButtonProps extends PickedFieldProps {
  /** What is chosen, as people read it. */
  text?: string
  icon: ReactElement
  onClick: () => void
}

/** A field that is not typed into: a tap opens what it offers. */
export function FieldButton({ text, hint, icon, onClick, disabled, testId, ...texts }: FieldButtonProps) {
  return (
    <FieldFrame {...texts} disabled={disabled}>
      {ids => (
        <Frame
          id={ids.field}
          onClick={onClick}
          disabled={disabled}
          aria-haspopup="dialog"
          aria-labelledby={`${ids.label} ${ids.field}-text`}
          aria-describedby={ids.note}
          data-invalid={Boolean(texts.error)}
          data-testid={testId}
        >
          <Text id={`${ids.field}-text`} data-empty={!text}>
            {text || hint}
          </Text>
          {icon}
        </Frame>
      )}
    </FieldFrame>
  )
}

const Frame = styled(ButtonBase)(({ theme }) => {
  const { palette } = theme.vars!
  return {
    display: 'flex',
    gap: 8,
    minHeight: 56,
    padding: '8px 14px',
    border: `1px solid ${palette.outline}`,
    borderRadius: theme.shape.borderRadius,
    backgroundColor: palette.background.paper,
    textAlign: 'start',
    '&:hover': { borderColor: palette.text.primary },
    '&.Mui-focusVisible': {
      borderColor: palette.primary.main,
      boxShadow: `inset 0 0 0 1px ${palette.primary.main}`,
    },
    '&[data-invalid=true]': { borderColor: palette.error.main },
    '&.Mui-disabled': { color: palette.text.disabled, borderColor: palette.action.disabled },
    '& > .MuiSvgIcon-root': { color: palette.action.active },
  }
})

const Text = styled('span')(({ theme }) => ({
  ...theme.typography.body1,
  flex: 1,
  minWidth: 0,
  overflowWrap: 'break-word',
  '&[data-empty=true]': { opacity: 0.42 }, // as a hint in the fields beside it
}))
