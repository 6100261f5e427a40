/*
 * Asks for a new address and the account's password, and sends both to the service, which trims
 * the address and marks it unconfirmed. The dialog stays open while the call runs and closes with
 * `true` once the address is changed.
 */
import { useState } from 'react'
import { DialogFrame } from '../../../page/dialogs/dialog-frame'
import { useAction } from '../../../page/door'
import { PasswordField } from '../../../page/fields/password-field'
import type { Close } from '../../../page/stack/stack'
import { EmailField } from './email-field'

/** Answers whether the address was changed; the new one is yet to be confirmed. */
export function ChangeOwnerEmailDialog({ close }: { close: Close<true> }) {
  const [email, setEmail] = useState('')
  const [password, setPassword] = useState('')
  const change = useAction('ownerAccount', 'changeEmail', {
    // False means only that the e-mail didn't go out; the address has been changed either way.
    done: wasSent =>
      wasSent
        ? 'Tautan konfirmasi dikirim ke e-mail baru.'
        : 'E-mail baru tersimpan. Tautan belum terkirim, coba Kirim ulang nanti.',
    // The confirmation screen starts its resend pause on this `true`.
    then: () => close(true),
  })
  return (
    <DialogFrame
      title="Ganti e-mail"
      confirmLabel="Simpan"
      onConfirm={() => change(email, password)}
      onCancel={close}
      busy={change.busy}
    >
      <EmailField label="E-mail baru" value={email} onChange={setEmail} autoFocus testId="change-email" />
      <PasswordField
        label="Kata sandi akun"
        value={password}
        onChange={setPassword}
        testId="change-email-password"
      />
    </DialogFrame>
  )
}
