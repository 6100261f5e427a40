/*
 * Asks for an amount and a reason, then sends them with the direction to the `recordMovement`
 * action. The same form serves both directions: `type` picks the title and the hint, and goes
 * along unchanged when saving.
 */
import { useState } from 'react'
import { DialogFrame } from '../../page/dialogs/dialog-frame'
import { useAction } from '../../page/door'
import { RupiahAmountField } from '../../page/fields/amount-field'
import { TextField } from '../../page/fields/text-field'
import type { Close } from '../../page/stack/stack'
import { AppIdentity } from '../../shared/identity'
import type { CashDirection } from '../accounts'

interface CashMovementDialogProps {
  type: CashDirection
  close: Close<void>
}

/** Cash put into the drawer, or taken out of it, beside what people pay. */
export function CashMovementDialog({ type, close }: CashMovementDialogProps) {
  // Starts at 0, and the form checks neither field itself. `recordCashMovement` refuses an amount
  // below 1 and a reason that is blank after trimming.
  const [amount, setAmount] = useState(0)
  const [reason, setReason] = useState('')
  // Closes once the action is done. The arrow drops the action's answer, as this dialog closes
  // without a value.
  const save = useAction('cash', 'recordMovement', { then: () => close() })
  const { title, hint } =
    type === 'IN'
      ? { title: 'Kas masuk', hint: 'mis. tambah uang kecil' }
      : { title: 'Kas keluar', hint: AppIdentity.current.expenseHint }
  return (
    <DialogFrame
      title={title}
      confirmLabel="Simpan"
      confirmTestId="cash-movement-save"
      onConfirm={() => save({ type, amount, reason })}
      onCancel={close}
      busy={save.busy}
    >
      <RupiahAmountField
        label="Nominal"
        value={amount}
        onChange={setAmount}
        autoFocus
        testId="cash-movement-amount"
      />
      <TextField
        label="Keterangan"
        hint={hint}
        value={reason}
        onChange={setReason}
        testId="cash-movement-reason"
      />
    </DialogFrame>
  )
}
