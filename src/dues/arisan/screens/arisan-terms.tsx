/*
 * Holds the terms that both set-up screens ask for: the form's state with its defaults, the input
 * fields, and the disclaimer with its hint. `useArisanTerms` creates the state, and its `field`
 * binds the inputs to it by name. The slots are left out of the form's type because each screen
 * gathers the participants in its own way, from an editor or from pasted text. The disclaimer
 * starts unticked, so a new form can't be saved right away.
 */
import { RupiahAmountField } from '../../../page/fields/amount-field'
import { CheckRow, RadioRows } from '../../../page/fields/choice-rows'
import { DateField } from '../../../page/fields/dates/date-field'
import { useForm } from '../../../page/fields/form'
import { SegmentedChoice } from '../../../page/fields/segmented-choice'
import { TextField } from '../../../page/fields/text-field'
import { Text } from '../../../page/layout/text'
import { SaveHint } from '../../../page/rows/notice-card'
import { SectionHeader } from '../../../page/rows/section-header'
import { arisanOrders, arisanSchedules, arisanTexts } from '../../../shared/labels/arisan'
import type { ArisanDraft } from '../create-arisan'

/** What the full form and the quick set-up both ask. */
export const useArisanTerms = (today: string, name = '') =>
  useForm<Omit<ArisanDraft, 'slots'>>(
    {
      name,
      amount: 100_000,
      cut: 0,
      every: 'MONTH',
      firstOn: today,
      order: 'KOCOK',
      lateRule: 'POTONG',
      disclaimerAccepted: false,
    },
    'arisan',
  )

type Fields = Pick<ReturnType<typeof useArisanTerms>, 'field'>

/**
 * Renames `code` to `value` and keeps the other words: `{ code: 'MONTH', label }` becomes `{
 * value: 'MONTH', label }`. The type parameter keeps the codes as literals, where plain `string`
 * would lose the check against the field.
 */
export const asOptions = <Code extends string>(
  choices: readonly { code: Code; label: string; detail?: string }[],
) => choices.map(({ code, ...words }) => ({ value: code, ...words }))

export const ArisanTermsFields = ({ field, generalFundName }: Fields & { generalFundName?: string }) => (
  <>
    <TextField {...field('name')} label="Nama arisan" hint="mis. Arisan Ibu-Ibu Blok C" capitalize="words" />
    <RupiahAmountField {...field('amount')} label="Setoran per bagian" />
    <RupiahAmountField
      {...field('cut')}
      label="Potongan konsumsi per putaran"
      help={`Diambil dari dana tiap putaran dan masuk ke ${generalFundName}`}
    />
    <SegmentedChoice {...field('every')} label="Jadwal" options={asOptions(arisanSchedules)} />
    <DateField
      {...field('firstOn')}
      label="Pertemuan pertama"
      help="Sudah berjalan? Isi tanggal pertemuan pertama yang dulu, lalu catat putaran yang sudah lewat satu per satu. Catat konsumsi tiap putaran sebelum dananya diserahkan."
    />
    <SectionHeader title="Giliran" />
    <RadioRows {...field('order')} label="Giliran" options={asOptions(arisanOrders)} />
  </>
)

/**
 * Apart from the other fields, so that each screen can put the participants between them. The tick
 * sets `disclaimerAccepted`, which both screens read for their button and their hint.
 */
export const DisclaimerRow = ({ field }: Fields) => (
  <>
    <Text>{arisanTexts.cannotChange}</Text>
    <CheckRow {...field('disclaimerAccepted')} label={arisanTexts.disclaimer} />
  </>
)

/** Stands above the button, as the statement is the last thing on a long page. */
export const DisclaimerHint = () => (
  <SaveHint tone="info">Centang dulu pernyataan tentang uang arisan.</SaveHint>
)
