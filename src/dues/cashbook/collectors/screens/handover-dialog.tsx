/*
 * Takes the counted amount, an optional note and the cause of a difference, and hands the
 * collector's cash over to the treasurer. The reading and the difference are worked out again on
 * each render from the booked cash, the count and the cause, so they can't drift from what was
 * typed. A surplus larger than the recorded amount has to be confirmed first. The dialog closes
 * itself once the handover is done.
 */
import { useState } from 'react'
import { CauseOfDifference } from '../../../../cash/screens/difference-cause'
import { DialogFrame } from '../../../../page/dialogs/dialog-frame'
import { confirmDialog } from '../../../../page/dialogs/dialogs'
import { useAction } from '../../../../page/door'
import { CountedAmountField } from '../../../../page/fields/amount-field'
import { TextField } from '../../../../page/fields/text-field'
import { Text } from '../../../../page/layout/text'
import type { Close } from '../../../../page/stack/stack'
import { type DifferenceCause, readCount } from '../../../../shared/cash-count'
import { formatRupiah } from '../../../../shared/money'
import type { CollectorCash } from '../collector-cash'

interface HandoverDialogProps {
  cash: CollectorCash
  close: Close<void>
}

/** Collector and treasurer count the cash together. */
export function HandoverDialog({ cash: { amountIdr: recorded, booked }, close }: HandoverDialogProps) {
  // Null means that nothing has been counted yet and keeps the confirm button disabled; 0 is a
  // real count and may be handed over.
  const [counted, setCounted] = useState<number | null>(null)
  const [note, setNote] = useState('')
  const [cause, setCause] = useState<DifferenceCause>()
  /** Another amount may lack something else. */
  function count(amount: number | null) {
    setCounted(amount)
    setCause(undefined)
  }
  // The chosen cause goes into the reading too, so picking one may change the sum and the gap that
  // are shown.
  const reading = counted === null ? undefined : readCount(booked, counted, cause)
  // Below zero money is missing, above zero there is too much.
  const difference = reading?.gap ?? 0
  const handOver = useAction('cashbook', 'handOver', {
    done: 'Kas sudah disetor ke bendahara',
    then: () => close(),
  })
  // One zero too many would stand in the books as income, and a handover can't be taken back.
  async function confirmAndHandOver(amount: number) {
    const body = `${differenceText(difference)} dari yang tercatat. Selisihnya masuk ke buku kas dan tidak bisa dibatalkan.`
    // With 100,000 recorded, a surplus of 900,000 is asked about, one of 100,000 isn't. A shortage
    // is negative and goes through without the question. If the answer is no, nothing is sent and
    // the dialog stays open with its entries.
    if (difference <= recorded || (await confirmDialog(`Setor ${formatRupiah(amount)}?`, 'Setor', { body })))
      await handOver(amount, note, cause)
  }
  return (
    <DialogFrame
      title="Setor ke bendahara"
      confirmLabel="Setor"
      confirmTestId="handover-ok"
      confirmDisabled={counted === null}
      onConfirm={() => confirmAndHandOver(counted!)}
      onCancel={close}
      busy={handOver.busy}
      testId="handover-dialog"
    >
      <Text>Tercatat di Kas saya {formatRupiah(reading?.sum ?? recorded)}</Text>
      <CountedAmountField
        label="Uang yang dihitung"
        value={counted}
        onChange={count}
        autoFocus
        testId="handover-counted"
      />
      <Text tone={difference === 0 ? undefined : 'error'} strong testId="handover-diff">
        {counted === null ? 'Hitung uang di tangan lalu tulis jumlahnya.' : differenceText(difference)}
      </Text>
      {reading && <CauseOfDifference reading={reading} onChange={setCause} />}
      <TextField
        label="Catatan (boleh kosong)"
        value={note}
        onChange={setNote}
        maxLength={200}
        testId="handover-note"
      />
    </DialogFrame>
  )
}

/**
 * The sign is put into words, Kurang or Lebih, so the amount itself is written without a minus.
 */
function differenceText(difference: number): string {
  if (difference === 0) return 'Pas, tidak ada selisih.'
  return `${difference < 0 ? 'Kurang' : 'Lebih'} ${formatRupiah(Math.abs(difference))}`
}
