/*
 * Asks from which month new prices go into the bills and sends off the answer. A first proposal is
 * worked out from the months that come with the fees, and the officer's pick then takes its place
 * in the state. Confirming applies the prices and closes; putting off changes no bill and only
 * tells what is still open.
 */
import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../../page/door'
import { MonthChips } from '../../../page/fields/dates/month-chips'
import { showInfoSnackbar } from '../../../page/messages/messages'
import type { Close } from '../../../page/stack/stack'
import { formatPeriodLabel, monthIndexOfKey, nextMonthKey } from '../../../shared/periods'

interface ApplyFeesDialogProps {
  /** None where several were added at once. */
  savedFeeId?: string
  close: Close<void>
}

/** Changed prices reach the members' bills only from a month that an officer chooses. */
export function ApplyFeesDialog({ savedFeeId, close }: ApplyFeesDialogProps) {
  const { fees, currentMonth, firstMonth } = useAnswer('members', 'fees')
  // Looked up on the first render only, so the sentence about the old price keeps its facts when
  // the fees are answered anew.
  const [saved] = useState(() => fees.find(({ id }) => id === savedFeeId))
  // The later of two months, since month keys sort as text in the order of time: April against a
  // fee that starts in June proposes June. A fee without a start leaves the other month.
  const proposed = [firstMonth ?? nextMonthKey(currentMonth), saved?.startsIn ?? ''].sort()[1]
  const [month, setMonth] = useState(proposed)
  const oldUntil = saved?.oldCycleUntil
  const apply = useAction('members', 'applyFees', {
    done: ({ members, firstMonth }) =>
      members > 0
        ? `Tarif baru berlaku mulai ${formatPeriodLabel(firstMonth)} untuk ${members} anggota`
        : 'Tidak ada tagihan yang berubah',
    then: () => close(),
  })
  const putOff = () => {
    close()
    showInfoSnackbar(
      'Tarif baru belum masuk tagihan. Ikut berlaku saat tarif lain diterapkan, atau buka lagi vivovnya dan tekan Simpan.',
    )
  }
  // At least four months are offered, and more where the proposal lies further off: from March to
  // a proposed August it is six. The old price is mentioned only for a month after the current one
  // and no later than `oldUntil`.
  return (
    <DialogFrame
      title="Terapkan mulai bulan"
      cancelLabel="Nanti"
      confirmLabel="Terapkan"
      confirmTestId="apply-ok"
      onConfirm={() => apply(month, savedFeeId)}
      onCancel={putOff}
      busy={apply.busy}
      testId="apply-dialog"
    >
      Tagihan semua anggota memakai tarif baru mulai bulan ini. Tagihan yang sudah terbit tidak berubah.
      {oldUntil &&
        month > currentMonth &&
        month <= oldUntil &&
        ` Tarif lama ${saved.label} berlaku sampai ${formatPeriodLabel(oldUntil)}.`}
      <MonthChips
        label="Mulai bulan"
        first={firstMonth ?? currentMonth}
        count={Math.max(4, monthIndexOfKey(proposed) - monthIndexOfKey(currentMonth) + 1)}
        value={month}
        onChange={setMonth}
        testId="apply-month"
      />
    </DialogFrame>
  )
}
