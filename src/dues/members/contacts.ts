import { insertAuditLog } from '../../core/audit-log'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRows,
} from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { newId, stableIdFromKey } from '../../core/ids'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { isSameName, recognisableNumber } from '../../customers/auto-merge'
import { createCustomer, customersWithNumber } from '../../customers/customers'
import { customerMergeIds, joinContact } from '../../customers/families'
import { currentMemberKind } from '../../group/group-kind'
import { requireVivovManage } from '../../group/rights'
import { todayKeyInZone } from '../../group/settings'
import { newInvalidError } from '../../shared/errors'
import type { MemberKind } from '../../shared/group-kinds'
import { normalizePhoneNational } from '../../shared/phones'
import { personNameKey, trimToNull } from '../../shared/text'
import { getVivovMember, type VivovMember } from './members'

/*
 * A house outlives its residents. Its contacts are customers for a time: who comes next ends the time of who was
 * there before, so that the history of the house can be read for ever.
 */

/** The main contact, who gets the bills, and one more person to reach. */
export type ContactRole = 'UTAMA' | 'KEDUA'

export interface MemberContact {
  id: string
  customerId: string
  name: string
  phone: string | null
  role: ContactRole
  fromOn: string | null
  /** None while the person is still the contact. */
  toOn: string | null
}

/** Those of today first. */
export const listMemberContacts = (db: AppDatabase, memberId: string): MemberContact[] =>
  queryAll(
    db,
    `SELECT k.id, c.id AS customerId, c.name, c.phone, k.role, k.from_on AS fromOn, k.to_on AS toOn
     FROM vivov_member_contacts k ${joinContact('k.customer_id')}
     WHERE k.member_id = ? AND k.deleted_at IS NULL AND c.id IS NOT NULL ORDER BY k.to_on IS NOT NULL, k.role, k.from_on DESC, k.created_at DESC`,
    [memberId],
  )

export interface ContactInput {
  name: string
  phone?: string | null
}

export function addSecondContact(context: ServiceContext, memberId: string, input: ContactInput): string {
  requireVivovManage(context)
  const { db, user } = context
  const member = getVivovMember(db, memberId)
  const contact = checkContact(input, 'Nama kontak kedua wajib diisi')
  return inTransaction(db, () => {
    const customerId = findOrCreateContactCustomer(context, contact.name, contact.phone)
    const id = startContactPeriod(db, member.id, customerId, 'KEDUA')
    insertAuditLog(db, user.id, 'CREATE', 'vivov_member_contacts', {
      entityId: id,
      after: { member: memberId, role: 'KEDUA' },
    })
    return id
  })
}

export function checkContact({ name: typed, phone }: ContactInput, nameMissing: string) {
  const name = trimToNull(typed)
  if (!name) throw newInvalidError(nameMissing)
  return { name, phone: normalizeMemberPhone(phone) }
}

interface PeriodDetails {
  id?: string
  fromOn?: string
  /** When whoever had the role before was gone already. */
  leftOn?: string | null
}

/** Nobody shares a role with whoever had it before. */
export function startContactPeriod(
  db: AppDatabase,
  memberId: string,
  customerId: string,
  role: ContactRole,
  {
    id = idOfSuccessor(db, memberId, role, customerId),
    fromOn = todayKeyInZone(db),
    leftOn,
  }: PeriodDetails = {},
): string {
  const now = nowIso()
  endContactPeriod(db, memberId, role, leftOn)
  insertRow(db, 'vivov_member_contacts', {
    id,
    member_id: memberId,
    customer_id: customerId,
    role,
    from_on: fromOn,
    created_at: now,
    updated_at: now,
  })
  return id
}

export const endContactPeriod = (
  db: AppDatabase,
  memberId: string,
  role: ContactRole,
  leftOn?: string | null,
): void =>
  reviseRows(
    db,
    'vivov_member_contacts',
    { to_on: leftOn ?? todayKeyInZone(db) },
    'member_id = ? AND role = ? AND to_on IS NULL AND deleted_at IS NULL',
    [memberId, role],
  )

/**
 * A time as contact ends once: two phones that note the same newcomer write the same rows. Otherwise what was paid on
 * one of them would be lost to the other.
 */
export function idOfSuccessor(
  db: AppDatabase,
  memberId: string,
  role: ContactRole,
  successor: string,
): string {
  const ending = queryOne<{ id: string }>(
    db,
    `SELECT id FROM vivov_member_contacts
     WHERE member_id = ? AND role = ? AND to_on IS NULL AND deleted_at IS NULL ORDER BY id`,
    [memberId, role],
  )
  return ending ? stableIdFromKey(`vivov-contact|${ending.id}|${successor}`) : newId()
}

/** Answers whose record it is. */
export const findOrCreateContactCustomer = (
  context: ServiceContext,
  name: string,
  phone: string | undefined,
  idOfNew?: string,
): string =>
  findPerson(context.db, { name, phone }) ??
  createCustomer(context, { name, phone }, idOfNew, { mayShareNumber: true })

/**
 * A number doesn't tell who somebody is: a family shares a phone, and a tenant is noted with the landlord's. So it finds
 * only who has this name, too, with or without a "Pak". In an arisan "Bu Joko" isn't Joko: there each name stands for
 * itself.
 */
export function findPerson(db: AppDatabase, { name, phone }: ContactInput): string | undefined {
  const holders = customersWithNumber(db, phone)
  const isPerson = (id: string) => membersOfContact(db, id).some(({ kind }) => kind === 'ORANG')
  const person =
    holders.find(holder => isSameName(holder.name, name)) ??
    (currentMemberKind(db) === 'RUMAH'
      ? holders.find(holder => isNameOfOne(holder.name, name) && !isPerson(holder.id))
      : undefined)
  return person?.id
}

/** Forms of address aside. */
export const isNameOfOne = (a: string, b: string): boolean =>
  isSameName(a, b) || (personNameKey(a) !== '' && personNameKey(a) === personNameKey(b))

/** One person may own several houses, but two persons who share a contact would share its name and its credit. */
export function refuseNumberOfAnotherPerson(
  { db }: ServiceContext,
  { name, phone }: ContactInput,
  member?: VivovMember,
): void {
  // Two phones may have added two persons with one number: each then keeps it.
  if (isSameNumber(phone, member?.contactPhone)) return
  const holder = customersWithNumber(db, phone).find(
    holder => !isSameName(holder.name, name) && isMainContactOfAnother(db, holder.id, member?.id),
  )
  if (holder) throw newInvalidError(numberTakenText(holder.name))
}

export function isSameNumber(a: string | null | undefined, b: string | null | undefined): boolean {
  const number = recognisableNumber(a)
  return number !== undefined && number === recognisableNumber(b)
}

export const numberTakenText = (holder: string): string => `Nomor telepon sudah dipakai pelanggan "${holder}"`

/** In this group. */
const isMainContactOfAnother = (db: AppDatabase, customerId: string, memberId?: string): boolean =>
  membersOfContact(db, customerId, memberId).some(
    ({ locationId }) => locationId === requireStoreLocationId(db),
  )

/** For whom this contact pays, in all of the group's books. */
export const membersOfContact = (db: AppDatabase, customerId: string, exceptMemberId?: string) =>
  queryAll<{ code: string; kind: MemberKind; locationId: string }>(
    db,
    `SELECT code, kind, location_id AS locationId FROM vivov_members
     WHERE customer_id IN (SELECT value FROM json_each(?)) AND id IS NOT ? AND deleted_at IS NULL
     ORDER BY kind DESC, code`,
    [JSON.stringify(customerMergeIds(db, customerId)), exceptMemberId ?? null],
  )

/** None when nothing was typed. */
export function normalizeMemberPhone(typed: string | null | undefined): string | undefined {
  const written = trimToNull(typed)
  if (!written) return undefined
  const phone = normalizePhoneNational(written)
  if (!phone) throw newInvalidError(`Nomor HP "${written}" tidak sah. Tulis seperti 0812 3456 7890.`)
  return phone
}
