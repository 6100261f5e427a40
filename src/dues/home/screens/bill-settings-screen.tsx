/*
 * Shows the billing settings as one form and saves them together. The stored answer fills the form
 * and says whether the officer may change it; without that right the fields are disabled and the
 * save button is missing. Changes stay in the form until the button sends it whole.
 */
import { CashModePicker } from '../../../cash/screens/cash-mode-picker'
import { useAction, useAnswer } from '../../../page/door'
import { ChoiceChipRow, ManyChoiceChipRow } from '../../../page/fields/choice-chips'
import { SwitchRow } from '../../../page/fields/choice-rows'
import { useForm } from '../../../page/fields/form'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { SectionHeader } from '../../../page/rows/section-header'
import type { Close } from '../../../page/stack/stack'
import { greetings } from '../../../shared/labels/group'

/** Days after the due date. */
const reminderStepChoices = [3, 5, 7, 10, 15, 20, 30]
/**
 * The message in changeReminders has this number in its words, so the two must change together.
 */
const MOST_REMINDERS = 2

/** How the group's bills speak and remind, and how its cash is recorded. Most officers only read it. */
export function BillSettingsScreen({ close }: { close: Close<void> }) {
  const stored = useAnswer('home', 'billingSettings')
  const { form, change, field: ownField } = useForm(stored.form, 'bs')
  const save = useAction('home', 'saveBillingSettings', {
    done: 'Pengaturan tagihan disimpan',
    then: () => close(),
  })
  // Adds the lock to useForm's own field. The reminder chips go without it, as they hold text
  // where the form holds numbers, and set disabled themselves.
  const field = <Name extends keyof typeof form>(name: Name) => ({
    ...ownField(name),
    disabled: !stored.mayChange,
  })
  const changeReminders = (steps: string[]) => {
    // The second test lets a longer stored list shrink: from four steps to three is still above
    // two, but passes. A third step on top of two is refused, and the form keeps its two.
    if (steps.length > MOST_REMINDERS && steps.length > form.reminderSteps.length)
      showInfoSnackbar('Paling banyak 2 pengingat, supaya warga tidak merasa ditagih terus')
    else change({ reminderSteps: steps.map(Number) })
  }
  // The short name's field needs a businessName, which is missing for the group's arisan;
  // shortName is still sent with the form.
  return (
    <PageFrame
      title="Tagihan & pengingat"
      bottom={
        stored.mayChange && (
          <MainAction busy={save.busy} onClick={() => save(form)} testId="bs-save">
            Simpan
          </MainAction>
        )
      }
    >
      {stored.businessName && (
        <TextField
          {...field('shortName')}
          label="Nama singkat di WA"
          hint="mis. RT 05"
          help={`Kosong = ${stored.businessName}`}
          testId="bs-short"
        />
      )}
      <SectionHeader title="Salam pembuka WA" />
      <ChoiceChipRow
        {...field('greeting')}
        label="Salam pembuka WA"
        options={greetings.map(({ code, label }) => ({ value: code, label }))}
        testId="bs-greeting"
      />
      <SectionHeader title="Pengingat sesudah jatuh tempo" />
      <ManyChoiceChipRow
        label="Pengingat sesudah jatuh tempo"
        options={reminderStepChoices.map(days => ({ value: String(days), label: `H+${days}` }))}
        value={form.reminderSteps.map(String)}
        onChange={changeReminders}
        disabled={!stored.mayChange}
        testId="bs-step"
      />
      <Note>Dikirim satu per satu dari WA HP pengurus. Vivov sukarela tidak pernah diingatkan.</Note>
      <SwitchRow
        {...field('useCreditAuto')}
        label="Pakai saldo titipan otomatis"
        detail="Kelebihan bayar dipakai saat tagihan berikutnya terbit"
        testId="bs-saldo"
      />
      <SectionHeader title="Cara mencatat uang" />
      <CashModePicker {...field('cashMode')} testId="bs-cash" />
      <SwitchRow
        {...field('collectorQris')}
        label="Penagih boleh menerima QRIS"
        detail="Bawaan: penagih hanya menerima tunai"
        testId="bs-qris"
      />
    </PageFrame>
  )
}
