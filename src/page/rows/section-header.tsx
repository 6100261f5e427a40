import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'

interface SectionHeaderProps {
  title: string
  /** A button or a figure at the right. */
  trailing?: ReactNode
}

export function SectionHeader({ title, trailing }: SectionHeaderProps) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1.5, mb: -0.5 }}>
      <Typography variant="subtitle1" component="h2" color="primary" sx={{ flex: 1 }}>
        {title}
      </Typography>
      {trailing}
    </Box>
  )
}
