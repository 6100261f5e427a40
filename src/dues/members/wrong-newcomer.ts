import { type AppDatabase, queryAll } from '../../core/database'
import { customerMergeIds } from '../../customers/families'
import { formatDateLong } from '../../shared/dates'
import { AppError } from '../../shared/errors'
import { formatRupiah } from '../../shared/money'
import { totalOf } from '../../shared/numbers'
import { OWED } from '../ledger/owed-bills'
import { listLateContacts } from './contacts'
import type { VivovMember } from './members'
import type { SamePersonQuestion } from './same-person'

/**
 * The month in which newcomers were noted in the wrong house, if the old name puts that right: who lives there has never
 * left. Refused with the question where bills hang on it; `isSame` is the answer.
 */
export function findMistake(
  db: AppDatabase,
  member: VivovMember,
  known: string | undefined,
  isSame?: boolean,
): string | undefined {
  const late = listLateContacts(db, member).find(({ customerId }) => customerId === known)
  if (!late?.toOn || member.status !== 'AKTIF' || isSame === false) return undefined
  const bills = listBillsInWrongName(db, member)
  if (isSame || bills.length === 0) return late.toOn.slice(0, 7)
  const { code, contactName } = member
  const question: SamePersonQuestion = {
    title: `Warga ${code} masih sama?`,
    change: `${contactName} tercatat di ${code} sejak ${formatDateLong(late.toOn)}, dengan tagihan ${formatRupiah(totalOf(bills.map(({ total }) => total)))}.`,
    ifYes: `Sama: ${late.name} tidak pernah pindah, dan tagihan itu miliknya.`,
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
): { id: string; total: number }[] =>
  queryAll(
    db,
    `SELECT i.id, i.subtotal_idr AS total FROM vivov_member_contacts k
     JOIN bill_invoices i ON i.schedule_id = ? AND i.issued_at > k.created_at
     WHERE k.member_id = ? AND k.role = 'UTAMA' AND k.to_on IS NULL AND k.deleted_at IS NULL
       AND i.customer_id IN (SELECT value FROM json_each(?)) AND i.deleted_at IS NULL AND i.paid_idr = 0 AND ${OWED}`,
    [scheduleId, id, JSON.stringify(customerMergeIds(db, customerId!))],
  )
