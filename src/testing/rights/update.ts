import { everybody, type Rights } from './askers'

/** Nothing of the group lies behind this door. */
export const update: Rights<'update'> = {
  page: { may: everybody, args: () => [] },
  action: { may: everybody },
  check: { may: everybody },
  setChannel: { may: everybody },
  postpone: { may: everybody },
  block: { may: everybody },
  start: { may: everybody },
  cancel: { may: everybody },
  installResult: { may: everybody },
}
