import { access } from './access/door'
import { ownerAccount } from './access/owner-account/door'
import { shell } from './app/shell-door'
import { billing } from './billing/door'
import { cash } from './cash/door'
import { documents } from './documents/door'
import { cashbook } from './dues/cashbook/door'
import { group } from './dues/group/door'
import { members } from './dues/members/door'
import { setup } from './setup/door'

/** Every feature's door: what screens may ask, in one list. */
export const doors = {
  shell,
  billing,
  cash,
  documents,
  setup,
  access,
  ownerAccount,
  group,
  members,
  cashbook,
}

export type Doors = typeof doors
