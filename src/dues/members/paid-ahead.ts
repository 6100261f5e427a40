import { MADE_AHEAD } from '../../billing/invoices'
import { type AppDatabase, queryAll } from '../../core/database'
import { customerMergeIds } from '../../customers/families'
import { presentMonth } from '../../group/settings'
import { OF_MONTH } from '../../shared/bill-periods'
import { formatPeriodLabel } from '../../shared/periods'
import type { VivovMember } from './members'

/*
 * Months to come that are paid already. Their money goes back by cancelling its payments: as an expense it would leave them
 * paid, and nobody would be asked for them.
 */

interface MonthAhead {
  period: string
  payer: string
  paid: number
  isPaid: number
}

const listMonthsAhead = (db: AppDatabase, { scheduleId }: VivovMember): MonthAhead[] =>
  queryAll(
    db,
    `SELECT period, customer_id AS payer, iif(${MADE_AHEAD}, paid_idr, 0) AS paid,
       status = 'PAID' AND ${MADE_AHEAD} AS isPaid
     FROM bill_invoices i WHERE schedule_id = ? AND period > ? AND ${OF_MONTH} AND deleted_at IS NULL ORDER BY period`,
    [scheduleId, presentMonth(db)],
  )

/** For whoever notes newcomers: until when nobody is asked for anything, whoever has paid. */
export function paidAheadText(db: AppDatabase, member: VivovMember): string {
  const months = listMonthsAhead(db, member)
  const open = months.find(({ isPaid }) => !isPaid)
  const last = months.filter(({ period }) => !open || period < open.period).at(-1)
  return last
    ? `Sampai ${formatPeriodLabel(last.period)} sudah dibayar warga lama. Uangnya dikembalikan? Batalkan pembayaran tiap bulannya.`
    : ''
}

/** Whether who lives there now has paid any of them. */
export function hasPaidAhead(db: AppDatabase, member: VivovMember): boolean {
  const family = member.customerId ? customerMergeIds(db, member.customerId) : []
  return listMonthsAhead(db, member).some(({ payer, paid }) => paid > 0 && family.includes(payer))
}
