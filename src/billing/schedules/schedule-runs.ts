import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../core/database'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { inSlices } from '../../core/slices'
import { todayKeyInZone } from '../../group/settings'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import { addDaysToKey } from '../../shared/dates'
import { AppError, unlessRefused } from '../../shared/errors'
import { requireBillingApp, requireBillingAppRight } from '../bill-apps'
import {
  BEFORE_ISSUE,
  type BillInvoice,
  GIVEN_BACK,
  listInvoiceLines,
  recomputeInvoiceTotals,
  requireBillInvoice,
} from '../invoices'
import { type PlannedInvoice, softDelete, writePlannedInvoice } from './planned-invoices'
import { planScheduleInvoices } from './schedule-planner'
import {
  type BillSchedule,
  loadScheduleTermsHistory,
  newFixedDayContractError,
  requireBillSchedule,
} from './schedule-terms'

/** How far ahead a run plans. */
const HORIZON_DAYS = 62

/** Written as one: after each commit the page asks everything anew, and the next one holds up its answers. */
const PAYERS_AT_A_TIME = 20

/** Runs every schedule of the dues; one that can't be run doesn't keep the others from it. */
export const generateDueDuesInvoices = (context: ServiceContext): string[] =>
  [...runDuesSchedules(context)].flat()

/** Drafts the bills whose time has come without holding the worker: with 1,000 houses that takes a while. */
export const draftDueBillsInBackground = (context: ServiceContext): Promise<void> =>
  inSlices(context.db, runDuesSchedules(context))

function* runDuesSchedules(context: ServiceContext): Generator<string[]> {
  const { db } = context
  if (!hasPermission(context, 'services.operate')) return
  const today = todayKeyInZone(db)
  let fault: unknown
  function draftsOf({ id }: BillSchedule): string[] {
    try {
      return unlessRefused(() => runBillSchedule(context, id, today), [])
    } catch (error) {
      if (error instanceof AppError) throw error // the device is full
      fault ??= error // one payer's damaged terms must not cost the group all other bills
      return []
    }
  }
  const schedules = listActiveSchedules(db)
  for (let done = 0; done < schedules.length; done += PAYERS_AT_A_TIME)
    yield inTransaction(db, () => schedules.slice(done, done + PAYERS_AT_A_TIME).flatMap(draftsOf))
  if (fault) throw fault
}

/** How many payers get no bills because their terms are damaged. Writes nothing. */
export function countUnbillableSchedules(db: AppDatabase): number {
  const today = todayKeyInZone(db)
  return listActiveSchedules(db).filter(schedule => {
    try {
      planBills(db, schedule, today)
      return false
    } catch (error) {
      return !(error instanceof AppError)
    }
  }).length
}

const listActiveSchedules = (db: AppDatabase): BillSchedule[] =>
  queryAll(
    db,
    "SELECT * FROM bill_schedules WHERE app = 'VIVOV' AND status = 'ACTIVE' AND deleted_at IS NULL",
  )

/**
 * Writes one payer's drafts anew, after each change of what is billed: nobody may issue a draft by terms that are gone. It
 * belongs to the change, and so asks for no further right. `ownSince` is the month with which the schedule began until now.
 */
export function redraftBills(db: AppDatabase, scheduleId: string, ownSince?: string): void {
  unlessRefused(
    () => draftBills(db, requireBillSchedule(db, scheduleId), todayKeyInZone(db), ownSince),
    undefined,
  )
}

export function runBillSchedule(context: ServiceContext, scheduleId: string, today: string): string[] {
  const schedule = requireBillSchedule(context.db, scheduleId)
  requireBillingAppRight(context, schedule.app, 'services.operate')
  return draftBills(context.db, schedule, today)
}

/**
 * Writes the bills whose time has come as drafts, and brings the drafts of earlier runs in line with the present
 * terms. Answers the ids of the bills that are still drafts, in the order of their periods.
 */
function draftBills(
  db: AppDatabase,
  schedule: BillSchedule,
  today: string,
  ownSince = schedule.start_on.slice(0, 7),
): string[] {
  if (schedule.status !== 'ACTIVE') return []
  const { invoices, drafts, horizon, planner } = planBills(db, schedule, today)
  const drafted = new Set(drafts.map(({ period }) => period))
  const isOwn = ({ period }: StoredDraft) => period >= ownSince || !planner.followsOthers?.()
  return inTransaction(db, () => {
    clearUnplannedDrafts(db, invoices, drafts.filter(isOwn), horizon)
    return invoices
      .filter(({ draftOn, period }) => draftOn <= today || drafted.has(period))
      .flatMap(planned => writePlannedInvoice(db, schedule, planned) ?? [])
  })
}

/** The bills to come by the present terms, with the drafts of earlier runs. */
function planBills(db: AppDatabase, schedule: BillSchedule, today: string) {
  const { makePlanner } = requireBillingApp(schedule.app)
  const horizon = addDaysToKey(today, HORIZON_DAYS)
  const { issued, drafts } = storedPeriods(db, schedule.id)
  const history = loadScheduleTermsHistory(db, schedule.id)
  const planner = makePlanner(db, schedule)
  const { invoices, error } = planScheduleInvoices(planner, history, horizon, issued)
  if (error) throw newFixedDayContractError()
  return { invoices, drafts, horizon, planner }
}

type StoredDraft = Pick<BillInvoice, 'id' | 'period' | 'period_from'>

/** The periods of a schedule that stand, and the bills that may still change. */
export function storedPeriods(
  db: AppDatabase,
  scheduleId: string,
): { issued: Set<string>; drafts: StoredDraft[] } {
  const ofSchedule = 'FROM bill_invoices i WHERE schedule_id = ?1 AND deleted_at IS NULL'
  // As one text: a row for each month of each house would be most of a run's work.
  const { periods } = queryOne<{ periods: string }>(
    db,
    `SELECT json_group_array(period) AS periods ${ofSchedule} AND status NOT IN ${BEFORE_ISSUE}
       AND period NOT IN (SELECT period ${ofSchedule} AND ${GIVEN_BACK})`,
    [scheduleId],
  )!
  return {
    issued: new Set(JSON.parse(periods)),
    drafts: queryAll(db, `SELECT id, period, period_from ${ofSchedule} AND status IN ${BEFORE_ISSUE}`, [
      scheduleId,
    ]),
  }
}

/**
 * A draft of a month for which nothing is owed any more, because its fees are gone or the member left before, must
 * not be issued with its old lines. What an officer charged by hand is still asked for.
 */
function clearUnplannedDrafts(
  db: AppDatabase,
  planned: readonly PlannedInvoice[],
  drafts: readonly StoredDraft[],
  horizon: string,
): void {
  for (const { id, period, period_from } of drafts) {
    if (!isMonthPeriodCode(period) || period_from > horizon) continue
    if (planned.some(invoice => invoice.period === period)) continue
    for (const line of listInvoiceLines(db, id))
      if (line.source === 'AUTO') softDelete(db, 'bill_invoice_lines', line.id)
    recomputeInvoiceTotals(db, id)
    if (requireBillInvoice(db, id).subtotal_idr <= 0) softDelete(db, 'bill_invoices', id)
  }
}
