/*
 * Edits a stored fee or sets up a new one. The form keeps the cycle and the month as strings,
 * because the chips work with string values; `formOf` turns a fee or template into that shape and
 * `submit` turns it back for the `saveFee` action. The constants below the component are read
 * while it renders, when the module has long been evaluated.
 */
import { type Answer, useAction, useAnswer } from '../../../page/door'
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { ChoiceChipRow } from '../../../page/fields/choice-chips'
import { SwitchRow } from '../../../page/fields/choice-rows'
import { useForm } from '../../../page/fields/form'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { SectionHeader } from '../../../page/rows/section-header'
import type { Close } from '../../../page/stack/stack'
import { monthNames } from '../../../shared/dates'
import { feeCycleLabel, feeCycles } from '../../../shared/fee-cycles'
import { formatPeriodLabel } from '../../../shared/periods'

interface FeeEditorScreenProps {
  /** None for a new fee. */
  feeId?: string
  /** With the id of the fee that was saved. */
  close: Close<string>
}

type FeeList = Answer<'members', 'fees'>

/** One fee: what it is for, what each class pays, and how often. */
export function FeeEditorScreen({ feeId, close }: FeeEditorScreenProps) {
  const { fees, classes, templates, memberWord } = useAnswer('members', 'fees')
  // Undefined for a new fee. The title, the starting values, the offer of templates and the
  // "Dipakai" switch depend on it.
  const fee = fees.find(({ id }) => id === feeId)
  const { form, change, field } = useForm(() => (fee ? formOf(fee) : newFee), 'ff')
  // `close` receives the action's result directly, so the id of the saved fee reaches whoever
  // opened the editor.
  const save = useAction('members', 'saveFee', { then: close })

  // Replaces the other fields outright but merges prices: typed prices {a: 5000, b: 3000} and a
  // template with {a: 10000} give {a: 10000, b: 3000}.
  const fillFromTemplate = (chosen: string) => {
    // The `!` holds because the chips are made from this same list of templates.
    const template = formOf(templates.find(({ code }) => code === chosen)!)
    // A template knows nothing of the classes that the group added.
    change({ ...template, prices: { ...form.prices, ...template.prices } })
  }
  // Prices are rebuilt from the current classes: with classes a and b and 10000 typed for a, {a:
  // 10000, b: 0} is sent. A price under an id that is not among the classes is dropped.
  const submit = () => {
    const { every, month, ...input } = form
    // The marker has to be caught before `Number`, which would make NaN of it. '7' becomes [7],
    // the marker an empty list.
    const months = month === ANY_MONTH ? [] : [Number(month)]
    // Also the prices that nobody typed, so that the fee says of every class what it pays.
    const prices = Object.fromEntries(classes.map(({ id }) => [id, form.prices[id] ?? 0]))
    // A yearly fee billed in month 7 goes out as everyMonths 12 and months [7]. Without `feeId`
    // there is no stored fee to name.
    save({ ...input, prices, everyMonths: Number(every), months }, feeId)
  }
  // The cycle chips set their own `onChange` after the spread, so it wins over the one from
  // `field`. Leaving '12' resets the month; otherwise the hidden choice would still be sent, and
  // `formOf` reads a fee with a month as yearly. The note on the starting month follows the
  // switches as they stand in the form, not as stored.
  return (
    <PageFrame
      title={fee?.label ?? 'Jenis vivov baru'}
      testId="fee-editor"
      bottom={
        <MainAction busy={save.busy} onClick={submit} testId="ff-save">
          Simpan
        </MainAction>
      }
    >
      {!fee && templates.length > 0 && (
        <>
          <SectionHeader title="Pilih dari templat" />
          <ChoiceChipRow
            label="Templat"
            options={templates.map(({ code, label }) => ({ value: code, label }))}
            value={null}
            onChange={fillFromTemplate}
            testId="fee-tpl"
          />
        </>
      )}
      <TextField {...field('label')} label="Nama vivov" hint="mis. Vivov keamanan" />
      <TextField
        {...field('purpose')}
        label="Untuk apa"
        hint="mis. Untuk gaji satpam dan lampu jalan"
        lines={1}
      />
      <SwitchRow
        {...field('mandatory')}
        label="Wajib"
        detail={
          form.mandatory
            ? `Ditagih tiap ${memberWord.toLowerCase()} dan diingatkan bila belum bayar.`
            : 'Sukarela: tidak ditagih, tidak masuk "Belum bayar".'
        }
      />

      <SectionHeader title="Tarif per golongan" />
      {fee?.startsIn && !fee.isPutOff && form.active && form.mandatory && (
        <Note>Tarif ini mulai {formatPeriodLabel(fee.startsIn)}.</Note>
      )}
      <Note>Kosong = golongan ini tidak membayar</Note>
      {classes.map(({ id, name }) => (
        <RupiahAmountField
          key={id}
          label={name}
          value={form.prices[id] ?? 0}
          onChange={price => change({ prices: { ...form.prices, [id]: price } })}
          testId={`ff-price-${name}`}
        />
      ))}

      <SectionHeader title="Siklus" />
      <ChoiceChipRow
        {...field('every')}
        label="Siklus"
        options={cycles}
        // Only a yearly fee has a month of its own.
        onChange={every => change(every === '12' ? { every } : { every, month: ANY_MONTH })}
      />
      {form.every === '12' && (
        <>
          <SectionHeader title="Ditagih bulan" />
          <ChoiceChipRow {...field('month')} label="Ditagih bulan" options={billedMonths} />
        </>
      )}
      {fee && <SwitchRow {...field('active')} label="Dipakai" />}
    </PageFrame>
  )
}

/** Of a yearly fee: the month with which its cycle began. */
const ANY_MONTH = 'first'

const cycles = feeCycles.map(months => ({
  value: String(months),
  label: feeCycleLabel({ every_months: months }),
}))

/**
 * Has to stay below ANY_MONTH, which is read as soon as the module loads. Index 0 becomes '1', so
 * months count from one.
 */
const billedMonths = [
  { value: ANY_MONTH, label: 'Bulan pertama' },
  ...monthNames.map((label, index) => ({ value: String(index + 1), label })),
]

/**
 * Also serves as the type of the form, which is why `prices` is cast: a bare {} would accept no
 * class ids.
 */
const newFee = {
  label: '',
  purpose: '',
  mandatory: true,
  prices: {} as Record<string, number>,
  every: '1',
  month: ANY_MONTH,
  active: true,
}

/** What is stored, or what a template offers, as it is typed. */
function formOf(source: FeeList['fees'][number] | FeeList['templates'][number]): typeof newFee {
  const { label, purpose, mandatory, prices, cycle } = source
  // The form has room for one month, so the first of the list is taken. No list, or an empty one,
  // leaves `month` undefined.
  const [month] = cycle.months ?? []
  // Months [7] give every '12' and month '7'. No months with every_months 3 give '3' and the
  // marker; with neither, the fee counts as monthly. Templates carry no `active` and start as in
  // use.
  return {
    label,
    purpose: purpose ?? '',
    mandatory,
    prices,
    every: month ? '12' : String(cycle.every_months ?? 1),
    month: month ? String(month) : ANY_MONTH,
    active: 'active' in source ? source.active : true,
  }
}
