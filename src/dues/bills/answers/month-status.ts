import { BEFORE_ISSUE } from '../../../billing/invoices'
import { type AppDatabase, queryOne } from '../../../core/database'
import { requirePermission, type ServiceContext } from '../../../core/service-context'
import { inTheseBooks } from '../../../group/group-kind'
import { leftUnbilled, OWED } from '../../ledger/owed-bills'
import { listWaitingBills } from '../dues-invoices'
import { listDueReminders } from '../reminders'

/** Of months that are over and weren't billed, and the first of these months. */
export interface ForgottenDrafts {
  count: number
  month: string
}

/** What there is to do with the group's bills. */
export interface DuesMonthStatus {
  /** Drafts of the month with nothing left to check. */
  ready: number
  forgotten?: ForgottenDrafts
  /** Of how many bills somebody should be reminded today. */
  dueToday: number
  /** Issued and not fully paid, of all months. */
  openCount: number
  openAmount: number
}

export function loadMonthBillStatus(context: ServiceContext, month: string): DuesMonthStatus {
  requirePermission(context, 'services.operate')
  const { db } = context
  const open = queryOne<{ openCount: number; openAmount: number }>(
    db,
    `SELECT COUNT(*) AS openCount, coalesce(SUM(i.subtotal_idr - i.paid_idr), 0) AS openAmount FROM bill_invoices i
     WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND ${OWED} AND ${inTheseBooks(db, 'i.location_id')}`,
  )!
  return {
    ready: listWaitingBills(context, month).filter(({ status }) => status === 'READY').length,
    forgotten: findForgottenDrafts(db, month),
    dueToday: listDueReminders(db).length,
    ...open,
  }
}

/** What isn't for a month has a period that begins with a letter, and so stands behind them all. */
export const findForgottenDrafts = (db: AppDatabase, before: string): ForgottenDrafts | undefined =>
  queryOne(
    db,
    `SELECT count(*) AS count, min(i.period) AS month FROM bill_invoices i
     WHERE i.app = 'VIVOV' AND i.deleted_at IS NULL AND i.status IN ${BEFORE_ISSUE}
       AND +i.period < ? AND NOT ${leftUnbilled(db)} AND ${inTheseBooks(db, 'i.location_id')} HAVING count(*) > 0`,
    [before],
  )
