import LinearProgress from '@mui/material/LinearProgress'
import { keyframes } from '@mui/material/styles'

const appear = keyframes`to { opacity: 1 }`

/** Says at the upper edge that something is on its way; not at all when it comes at once. */
export function WaitingLine() {
  return (
    <LinearProgress
      aria-label="Memuat"
      sx={{
        position: 'absolute',
        inset: '0 0 auto',
        height: 3,
        borderRadius: 0,
        opacity: 0,
        animation: `${appear} 1ms 300ms forwards`,
      }}
    />
  )
}
