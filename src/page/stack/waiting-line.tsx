import Box from '@mui/material/Box'
import { keyframes } from '@mui/material/styles'

const pass = keyframes`from { transform: translateX(-100%) } to { transform: translateX(250%) }`

/**
 * Says at the upper edge that a page is on its way. Only the line's place is animated, which the browser does without
 * the page's help: the page has to draw what it waits for.
 */
export const WaitingLine = () => (
  <Box
    role="progressbar"
    aria-label="Memuat"
    sx={{ position: 'absolute', inset: '0 0 auto', height: 3, overflow: 'hidden' }}
  >
    <Box
      sx={{
        width: '40%',
        height: '100%',
        bgcolor: 'primary.main',
        animation: `${pass} 1.2s ease-in-out infinite`,
      }}
    />
  </Box>
)
