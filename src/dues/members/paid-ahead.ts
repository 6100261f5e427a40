import { MADE_AHEAD } from '../../billing/invoices'
import { type AppDatabase, queryAll } from '../../core/database'
import { customerMergeIds } from '../../customers/families'
import { presentMonth } from '../../group/settings'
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

const listMonthsAhead = (db: AppDatabase, scheduleId: string): MonthAhead[] =>
  queryAll(
    db,
    `SELECT period, customer_id AS payer, iif(${MADE_AHEAD}, paid_idr, 0) AS paid,
       status = 'PAID' AND ${MADE_AHEAD} AS isPaid
     FROM bill_invoices i WHERE schedule_id = ? AND period > ? AND period < 'A' AND deleted_at IS NULL ORDER BY period`,
    [scheduleId, presentMonth(db)],
  )

/** For whoever notes newcomers: until when nobody is asked for anything, whoever has paid. */
export function paidAheadText(db: AppDatabase, { scheduleId }: VivovMember): string {
  const months = scheduleId ? listMonthsAhead(db, scheduleId) : []
  const open = months.findIndex(({ isPaid }) => !isPaid)
  const last = months.slice(0, open < 0 ? undefined : open).at(-1)
  return last
    ? `Sampai ${formatPeriodLabel(last.period)} sudah dibayar warga lama. Uangnya dikembalikan? Batalkan pembayaran tiap bulannya.`
    : ''
}

export function hasPaidAhead(db: AppDatabase, scheduleId: string, customerId: string): boolean {
  const family = customerMergeIds(db, customerId)
  return listMonthsAhead(db, scheduleId).some(({ payer, paid }) => paid > 0 && family.includes(payer))
}
