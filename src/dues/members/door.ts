import { read, write } from '../../app/door'
import { saveMemberClass } from './classes'
import { addSecondContact, changeMainContact } from './contacts'
import { loadClassList, loadFeeList } from './fee-list'
import { applyFeeChangeToMembers, saveFeeCatalogEntry } from './fees'
import { addHousesInBatch, previewHouses } from './house-batch'
import { loadMemberDetail } from './member-detail'
import { endMember, reactivateMember } from './member-end'
import { loadMemberForm } from './member-form'
import { loadMembersTab } from './members-tab'
import { readPastedList, saveMembersFromPaste } from './paste-members'
import { createMemberFromForm } from './save-member'
import { updateVivovMember } from './update-member'

export const members = {
  tab: read(loadMembersTab),
  detail: read(loadMemberDetail),

  /** For a new member, for houses in bulk and for one that is edited. */
  form: read(loadMemberForm),
  create: write(createMemberFromForm),
  update: write(updateVivovMember),
  previewHouses: read(previewHouses),
  addHouses: write(addHousesInBatch),
  readPasted: read(readPastedList),
  addPasted: write(saveMembersFromPaste),

  addSecondContact: write(addSecondContact),
  changeMainContact: write(changeMainContact),
  end: write(endMember),
  reactivate: write(reactivateMember),

  fees: read(loadFeeList),
  saveFee: write(saveFeeCatalogEntry),
  applyFees: write(applyFeeChangeToMembers),
  classes: read(loadClassList),
  saveClass: write(saveMemberClass),
}
