import { redraftBills } from '../../billing/schedules/schedule-runs'
import { insertAuditLog } from '../../core/audit-log'
import { inTransaction, reviseRow, reviseRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { createCustomer, findCustomerByPhone, getCustomer, updateCustomer } from '../../customers/customers'
import { mergeIntoKnownCustomer } from '../../customers/merge-group'
import { requireVivovManage } from '../../group/rights'
import { normalizePhoneNational } from '../../shared/phones'
import { trimToNull } from '../../shared/text'
import {
  isMainContactOfAnother,
  normalizeMemberPhone,
  refuseNumberOfAnotherPerson,
  startMainContact,
} from './contacts'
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
import { refreshMemberScheduleTerms } from './member-terms'
import { defaultFirstBilledMonth, defaultPayerName, getVivovMember, type VivovMember } from './members'

/** Keeps the contact, the numbers of the bills and what is billed in step with the member. */
export function updateVivovMember(context: ServiceContext, memberId: string, draft: MemberDraft): void {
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
    const contactId = saveMainContact(context, member, name, phone)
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
      refreshMemberScheduleTerms(context, memberId, defaultFirstBilledMonth(db), 'Golongan diganti')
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

/** A number that belongs to somebody else makes that person the contact, whose name stays as it is. */
function saveMainContact(
  context: ServiceContext,
  member: VivovMember,
  name: string,
  phone: string | null,
): string {
  const { customerId } = member
  const other = findCustomerByPhone(context, phone, customerId ?? undefined)?.id
  if (customerId && !other && !leavesSharedContact(context, member, name, phone)) {
    const { address, notes } = getCustomer(context, customerId)
    updateCustomer(context, customerId, { name, phone, address, notes })
    return customerId
  }
  if (customerId && other && isNameless(member)) {
    mergeIntoKnownCustomer(context.db, customerId, other)
    return other
  }
  const contactId = other ?? createCustomer(context, { name, phone })
  startMainContact(context.db, member, contactId)
  return contactId
}

/** Another name with another number is another person: the other members keep the contact that they have. */
const leavesSharedContact = (
  { db }: ServiceContext,
  { id, customerId, contactName, contactPhone }: VivovMember,
  name: string,
  phone: string | null,
): boolean =>
  name !== contactName &&
  phone !== (normalizePhoneNational(contactPhone ?? '') ?? contactPhone) &&
  isMainContactOfAnother(db, customerId!, id)

/**
 * Such a contact only gets to be known. What the group holds for it would never be found again: nobody's number leads
 * to it. One with a name may be somebody else than the number's holder, and a merge can't be undone.
 */
const isNameless = ({ code, contactName, contactPhone }: VivovMember): boolean =>
  !contactPhone && contactName === defaultPayerName(code)
