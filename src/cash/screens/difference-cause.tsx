/*
 * Turns a reading of the count into advice and, where several causes are possible, a choice among
 * them. It keeps no state: a choice goes up through `onChange` and returns in the next `reading`.
 */
import { RadioRows } from '../../page/fields/choice-rows'
import { Stack } from '../../page/layout/stacks'
import { Note, Text } from '../../page/layout/text'
import type { CountReading, DifferenceCause } from '../../shared/cash-count'

interface CauseOfDifferenceProps {
  reading: CountReading
  onChange: (cause: DifferenceCause) => void
}

/** Says what to do about a difference, and asks why a count differs from the books, where they can't know it. */
export const CauseOfDifference = ({ reading, onChange }: CauseOfDifferenceProps) => {
  // With one option or none there is nothing to ask, so the choice appears from two on. Notes show
  // for all the options that have one, before a cause is picked.
  const { advice, options, cause, notBooked } = reading
  return (
    <>
      {advice && <Note testId="difference-advice">{advice}</Note>}
      {options.length > 1 && (
        <Stack gap="small">
          <Text>Pilih sebabnya:</Text>
          <RadioRows
            label="Sebab selisih"
            options={options.map(({ cause: value, label }) => ({ value, label }))}
            value={cause ?? null}
            onChange={onChange}
            testId="difference-cause"
          />
          {options.map(({ label, note }) => note && <Note key={label}>{note}</Note>)}
        </Stack>
      )}
      {notBooked && <Note testId="difference-not-booked">{notBooked}</Note>}
    </>
  )
}
