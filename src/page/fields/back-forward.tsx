import CalendarIcon from 'icon:calendar_month'
import ChevronLeftIcon from 'icon:chevron_left'
import ChevronRightIcon from 'icon:chevron_right'
import { Button, IconButton } from '../buttons/button'
import styles from './steps.module.css'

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
    <div className={styles.backForward}>
      <IconButton
        icon={<ChevronLeftIcon />}
        tinted
        label={`${unit} sebelumnya`}
        onClick={() => onBack?.()}
        disabled={!onBack}
        testId={arrowTestIds[0]}
      />
      {onPick ? (
        <Button variant="text" onClick={onPick} icon={<CalendarIcon />} testId={testId}>
          <span aria-live="polite">{label}</span>
        </Button>
      ) : (
        <span aria-live="polite">{label}</span>
      )}
      <IconButton
        icon={<ChevronRightIcon />}
        tinted
        label={`${unit} berikutnya`}
        onClick={() => onForward?.()}
        disabled={!onForward}
        testId={arrowTestIds[1]}
      />
    </div>
  )
}
