/*
 * Two dialogs store a contact for a member, and both wrap one private form that holds the typed
 * name and phone. The form passes these up through `save`, and the wrapping dialog adds the
 * member's id and calls its own action. Closing after a save happens in the action's `then`, so a
 * failed save leaves the typed text on screen.
 */
import { type ReactNode, useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction, useAnswer } from '../../../page/door'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import { SaveHint } from '../../../page/rows/notice-card'
import type { Close } from '../../../page/stack/stack'
import type { ContactInput } from '../contacts'
import { askedIfSame } from './member-saving'

interface MemberDialogProps {
  member: { id: string; code: string }
  close: Close<void>
}

/** One more person to reach. */
export function SecondContactDialog({ member: { id }, close }: MemberDialogProps) {
  const save = useAction('members', 'addSecondContact', {
    done: 'Kontak kedua disimpan',
    then: () => close(),
  })
  return (
    <ContactDialog title="Kontak kedua" busy={save.busy} save={contact => save(id, contact)} close={close} />
  )
}

/** New people live in the house. */
export function NewResidentDialog({ member: { id, code }, close }: MemberDialogProps) {
  const hint = useAnswer('members', 'newBills', id)
  // Reads `save`, which is declared below it. That works because `send` runs after the render, on
  // confirm or from the failure handler.
  const send = (contact: ContactInput, isSamePerson?: boolean) => {
    // On the first try `isSamePerson` is undefined, since the form passes nothing but the contact.
    save(id, contact, isSamePerson)
  }
  const save = useAction('members', 'changeMainContact', {
    // The action's result picks the message: true means that a name was corrected, false that
    // somebody new moved in.
    done: wasMistake => (wasMistake ? 'Nama warga dibetulkan' : 'Warga baru dicatat. Riwayat rumah tetap.'),
    then: () => close(),
    // Sends the contact of the failed call again, this time with the answer about the same person.
    failed: (error, _, contact) => askedIfSame(error, isSame => send(contact, isSame)),
  })
  return (
    <ContactDialog
      title={`Warga baru di ${code}`}
      hint={hint && <SaveHint tone="info">{hint}</SaveHint>}
      busy={save.busy}
      save={send}
      close={close}
    />
  )
}

interface ContactDialogProps {
  title: string
  hint?: ReactNode
  busy: boolean
  save: (contact: { name: string; phone: string }) => void
  close: Close<void>
}

/** Stays open with what was typed until the contact is stored. */
function ContactDialog({ title, hint, busy, save, close }: ContactDialogProps) {
  // Starts empty also when a main contact is replaced: the old name is not filled in.
  const [name, setName] = useState('')
  const [phone, setPhone] = useState('')
  return (
    <DialogFrame
      title={title}
      confirmLabel="Simpan"
      confirmTestId="contact-ok"
      onConfirm={() => save({ name, phone })}
      onCancel={close}
      busy={busy}
      hint={hint}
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
