/*
 * Reserves every listed `ownerAccount` operation for the owner, signing in and registering
 * included; no entry supplies arguments for a call.
 */
import { owner, type Rights } from './askers'

export const ownerAccount: Rights<'ownerAccount'> = {
  account: { may: owner },
  suggestedRegistration: { may: owner },
  signIn: { may: owner },
  register: { may: owner },
  forgotPassword: { may: owner },
  refresh: { may: owner },
  resendConfirmation: { may: owner },
  changeEmail: { may: owner },
  changePassword: { may: owner },
  signOut: { may: owner },
  signOutEverywhere: { may: owner },
}
