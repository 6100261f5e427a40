/*
 * Shows one of two views, chosen by the 'account' answer alone, since the card keeps no state of
 * its own. Signed out, it offers registration and sign-in; signed in, it shows the name, the
 * contact details, whether the e-mail is confirmed, and the way to the account screen. Each button
 * pushes a screen onto the stack and hands it the `close` it got from there.
 */
import Button from '@mui/material/Button'
import Card from '@mui/material/Card'
import CardContent from '@mui/material/CardContent'
import Typography from '@mui/material/Typography'
import { type Answer, useAnswer } from '../../../page/door'
import { push } from '../../../page/stack/stack'
import { OwnerAccountScreen } from './account-screen'
import { OwnerRegisterScreen } from './register-screen'
import { OwnerSignInScreen } from './sign-in-screen'

/** The owner's account at the maker's server, and the way to it. Only for whoever owns the group. */
export function OwnerAccountCard() {
  // A missing account means signed out. The same test narrows the type, so `SignedIn` can demand
  // an account that is there.
  const account = useAnswer('ownerAccount', 'account')
  return (
    <Card data-testid="owner-account-card">
      <CardContent sx={{ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 1 }}>
        <Typography variant="subtitle1" component="h2">
          Akun pemilik
        </Typography>
        {account ? <SignedIn account={account} /> : <SignedOut />}
      </CardContent>
    </Card>
  )
}

/**
 * Both screens are pushed with `void`, so no result comes back here; this view gives way only when
 * the account answer changes.
 */
const SignedOut = () => (
  <>
    <div>Belum masuk</div>
    <Typography variant="body2" color="textSecondary">
      Satu akun untuk pemilik: bila kata sandi lupa, bisa dibuat baru lewat e-mail. Staf tetap masuk dengan
      PIN masing-masing.
    </Typography>
    <Button
      variant="contained"
      fullWidth
      onClick={() => push<void>(close => <OwnerRegisterScreen close={close} />)}
      sx={{ mt: 1 }}
      data-testid="owner-register"
    >
      Daftar akun pemilik
    </Button>
    <Button
      fullWidth
      onClick={() => push<void>(close => <OwnerSignInScreen close={close} />)}
      data-testid="owner-sign-in"
    >
      Sudah punya akun? Masuk
    </Button>
  </>
)

/**
 * Missing contact details are dropped before joining, so the dot stands only between two present
 * values: with an e-mail and no phone, the line is the e-mail alone. An unconfirmed e-mail is
 * written in the error colour.
 */
const SignedIn = ({ account }: { account: NonNullable<Answer<'ownerAccount', 'account'>> }) => (
  <>
    <div>{account.name}</div>
    <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
      {[account.phoneMasked, account.email].filter(Boolean).join(' · ')}
    </Typography>
    <Typography variant="body2" color={account.emailConfirmed ? 'textSecondary' : 'error'}>
      {account.emailConfirmed ? 'E-mail terkonfirmasi' : 'E-mail belum dikonfirmasi'}
    </Typography>
    <Button
      variant="outlined"
      fullWidth
      onClick={() => push<void>(close => <OwnerAccountScreen close={close} />)}
      sx={{ mt: 1 }}
      data-testid="owner-manage"
    >
      Kelola akun pemilik
    </Button>
  </>
)
