/*
 * Records one gift to a campaign, from a giver who is picked among the members, typed in as a
 * name, or left anonymous. The campaign's answer supplies the minimum, the wording and the payment
 * methods. The form holds the kind of giver, the typed name, the amount and the method, while the
 * picked donor is kept beside it as the whole object from the search. Saving first checks that a
 * donor is picked, then asks the shift guard, and then sends the action, which has closing the
 * screen as its follow-up.
 */
import { useState } from 'react'
import { guardMoneyInShift } from '../../../../cash/screens/money-in-guard'
import { type Answer, useAction, useAnswer } from '../../../../page/door'
import { useTask } from '../../../../page/feedback'
import { RupiahAmountField } from '../../../../page/fields/amount-field'
import { ChoiceChipRow } from '../../../../page/fields/choice-chips'
import { RadioRows } from '../../../../page/fields/choice-rows'
import { useForm } from '../../../../page/fields/form'
import { SearchField } from '../../../../page/fields/search-field'
import { TextField } from '../../../../page/fields/text-field'
import { MainAction } from '../../../../page/frame/bottom-areas'
import { PageFrame } from '../../../../page/frame/frame'
import type { Close } from '../../../../page/stack/stack'
import { newInvalidError } from '../../../../shared/errors'
import { billPaymentMethodLabel } from '../../../../shared/labels/billing'
import { formatRupiah } from '../../../../shared/money'
import { ChoiceSection } from '../../../cashbook/screens/choice-section'

type DonorKind = 'MEMBER' | 'OTHER' | 'ANON'
type Donor = Answer<'campaigns', 'donors'>[number]

export function CampaignDonationScreen({ campaignId, close }: { campaignId: string; close: Close<void> }) {
  const { name, minIdr, isHouses, methods } = useAnswer('campaigns', 'donationForm', campaignId)
  const [key] = useState(() => crypto.randomUUID()) // the same for every try: money is recorded once
  const [member, setMember] = useState<Donor>()
  // The first method of the campaign is preselected, so the order of `methods` decides the
  // default.
  const { form, field } = useForm(
    { who: 'MEMBER' as DonorKind, donor: '', amount: 0, method: methods[0] },
    'gift',
  )
  const { who, donor, amount, method } = form

  const donate = useAction('campaigns', 'donate', { done: 'Sumbangan tercatat', then: () => close() })
  const save = useTask(async () => {
    if (who === 'MEMBER' && !member) throw newInvalidError('Pilih rumah atau anggota')
    // Just the entry of the current kind goes out. A donor who was picked before the officer
    // switched to another kind stays in state, and this keeps that id out of the request: with
    // OTHER, `donorLabel` is sent and no `memberId`. The three entries are built before one is
    // taken, hence `member?.id` when nobody is picked.
    const giver = {
      MEMBER: { memberId: member?.id },
      OTHER: { donorLabel: donor },
      ANON: { anonymous: true },
    }[who]
    // A false answer of the guard ends the save without an error, and the form stays open and
    // filled for another try.
    if (await guardMoneyInShift()) await donate({ campaignId, key, amount, method, ...giver })
  })
  return (
    <PageFrame
      title={`Sumbangan ${name}`}
      testId="gift-form"
      bottom={
        <MainAction busy={save.busy} onClick={() => save()} testId="gift-save">
          Simpan
        </MainAction>
      }
    >
      <ChoiceChipRow<DonorKind>
        {...field('who')}
        label="Penyumbang"
        options={[
          { value: 'MEMBER', label: isHouses ? 'Dari warga' : 'Dari anggota' },
          { value: 'OTHER', label: 'Dari orang lain' },
          { value: 'ANON', label: 'Tanpa nama' },
        ]}
      />
      {who === 'MEMBER' && <DonorChoice chosen={member} onChange={setMember} />}
      {who === 'OTHER' && <TextField {...field('donor')} label="Nama penyumbang" capitalize="words" />}
      <RupiahAmountField
        {...field('amount')}
        label="Jumlah"
        help={minIdr > 0 ? `Paling sedikit ${formatRupiah(minIdr)}` : undefined}
      />
      <ChoiceSection
        {...field('method')}
        title="Cara bayar"
        options={methods.map(value => ({ value, label: billPaymentMethodLabel(value) }))}
      />
    </PageFrame>
  )
}

/** Who is chosen stays in sight while the search goes on: the gift would be booked to them. */
function DonorChoice({ chosen, onChange }: { chosen?: Donor; onChange: (donor?: Donor) => void }) {
  const [search, setSearch] = useState('')
  const found = useAnswer('campaigns', 'donors', search)
  // A new search may not find the chosen donor, who then goes in front of the results, so that the
  // radio rows can show the selection. With A chosen and B and C found, the rows are A, B, C. When
  // A is among the found, the list stays as it came, and A does not appear twice.
  const donors = !chosen || found.some(({ id }) => id === chosen.id) ? found : [chosen, ...found]
  return (
    <>
      <SearchField
        label="Cari nomor rumah atau nama"
        value={search}
        onChange={setSearch}
        testId="gift-search"
      />
      {donors.length > 0 && (
        <RadioRows
          label="Penyumbang"
          options={donors.map(({ id, code, label }) => ({ value: id, label, testId: `gift-member-${code}` }))}
          value={chosen?.id ?? null}
          onChange={id => onChange(donors.find(donor => donor.id === id))}
        />
      )}
    </>
  )
}
