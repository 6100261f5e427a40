/*
 * Quotes and issues bills for coming months so that a member can pay ahead. Both ways choose their
 * months through selectPrepaidPeriods, so the quote and the bills follow the same plan; the quote
 * writes nothing and takes today as its first day, while issuing uses the day of payment. Issuing
 * goes month by month until the money is used up and answers the new bills' ids. The payment
 * itself is left to the caller.
 */
import { requireBillingApp, requireBillingAppRight } from '../../billing/bill-apps'
import {
  BEFORE_ISSUE,
  listInvoiceLines,
  requireBillInvoice,
  scheduleInvoiceId,
  unpaidRest,
} from '../../billing/invoices'
import { markIssued } from '../../billing/issue-invoices'
import { type PlannedInvoice, writePlannedInvoice } from '../../billing/schedules/planned-invoices'
import { planScheduleInvoices } from '../../billing/schedules/schedule-planner'
import { storedPeriods } from '../../billing/schedules/schedule-runs'
import { type BillSchedule, requireBillSchedule } from '../../billing/schedules/schedule-terms'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { todayKeyInZone } from '../../group/settings'
import { newInvalidError, newNotFoundError, unlessRefused } from '../../shared/errors'
import { addMonthsToKey } from '../../shared/periods'
import { leftUnbilled } from '../ledger/owed-bills'
import { termsAhead } from '../members/fees/member-terms'

/**
 * The refusal in selectPrepaidPeriods spells this number out in its text, so the two change
 * together.
 */
const MOST_MONTHS = 12

/**
 * Bills the next months at once, in the caller's transaction, which then pays them; answers the bills' ids. Only as
 * far as the money reaches: a month that was issued and got nothing would be a debt.
 */
export function prepayMemberMonths(
  context: ServiceContext,
  scheduleId: string,
  months: number,
  paidOn: string,
  money: number,
): string[] {
  const { db, user } = context
  const schedule = requireBillSchedule(db, scheduleId)
  requireBillingAppRight(context, schedule.app, 'services.operate')
  if (schedule.status !== 'ACTIVE') throw newInvalidError('Jadwal tagihan ini tidak aktif')
  // Chosen before the transaction, so a refusal here comes before any bill is written.
  const periods = selectPrepaidPeriods(db, schedule, months, paidOn)
  return inTransaction(db, () => {
    const ids: string[] = []
    let left = money
    for (const planned of periods) {
      // Checked before a month is issued, so the last one may be covered in part: with 70,000 and
      // bills of 50,000, the first leaves 20,000, the second brings it to -30,000, and the third
      // isn't issued.
      if (left < 1) break
      const id = issueAhead(context, schedule, planned)
      // Read from the stored bill and not from the plan, so lines an officer added by hand count
      // as well. A free month takes nothing, and the loop goes on.
      left -= unpaidRest(requireBillInvoice(db, id))
      ids.push(id)
    }
    // Months are issued in order without gaps, so the first ids.length periods are exactly those
    // that were billed.
    if (ids.length > 0)
      insertAuditLog(db, user.id, 'BILL_PREPAY', 'bill_schedules', {
        entityId: scheduleId,
        after: { months: ids.length, periods: periods.slice(0, ids.length).map(({ period }) => period) },
      })
    return ids
  })
}

function issueAhead(context: ServiceContext, schedule: BillSchedule, planned: PlannedInvoice): string {
  const { db } = context
  // The selection has already dropped issued months and those left unbilled, so an id is expected
  // here.
  const id = writePlannedInvoice(db, schedule, planned)!
  // The bill and its lines are read again after writing, so issuing works on what is stored,
  // including an existing draft's own lines.
  markIssued(context, requireBillInvoice(db, id), listInvoiceLines(db, id))
  return id
}

export interface PrepayQuote {
  periods: { period: string; amount: number }[]
  total: number
}

/** What paying so many months ahead would cover and cost; nothing when it can't be done. */
export function quoteMemberPrepay({ db }: ServiceContext, memberId: string, months: number): PrepayQuote {
  const member = queryOne<{ schedule_id: string | null }>(
    db,
    'SELECT schedule_id FROM vivov_members WHERE id = ? AND deleted_at IS NULL',
    [memberId],
  )
  // A missing member or schedule is an error, while a schedule that isn't active gives an empty
  // quote with a total of 0.
  if (!member) throw newNotFoundError('Anggota')
  if (!member.schedule_id) throw newInvalidError('Anggota ini belum punya jadwal tagihan')
  const schedule = requireBillSchedule(db, member.schedule_id)
  // A refusal, such as 13 months or no open month, becomes an empty list here; prepayMemberMonths
  // lets the same refusal through.
  const ahead =
    schedule.status === 'ACTIVE'
      ? unlessRefused(() => selectPrepaidPeriods(db, schedule, months, todayKeyInZone(db)), [])
      : []
  // The sum starts from the hand-made lines because the plan doesn't contain them: a draft with
  // 20,000 added to a fee of 50,000 is quoted at 70,000.
  const periods = ahead.map(({ period, lines }) => ({
    period,
    amount: lines.reduce((sum, line) => sum + line.amountIdr, handMadeTotal(db, schedule, period)),
  }))
  return { periods, total: periods.reduce((sum, { amount }) => sum + amount, 0) }
}

/** What officers added to the month's draft stays on the bill. */
const handMadeTotal = (db: AppDatabase, schedule: BillSchedule, period: string): number =>
  listInvoiceLines(db, scheduleInvoiceId(schedule.id, period))
    .filter(({ source }) => source === 'MANUAL')
    .reduce((sum, line) => sum + line.amount_idr, 0)

/** The next months that aren't billed yet: whoever pays ahead isn't asked again when a later price comes. */
function selectPrepaidPeriods(
  db: AppDatabase,
  schedule: BillSchedule,
  months: number,
  firstDay: string,
): PlannedInvoice[] {
  if (months < 1 || months > MOST_MONTHS) throw newInvalidError('Bayar di muka 1 sampai 12 bulan')
  const planner = requireBillingApp(schedule.app).makePlanner(db, schedule)
  // Plans two months further than asked, so that settled months at the start leave enough others:
  // three months from April plan up to September. If more are settled, fewer months than asked
  // come back.
  const lastMonth = addMonthsToKey(firstDay.slice(0, 7), months + 2)
  const versions = termsAhead(db, schedule.ref_id, lastMonth)
  // Months the planner must skip. Ordinary drafts aren't among them, so a drafted month can still
  // be paid ahead.
  const settled = new Set([...storedPeriods(db, schedule.id).issued, ...monthsLeftUnbilled(db, schedule.id)])
  // Day 28 exists in every month, so the end of the plan is a valid date without working out the
  // month's length.
  const plan = planScheduleInvoices(planner, versions, `${lastMonth}-28`, settled)
  if (plan.error) throw newInvalidError('Bayar di muka tidak bisa dibuat')

  // Day keys compare correctly as text. A period that is still running on the first day counts,
  // one that has ended doesn't.
  const open = plan.invoices.filter(({ periodTo }) => periodTo >= firstDay)
  if (open.length === 0) throw newInvalidError('Tidak ada bulan yang bisa dibayar di muka')
  // Copies each line with a prepaid mark in its detail, leaving the planner's own objects
  // unchanged.
  return open.slice(0, months).map(planned => ({
    ...planned,
    lines: planned.lines.map(line => ({ ...line, detail: { ...line.detail, prepaid: true } })),
  }))
}

/**
 * Without these months, paying ahead would issue a bill for a month that was deliberately left
 * out.
 */
const monthsLeftUnbilled = (db: AppDatabase, scheduleId: string): string[] =>
  queryAll<{ period: string }>(
    db,
    `SELECT period FROM bill_invoices i
     WHERE schedule_id = ? AND deleted_at IS NULL AND status IN ${BEFORE_ISSUE} AND ${leftUnbilled(db)}`,
    [scheduleId],
  ).map(({ period }) => period)
