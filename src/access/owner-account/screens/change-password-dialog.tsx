/*
 * Sends the current and the new password together and closes once the server has accepted them.
 * The texts live only in this dialog's state, so they are gone when it closes.
 */
import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { PasswordField } from '../../../page/fields/password-field'
import type { Close } from '../../../page/stack/stack'

export function ChangeOwnerPasswordDialog({ close }: { close: Close<void> }) {
  const [current, setCurrent] = useState('')
  const [next, setNext] = useState('')
  const change = useAction('ownerAccount', 'changePassword', {
    done: 'Kata sandi diganti. Perangkat lain sudah dikeluarkan.',
    // Runs on success only; after a wrong current password the dialog stays open with what was
    // typed.
    then: () => close(),
  })
  return (
    <DialogFrame
      title="Ganti kata sandi"
      confirmLabel="Simpan"
      onConfirm={() => change(current, next)}
      onCancel={close}
      busy={change.busy}
    >
      <PasswordField label="Kata sandi sekarang" value={current} onChange={setCurrent} autoFocus />
      <PasswordField label="Kata sandi baru" value={next} onChange={setNext} isNew help="Minimal 8 huruf" />
    </DialogFrame>
  )
}
