/*
 * Shows the owner's account in a card, with one of two bodies depending on whether the worker
 * reports an account. Signed out, it offers registering and signing in; signed in, it shows the
 * details and leads to the managing screen. The buttons ignore what the pushed screens return,
 * because the card goes by the account answer alone.
 */
import { Button } from '../../../page/buttons/button'
import { type Answer, useAnswer } from '../../../page/door'
import { Card } from '../../../page/layout/stacks'
import { Note, Text } from '../../../page/layout/text'
import { push } from '../../../page/stack/stack'
import { OwnerAccountScreen } from './account-screen'
import { OwnerRegisterScreen } from './register-screen'
import { OwnerSignInScreen } from './sign-in-screen'

/** The owner's account at the maker's server, and the way to it. Only for whoever owns the group. */
export function OwnerAccountCard() {
  // The service answers undefined when this phone has no session, and that alone selects the
  // signed-out body.
  const account = useAnswer('ownerAccount', 'account')
  return (
    <Card title="Akun pemilik" testId="owner-account-card">
      {account ? <SignedIn account={account} /> : <SignedOut />}
    </Card>
  )
}

const SignedOut = () => (
  <>
    <div>Belum masuk</div>
    <Note>
      Satu akun untuk pemilik: bila kata sandi lupa, bisa dibuat baru lewat e-mail. Staf tetap masuk dengan
      PIN masing-masing.
    </Note>
    <Button
      variant="filled"
      onClick={() => push<void>(close => <OwnerRegisterScreen close={close} />)}
      testId="owner-register"
    >
      Daftar akun pemilik
    </Button>
    <Button
      variant="text"
      onClick={() => push<void>(close => <OwnerSignInScreen close={close} />)}
      testId="owner-sign-in"
    >
      Sudah punya akun? Masuk
    </Button>
  </>
)

/**
 * Takes the answer without its undefined case, which the card has already ruled out. A null e-mail
 * is filtered out, so the masked phone then stands alone without a trailing dot.
 */
const SignedIn = ({ account }: { account: NonNullable<Answer<'ownerAccount', 'account'>> }) => (
  <>
    <div>{account.name}</div>
    <Note>{[account.phoneMasked, account.email].filter(Boolean).join(' · ')}</Note>
    <Text size="small" tone={account.emailConfirmed ? 'muted' : 'error'}>
      {account.emailConfirmed ? 'E-mail terkonfirmasi' : 'E-mail belum dikonfirmasi'}
    </Text>
    <Button onClick={() => push<void>(close => <OwnerAccountScreen close={close} />)} testId="owner-manage">
      Kelola akun pemilik
    </Button>
  </>
)
