import { maskText } from '../../core/audit-log'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { joinContact } from '../../customers/families'
import { canAccessMemberBlock } from '../../group/collector-blocks'
import { canSeeNames } from '../../group/rights'
import { presentMonth } from '../../group/settings'
import { newNotFoundError } from '../../shared/errors'
import type { MemberKind } from '../../shared/group-kinds'
import type { MemberStatus, Occupancy } from '../../shared/labels/members'
import { nextMonthKey } from '../../shared/periods'
import { compareNatural, textSearch } from '../../shared/text'
import { parseHouseCode } from './member-codes'

/** Who is billed: a house in a neighbourhood, a person in every other kind of group. */
export interface VivovMember {
  id: string
  kind: MemberKind
  code: string
  billTo: BillTo
  status: MemberStatus
  /** Empty while nobody is known to the group. */
  contactName: string
  contactPhone: string | null
  locationId: string | null
  /** Houses only. */
  block: string | null
  number: string | null
  occupancy: Occupancy | null
  classId: string | null
  customerId: string | null
  scheduleId: string | null
  leftOn: string | null
  note: string | null
}

/** Of a house that is let: who gets the bill. */
export type BillTo = 'PEMILIK' | 'PENYEWA'

type MemberRow = Row<'vivov_members'> & {
  c_id: string | null
  c_name: string | null
  c_phone: string | null
}

const WITH_CONTACT = `SELECT m.*, c.id AS c_id, c.name AS c_name, c.phone AS c_phone
  FROM vivov_members m ${joinContact('m.customer_id')}`

export function getVivovMember(db: AppDatabase, id: string): VivovMember {
  const row = queryOne<MemberRow>(db, `${WITH_CONTACT} WHERE m.id = ? AND m.deleted_at IS NULL`, [id])
  if (!row) throw newNotFoundError('Anggota')
  return memberFromRow(row)
}

/** The members of this location as people count their codes. */
export function loadVivovMembers(
  db: AppDatabase,
  { search = '', status, shown = member => member }: MemberQuery = {},
): VivovMember[] {
  const rows = queryAll<MemberRow>(db, `${WITH_CONTACT} WHERE m.deleted_at IS NULL AND m.location_id = ?`, [
    requireStoreLocationId(db),
  ])
  const isFound = searchFilter(search)
  return rows
    .map(memberFromRow)
    .filter(member => (!status || member.status === status) && isFound(shown(member)))
    .sort((a, b) => compareNatural(a.code, b.code))
}

interface MemberQuery {
  search?: string
  status?: MemberStatus
  /** What of a member may be searched: a hit would give away what the list hides. */
  shown?: (member: VivovMember) => Searched
}

type Searched = Pick<VivovMember, 'code' | 'contactName' | 'contactPhone'>

/** By code or name; by phone only from three digits on, since fewer are in nearly every number. */
function searchFilter(search: string): (member: Searched) => boolean {
  const isIn = textSearch(search)
  const digits = onlyDigits(search)
  return ({ code, contactName, contactPhone }) =>
    isIn(code) || isIn(contactName) || (digits.length >= 3 && onlyDigits(contactPhone ?? '').includes(digits))
}

const onlyDigits = (text: string) => text.replace(/\D/g, '')

/** Every block that has members; empty for those without one. */
export const listMemberBlocks = (db: AppDatabase): string[] =>
  queryAll<{ block: string }>(
    db,
    "SELECT DISTINCT coalesce(block, '') AS block FROM vivov_members WHERE deleted_at IS NULL AND location_id = ?",
    [requireStoreLocationId(db)],
  )
    .map(({ block }) => block)
    .sort(compareNatural)

/** From when new members are billed, unless somebody chooses: next month. */
export const defaultFirstBilledMonth = (db: AppDatabase): string => nextMonthKey(presentMonth(db))

/** The contact's name as this officer may see it. */
export const shownContactName = (context: ServiceContext, { code, contactName }: VivovMember): string =>
  canSeeNames(context) ? shownName(code, contactName) : ''

/** The number as this officer may see it. */
export const shownPhone = (
  context: ServiceContext,
  phone: string | null,
  block: string | null,
): string | null =>
  phone && !canAccessMemberBlock(context, block, { contact: true }) ? maskText(phone) : phone

const memberFromRow = (row: MemberRow): VivovMember => ({
  id: row.id,
  kind: row.kind as MemberKind,
  code: row.code,
  billTo: row.bill_to as BillTo,
  status: row.status as MemberStatus,
  contactName: row.c_name ?? '',
  contactPhone: row.c_phone,
  locationId: row.location_id,
  block: row.block,
  number: row.number,
  occupancy: row.occupancy as Occupancy | null,
  classId: row.class_id,
  customerId: row.c_id,
  scheduleId: row.schedule_id,
  leftOn: row.left_on,
  note: row.note,
})

/** What a house's payer is called until somebody knows the name. */
export const defaultPayerName = (memberCode: string): string => `Warga ${memberCode}`

/** Whichever house it was. */
export function isDefaultPayerName(name: string): boolean {
  const code = parseHouseCode(name.slice(defaultPayerName('').length))
  return code !== undefined && name === defaultPayerName(code)
}

export const unnamedPayer = 'Nama belum diisi'

/** In a message. Nobody is called "Warga A-1". */
export const addressedName = (memberCode: string, name: string): string =>
  knownName(memberCode, name) ?? 'Bapak/Ibu'

export const knownName = (memberCode: string, name: string): string | undefined =>
  name && name !== unnamedPayer && name !== defaultPayerName(memberCode) ? name : undefined

export const shownName = (memberCode: string, name: string): string =>
  name === defaultPayerName(memberCode) ? unnamedPayer : name
