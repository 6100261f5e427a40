/*
 * Wraps a single icon in a tinted round button, whose label serves both as its name for screen
 * readers and as its tooltip; the tint goes while it is disabled.
 */
import IconButton from '@mui/material/IconButton'
import type { ReactNode } from 'react'

interface StepButtonProps {
  label: string
  onClick: () => void
  disabled?: boolean
  testId?: string
  children: ReactNode
}

/** One step less or more, back or forward. */
export function StepButton({ label, onClick, disabled, testId, children }: StepButtonProps) {
  return (
    <IconButton
      onClick={onClick}
      disabled={disabled}
      aria-label={label}
      title={label}
      data-testid={testId}
      color="primary"
      sx={{ bgcolor: 'secondary.container', '&.Mui-disabled': { bgcolor: 'transparent' } }}
    >
      {children}
    </IconButton>
  )
}
