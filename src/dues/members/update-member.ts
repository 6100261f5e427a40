import { defaultPayerName } from '../../billing/dues-invoices'
import { refreshMemberScheduleTerms } from '../../billing/member-terms'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, execute, inTransaction, queryOne } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { createCustomer, findCustomerByPhone, getCustomer, updateCustomer } from '../../customers/customers'
import { resolveMergedCustomerId } from '../../customers/families'
import { newInvalidError } from '../../shared/errors'
import { trimToNull } from '../../shared/text'
import { normalizeMemberPhone, setMainContact } from './contacts'
import { splitHouseCode } from './member-codes'
import {
  checkBillTo,
  checkClass,
  checkHouseCode,
  checkNote,
  checkOccupancy,
  type MemberDraft,
  requireFreeCode,
} from './member-draft'
import { defaultFirstBilledMonth, getVivovMember, type VivovMember } from './members'

/** Keeps the contact, the numbers of the bills and what is billed in step with the member. */
export function updateVivovMember(context: ServiceContext, memberId: string, draft: MemberDraft): void {
  requirePermission(context, 'customers.manage')
  const { db, user } = context
  const member = getVivovMember(db, memberId)
  const isHouse = member.kind === 'RUMAH'
  const code = isHouse ? checkHouseCode(trimToNull(draft.code) ?? member.code) : member.code
  requireFreeCode(db, code, memberId)
  const name = trimToNull(draft.name) ?? (isHouse ? defaultPayerName(code) : undefined)
  if (!name) throw newInvalidError('Nama anggota wajib diisi')
  const phone = typedPhone(draft.phone, member)
  const note = checkNote(draft.note)
  const occupancy = isHouse ? checkOccupancy(draft.occupancy ?? member.occupancy ?? 'DIHUNI') : null
  const billTo = checkBillTo(draft.billTo ?? member.billTo)
  const classId = checkClass(db, draft.classId ?? member.classId)
  const { block, number } = isHouse ? splitHouseCode(code) : member

  inTransaction(db, () => {
    saveMainContact(context, member, name, phone)
    const now = nowIso()
    execute(
      db,
      `UPDATE vivov_members SET code = ?, block = ?, number = ?, class_id = ?, occupancy = ?, bill_to = ?, note = ?,
       updated_at = ?, version = version + 1 WHERE id = ?`,
      [code, block, number, classId, occupancy, billTo, note, now, memberId],
    )
    if (member.scheduleId && code !== member.code)
      execute(
        db,
        'UPDATE bill_schedules SET number_base = ?, updated_at = ?, version = version + 1 WHERE id = ?',
        [code, now, member.scheduleId],
      )
    if (classId !== member.classId)
      refreshMemberScheduleTerms(context, memberId, defaultFirstBilledMonth(db), 'Golongan diganti')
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
): void {
  const { db } = context
  const ownId = liveContactId(db, member)
  const contactId =
    findCustomerByPhone(context, phone, ownId)?.id ?? ownId ?? createCustomer(context, { name, phone })
  if (contactId !== member.customerId) setMainContact(db, member, contactId)
  if (contactId !== ownId) return
  const { address, notes } = getCustomer(context, ownId)
  updateCustomer(context, ownId, { name, phone, address, notes })
}

/** The contact may have been merged into another customer since, or be gone. */
const liveContactId = (db: AppDatabase, { customerId }: VivovMember): string | undefined =>
  customerId
    ? queryOne<{ id: string }>(db, 'SELECT id FROM customers WHERE id = ? AND deleted_at IS NULL', [
        resolveMergedCustomerId(db, customerId),
      ])?.id
    : undefined
