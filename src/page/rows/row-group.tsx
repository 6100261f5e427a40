import { styled } from '@mui/material/styles'

/** One surface for rows that belong together, parted by thin lines. */
export const RowGroup = styled('div')(({ theme }) => ({
  '--row-inset': '16px', // rows that stand alone, as a switch among fields, keep to the column's edge
  overflow: 'clip', // hidden, it would still scroll sideways to a switch that takes the focus
  border: `1px solid ${theme.vars!.palette.divider}`,
  borderRadius: 16,
  backgroundColor: theme.vars!.palette.background.paper,
  '& > * + *': { borderTop: `1px solid ${theme.vars!.palette.divider}` },
}))
