import Box from '@mui/material/Box'
import type { ReactNode } from 'react'

/** Stands at the top in the middle and never grows wider than is good to read. */
export function MaxWidthBody({ maxWidth, children }: { maxWidth: number; children: ReactNode }) {
  return <Box sx={{ width: '100%', maxWidth, mx: 'auto' }}>{children}</Box>
}
