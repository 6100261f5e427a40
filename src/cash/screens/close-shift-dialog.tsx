import { useState } from 'react'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction } from '../../page/door'
import { CountedAmountField } from '../../page/fields/amount-field'
import { TextField } from '../../page/fields/text-field'
import { Note, Text } from '../../page/layout/text'
import type { Close } from '../../page/stack/stack'
import { type BookSum, differenceOfCount, differenceWords, otherSumNote } from '../../shared/cash-count'
import { formatRupiah } from '../../shared/money'
import type { Shift } from '../shifts'

interface CloseShiftDialogProps {
  expectedCash: number
  sums: readonly BookSum[]
  close: Close<Shift>
}

/** A shift ends with its cash counted; what is missing or too much shows while the person types. */
export function CloseShiftDialog({ expectedCash, sums, close }: CloseShiftDialogProps) {
  const [counted, setCounted] = useState<number | null>(null)
  const [note, setNote] = useState('')
  const closeShift = useAction('cash', 'closeShift', { then: close })
  const difference = counted === null ? 0 : differenceOfCount(counted, sums)
  const otherSum = counted !== null && otherSumNote(counted, sums, expectedCash)
  return (
    <DialogFrame
      title="Tutup shift"
      confirmLabel="Tutup shift"
      confirmTestId="shift-close-ok"
      confirmDisabled={counted === null}
      onConfirm={() => closeShift(counted!, note)}
      onCancel={close}
      busy={closeShift.busy}
    >
      <Text strong>Uang di laci seharusnya: {formatRupiah(expectedCash)}</Text>
      <CountedAmountField
        label="Uang dihitung"
        value={counted}
        onChange={setCounted}
        autoFocus
        testId="shift-counted"
      />
      {counted !== null && <Difference amount={difference} />}
      {otherSum && <Note>{otherSum}</Note>}
      <TextField label="Catatan (opsional)" value={note} onChange={setNote} testId="shift-close-note" />
    </DialogFrame>
  )
}

const Difference = ({ amount }: { amount: number }) => (
  <Text tone={amount === 0 ? 'success' : 'error'} testId="shift-difference">
    {amount === 0 ? 'Pas, tidak ada selisih' : `Selisih ${differenceWords(amount)}`}
  </Text>
)
