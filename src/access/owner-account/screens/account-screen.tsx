/*
 * Shows the stored account at once and asks the server for a newer one as the screen opens. The
 * rows lead to confirming or changing the e-mail address, changing the password, and two ways of
 * signing out. Both sign-outs ask first and close the screen when they succeed. Without an account
 * the screen offers signing in instead.
 */
import DevicesIcon from 'icon:devices_off'
import SignOutIcon from 'icon:logout'
import EmailIcon from 'icon:mail'
import ConfirmedIcon from 'icon:mark_email_read'
import PasswordIcon from 'icon:password'
import { useEffect, useEffectEvent } from 'react'
import { confirmDialog } from '../../../page/dialogs/dialogs'
import { useAction, useAnswer } from '../../../page/door'
import { MainAction } from '../../../page/frame/bottom-areas'
import { PageFrame } from '../../../page/frame/frame'
import { EmptyStateText } from '../../../page/rows/empty-state'
import { ListRow } from '../../../page/rows/list-row'
import { RowGroup } from '../../../page/rows/row-group'
import { LabelValueRow } from '../../../page/rows/value-rows'
import { type Close, push, replace } from '../../../page/stack/stack'
import { ChangeOwnerEmailDialog } from './change-email-dialog'
import { ChangeOwnerPasswordDialog } from './change-password-dialog'
import { OwnerEmailConfirmScreen } from './email-confirm-screen'
import { OwnerSignInScreen } from './sign-in-screen'

/** The owner's account as the server last told it, and what can be done with it. */
export function OwnerAccountScreen({ close }: { close: Close<void> }) {
  const account = useAnswer('ownerAccount', 'account')
  // Nobody tapped for this refresh, so a failure is taken as dealt with: without a network the
  // details already known stay on view.
  const refresh = useAction('ownerAccount', 'refresh', { failed: () => true })
  // Lets the effect below call the current `refresh` without depending on it, so that it runs on
  // opening and not after each render.
  const refreshOnce = useEffectEvent(() => refresh())
  useEffect(() => {
    refreshOnce()
  }, [])
  // Succeeds even when the server can't be reached, because the service forgets the session in any
  // case.
  const signOut = useAction('ownerAccount', 'signOut', {
    done: 'Sudah keluar dari akun pemilik.',
    then: () => close(),
  })
  // Needs the server, unlike the sign-out above: if the call fails, `then` doesn't run, the screen
  // stays open, and the session is kept unless the server refused its token.
  const signOutEverywhere = useAction('ownerAccount', 'signOutEverywhere', {
    done: 'Semua perangkat sudah dikeluarkan.',
    then: () => close(),
  })

  // Must stay below the hooks, which have to run in the same order on every render. A refresh
  // whose token is refused also ends the session, after which the service answers no account.
  // Signing in replaces this screen, so closing that one returns to where this one was opened.
  if (!account)
    return (
      <PageFrame
        title="Akun pemilik"
        bottom={
          <MainAction onClick={() => replace<void>(close => <OwnerSignInScreen close={close} />)}>
            Masuk
          </MainAction>
        }
      >
        <EmptyStateText text="Belum masuk ke akun pemilik di HP ini." />
      </PageFrame>
    )

  const askSignOut = async () => {
    const body = 'Data di HP ini tidak berubah.'
    // Nothing is sent unless the question is confirmed.
    if (await confirmDialog('Keluar dari akun pemilik?', 'Keluar', { body })) signOut()
  }
  const askSignOutEverywhere = async () => {
    const body = 'Akun pemilik dikeluarkan dari semua HP dan komputer, termasuk HP ini.'
    if (await confirmDialog('Keluar dari semua perangkat?', 'Keluar semua', { body })) signOutEverywhere()
  }
  // Either sign-out blocks all the rows, so that no dialog is opened over a screen that is about
  // to close and the two can't run together.
  const disabled = signOut.busy || signOutEverywhere.busy
  return (
    <PageFrame title="Akun pemilik">
      <RowGroup>
        <LabelValueRow label="Nama" value={account.name} />
        <LabelValueRow label="No. HP" value={account.phoneMasked} />
        <LabelValueRow label="E-mail" value={account.email ?? '-'} />
        <LabelValueRow
          label="Status e-mail"
          value={account.emailConfirmed ? 'Terkonfirmasi' : 'Belum dikonfirmasi'}
          tone={account.emailConfirmed ? 'success' : 'error'}
        />
      </RowGroup>
      <RowGroup>
        {!account.emailConfirmed && (
          <ListRow
            icon={<ConfirmedIcon />}
            title="Konfirmasi e-mail"
            onClick={() => push<void>(close => <OwnerEmailConfirmScreen close={close} />)}
            disabled={disabled}
          />
        )}
        <ListRow
          icon={<EmailIcon />}
          title="Ganti e-mail"
          onClick={() => push<true>(close => <ChangeOwnerEmailDialog close={close} />)}
          disabled={disabled}
        />
        <ListRow
          icon={<PasswordIcon />}
          title="Ganti kata sandi"
          onClick={() => push<void>(close => <ChangeOwnerPasswordDialog close={close} />)}
          disabled={disabled}
        />
        <ListRow
          icon={<SignOutIcon />}
          title="Keluar dari akun pemilik di HP ini"
          detail="Data di HP ini tidak berubah."
          onClick={askSignOut}
          disabled={disabled}
          testId="owner-logout"
        />
        <ListRow
          icon={<DevicesIcon />}
          title="Keluar dari semua perangkat"
          detail="Untuk HP atau komputer yang hilang. HP ini juga keluar."
          onClick={askSignOutEverywhere}
          disabled={disabled}
          testId="owner-logout-all"
        />
      </RowGroup>
    </PageFrame>
  )
}
