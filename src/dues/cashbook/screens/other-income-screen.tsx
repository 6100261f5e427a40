import { useState } from 'react'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { MainAction } from '../../../page/bottom-areas'
import { useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { TextField } from '../../../page/fields/text-field'
import { PageFrame } from '../../../page/frame'
import type { Close } from '../../../page/stack'
import { billPaymentMethodLabel } from '../../../shared/labels/billing'
import { type IncomeKind, incomeKinds } from '../../../shared/labels/cashbook'
import { ChoiceSection, placeOptions } from './choice-section'

/** Money that came in without a bill: a donation, rent for the tent, bank interest. */
export function OtherIncomeScreen({ close }: { close: Close<void> }) {
  const { funds, incomeMethods } = useAnswer('cashbook', 'moneyForm')
  const [requestKey] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  const [kind, setKind] = useState<IncomeKind>('SUMBANGAN')
  const [amount, setAmount] = useState(0)
  const [note, setNote] = useState('')
  const [fundId, setFundId] = useState<string | null>(null)
  const [method, setMethod] = useState(incomeMethods[0])

  const record = useAction('cashbook', 'recordIncome', { done: 'Uang masuk tercatat', then: () => close() })
  const save = useTask(async () => {
    if (await guardMoneyInShift())
      await record({ requestKey, amount, fundId: fundId ?? '', kind, method, note })
  })
  return (
    <PageFrame
      title="Uang masuk lain"
      testId="income-form"
      bottom={
        <MainAction busy={save.busy} onClick={() => save()} data-testid="income-save">
          Simpan
        </MainAction>
      }
    >
      <ChoiceChipRow
        label="Jenis uang masuk"
        options={incomeKinds.map(({ code, label }) => ({ value: code, label }))}
        value={kind}
        onChange={setKind}
        testId="income-kind"
      />
      <RupiahAmountField label="Jumlah" value={amount} onChange={setAmount} testId="income-amount" />
      <TextField
        label="Catatan (boleh kosong)"
        hint="mis. Sewa tenda hajatan Pak Budi"
        value={note}
        onChange={setNote}
        maxLength={80}
        testId="income-note"
      />
      <ChoiceSection
        title="Masuk ke pos dana"
        options={placeOptions(funds)}
        value={fundId}
        onChange={setFundId}
        testId="income-fund"
      />
      <ChoiceSection
        title="Cara bayar"
        options={incomeMethods.map(value => ({ value, label: billPaymentMethodLabel(value) }))}
        value={method}
        onChange={setMethod}
        testId="income-method"
      />
    </PageFrame>
  )
}
