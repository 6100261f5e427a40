import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import type { Close } from '../../../page/stack/stack'

interface ContactDialogProps {
  member: { id: string; code: string }
  /** New people live in the house; otherwise it gets one more person to reach. */
  isNewResident?: boolean
  close: Close<void>
}

/** Stays open with what was typed until the contact is stored. */
export function ContactDialog({ member: { id, code }, isNewResident, close }: ContactDialogProps) {
  const [name, setName] = useState('')
  const [phone, setPhone] = useState('')
  const then = () => close()
  const addSecond = useAction('members', 'addSecondContact', { done: 'Kontak kedua disimpan', then })
  const changeMain = useAction('members', 'changeMainContact', {
    done: 'Warga baru dicatat. Riwayat rumah tetap.',
    then,
  })
  const save = isNewResident ? changeMain : addSecond
  return (
    <DialogFrame
      title={isNewResident ? `Warga baru di ${code}` : 'Kontak kedua'}
      confirmLabel="Simpan"
      confirmTestId="contact-ok"
      onConfirm={() => save(id, { name, phone })}
      onCancel={close}
      busy={save.busy}
    >
      <TextField
        label="Nama"
        value={name}
        onChange={setName}
        capitalize="words"
        autoFocus
        testId="contact-name"
      />
      <PhoneField
        label="No. HP / WA (boleh kosong)"
        value={phone}
        onChange={setPhone}
        testId="contact-phone"
      />
    </DialogFrame>
  )
}
