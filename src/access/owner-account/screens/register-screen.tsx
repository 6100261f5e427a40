/*
 * Collects the owner's details for a new account, starting from the name and phone this device
 * already knows. The form goes to the service as it stands; the service trims and checks it before
 * calling the server. A successful registration also signs the owner in, and the shared finishing
 * step then leads to confirming the e-mail address or closes the screen.
 */
import { Button } from '../../../page/buttons/button'
import { useAction, useAnswer } from '../../../page/door'
import { CheckRow } from '../../../page/fields/choice-rows'
import { useForm } from '../../../page/fields/form'
import { PasswordField } from '../../../page/fields/password-field'
import { PhoneField, TextField } from '../../../page/fields/text-field'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { Note } from '../../../page/layout/text'
import { type Close, replace } from '../../../page/stack/stack'
import { EmailField } from './email-field'
import { finishOwnerSignIn } from './finish-sign-in'
import { OwnerSignInScreen } from './sign-in-screen'

/**
 * The service stops at the first fault, in the order name, phone, e-mail, password, terms, so one
 * message is shown at a time. The password hint here repeats its minimum of eight and must change
 * along with it.
 */
export function OwnerRegisterScreen({ close }: { close: Close<void> }) {
  // The phone arrives in local form: `+6281234567890` is suggested as `081234567890`, and an
  // unusable number as an empty text.
  const suggested = useAnswer('ownerAccount', 'suggestedRegistration')
  // Only name and phone are suggested. The terms start unticked, and the service refuses the form
  // until they are accepted.
  const initial = { ...suggested, email: '', password: '', acceptTerms: false }
  const { form, field } = useForm(initial, 'owner-reg')
  // Hands on this screen's own `close`, so that finishing returns to whoever opened the
  // registration.
  const register = useAction('ownerAccount', 'register', { then: result => finishOwnerSignIn(result, close) })
  return (
    <PageFrame
      title="Daftar akun pemilik"
      maxWidth={520}
      bottom={
        <MainAction busy={register.busy} onClick={() => register(form)} testId="owner-reg-submit">
          {register.busy ? 'Menghubungi server…' : 'Daftar'}
        </MainAction>
      }
    >
      <TextField {...field('name')} label="Nama" hint="mis. Sari Wulandari" capitalize="words" />
      <PhoneField {...field('phone')} label="No. HP" />
      <EmailField {...field('email')} label="E-mail" help="Tautan konfirmasi dikirim ke e-mail ini." />
      <PasswordField
        {...field('password')}
        label="Kata sandi"
        isNew
        help={form.password.length < 8 ? 'Minimal 8 huruf' : '✓ minimal 8 huruf'}
      />
      <CheckRow
        {...field('acceptTerms')}
        label="Saya setuju dengan syarat layanan dan kebijakan privasi Lumeka"
        testId="owner-reg-terms"
      />
      <Note>Akun ini milik pemilik toko. Staf tetap masuk dengan nama dan PIN masing-masing.</Note>
      <Button variant="text" onClick={() => replace<void>(close => <OwnerSignInScreen close={close} />)}>
        Sudah punya akun? Masuk
      </Button>
    </PageFrame>
  )
}
