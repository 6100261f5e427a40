import type { Answer } from '../../../page/door'
import { showInfoSnackbar } from '../../../page/messages/messages'
import { type Close, replace } from '../../../page/stack/stack'
import { OwnerEmailConfirmScreen } from './email-confirm-screen'

/** Signed in or registered: back to where that began, or first to the address that is yet to be confirmed. */
export function finishOwnerSignIn(
  { emailConfirmed, isOnline }: Answer<'ownerAccount', 'signIn'>,
  close: Close<void>,
): void {
  if (!emailConfirmed) {
    replace<void>(close => <OwnerEmailConfirmScreen close={close} />)
    return
  }
  close()
  showInfoSnackbar(
    isOnline ? 'Akun pemilik tersambung. Tautan penghuni sudah menyala.' : 'Akun pemilik tersambung.',
  )
}
