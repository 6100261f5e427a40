import ArrowDropDownIcon from '@mui/icons-material/ArrowDropDown'
import ChevronLeftIcon from '@mui/icons-material/ChevronLeft'
import ChevronRightIcon from '@mui/icons-material/ChevronRight'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { StepButton } from './step-button'

interface BackForwardProps {
  /** What is shown now, between the two arrows: "Maret 2024". */
  label: string
  /** What an arrow steps by: "Bulan" gives "Bulan sebelumnya". */
  unit: 'Bulan' | 'Tahun'
  /** Missing at the end of the range. */
  onBack?: () => void
  onForward?: () => void
  /** Makes the text a button that offers more than the next step. */
  onPick?: () => void
  testId?: string
}

export function BackForward({ label, unit, onBack, onForward, onPick, testId }: BackForwardProps) {
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
      <StepButton
        label={`${unit} sebelumnya`}
        onClick={() => onBack?.()}
        disabled={!onBack}
        testId={testId && `${testId}-back`}
      >
        <ChevronLeftIcon />
      </StepButton>
      {onPick ? (
        <Button
          onClick={onPick}
          endIcon={<ArrowDropDownIcon />}
          data-testid={testId}
          sx={{ flex: 1, typography: 'subtitle1' }}
        >
          <span aria-live="polite">{label}</span>
        </Button>
      ) : (
        <Typography variant="subtitle1" component="div" aria-live="polite" align="center" sx={{ flex: 1 }}>
          {label}
        </Typography>
      )}
      <StepButton
        label={`${unit} berikutnya`}
        onClick={() => onForward?.()}
        disabled={!onForward}
        testId={testId && `${testId}-forward`}
      >
        <ChevronRightIcon />
      </StepButton>
    </Box>
  )
}
