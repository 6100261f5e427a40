/*
 * Collects the data of the business, its kind and its owner's account in one form and sends them
 * together to the create action. Text fields and the kind live in the form hook, while the consent
 * and the map step have their own state. Faults from a failed create go back to the form through
 * takeFaults. A summary of the preset and the consent box stand before the button, which stays
 * disabled until the terms are accepted.
 */
import { lazy, useState } from 'react'
import { useAction, useAnswer } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { PhoneField, PinField, TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { Card, Form } from '../../page/layout/stacks'
import { Note } from '../../page/layout/text'
import { SectionHeader } from '../../page/rows/section-header'
import type { GroupKind } from '../../shared/group-kinds'
import { AppIdentity } from '../../shared/identity'
import { pinTexts } from '../../shared/labels/access'
import { GroupKindCards } from './group-kind-cards'
import { TermsConsentBox } from './terms-consent-box'

/**
 * Loaded only when the map step is shown. While it loads it suspends, so a Suspense boundary is
 * needed somewhere above it.
 */
const MapStepSection = lazy(() => import('../../listing/screens/map-step'))

/**
 * Each key is the name given to field() below. The kind is added on opening, as its default
 * depends on the identity.
 */
const emptyForm = {
  name: '',
  address: '',
  phone: '',
  ownerName: '',
  username: '',
  pin: '',
  pinAgain: '',
  ownerPhone: '',
}

/** The one form between the first start and a working group. Its group created, the home takes its place. */
export function CreateStoreWizard({ initialKind }: { initialKind?: GroupKind }) {
  const { businessNameLabel, groupKindPicker } = AppIdentity.current
  // A kind handed in by the caller wins over the picker's default.
  const initial = { ...emptyForm, kind: initialKind ?? groupKindPicker.defaultKind }
  const { form, change, field, takeFaults } = useForm(initial, 'setup')
  const [accepted, setAccepted] = useState(false)
  // The answer only fills the first state; later edits are merged into the local copy. Without an
  // answer the section is left out, and the empty value is still sent along with the form.
  const [map, setMap] = useState(useAnswer('listing', 'mapStep'))
  // A barrier only removes the help text under the owner's phone number; the field itself stays.
  const { barrier } = useAnswer('sync', 'joinProgress') // costs no wait: the welcome screen has asked it
  // The action's own answer is shown as the success message. The repeated PIN is sent too, since
  // nothing here compares the two.
  const create = useAction('setup', 'create', { done: message => message, failed: takeFaults })

  return (
    <PageFrame title="Buat toko baru" maxWidth={760}>
      <Form onSubmit={() => create({ ...form, map })}>
        <SectionHeader title="Data usaha" />
        <TextField {...field('name')} label={businessNameLabel} capitalize="words" />
        <TextField {...field('address')} label="Alamat (opsional)" lines={2} />
        <PhoneField {...field('phone')} label="No. HP / WhatsApp toko (opsional)" />

        <SectionHeader title={groupKindPicker.question} />
        <Note>{groupKindPicker.note}</Note>
        <GroupKindCards value={form.kind} onChange={kind => change({ kind })} />
        {map && <MapStepSection value={map} onChange={changes => setMap(now => ({ ...now!, ...changes }))} />}

        <SectionHeader title="Akun Pemilik" />
        <TextField {...field('ownerName')} label="Nama pemilik" capitalize="words" />
        <TextField
          {...field('username')}
          label="Username"
          kind="code"
          help="3–32 huruf kecil/angka, mis. sari"
        />
        <PinField {...field('pin')} label="PIN (4–8 angka)" help={pinTexts.onlyKey} />
        <PinField {...field('pinAgain')} label="Ulangi PIN" />
        <PhoneField
          {...field('ownerPhone')}
          label="No. HP pemilik (opsional)"
          help={barrier ? undefined : 'Untuk Akun Lumeka. Login tetap dengan PIN.'}
        />

        <SetupSummary />
        <TermsConsentBox value={accepted} onChange={setAccepted} />
        <MainAction disabled={!accepted} busy={create.busy} testId="setup-create" submits>
          {create.busy ? 'Menyimpan…' : 'Buat toko'}
        </MainAction>
      </Form>
    </PageFrame>
  )
}

/** What the group finds ready on its first day. */
function SetupSummary() {
  const preset = useAnswer('setup', 'preset')
  // Without a preset the card is left out, and the form works the same.
  if (!preset) return null
  const { categories, units, receiptFooter } = preset
  return (
    <Card title={AppIdentity.current.setupSummaryHeading}>
      {categories.length > 0 && <Note>• Kategori: {categories.join(', ')}</Note>}
      {units.length > 0 && <Note>• Satuan tambahan: {units.map(({ name }) => name).join(', ')}</Note>}
      {receiptFooter && <Note>• Tulisan di bawah nota: "{receiptFooter}" (bisa diubah nanti)</Note>}
    </Card>
  )
}
