/*
 * Takes the counted cash, compares it with the booked sums on each render, and sends count, note
 * and cause to the `closeShift` action. The comparison comes from `readCount`, and
 * `CauseOfDifference` feeds the chosen cause back into it, so the figures shown fit that cause.
 */
import { useState } from 'react'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction } from '../../page/door'
import { CountedAmountField } from '../../page/fields/amount-field'
import { TextField } from '../../page/fields/text-field'
import { Text } from '../../page/layout/text'
import type { Close } from '../../page/stack/stack'
import {
  type BookedCash,
  type DifferenceCause,
  differenceWords,
  largestSum,
  readCount,
} from '../../shared/cash-count'
import { formatRupiah } from '../../shared/money'
import type { Shift } from '../shifts'
import { CauseOfDifference } from './difference-cause'

interface CloseShiftDialogProps {
  booked: BookedCash
  close: Close<Shift>
}

/** A shift ends with its cash counted; what is missing or too much shows while the person types. */
export function CloseShiftDialog({ booked, close }: CloseShiftDialogProps) {
  // Null means nothing was typed yet and keeps the confirm button disabled. 0 is a real count, of
  // an empty drawer, and may be confirmed.
  const [counted, setCounted] = useState<number | null>(null)
  const [cause, setCause] = useState<DifferenceCause>()
  const [note, setNote] = useState('')
  // Hands the shift that the action answers to whoever opened the dialog, who needs its status.
  const closeShift = useAction('cash', 'closeShift', { then: close })
  /** Another amount may lack something else. */
  function count(amount: number | null) {
    setCounted(amount)
    setCause(undefined)
  }
  // Without a count there is nothing to compare, so the expected sum falls back to `largestSum`
  // and the difference stays hidden.
  const reading = counted === null ? undefined : readCount(booked, counted, cause)
  return (
    <DialogFrame
      title="Tutup shift"
      confirmLabel="Tutup shift"
      confirmTestId="shift-close-ok"
      confirmDisabled={counted === null}
      onConfirm={() => closeShift(counted!, note, cause)}
      onCancel={close}
      busy={closeShift.busy}
    >
      <Text strong>Uang di laci seharusnya: {formatRupiah(reading?.sum ?? largestSum(booked))}</Text>
      <CountedAmountField
        label="Uang dihitung"
        value={counted}
        onChange={count}
        autoFocus
        testId="shift-counted"
      />
      {reading && (
        <>
          <Difference amount={reading.gap} />
          <CauseOfDifference reading={reading} onChange={setCause} />
        </>
      )}
      <TextField label="Catatan (opsional)" value={note} onChange={setNote} testId="shift-close-note" />
    </DialogFrame>
  )
}

/**
 * Only an exact match counts as right; too much is marked as an error just like too little.
 */
const Difference = ({ amount }: { amount: number }) => (
  <Text tone={amount === 0 ? 'success' : 'error'} testId="shift-difference">
    {amount === 0 ? 'Pas, tidak ada selisih' : `Selisih ${differenceWords(amount)}`}
  </Text>
)
