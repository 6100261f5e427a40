/*
 * Asks for what a box really held, why, and who counted it again, then sends that as a correction.
 * The officer types the full amount; the difference is worked out when it is saved. The dialog
 * closes once the correction is recorded.
 */
import { guardMoneyInShift } from '../../../../cash/screens/money-in-guard'
import { DialogFrame } from '../../../../page/dialogs/dialog-frame'
import { useAction } from '../../../../page/door'
import { useOneAtATime } from '../../../../page/feedback'
import { CountedAmountField } from '../../../../page/fields/amount-field'
import { useForm } from '../../../../page/fields/form'
import { TextField } from '../../../../page/fields/text-field'
import { Note } from '../../../../page/layout/text'
import type { Close } from '../../../../page/stack/stack'
import { m5Texts } from '../../../../shared/labels/cashbook'
import type { ListedBoxCount } from '../answers/box-list'
import type { BoxCorrectionInput } from '../box-counts'

export function BoxCorrectionDialog({ count, close }: { count: ListedBoxCount; close: Close<void> }) {
  const { id, amountIdr, correctedIdr, counterName, witnessName } = count
  // The names of the first pair are filled in, to be changed when others count again.
  const { form, field } = useForm<BoxCorrectionInput>(
    { amount: amountIdr, reason: '', counter: counterName, witness: witnessName },
    'box-correction',
  )
  const correct = useAction('boxes', 'correct', { done: 'Koreksi tercatat', then: () => close() })
  const save = useOneAtATime(async () => {
    // Compared with the sum as already corrected, since that is what the saved difference is taken
    // from. With 150,000 counted and 140,000 after a correction, typing 145,000 brings in 5,000.
    // An empty field counts as 0 here, and correctBoxCount then refuses it.
    const bringsMoney = (form.amount ?? 0) > correctedIdr
    // The guard for incoming money is skipped when the amount goes down, as that books an expense.
    // When the guard says no, nothing is sent and the dialog stays open.
    if (!bringsMoney || (await guardMoneyInShift())) await correct(id, form)
  })
  return (
    <DialogFrame
      title="Koreksi hitungan"
      confirmLabel="Simpan koreksi"
      confirmTestId="box-correction-ok"
      busy={correct.busy}
      onConfirm={save}
      onCancel={close}
    >
      <Note>{m5Texts.boxLocked}</Note>
      <CountedAmountField {...field('amount')} label="Jumlah yang benar (Rp)" />
      <TextField {...field('reason')} label="Alasan" />
      <TextField {...field('counter')} label="Penghitung" capitalize="words" />
      <TextField {...field('witness')} label="Saksi" capitalize="words" />
    </DialogFrame>
  )
}
