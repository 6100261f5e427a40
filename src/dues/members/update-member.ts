import { redraftBills } from '../../billing/schedules/schedule-runs'
import { insertAuditLog } from '../../core/audit-log'
import { inTransaction, reviseRow, reviseRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { getCustomer, updateCustomer } from '../../customers/customers'
import { resolveMergedCustomerId } from '../../customers/families'
import { mergeCustomers } from '../../customers/merge-group'
import { requireVivovManage } from '../../group/rights'
import { trimToNull } from '../../shared/text'
import {
  type ContactInput,
  findOrCreateContactCustomer,
  findStranger,
  isNumberOf,
  normalizeMemberPhone,
  refuseNumberOfAnotherPerson,
  startMainContact,
  startNewResident,
} from './contacts'
import { takeNewestTerms } from './fees/member-terms'
import { splitHouseCode } from './member-codes'
import {
  checkBillTo,
  checkClass,
  checkHouseCode,
  checkName,
  checkNote,
  checkOccupancy,
  type MemberDraft,
  requireFreeCode,
} from './member-draft'
import { defaultFirstBilledMonth, getVivovMember, type VivovMember } from './members'
import { newSamePersonError, samePersonQuestion } from './same-person'

/**
 * Keeps the contact, the numbers of the bills and what is billed in step with the member. `isSamePerson` answers the
 * question with which a change of the contact may be refused.
 */
export function updateVivovMember(
  context: ServiceContext,
  memberId: string,
  draft: MemberDraft,
  isSamePerson?: boolean,
): void {
  requireVivovManage(context)
  const { db, user } = context
  const member = getVivovMember(db, memberId)
  const isHouse = member.kind === 'RUMAH'
  const code = isHouse ? checkHouseCode(trimToNull(draft.code) ?? member.code) : member.code
  requireFreeCode(db, code, memberId)
  const name = checkName(draft.name, isHouse ? code : undefined)
  const phone = typedPhone(draft.phone, member)
  if (!isHouse) refuseNumberOfAnotherPerson(context, { name, phone }, member)
  const note = checkNote(draft.note)
  const occupancy = isHouse ? checkOccupancy(draft.occupancy ?? member.occupancy ?? 'DIHUNI') : null
  const billTo = checkBillTo(draft.billTo ?? member.billTo)
  const classId = checkClass(db, draft.classId ?? member.classId)
  const { block, number } = isHouse ? splitHouseCode(code) : member

  inTransaction(db, () => {
    const contactId = saveMainContact(context, member, { name, phone }, isSamePerson)
    reviseRow(db, 'vivov_members', memberId, {
      code,
      block,
      number,
      class_id: classId,
      occupancy,
      customer_id: contactId,
      bill_to: billTo,
      note,
    })
    reviseRows(
      db,
      'bill_schedules',
      { number_base: code, customer_id: contactId },
      'id = ? AND (number_base IS NOT ? OR customer_id IS NOT ?)',
      [member.scheduleId, code, contactId],
    )
    if (classId !== member.classId)
      takeNewestTerms(context, memberId, defaultFirstBilledMonth(db), 'Golongan diganti')
    if (member.scheduleId) redraftBills(db, member.scheduleId)
    insertAuditLog(db, user.id, 'UPDATE', 'vivov_members', {
      entityId: memberId,
      after: { code, class: classId, occupancy },
    })
  })
}

/** Officers who may not see the number get dots in its place: these stand for the number behind them. */
const typedPhone = (typed: string | null | undefined, { contactPhone }: VivovMember): string | null =>
  typed?.includes('•') ? contactPhone : (normalizeMemberPhone(typed) ?? null)

/** Answers whose the member is then. */
function saveMainContact(
  context: ServiceContext,
  member: VivovMember,
  typed: ContactInput,
  isSamePerson: boolean | undefined,
): string {
  const { db } = context
  const { customerId } = member
  if (!customerId) {
    const contactId = findOrCreateContactCustomer(context, typed.name, typed.phone ?? undefined)
    startMainContact(db, member, contactId)
    return contactId
  }
  const keepsNumber = isNumberOf(member, typed.phone)
  const stranger = keepsNumber ? undefined : findStranger(db, typed, customerId)
  const question = samePersonQuestion(db, { ...member, customerId }, typed, stranger)
  if (question && isSamePerson === undefined) throw newSamePersonError(question)
  // A number that was left in the form belongs to who left.
  if (question?.isNewcomer && !isSamePerson)
    return startNewResident(context, member, keepsNumber ? { name: typed.name } : typed)
  const { address, notes } = getCustomer(context, customerId)
  updateCustomer(context, customerId, { ...typed, address, notes }, { mayShareNumber: true })
  return stranger && isSamePerson
    ? mergeCustomers(db, customerId, stranger.id)
    : resolveMergedCustomerId(db, customerId)
}
