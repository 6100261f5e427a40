/*
 * Checks the draft of one house or person and writes it as a member, together with its contact,
 * its billing schedule and the terms of that schedule. A draft passes `checkNewMember` first;
 * `insertMember` then does its writing in one transaction, so a failure leaves no contact or
 * schedule without its member. The ids are settled before the inserts, because the schedule refers
 * to the member although the member's row is written after it.
 */
import { requireBillingAppRight } from '../../billing/bill-apps'
import { redraftBills } from '../../billing/schedules/schedule-runs'
import {
  insertScheduleTermsVersion,
  type ScheduleTerms,
  validateScheduleTerms,
} from '../../billing/schedules/schedule-terms'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { actIds, newId } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { currentGroupKind, currentMemberKind } from '../../group/group-kind'
import { newLinkCode } from '../../group/link-info'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import { padTwo } from '../../shared/dates'
import { newInvalidError } from '../../shared/errors'
import { nextMonthKey } from '../../shared/periods'
import {
  findOrCreateContactCustomer,
  normalizeMemberPhone,
  refuseNumberOfAnotherPerson,
  startContactPeriod,
} from './contacts'
import { defaultClassFor, seedDefaultMemberClasses } from './fees/classes'
import { duesDueDay, newestTerms } from './fees/newest-terms'
import { existingMemberCodes, nextPersonCodes, splitHouseCode } from './member-codes'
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

const LONGEST_NAME = 120
const LONGEST_NOTE = 300

/** One new house or person, typed into the form. */
export function createMemberFromForm(context: ServiceContext, draft: MemberDraft): string {
  requireVivovManage(context)
  return saveVivovMember(context, draft)
}

/**
 * Registers a member with its contact and the schedule by which it is billed, wherever it comes from. Whoever adds
 * many at once has read the codes in use, and gives each member a free one.
 */
export function saveVivovMember(context: ServiceContext, draft: MemberDraft, presetCode?: string): string {
  const member = checkNewMember(context.db, draft, presetCode)
  // Persons only: a house may come with a number that is in the books already, as one contact can
  // have several houses.
  if (member.kind === 'ORANG') refuseNumberOfAnotherPerson(context, member)
  return inTransaction(context.db, () => insertMember(context, member))
}

/** Somebody from a list, whose line has been read with `readListedNumbers`. */
export function saveListedMember(context: ServiceContext, draft: MemberDraft, presetCode?: string): string {
  const member = checkNewMember(context.db, draft, presetCode)
  return inTransaction(context.db, () => insertMember(context, member))
}

type NewMember = ReturnType<typeof checkNewMember>

function checkNewMember(db: AppDatabase, draft: MemberDraft, presetCode?: string) {
  // Comes first because the class chosen further down is looked up among these.
  seedDefaultMemberClasses(db, requireStoreLocationId(db), currentGroupKind(db))
  const kind = currentMemberKind(db)
  const isHouse = kind === 'RUMAH'
  // A preset code skips both the drawing of a code and the check that it is free, so the caller
  // has to answer for it.
  const code = presetCode ?? newMemberCode(db, draft, isHouse)
  const name = checkName(draft.name, isHouse ? code : undefined)
  if (name.length > LONGEST_NAME) throw newInvalidError(`Nama paling banyak ${LONGEST_NAME} huruf`)
  const phone = normalizeMemberPhone(draft.phone)
  const note = checkNote(draft.note)
  if (note && note.length > LONGEST_NOTE) throw newInvalidError(`Catatan paling banyak ${LONGEST_NOTE} huruf`)
  // What a draft says of occupancy is dropped for persons. A house that says nothing counts as
  // DIHUNI, and this value also picks its class where the draft names none.
  const occupancy = isHouse ? checkOccupancy(draft.occupancy ?? 'DIHUNI') : null
  const billTo = checkBillTo(draft.billTo ?? 'PEMILIK')
  const classId = checkClass(db, draft.classId ?? defaultClassFor(db, kind, occupancy))
  const { firstBilledMonth } = draft
  // A missing or empty month passes; `firstBillDate` then chooses one.
  if (firstBilledMonth && !isMonthPeriodCode(firstBilledMonth))
    throw newInvalidError('Bulan mulai ditagih tidak valid')
  return { kind, code, name, phone, note, occupancy, billTo, classId, firstBilledMonth }
}

function newMemberCode(db: AppDatabase, draft: MemberDraft, isHouse: boolean): string {
  // A code in the draft of a person is not looked at.
  if (!isHouse) return nextPersonCodes(existingMemberCodes(db), 1)[0]
  const code = checkHouseCode(draft.code)
  requireFreeCode(db, code)
  return code
}

function insertMember(context: ServiceContext, member: NewMember): string {
  const { db } = context
  const { kind, code, note, occupancy, billTo, classId } = member
  const now = nowIso()
  const locationId = requireStoreLocationId(db)
  // Decided once for the whole member, so that its contact, schedule, terms and contact period
  // take their ids from the same source as the member itself.
  const ids = idsOfMember(db, member, locationId)
  const id = ids('vivov_members')
  const joinedOn = todayKeyInZone(db)
  const customerId = findOrCreateContactCustomer(context, member.name, member.phone, ids('customers'))
  const startOn = firstBillDate(joinedOn, duesDueDay(db), member.firstBilledMonth)
  // The member's row is not written yet, so the terms are worked out from the values it is going
  // to have, for the month of the first bill.
  const terms = newestTerms(db, { id, location_id: locationId, class_id: classId }, startOn.slice(0, 7))
  const schedule = { customerId, locationId, code, memberId: id, startOn, terms }
  // Goes in before the member, whose row holds the id of the schedule.
  const scheduleId = createMemberSchedule(context, schedule, ids)
  insertRow(db, 'vivov_members', {
    id,
    location_id: locationId,
    kind,
    code,
    ...(kind === 'RUMAH' && splitHouseCode(code)),
    class_id: classId,
    occupancy,
    customer_id: customerId,
    bill_to: billTo,
    schedule_id: scheduleId,
    joined_on: joinedOn,
    track_code: newLinkCode(),
    note,
    created_at: now,
    updated_at: now,
  })
  startContactPeriod(db, id, customerId, 'UTAMA', { id: ids('vivov_member_contacts') })
  // Waits until the schedule, its terms, the member and the contact period are all written, so
  // that the drafts can draw on the finished set.
  redraftBills(db, scheduleId)
  insertAuditLog(db, context.user.id, 'CREATE', 'vivov_members', {
    entityId: id,
    after: { code, class: classId, occupancy },
  })
  return id
}

/**
 * Two offline phones that add the same house write one house, and later the same bills. Two persons with one number
 * are two people, and so is a house whose code another had before it was renamed.
 */
function idsOfMember(
  db: AppDatabase,
  { kind, code }: NewMember,
  locationId: string,
): ReturnType<typeof actIds> {
  const key = `vivov-house|${locationId}|${code}`
  // A house added as C-1 and later renamed to C-2 keeps the id made from C-1. A new house C-1
  // finds that id held and gets fresh ones instead of colliding with it. The query sees a row
  // whatever its state.
  const isHeld = () =>
    queryOne(db, 'SELECT 1 FROM vivov_members WHERE id = ?', [actIds(key)('vivov_members')])
  return kind === 'RUMAH' && !isHeld() ? actIds(key) : newId
}

/** Who joins in the course of a month pays from the next one on, unless somebody chose another. */
function firstBillDate(joinedOn: string, dueDay: number, firstBilledMonth?: string | null): string {
  const joined = joinedOn.slice(0, 7)
  // With due day 5, joining on 1 March gives 5 March, and joining on 2 March gives 5 April. A
  // chosen June gives 5 June whatever the day of joining. An empty choice counts as none.
  const month = firstBilledMonth || (joinedOn.endsWith('-01') ? joined : nextMonthKey(joined))
  return `${month}-${padTwo(dueDay)}`
}

/**
 * What the schedule needs to know of a member whose own row does not exist yet.
 */
interface MemberSchedule {
  customerId: string
  locationId: string
  code: string
  memberId: string
  /**
   * Serves twice: as the start of the schedule and as the day from which its first terms hold.
   */
  startOn: string
  terms: ScheduleTerms
}

function createMemberSchedule(
  context: ServiceContext,
  schedule: MemberSchedule,
  ids: ReturnType<typeof actIds>,
): string {
  // A right of its own, beside the one that the callers ask for. It is checked after the contact
  // was found or created, so a refusal relies on the surrounding transaction to take a new contact
  // back.
  requireBillingAppRight(context, 'VIVOV', 'customers.manage')
  validateScheduleTerms(schedule.terms)
  const { db, user } = context
  const subject = { app: 'VIVOV', refType: 'vivov_member', refId: schedule.memberId }
  const id = ids('bill_schedules')
  const now = nowIso()
  insertRow(db, 'bill_schedules', {
    id,
    app: subject.app,
    ref_type: subject.refType,
    ref_id: subject.refId,
    customer_id: schedule.customerId,
    location_id: schedule.locationId,
    number_base: schedule.code,
    start_on: schedule.startOn,
    created_at: now,
    updated_at: now,
  })
  insertScheduleTermsVersion(
    context,
    id,
    schedule.startOn,
    schedule.terms,
    null,
    now,
    ids('bill_schedule_terms'),
  )
  insertAuditLog(db, user.id, 'BILL_SCHEDULE_CREATE', 'bill_schedules', { entityId: id, after: subject })
  return id
}
