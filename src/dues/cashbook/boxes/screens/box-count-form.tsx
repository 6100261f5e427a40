/*
 * Lets two people enter what a box held, either note by note or as one typed sum, and sends it as
 * one count. The sheets are kept apart from the other fields, and their sum decides which of the
 * two ways holds: as soon as it is above zero the typed total gives way. Saving first passes the
 * guard for incoming money, and the page closes once the count is recorded.
 */
import AddIcon from 'icon:add'
import RemoveIcon from 'icon:remove'
import { useState } from 'react'
import { guardMoneyInShift } from '../../../../cash/screens/money-in-guard'
import { IconButton } from '../../../../page/buttons/button'
import { useAction, useAnswer } from '../../../../page/door'
import { useTask } from '../../../../page/feedback'
import { RupiahAmountField } from '../../../../page/fields/amount-field'
import { useForm } from '../../../../page/fields/form'
import { SelectField } from '../../../../page/fields/select-field'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Note, Text } from '../../../../page/layout/text'
import { RowGroup } from '../../../../page/rows/row-group'
import { SectionHeader } from '../../../../page/rows/section-header'
import { useUnsaved } from '../../../../page/stack/layer-place'
import { type Close, push } from '../../../../page/stack/stack'
import { type BoxCode, boxes, denominations, m5Texts } from '../../../../shared/labels/cashbook'
import { formatRupiah } from '../../../../shared/money'
import styles from './box-count-form.module.css'

export const openBoxCountForm = () => push<void>(close => <BoxCountForm close={close} />)

/** Two people empty a box and count what it held. */
function BoxCountForm({ close }: { close: Close<void> }) {
  const funds = useAnswer('boxes', 'funds')
  const [requestKey] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  const [sheets, setSheets] = useState<Record<number, number>>({})
  // Without funds this is undefined, and saveBoxCount then looks for the first active one itself
  // and refuses when there is none.
  const initial = { kind: 'JUMAT' as BoxCode, total: 0, counter: '', witness: '', fund: funds[0]?.id }
  const { form, field } = useForm(initial, 'box')
  // Worked out anew at each render from the sheets, so it can't drift from the rows. A
  // denomination that was never touched counts as 0.
  const sheetSum = denominations.reduce((sum, value) => sum + value * (sheets[value] ?? 0), 0)
  const noteCounted = useUnsaved<number>()
  function count(value: number, step: number) {
    // Built on the latest state and not on that of this render, so that quick taps in a row all
    // count.
    setSheets(now => ({ ...now, [value]: (now[value] ?? 0) + step }))
    // The sheets aren't part of useForm's fields, so their change is reported separately, as the
    // sum before and after: a first note of 50,000 gives 0 and 50,000.
    noteCounted(sheetSum, sheetSum + value * step)
  }

  const record = useAction('boxes', 'count', {
    done: 'Kotak amal tercatat sebagai uang masuk',
    then: () => close(),
  })
  const save = useTask(async () => {
    // The form's kind and fund go out as box and fundId; what remains in pair is the counter and
    // the witness.
    const { kind: box, total, fund: fundId, ...pair } = form
    // A total typed before the sheets were counted stays in the form though its field is hidden.
    // Sent along, 140,000 beside sheets worth 150,000 would be refused, so it is left out.
    const typedTotal = sheetSum > 0 ? undefined : total
    // A refused guard leaves the form as it is, and the next try goes out with the same
    // requestKey.
    if (await guardMoneyInShift()) await record({ requestKey, box, sheets, typedTotal, fundId, ...pair })
  })
  return (
    <PageFrame
      title="Hitung kotak amal"
      bottom={
        <>
          <Text strong centered testId="box-sum">
            Jumlah: {formatRupiah(sheetSum || form.total)}
          </Text>
          <MainAction busy={save.busy} onClick={() => save()} testId="box-save">
            Simpan hitungan
          </MainAction>
        </>
      }
    >
      <SelectField
        {...field('kind')}
        label="Kotak"
        options={boxes.map(({ code, label }) => ({ value: code, label }))}
      />
      <SectionHeader title="Hitung per pecahan" />
      <RowGroup>
        {denominations.map(value => (
          <DenominationRow
            key={value}
            value={value}
            count={sheets[value] ?? 0}
            onStep={step => count(value, step)}
          />
        ))}
      </RowGroup>
      {sheetSum === 0 && <RupiahAmountField {...field('total')} label="Atau ketik jumlahnya (Rp)" />}
      <TextField {...field('counter')} label="Penghitung" capitalize="words" />
      <TextField {...field('witness')} label="Saksi" capitalize="words" />
      {funds.length > 1 && (
        <SelectField
          {...field('fund')}
          label="Masuk ke pos dana"
          options={funds.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
      <Note>{m5Texts.boxLocked}</Note>
    </PageFrame>
  )
}

interface DenominationRowProps {
  value: number
  count: number
  /**
   * Called with 1 or -1, to be added to the count; the sheets themselves are held by the form.
   */
  onStep: (step: number) => void
}

/**
 * One denomination with its buttons and, once there are sheets, their worth: 3 sheets of 50,000
 * show 150,000. The minus button is disabled at 0, which keeps the count from going below zero, a
 * number that checkBoxCount would refuse.
 */
const DenominationRow = ({ value, count, onStep }: DenominationRowProps) => (
  <fieldset className={styles.denomination} aria-label={formatRupiah(value)} data-testid={`denom-${value}`}>
    <div>
      <Text>{formatRupiah(value)}</Text>
      {count > 0 && <Note>= {formatRupiah(value * count)}</Note>}
    </div>
    <IconButton
      tinted
      icon={<RemoveIcon />}
      label="Kurangi"
      disabled={count === 0}
      onClick={() => onStep(-1)}
      testId={`denom-minus-${value}`}
    />
    <output>{count}</output>
    <IconButton
      tinted
      icon={<AddIcon />}
      label="Tambah"
      onClick={() => onStep(1)}
      testId={`denom-plus-${value}`}
    />
  </fieldset>
)
