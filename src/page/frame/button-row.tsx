import { styled } from '@mui/material/styles'

/** Buttons of one weight beside each other; below one another where a narrow phone or large letters need the room. */
export const ButtonRow = styled('div')({
  display: 'flex',
  flexWrap: 'wrap',
  gap: 8,
  '&& > *': { flex: '1 1 40%', minWidth: 'fit-content', paddingInline: 8 },
  '& .MuiButton-startIcon': { marginInline: '0 4px' },
})
