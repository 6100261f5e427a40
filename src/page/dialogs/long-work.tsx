import Dialog from '@mui/material/Dialog'
import LinearProgress from '@mui/material/LinearProgress'
import { keyframes } from '@mui/material/styles'
import Typography from '@mui/material/Typography'
import type { Progress } from '../../app/messages'
import { formatGroupedInt } from '../../shared/money'
import { tabularFigures } from '../theme'

const appear = keyframes`from { opacity: 0 }`

/** Shows how far long work has come. It can't be left: what runs is one transaction, done whole or not at all. */
export function LongWork({ progress }: { progress?: Progress }) {
  if (!progress) return null
  const { done, total } = progress
  return (
    <Dialog
      open
      aria-labelledby="long-work"
      transitionDuration={0}
      // Work that ends at once shows nothing.
      sx={{ animation: `${appear} 200ms 400ms backwards` }}
      slotProps={{ paper: { sx: { p: 3, gap: 2 } } }}
    >
      <Typography variant="h6" component="h2" id="long-work">
        Sedang dikerjakan…
      </Typography>
      <LinearProgress
        variant="determinate"
        value={total > 0 ? (done / total) * 100 : 0}
        aria-labelledby="long-work"
      />
      <Typography color="textSecondary" sx={tabularFigures}>
        {formatGroupedInt(done)} dari {formatGroupedInt(total)}. Biarkan aplikasi terbuka.
      </Typography>
    </Dialog>
  )
}
