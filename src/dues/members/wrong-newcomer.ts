import { type AppDatabase, queryAll } from '../../core/database'
import { isSameName } from '../../customers/auto-merge'
import { customerMergeIds } from '../../customers/families'
import { businessTimeZone, todayKeyInZone } from '../../group/settings'
import { addDaysToKey, dateKeyInZone, formatDateLong } from '../../shared/dates'
import { AppError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { totalOf } from '../../shared/numbers'
import { OWED } from '../ledger/owed-bills'
import {
  type ContactInput,
  findPerson,
  isNameOfOne,
  isSameNumber,
  listMemberContacts,
  type MemberContact,
} from './contacts'
import { isDefaultPayerName, type VivovMember } from './members'
import type { SamePersonQuestion } from './same-person'

/*
 * Newcomers are sometimes noted in the wrong house. Who lives there is then named once more, and has never left: what was
 * billed meanwhile is theirs.
 */

/** Many notice it when the house's bill is out. */
const DAYS_TO_PUT_RIGHT = 31

export interface KnownNewcomer {
  /** The record that the books have of who moves in. */
  known?: string
  /** In this month others were noted here by mistake. */
  mistakeIn?: string
}

/** Refused with the question where bills hang on the mistake; `isSame` is the answer. */
export function recogniseNewcomer(
  db: AppDatabase,
  member: VivovMember,
  typed: ContactInput,
  isSame?: boolean,
): KnownNewcomer {
  if (isDefaultPayerName(member.contactName) && isDefaultPayerName(typed.name)) return {}
  const replaced = listJustReplaced(db, member)
  const known =
    replaced.find(isNamedAgain(member, typed))?.customerId ??
    findPerson(db, typed) ??
    (isSame !== false && comesBack(member, typed) ? member.customerId! : undefined)
  const back = replaced.find(({ customerId }) => customerId === known)
  if (!back || member.status !== 'AKTIF' || isSame === false) return { known }
  if (!isSame) askIfNeverLeft(db, member, back.name)
  return { known, mistakeIn: back.toOn!.slice(0, 7) }
}

/** Who was the main contact until some weeks ago. */
export function listJustReplaced(db: AppDatabase, { id, customerId }: VivovMember): MemberContact[] {
  const since = addDaysToKey(todayKeyInZone(db), -DAYS_TO_PUT_RIGHT)
  return listMemberContacts(db, id).filter(
    contact => contact.role === 'UTAMA' && (contact.toOn ?? '') >= since && contact.customerId !== customerId,
  )
}

/** Also without a number, or with that of who was noted by mistake, which still stands in the form. */
function isNamedAgain({ kind, contactName, contactPhone }: VivovMember, { name, phone }: ContactInput) {
  const isNamedSo = kind === 'RUMAH' ? isNameOfOne : isSameName
  return (replaced: MemberContact): boolean =>
    isNamedSo(replaced.name, name) &&
    !isNamedSo(contactName, name) &&
    (!phone || !replaced.phone || isSameNumber(phone, replaced.phone) || isSameNumber(phone, contactPhone))
}

/** To the house that they had left. Where both have a number, that tells who it is. */
const comesBack = (
  { status, contactName, contactPhone }: VivovMember,
  { name, phone }: ContactInput,
): boolean => status !== 'AKTIF' && isNameOfOne(contactName, name) && !(phone && contactPhone)

function askIfNeverLeft(db: AppDatabase, member: VivovMember, name: string): void {
  const bills = listBillsInWrongName(db, member)
  if (bills.length === 0) return
  const { code, contactName } = member
  const notedOn = dateKeyInZone(new Date(bills[0].notedAt), businessTimeZone(db))
  const question: SamePersonQuestion = {
    title: `Warga ${code} masih sama?`,
    change: `${contactName} tercatat di ${code} sejak ${formatDateLong(notedOn)}, dengan tagihan ${formatRupiah(totalOf(bills.map(({ total }) => total)))}.`,
    ifYes: `Sama: ${name} tidak pernah pindah, dan tagihan itu miliknya.`,
    ifNo: `Tidak: ${contactName} sempat tinggal di sini, dan tagihan itu tetap miliknya.`,
    no: 'Tidak',
    yesIsSame: true,
  }
  throw new AppError('SAME_PERSON', `${question.title} ${question.change}`, undefined, question)
}

/** What went out since the present contact was noted, and nobody has paid anything on. */
export const listBillsInWrongName = (
  db: AppDatabase,
  { id, scheduleId, customerId }: VivovMember,
): { id: string; total: number; notedAt: string }[] =>
  queryAll(
    db,
    `SELECT i.id, i.subtotal_idr AS total, k.created_at AS notedAt FROM vivov_member_contacts k
     JOIN bill_invoices i ON i.schedule_id = ? AND i.issued_at > k.created_at
     WHERE k.member_id = ? AND k.role = 'UTAMA' AND k.to_on IS NULL AND k.deleted_at IS NULL
       AND i.customer_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL AND i.paid_idr = 0 AND ${OWED}`,
    [scheduleId, id, JSON.stringify(customerMergeIds(db, customerId!))],
  )
