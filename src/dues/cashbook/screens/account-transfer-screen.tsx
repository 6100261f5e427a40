/*
 * Shows the form that moves an amount from one cash account to another. State holds only what the
 * user picked or typed; the possible targets, the target in use and the source account are worked
 * out from it at each render. Saving hands the values to the `transfer` action, which is also
 * given the closing of the screen.
 */
import BankIcon from 'icon:account_balance'
import { useState } from 'react'
import { useAction, useAnswer } from '../../../page/door'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { showErrorSnackbar } from '../../../page/messages/messages'
import type { Close } from '../../../page/stack/stack'
import { newInvalidError } from '../../../shared/errors'
import { AccountShortage, ChoiceSection, choiceAmong, GivingPlace, placeOptions } from './choice-section'

/** Money that changes its place, as cash that is paid into the bank. */
export function AccountTransferScreen({ close }: { close: Close<void> }) {
  const { accounts } = useAnswer('cashbook', 'moneyForm')
  const [fromAccountId, setFrom] = useState<string | null>(null)
  const [chosenTo, setTo] = useState<string | null>(null)
  const [amount, setAmount] = useState(0)
  const [note, setNote] = useState('')
  const targets = placeOptions(accounts, fromAccountId)
  // The section below shows this value and `save` sends it, so the target that is marked is the
  // one that is used. `chosenTo` is only the last tap, made perhaps before the source was changed,
  // and must not be sent in its place.
  const toAccountId = choiceAmong(targets, chosenTo)
  const transfer = useAction('cashbook', 'transfer', { done: 'Uang dipindah', then: () => close() })
  const save = () => {
    // Only a missing account is stopped here. Amount and note go to the action as they stand, an
    // untouched amount as 0.
    if (!fromAccountId || !toAccountId)
      return showErrorSnackbar(newInvalidError('Pilih akun asal dan tujuan'))
    transfer({ fromAccountId, toAccountId, amount, note })
  }
  // Undefined until a source is picked, as no account has the id null. `AccountShortage` is drawn
  // in that case too.
  const source = accounts.find(({ id }) => id === fromAccountId)
  return (
    <PageFrame
      title="Pindah akun kas"
      testId="transfer-form"
      bottom={
        <>
          <AccountShortage account={source} amount={amount} />
          <MainAction icon={<BankIcon />} busy={transfer.busy} onClick={save} testId="transfer-save">
            Pindahkan
          </MainAction>
        </>
      }
    >
      <GivingPlace
        title="Dari"
        places={accounts}
        value={fromAccountId}
        onChange={setFrom}
        testId="transfer-from"
        balanceTestId="transfer-balance"
      />
      <ChoiceSection title="Ke" options={targets} value={toAccountId} onChange={setTo} testId="transfer-to" />
      <RupiahAmountField label="Jumlah" value={amount} onChange={setAmount} testId="transfer-amount" />
      <TextField
        label="Catatan (boleh kosong)"
        hint="mis. Setor tunai ke BRI"
        value={note}
        onChange={setNote}
        testId="transfer-note"
      />
    </PageFrame>
  )
}
