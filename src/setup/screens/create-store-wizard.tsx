import Box from '@mui/material/Box'
import Card from '@mui/material/Card'
import CardContent from '@mui/material/CardContent'
import Typography from '@mui/material/Typography'
import { type FormEvent, useState } from 'react'
import { useAction, useAnswer } from '../../page/door'
import { useForm } from '../../page/fields/form'
import { PhoneField, PinField, TextField } from '../../page/fields/text-field'
import { MainAction } from '../../page/frame/bottom-areas'
import { PageFrame } from '../../page/frame/frame'
import { SectionHeader } from '../../page/rows/section-header'
import type { GroupKind } from '../../shared/group-kinds'
import { AppIdentity } from '../../shared/identity'
import { GroupKindCards } from './group-kind-cards'
import { TermsConsentBox } from './terms-consent-box'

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
  const initial = { ...emptyForm, kind: initialKind ?? groupKindPicker.defaultKind }
  const { form, change, field, takeFaults } = useForm(initial, 'setup')
  const [accepted, setAccepted] = useState(false)
  const create = useAction('setup', 'create', { failed: takeFaults })

  const submit = (event: FormEvent) => {
    event.preventDefault()
    create(form)
  }
  return (
    <PageFrame title="Buat toko baru" maxWidth={760}>
      <Box
        component="form"
        onSubmit={submit}
        noValidate
        sx={{ display: 'flex', flexDirection: 'column', gap: 2 }}
      >
        <SectionHeader title="Data usaha" />
        <TextField {...field('name')} label={businessNameLabel} capitalize="words" />
        <TextField {...field('address')} label="Alamat (opsional)" lines={2} />
        <PhoneField {...field('phone')} label="No. HP / WhatsApp toko (opsional)" />

        <SectionHeader title={groupKindPicker.question} />
        <Typography variant="body2" color="textSecondary">
          {groupKindPicker.note}
        </Typography>
        <GroupKindCards value={form.kind} onChange={kind => create.busy || change({ kind })} />

        <SectionHeader title="Akun Pemilik" />
        <TextField {...field('ownerName')} label="Nama pemilik" capitalize="words" />
        <TextField
          {...field('username')}
          label="Username"
          kind="code"
          help="3–32 huruf kecil/angka, mis. sari"
        />
        <PinField {...field('pin')} label="PIN (4–8 angka)" />
        <PinField {...field('pinAgain')} label="Ulangi PIN" />
        <PhoneField
          {...field('ownerPhone')}
          label="No. HP pemilik (opsional)"
          help="Untuk Akun Lumeka. Login tetap dengan PIN."
        />

        <SetupSummary />
        <TermsConsentBox value={accepted} onChange={setAccepted} />
        <MainAction disabled={!accepted || create.busy} testId="setup-create" submits>
          {create.busy ? 'Menyimpan…' : 'Buat toko'}
        </MainAction>
      </Box>
    </PageFrame>
  )
}

/** What the group finds ready on its first day. */
function SetupSummary() {
  const preset = useAnswer('setup', 'preset')
  if (!preset) return null
  const { categories, units, receiptFooter } = preset
  return (
    <Card>
      <CardContent>
        <Typography variant="subtitle2" component="h2" sx={{ mb: 1 }}>
          {AppIdentity.current.setupSummaryHeading}
        </Typography>
        <Typography variant="body2" component="div" color="textSecondary">
          {categories.length > 0 && <div>• Kategori: {categories.join(', ')}</div>}
          {units.length > 0 && <div>• Satuan tambahan: {units.map(({ name }) => name).join(', ')}</div>}
          {receiptFooter && <div>• Tulisan di bawah nota: "{receiptFooter}" (bisa diubah nanti)</div>}
        </Typography>
      </CardContent>
    </Card>
  )
}
