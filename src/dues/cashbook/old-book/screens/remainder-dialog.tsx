/*
 * Puts a dialog on the page stack that asks for one amount and closes with it. The amount lives in
 * the dialog's own state until it is confirmed, so the caller gets nothing while it is still being
 * typed.
 */
import { useState } from 'react'
import { DialogFrame } from '../../../../page/dialogs/dialog-frame'
import { CountedAmountField } from '../../../../page/fields/amount-field'
import { type Close, push } from '../../../../page/stack/stack'

export const remainderTitle = 'Sisa uang menurut buku lama'

/** Asks what the old book ends with. */
export const askRemainder = (known?: number) =>
  push<number>(close => <RemainderDialog known={known} close={close} />)

function RemainderDialog({ known = null, close }: { known?: number | null; close: Close<number> }) {
  // Null means that no amount is entered yet and keeps `confirmDisabled` true, which `onConfirm`
  // relies on when it asserts a number. 0 is a full answer and can be confirmed.
  const [remainder, setRemainder] = useState(known)
  return (
    <DialogFrame
      title={remainderTitle}
      confirmLabel="Lanjut"
      confirmTestId="remainder-ok"
      confirmDisabled={remainder === null}
      onConfirm={() => close(remainder!)}
      onCancel={close}
      testId="old-book-remainder"
    >
      Berapa uang di baris terakhir buku lama, tunai dan bank dijumlahkan? Kalau habis atau minus, tulis 0.
      <CountedAmountField
        label="Sisa uang"
        value={remainder}
        onChange={setRemainder}
        autoFocus
        testId="remainder-amount"
      />
    </DialogFrame>
  )
}
