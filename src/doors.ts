/*
 * Gathers the doors of all features into one object, so that a caller can reach an entry by the
 * feature's name and then its own. The keys are the names of the imports: renaming an import here
 * also renames the feature for those who pass it as a string.
 */
import { access } from './access/door'
import { ownerAccount } from './access/owner-account/door'
import { cash } from './cash/door'
import { documents } from './documents/door'
import { imports } from './documents/imports/door'
import { arisan } from './dues/arisan/door'
import { bills } from './dues/bills/door'
import { boxes } from './dues/cashbook/boxes/door'
import { cashbook } from './dues/cashbook/door'
import { closings } from './dues/closings/door'
import { officers } from './dues/closings/officers/door'
import { announcements } from './dues/community/announcements/door'
import { campaigns } from './dues/community/campaigns/door'
import { links } from './dues/community/links/door'
import { reliefs } from './dues/community/reliefs/door'
import { home } from './dues/home/door'
import { members } from './dues/members/door'
import { group } from './group/door'
import { listing } from './listing/door'
import { regions } from './listing/regions/door'
import { backup } from './maintenance/backup/door'
import { update } from './maintenance/update/door'
import { printing } from './printing/door'
import { sales } from './sales/door'
import { sample } from './sample/door'
import { setup } from './setup/door'
import { shell } from './shell/door'
import { support } from './support/door'
import { sync } from './sync/door'

/** Every feature's door: what screens may ask, in one list. */
export const doors = {
  shell,
  bills,
  cash,
  documents,
  imports,
  group,
  setup,
  sample,
  listing,
  regions,
  access,
  ownerAccount,
  backup,
  update,
  home,
  members,
  cashbook,
  arisan,
  announcements,
  campaigns,
  reliefs,
  sync,
  boxes,
  closings,
  officers,
  links,
  printing,
  sales,
  support,
}

/**
 * Taken from the object itself, so a new door is part of the type at once. Tables mapped over its
 * keys, like the rights in doors.test.ts, then don't compile until they have a line for it.
 */
export type Doors = typeof doors
