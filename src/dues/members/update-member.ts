/*
 * Changes a stored member from a draft and carries the change on to the customer and the bill
 * schedule. The draft is checked and the person recognised before the transaction opens, so a
 * refusal there leaves nothing half written. Inside it the member's own fields come first, then
 * `moveIn` for a newcomer or `mendMember` for the same people, and last the bills and the audit
 * log.
 */
import { redraftBills } from '../../billing/schedules/schedule-runs'
import { insertAuditLog } from '../../core/audit-log'
import { inTransaction, reviseRow, reviseRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { getCustomer, updateCustomer } from '../../customers/customers'
import { resolveMergedCustomerId } from '../../customers/families'
import { requireVivovManage } from '../../group/rights'
import { isLivedInAgain } from '../../shared/empty-houses'
import { trimToNull } from '../../shared/text'
import { isSameNumber, normalizeMemberPhone, refuseNumberOfAnotherPerson } from './contacts'
import { takeClass } from './fees/member-terms'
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
import { reactivateMember } from './member-end'
import { getVivovMember, type VivovMember } from './members'
import { classOfSame, moveIn, type Newcomer } from './move-in'
import { isNewcomer } from './same-person'
import { recogniseNewcomer } from './wrong-newcomer'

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
  // An empty code keeps the present one. For a person the code in the draft is ignored.
  const code = isHouse ? checkHouseCode(trimToNull(draft.code) ?? member.code) : member.code
  requireFreeCode(db, code, memberId)
  const name = checkName(draft.name, isHouse ? code : undefined)
  const phone = typedPhone(draft.phone, member)
  if (!isHouse) refuseNumberOfAnotherPerson(context, { name, phone }, member)
  const note = checkNote(draft.note)
  // The draft comes first, then what is stored, then DIHUNI. A person has no occupancy, so null is
  // written.
  const occupancy = isHouse ? checkOccupancy(draft.occupancy ?? member.occupancy ?? 'DIHUNI') : null
  const billTo = checkBillTo(draft.billTo ?? member.billTo)
  const classId = checkClass(db, draft.classId ?? member.classId)
  const { block, number } = isHouse ? splitHouseCode(code) : member

  const typed = { name, phone, occupancy, billTo, classId }
  const { known, mistakeIn } = recogniseNewcomer(db, member, typed, isSamePerson)
  // True when the recognised customer is not the present one but the phone is still the old
  // contact's, as when only the name was typed over. The newcomer then moves in without a number.
  const isLeftNumber = known !== member.customerId && isSameNumber(phone, member.contactPhone)
  // A recognised mistake goes through `moveIn` whatever was answered. Otherwise an answer decides,
  // false meaning new, and only without one does `isNewcomer` judge.
  const isNew =
    mistakeIn !== undefined ||
    (isSamePerson === undefined ? isNewcomer(db, member, typed, known) : !isSamePerson)

  inTransaction(db, () => {
    reviseRow(db, 'vivov_members', memberId, { code, block, number, bill_to: billTo, note })
    // `IS NOT` also counts a null as different, so an empty number base is filled, while an equal
    // one is not written again. A member without a schedule matches no row.
    reviseRows(db, 'bill_schedules', { number_base: code }, 'id = ? AND number_base IS NOT ?', [
      member.scheduleId,
      code,
    ])
    // A number that still stands in the form belongs to who left.
    if (isNew) moveIn(context, member, { ...typed, phone: isLeftNumber ? null : phone, known, mistakeIn })
    else mendMember(context, member, typed)
    // Has to follow the writes above, so that the bills are drafted from the new code, customer
    // and class.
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

/** The people are the same. In a house that they had left they live again. */
function mendMember(context: ServiceContext, member: VivovMember, typed: Newcomer): void {
  const { db } = context
  const { id, scheduleId } = member
  const { name, phone, occupancy } = typed
  const { classId, fromMonth } = classOfSame(db, member, typed)
  // The form knows neither address nor notes, so they are read and handed back unchanged with the
  // new name and phone.
  const { address, notes } = getCustomer(context, member.customerId!)
  updateCustomer(context, member.customerId!, { name, phone, address, notes }, { mayShareNumber: true })
  // The update may have merged the customer into another one. The id is therefore looked up
  // afterwards, and the member and the schedule both get the one that remains.
  const customerId = resolveMergedCustomerId(db, member.customerId!)
  if (member.status !== 'AKTIF' && isLivedInAgain(member, occupancy)) reactivateMember(context, id)
  reviseRow(db, 'vivov_members', id, { class_id: classId, occupancy, customer_id: customerId })
  reviseRows(db, 'bill_schedules', { customer_id: customerId }, 'id = ? AND customer_id IS NOT ?', [
    scheduleId,
    customerId,
  ])
  // An unchanged class leaves the terms of the member alone. `fromMonth` matters only here.
  if (classId !== member.classId) takeClass(context, id, fromMonth)
}
