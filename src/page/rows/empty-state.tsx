import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { ReactElement, ReactNode } from 'react'

/** The text in a list that has no rows. */
export function EmptyStateText({ text, testId }: { text: string; testId?: string }) {
  return (
    <Typography color="textSecondary" align="center" sx={{ p: 3 }} data-testid={testId}>
      {text}
    </Typography>
  )
}

interface EmptyStateProps {
  icon: ReactElement
  text: string
  /** The next step, as a button. */
  children?: ReactNode
  testId?: string
}

/** A page that has nothing to show yet says what to do about it. */
export function EmptyState({ icon, text, children, testId }: EmptyStateProps) {
  return (
    <Box
      data-testid={testId}
      sx={{ display: 'flex', flexDirection: 'column', alignItems: 'center', gap: 2, px: 3, py: 4 }}
    >
      <Box
        sx={{
          display: 'flex',
          p: 2.5,
          borderRadius: '50%',
          bgcolor: 'secondary.container',
          color: 'secondary.onContainer',
          '& > *': { fontSize: 48 },
        }}
      >
        {icon}
      </Box>
      <Typography color="textSecondary" align="center" sx={{ maxWidth: 360 }}>
        {text}
      </Typography>
      {children}
    </Box>
  )
}
