import { everybody, type Rights } from './askers'

/** Nothing of the real group lies behind this door. */
export const sample: Rights<'sample'> = {
  isOpen: { may: everybody, args: () => [] },
  groupName: { may: everybody, args: () => [] },
  enter: { may: everybody },
  leave: { may: everybody },
}
