import { everybody, owner, type Rights, signedIn } from './askers'

/** A phone joins before anybody can sign in; one that has a group refuses. */
export const sync: Rights<'sync'> = {
  status: { may: signedIn, args: () => [] },
  now: { may: signedIn, args: () => [] },
  switchOn: { may: owner },
  switchOff: { may: owner },
  joinCode: { may: owner },
  rejoin: { may: owner },
  startNewGroup: { may: owner },
  joinProgress: { may: everybody, args: () => [] },
  join: { may: everybody, args: () => ['12345678'] },
  cancelJoin: { may: everybody, args: () => [] },
}
