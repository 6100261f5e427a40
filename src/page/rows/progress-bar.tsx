import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { useId } from 'react'

interface ProgressBarProps {
  /** Parts and whole, such as houses that paid and all houses. Without a whole, the bar only says that work goes on. */
  done: number
  total?: number
  /** The line below the bar: "34 dari 40 rumah lunas". */
  label: string
  testId?: string
}

export function ProgressBar({ done, total, label, testId }: ProgressBarProps) {
  const id = useId()
  const percent = total ? Math.min((done / total) * 100, 100) : 0
  return (
    <div data-testid={testId}>
      <LinearProgress
        variant={total === undefined ? 'indeterminate' : 'determinate'}
        value={percent}
        aria-labelledby={id}
      />
      <Typography id={id} variant="body2" color="textSecondary" sx={{ mt: 0.75 }}>
        {label}
      </Typography>
    </div>
  )
}
