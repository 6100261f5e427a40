import type { Occupancy } from '../../../shared/labels/members'
import { formatRupiah } from '../../../shared/money'
import { nextMonthKey, periodLabel } from '../../../shared/periods'
import type { MemberDraft } from '../member-draft'

/** What a line of a list tells of a member. */
export interface ListedMember extends MemberDraft {
  occupancy?: Occupancy | null
  /** By the old records: the last month that was paid, what was owed, and what was paid too much. */
  paidUntil?: string
  arrears?: number
  deposit?: number
}

export interface ListMonths {
  /** From when somebody wants the list billed, or of persons those who are new. */
  chosenMonth?: string
  proposedMonth: string
  /** Nobody gets a bill for the time before. */
  feesBegin: string
}

/**
 * From when the member of a line is billed: never before the months that were paid, and from `usual` on if the line says
 * nothing. The notes tell what the old records say of the money.
 */
export function readOldRecords(
  { firstBilledMonth: told, paidUntil, arrears, deposit }: ListedMember,
  usual: string,
  { feesBegin, proposedMonth }: ListMonths,
) {
  const start = told ? [told, feesBegin].sort()[1] : usual
  const firstUnpaid = paidUntil ? nextMonthKey(paidUntil) : start
  const firstMonth = [start, firstUnpaid].sort()[1]
  const isPaidAhead = firstUnpaid > start
  const notes: string[] = []
  if (told && told < feesBegin && !paidUntil && !arrears)
    notes.push(
      `Bulan sebelum ${periodLabel(feesBegin)} tidak ditagih. Isi tunggakan_awal bila belum dibayar.`,
    )
  if (paidUntil && isPaidAhead)
    notes.push(`Lunas sampai ${periodLabel(paidUntil)}, ditagih mulai ${periodLabel(firstMonth)}`)
  if (firstUnpaid < start && !arrears)
    notes.push(`Belum bayar sejak ${periodLabel(firstUnpaid)}. Isi tunggakan_awal bila ingin ditagih.`)
  if (arrears) notes.push(`Tunggakan awal ${formatRupiah(arrears)}`)
  if (deposit) notes.push(`Saldo titipan ${formatRupiah(deposit)}`)
  const isOwnMonth = told || paidUntil || firstMonth !== proposedMonth
  return {
    firstMonth,
    notes,
    begins: isOwnMonth && !isPaidAhead ? [`Ditagih mulai ${periodLabel(firstMonth)}`] : [],
  }
}
