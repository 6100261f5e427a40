/*
 * Collects what a new campaign needs in one form and saves it. The kind decides whether prices per
 * class or a single minimum is asked for, and the mode decides whether blocks or classes are
 * chosen. All fields live together in one form state, and `draftOf` picks out those that fit the
 * current choices when the officer saves. After saving, the new campaign's page takes the place of
 * the form.
 */
import { type Answer, useAction, useAnswer } from '../../../../page/door'
import { RupiahAmountField } from '../../../../page/fields/amount-field'
import { ManyChoiceChipRow } from '../../../../page/fields/choice-chips'
import { DateField } from '../../../../page/fields/dates/date-field'
import { useForm } from '../../../../page/fields/form'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import { Note } from '../../../../page/layout/text'
import { replace } from '../../../../page/stack/stack'
import { addDaysToKey } from '../../../../shared/dates'
import { campaignTemplates } from '../../../../shared/labels/community'
import { ChoiceSection } from '../../../cashbook/screens/choice-section'
import type { CampaignTarget } from '../campaigns'
import type { CampaignDraft } from '../create-campaign'
import { CampaignDetailScreen } from './campaign-detail-screen'

/**
 * The stored target may lack a mode, but the form always has one chosen, so the empty case is
 * taken out of the type.
 */
type Mode = NonNullable<CampaignTarget['mode']>

/**
 * The casts widen the starting values: without them `kind` could be typed too loosely or too
 * narrowly for the draft, and the empty lists would not say what they hold. Amounts start at 0,
 * which the labels offer as "may be empty", and `due` is null until a day is picked.
 */
const blank = {
  name: '',
  purpose: '',
  kind: 'SUKARELA' as 'SUKARELA' | 'WAJIB',
  prices: {} as Record<string, number>,
  min: 0,
  target: 0,
  mode: 'SEMUA' as Mode,
  blocks: [] as string[],
  classes: [] as string[],
  due: null as string | null,
}

/**
 * `as const` keeps the values as the two exact words that `kind` accepts, instead of plain
 * strings.
 */
const kinds = [
  { value: 'SUKARELA', label: 'Sukarela (seikhlasnya)' },
  { value: 'WAJIB', label: 'Wajib (ditagih)' },
] as const

/** What was typed for the other choice stays in the form, and out of the campaign. */
function draftOf(form: typeof blank, classes: Answer<'campaigns', 'form'>['classes']): CampaignDraft {
  const { name, purpose, mode } = form
  // This one flag decides between `classPrices` and `minIdr`, so a draft never carries both.
  const mandatory = form.kind === 'WAJIB'
  // Prices are read by going through the classes, so each class gets one: with classes a and b and
  // only a priced at 50000, the draft holds 50000 for a and 0 for b, which means not billed.
  // Likewise blocks go along only in mode BLOK and classes only in GOLONGAN; in SEMUA neither
  // does, even if some were ticked earlier.
  return {
    name,
    purpose,
    mandatory,
    ...(mandatory
      ? { classPrices: Object.fromEntries(classes.map(({ id }) => [id, form.prices[id] ?? 0])) }
      : { minIdr: form.min }),
    targetIdr: form.target,
    target: {
      mode,
      ...(mode === 'BLOK' && { blocks: form.blocks }),
      ...(mode === 'GOLONGAN' && { classes: form.classes }),
    },
    dueOn: form.due,
  }
}

export function CampaignEditor() {
  // `today` comes with the answer and sets the limits of the date field: it opens at 14 days ahead
  // and allows up to 400. Without blocks the choice BLOK is not offered at all.
  const { isHouses, classes, blocks, today } = useAnswer('campaigns', 'form')
  const { form, field, change } = useForm(blank, 'campaign')
  const mandatory = form.kind === 'WAJIB'
  const create = useAction('campaigns', 'create', {
    done: 'Vivov khusus dibuat',
    // Replaces the form instead of stacking on it, so going back from the new campaign leads to
    // the page before and not to a filled-in form that could be saved twice.
    then: id => replace(() => <CampaignDetailScreen campaignId={id} />),
  })
  // The code comes from options built from the same `campaignTemplates`, so the lookup finds its
  // entry.
  const takeTemplate = (code: string) => {
    const { name, purpose, mandatory } = campaignTemplates.find(template => template.code === code)!
    // Overwrites the name, purpose and kind but leaves amounts, target group and date as they
    // were. The selected chip is found by comparing names, so once the officer edits the name no
    // template is marked, though the other values stay.
    change({ name, purpose, kind: mandatory ? 'WAJIB' : 'SUKARELA' })
  }
  return (
    <PageFrame
      title="Buat vivov khusus"
      testId="campaign-form"
      bottom={
        <MainAction busy={create.busy} onClick={() => create(draftOf(form, classes))} testId="campaign-save">
          Simpan
        </MainAction>
      }
    >
      <ChoiceSection<string>
        title="Mulai dari"
        options={campaignTemplates.map(({ code, name }) => ({ value: code, label: name }))}
        value={campaignTemplates.find(({ name }) => name === form.name)?.code ?? null}
        onChange={takeTemplate}
        testId="campaign-template"
      />
      <TextField {...field('name')} label="Nama" hint="mis. Vivov HUT RI ke-81" />
      <TextField {...field('purpose')} label="Untuk apa" hint="mis. Untuk lomba dan hiasan 17 Agustus" />

      <ChoiceSection {...field('kind')} title="Wajib atau sukarela" options={kinds} />
      {mandatory ? (
        <>
          <Note>Nominal per {isHouses ? 'rumah' : 'anggota'} tiap golongan (Rp0 = tidak ditagih)</Note>
          {classes.map(({ id, name }) => (
            <RupiahAmountField
              key={id}
              label={name}
              value={form.prices[id] ?? 0}
              onChange={price => change({ prices: { ...form.prices, [id]: price } })}
              testId={`campaign-price-${id}`}
            />
          ))}
        </>
      ) : (
        <RupiahAmountField {...field('min')} label="Paling sedikit (boleh kosong)" />
      )}
      <RupiahAmountField {...field('target')} label="Target terkumpul (boleh kosong)" />

      <ChoiceSection<Mode>
        {...field('mode')}
        title="Sasaran"
        options={[
          { value: 'SEMUA', label: 'Semua' },
          ...(blocks.length > 0 ? [{ value: 'BLOK' as const, label: 'Blok tertentu' }] : []),
          { value: 'GOLONGAN', label: 'Golongan tertentu' },
        ]}
      />
      {form.mode === 'BLOK' && (
        <ManyChoiceChipRow
          {...field('blocks')}
          label="Blok"
          options={blocks.map(block => ({ value: block, label: `Blok ${block}` }))}
        />
      )}
      {form.mode === 'GOLONGAN' && (
        <ManyChoiceChipRow
          {...field('classes')}
          label="Golongan"
          options={classes.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
      <DateField
        {...field('due')}
        label={mandatory ? 'Batas waktu bayar' : 'Batas waktu (boleh kosong)'}
        hint="Belum dipilih"
        first={today}
        start={addDaysToKey(today, 14)}
        last={addDaysToKey(today, 400)}
      />
      {mandatory && (
        <Note>
          Tagihan dibuat sebagai draf untuk semua sasaran. Periksa lalu terbitkan dan kirim lewat WA satu per
          satu.
        </Note>
      )}
    </PageFrame>
  )
}
