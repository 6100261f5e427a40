import { everybody, owner, type Rights, signedIn } from './askers'

export const access: Rights<'access'> = {
  signInPage: { may: everybody, args: () => [] },
  signIn: { may: everybody },
  lock: { may: everybody },
  onlyPinWarning: { may: signedIn, args: () => [] },
  changeOwnPin: { may: signedIn },
  confirmOwnPin: { may: signedIn },
  // These stay on screen when an officer takes the right from himself; the staff is then left out.
  staff: { may: signedIn, args: () => [] },
  roles: { may: signedIn, args: () => [] },
  roleEditor: { may: signedIn, args: () => [] },
  staffEditor: { may: owner, args: () => [] },
  saveStaff: { may: owner },
  saveRole: { may: owner },
  activity: { may: owner },
}
