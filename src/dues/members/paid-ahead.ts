import { MADE_AHEAD } from '../../billing/invoices'
import { type AppDatabase, queryAll } from '../../core/database'
import { customerMergeIds } from '../../customers/families'
import { presentMonth } from '../../group/settings'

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

/** Until when nobody is asked for anything, whoever has paid. */
export function paidAheadUntil(db: AppDatabase, scheduleId: string): string | undefined {
  const months = listMonthsAhead(db, scheduleId)
  const open = months.findIndex(({ isPaid }) => !isPaid)
  return months.slice(0, open < 0 ? undefined : open).at(-1)?.period
}

export function hasPaidAhead(db: AppDatabase, scheduleId: string, customerId: string): boolean {
  const family = customerMergeIds(db, customerId)
  return listMonthsAhead(db, scheduleId).some(({ payer, paid }) => paid > 0 && family.includes(payer))
}
