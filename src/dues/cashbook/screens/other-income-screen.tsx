/*
 * Records money that came in without a bill, into a chosen fund and by a chosen way of paying. The
 * form state holds what is typed, and saving passes the shift guard before the action is called.
 * One request key made when the screen opens goes along with each try, and success closes the
 * screen.
 */
import { useState } from 'react'
import { guardMoneyInShift } from '../../../cash/screens/money-in-guard'
import { useAction, useAnswer } from '../../../page/door'
import { useTask } from '../../../page/feedback'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { useForm } from '../../../page/fields/form'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import type { Close } from '../../../page/stack/stack'
import { billPaymentMethodLabel } from '../../../shared/labels/billing'
import { type IncomeKind, incomeKinds, wrongIncomeNote } from '../../../shared/labels/cashbook'
import { ChoiceSection, placeOptions } from './choice-section'

/** Money that came in without a bill: a donation, rent for the tent, bank interest. */
export function OtherIncomeScreen({ close }: { close: Close<void> }) {
  const { funds, incomeMethods, canSeeSales } = useAnswer('cashbook', 'moneyForm')
  // Passing a function to `useState` makes the key at the first render only. Opening the screen
  // again gives a new key, so a second donation of the same amount is a record of its own.
  const [requestKey] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  // Kind and method start with a value, so they need no tap; the fund starts empty and has to be
  // picked.
  const initial = {
    kind: 'SUMBANGAN' as IncomeKind,
    amount: 0,
    note: '',
    fund: null as string | null,
    method: incomeMethods[0],
  }
  const { form, field } = useForm(initial, 'income')

  const record = useAction('cashbook', 'recordIncome', { done: 'Uang masuk tercatat', then: () => close() })
  const save = useTask(async () => {
    // The fund is split off because the action expects it as `fundId`; the other fields go on
    // under their own names.
    const { fund, ...income } = form
    // The guard comes before the recording. When it says no, nothing is sent and the form stays
    // open as typed.
    if (await guardMoneyInShift()) await record({ ...income, requestKey, fundId: fund ?? '' })
  })
  return (
    <PageFrame
      title="Uang masuk lain"
      testId="income-form"
      bottom={
        <MainAction busy={save.busy} onClick={() => save()} testId="income-save">
          Simpan
        </MainAction>
      }
    >
      <ChoiceChipRow
        {...field('kind')}
        label="Jenis uang masuk"
        options={incomeKinds.map(({ code, label }) => ({ value: code, label }))}
      />
      <RupiahAmountField {...field('amount')} label="Jumlah" />
      <TextField
        {...field('note')}
        label="Catatan (boleh kosong)"
        hint="mis. Sewa tenda hajatan Pak Budi"
        maxLength={80}
      />
      <ChoiceSection {...field('fund')} title="Masuk ke pos dana" options={placeOptions(funds)} />
      <ChoiceSection
        {...field('method')}
        title="Cara bayar"
        options={incomeMethods.map(value => ({ value, label: billPaymentMethodLabel(value) }))}
      />
      {canSeeSales && <Note>{wrongIncomeNote}</Note>}
    </PageFrame>
  )
}
