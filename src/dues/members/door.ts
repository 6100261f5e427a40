import { read, write } from '../../app/door'
import { takingFile, xlsxFile } from '../../documents/named-file'
import { loadClassList, loadFeeList } from './answers/fee-list'
import { listLongUnpaidMembers } from './answers/long-unpaid'
import { loadBillHouse, loadMemberDetail } from './answers/member-detail'
import { loadMemberForm } from './answers/member-form'
import { previewMemberImport } from './answers/member-import-preview'
import { loadMembersTab } from './answers/members-tab'
import { tellNewResidents } from './answers/new-residents'
import { addSecondContact } from './contacts'
import { saveMemberClass } from './fees/classes'
import { applyFeeChangeToMembers, saveFeeCatalogEntry } from './fees/fees'
import { addHousesInBatch, previewBulkHouses } from './house-batch'
import { importMembers } from './import/member-import'
import { buildMemberImportTemplate } from './import/member-sheet'
import { addPastedMembers, readPastedList } from './lists/paste-members'
import type { MemberDraft } from './member-draft'
import { endMember, reactivateMember } from './member-end'
import { changeMainContact } from './move-in'
import { createMemberFromForm } from './save-member'
import { updateVivovMember } from './update-member'

export const members = {
  tab: read(loadMembersTab),
  detail: read(loadMemberDetail),
  longUnpaid: read(listLongUnpaidMembers),
  billHouse: read(loadBillHouse),

  /** For a new member, for houses in bulk and for one that is edited. */
  form: read(loadMemberForm),
  /** A new one without an id. Refused with a `SamePersonQuestion` until that is answered. */
  save: write((context, id: string | undefined, draft: MemberDraft, isSamePerson?: boolean) => {
    if (id) updateVivovMember(context, id, draft, isSamePerson)
    else createMemberFromForm(context, draft)
  }),
  previewHouses: read(previewBulkHouses),
  addHouses: write(addHousesInBatch),
  readPasted: read(readPastedList),
  addPasted: write(addPastedMembers),
  importTemplate: read(() => xlsxFile('templat-impor-warga', buildMemberImportTemplate())),
  /** An action: it makes sure of the default classes, which the file may name. */
  previewImport: write(takingFile('customers.manage', previewMemberImport)),
  importFile: write(takingFile('customers.manage', importMembers)),

  addSecondContact: write(addSecondContact),
  /** How new people of a house will be billed, in words. */
  newBills: read(tellNewResidents),
  changeMainContact: write(changeMainContact),
  end: write(endMember),
  reactivate: write(reactivateMember),

  fees: read(loadFeeList),
  saveFee: write(saveFeeCatalogEntry),
  applyFees: write(applyFeeChangeToMembers),
  classes: read(loadClassList),
  saveClass: write(saveMemberClass),
}
