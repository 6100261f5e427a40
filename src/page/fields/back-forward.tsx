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
  /** Where the arrows have keys of their own; otherwise they carry `testId` with "-back" and "-forward". */
  arrowTestIds?: readonly [back: string, forward: string]
}

export function BackForward(props: BackForwardProps) {
  const { label, unit, onBack, onForward, onPick, testId } = props
  const { arrowTestIds = testId ? [`${testId}-back`, `${testId}-forward`] : [] } = props
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
      <StepButton
        label={`${unit} sebelumnya`}
        onClick={() => onBack?.()}
        disabled={!onBack}
        testId={arrowTestIds[0]}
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
        testId={arrowTestIds[1]}
      >
        <ChevronRightIcon />
      </StepButton>
    </Box>
  )
}
