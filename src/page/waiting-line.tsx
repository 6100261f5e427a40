import Box from '@mui/material/Box'
import { keyframes } from '@mui/material/styles'

const pass = keyframes`to { transform: translateX(250%) }`

/**
 * Says at the upper edge that a page is on its way; not at all when it comes at once. It lies over everything, as a
 * second tap would open the page twice. Only the line's place is animated, which the browser does without the page's
 * help: the page has to draw what it waits for.
 */
export const WaitingLine = () => (
  <Box role="progressbar" aria-label="Memuat" sx={{ position: 'absolute', inset: 0, overflow: 'hidden' }}>
    <Box
      sx={{
        width: '40%',
        height: 3,
        bgcolor: 'primary.main',
        transform: 'translateX(-100%)',
        animation: `${pass} 1.2s 300ms ease-in-out infinite`,
      }}
    />
  </Box>
)
