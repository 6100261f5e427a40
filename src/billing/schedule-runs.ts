import { type AppDatabase, inTransaction, queryAll, updateRows } from '../core/database'
import { hasPermission, type ServiceContext } from '../core/service-context'
import { activeDeviceCode } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { todayKeyInZone } from '../dues/group/settings'
import { addDaysToKey } from '../shared/dates'
import { unlessRefused } from '../shared/errors'
import { requireBillingAppRight } from './bill-apps'
import { type BillInvoice, isBeforeIssue, listInvoiceLines, requireBillInvoice } from './invoices'
import { isMonthPeriodCode } from './period-labels'
import { type PlannedInvoice, softDelete, writePlannedInvoice } from './planned-invoices'
import { planScheduleInvoices } from './schedule-planner'
import { loadScheduleTermsHistory, newFixedDayContractError, requireBillSchedule } from './schedule-terms'

/** How far ahead a run plans. */
const HORIZON_DAYS = 62

/** Runs every schedule of the dues; one that can't be run doesn't keep the others from it. */
export function generateDueDuesInvoices(context: ServiceContext): string[] {
  const { db } = context
  if (!hasPermission(context, 'services.operate')) return []
  const today = todayKeyInZone(db)
  const schedules = queryAll<{ id: string }>(
    db,
    "SELECT id FROM bill_schedules WHERE app = 'VIVOV' AND status = 'ACTIVE' AND deleted_at IS NULL",
  )
  return schedules.flatMap(({ id }) => unlessRefused(() => runBillSchedule(context, id, today), []))
}

/**
 * Writes the bills whose time has come as drafts, and brings the drafts of earlier runs in line with the present
 * terms. Answers the ids of the bills that are still drafts, in the order of their periods.
 */
export function runBillSchedule(context: ServiceContext, scheduleId: string, today: string): string[] {
  const { db } = context
  const schedule = requireBillSchedule(db, scheduleId)
  const { makePlanner } = requireBillingAppRight(context, schedule.app, 'services.operate')
  if (schedule.status !== 'ACTIVE') return []
  const horizon = addDaysToKey(today, HORIZON_DAYS)
  const plan = planScheduleInvoices(
    makePlanner(db, schedule),
    loadScheduleTermsHistory(db, scheduleId),
    horizon,
  )
  if (plan.error) throw newFixedDayContractError()

  const stored = liveInvoicesByPeriod(db, scheduleId)
  const due = plan.invoices.filter(({ period, draftOn }) => {
    const before = stored.get(period)
    return draftOn <= today && (!before || isBeforeIssue(before))
  })
  return inTransaction(db, () => {
    withdrawUnplannedDrafts(db, plan.invoices, [...stored.values()], horizon)
    return due.flatMap(planned => writePlannedInvoice(db, schedule, planned) ?? [])
  })
}

export const liveInvoicesByPeriod = (db: AppDatabase, scheduleId: string): Map<string, BillInvoice> =>
  new Map(
    queryAll<BillInvoice>(db, 'SELECT * FROM bill_invoices WHERE schedule_id = ? AND deleted_at IS NULL', [
      scheduleId,
    ]).map(invoice => [invoice.period, invoice]),
  )

/**
 * A draft of a month for which nothing is owed any more, because its fees are gone or the member left before,
 * must not be issued with its old lines. One to which an officer added a line stays.
 */
function withdrawUnplannedDrafts(
  db: AppDatabase,
  planned: readonly PlannedInvoice[],
  stored: readonly BillInvoice[],
  horizon: string,
): void {
  const periods = new Set(planned.map(({ period }) => period))
  for (const { id, period, period_from, status } of stored) {
    if (status !== 'DRAFT' || periods.has(period) || !isMonthPeriodCode(period) || period_from > horizon)
      continue
    if (listInvoiceLines(db, id).every(line => line.source === 'AUTO')) softDelete(db, 'bill_invoices', id)
  }
}

/** Notes that the payer got the bill, so that the group's other phones don't send it again. */
export function markInvoiceSent(context: ServiceContext, invoiceId: string): void {
  const { db } = context
  const invoice = requireBillInvoice(db, invoiceId)
  requireBillingAppRight(context, invoice.app, 'services.operate')
  const now = nowIso()
  const sent = { sent_at: now, sent_by_device: activeDeviceCode(db) ?? '', updated_at: now }
  updateRows(db, 'bill_invoices', sent, 'id = ?', [invoiceId])
}
