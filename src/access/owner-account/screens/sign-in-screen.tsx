/*
 * Signs the owner in with a phone number or e-mail address, and offers a link for a forgotten
 * password. Success goes through the same finishing step as registering. This screen and the
 * registration screen replace each other rather than pile up, so `close` leads back to the
 * starting point from either. Their modules import each other, which works because each uses the
 * other only inside a callback, after both have loaded.
 */
import { useState } from 'react'
import { Button } from '../../../page/buttons/button'
import { askTextDialog } from '../../../page/dialogs/dialogs'
import { useAction } from '../../../page/door'
import { PasswordField } from '../../../page/fields/password-field'
import { TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { type Close, replace } from '../../../page/stack/stack'
import { finishOwnerSignIn } from './finish-sign-in'
import { OwnerRegisterScreen } from './register-screen'

/**
 * Shared by the screen's field and the forgotten-password dialog, so both ask for the login in the
 * same way. A phone number is accepted too, despite the kind.
 */
const loginField = { label: 'No. HP atau e-mail', kind: 'email' } as const

export function OwnerSignInScreen({ close }: { close: Close<void> }) {
  const [login, setLogin] = useState('')
  const [password, setPassword] = useState('')
  // Login and password are sent as typed; the service trims the login and refuses an empty one.
  const signIn = useAction('ownerAccount', 'signIn', { then: result => finishOwnerSignIn(result, close) })
  // The answer is itself the message: the server's text, or the service's fallback, which doesn't
  // reveal whether the account exists.
  const sendLink = useAction('ownerAccount', 'forgotPassword', { done: answer => answer })

  const forgotPassword = async () => {
    // Starts with the login already typed on the screen, so it needn't be entered twice.
    const account = await askTextDialog('Lupa kata sandi', 'Kirim tautan', {
      ...loginField,
      body: 'Tautan untuk membuat kata sandi baru dikirim ke e-mail yang sudah dikonfirmasi.',
      initial: login,
    })
    // A cancelled dialog or a blank text sends nothing. The trim here only tests; the service
    // trims what it sends.
    if (account?.trim()) sendLink(account)
  }
  return (
    <PageFrame
      title="Masuk akun pemilik"
      maxWidth={520}
      bottom={
        <MainAction busy={signIn.busy} onClick={() => signIn(login, password)} testId="owner-login-submit">
          {signIn.busy ? 'Menghubungi server…' : 'Masuk'}
        </MainAction>
      }
    >
      <TextField
        {...loginField}
        hint="mis. 0812-3456-7890"
        value={login}
        onChange={setLogin}
        testId="owner-login"
      />
      <PasswordField label="Kata sandi" value={password} onChange={setPassword} testId="owner-password" />
      <Note>E-mail bisa dipakai masuk sesudah dikonfirmasi.</Note>
      <Button variant="text" disabled={signIn.busy} onClick={forgotPassword}>
        Lupa kata sandi?
      </Button>
      <Button variant="text" onClick={() => replace<void>(close => <OwnerRegisterScreen close={close} />)}>
        Belum punya akun? Daftar
      </Button>
    </PageFrame>
  )
}
