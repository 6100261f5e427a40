import { GIVEN_BACK } from '../../billing/invoices'
import { neverIssued } from '../../billing/schedules/planned-invoices'
import { redraftBills } from '../../billing/schedules/schedule-runs'
import { requireBillSchedule } from '../../billing/schedules/schedule-terms'
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow, reviseRows } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import { requireVivovManage } from '../../group/rights'
import { presentMonth, todayKeyInZone } from '../../group/settings'
import { newInvalidError } from '../../shared/errors'
import type { MemberStatus } from '../../shared/labels/members'
import { nextMonthKey, periodDateRange, previousPeriodKey } from '../../shared/periods'
import { trimToNull } from '../../shared/text'
import { saveAbsence, takeNewestTerms } from './fees/member-terms'
import { getVivovMember, isDefaultPayerName, type VivovMember } from './members'

/** The member moved away, or takes part no more. Open bills can still be paid. */
export function endMember(
  context: ServiceContext,
  memberId: string,
  status: Exclude<MemberStatus, 'AKTIF'>,
  note?: string,
): void {
  requireVivovManage(context)
  if (status !== 'PINDAH' && status !== 'BERHENTI') throw newInvalidError('Status tidak dikenal')
  const { db, user } = context
  const member = getVivovMember(db, memberId)
  if (member.status !== 'AKTIF') throw newInvalidError(`${member.code} sudah tidak aktif`)
  const leftOn = todayKeyInZone(db)
  const occupancy = member.kind === 'RUMAH' && status === 'PINDAH' ? 'PINDAH' : member.occupancy
  inTransaction(db, () => {
    reviseRow(db, 'vivov_members', memberId, { status, left_on: leftOn, occupancy })
    if (member.scheduleId) {
      endSchedule(db, memberId, leftOn)
      redraftBills(db, member.scheduleId)
    }
    insertAuditLog(db, user.id, 'VIVOV_MEMBER_END', 'vivov_members', {
      entityId: memberId,
      after: { status, leftOn },
      note: trimToNull(note),
    })
  })
}

/** The month in which they left is still billed. */
export function endSchedule(db: AppDatabase, memberId: string, leftOn: string): void {
  const member = getVivovMember(db, memberId)
  const { start_on } = requireBillSchedule(db, member.scheduleId!)
  const lastMonth = mayNotExist(db, member) ? previousPeriodKey(start_on.slice(0, 7)) : leftOn.slice(0, 7)
  reviseRow(db, 'bill_schedules', member.scheduleId!, { end_on: periodDateRange(lastMonth).last })
}

/** The set-up may have made a number that the street lacks: nobody was ever known or billed there, and it owes nothing. */
export const mayNotExist = (
  db: AppDatabase,
  { kind, contactName, contactPhone, scheduleId }: VivovMember,
): boolean =>
  kind === 'RUMAH' &&
  isDefaultPayerName(contactName) &&
  !contactPhone &&
  !queryOne(db, 'SELECT 1 FROM bill_invoices WHERE schedule_id = ? AND issued_at IS NOT NULL LIMIT 1', [
    scheduleId,
  ])

/** Billed again from next month on; the months in between stay free. */
export function reactivateMember(context: ServiceContext, memberId: string): void {
  requireVivovManage(context)
  const { db, user } = context
  const member = getVivovMember(db, memberId)
  if (member.status === 'AKTIF') return
  inTransaction(db, () => {
    reviseRow(db, 'vivov_members', memberId, {
      status: 'AKTIF',
      left_on: null,
      occupancy: member.kind === 'RUMAH' ? 'DIHUNI' : member.occupancy,
    })
    if (member.scheduleId) resumeBilling(context, member, member.scheduleId)
    insertAuditLog(db, user.id, 'VIVOV_MEMBER_REACTIVATE', 'vivov_members', { entityId: memberId })
  })
}

function resumeBilling(context: ServiceContext, member: VivovMember, scheduleId: string): void {
  const { db } = context
  const month = presentMonth(db)
  const nextMonth = nextMonthKey(month)
  const { end_on } = requireBillSchedule(db, scheduleId)
  continueSchedule(db, scheduleId, nextMonth)
  // Who is back in the same month was never away.
  const lastDay = member.leftOn && member.leftOn < month ? (end_on ?? member.leftOn) : month
  const firstFree = nextMonthKey(lastDay.slice(0, 7))
  if (firstFree < nextMonth) saveAbsence(context, scheduleId, firstFree)
  takeNewestTerms(context, member.id, nextMonth, 'Aktif lagi')
  redraftBills(db, scheduleId)
}

/**
 * Takes the end from a schedule that is billed again from a month on. Without the end, months since then that were paid
 * ahead and given back would be owed again: nobody owes those before the first one, and that is planned anew.
 */
export function continueSchedule(db: AppDatabase, scheduleId: string, firstMonth: string): void {
  const givenBack = `id IN (SELECT i.id FROM bill_invoices i JOIN bill_schedules s ON s.id = i.schedule_id
    WHERE s.id = ? AND i.deleted_at IS NULL AND i.period_from > s.end_on AND i.period <= ? AND ${GIVEN_BACK})`
  const values = [scheduleId, presentMonth(db), firstMonth]
  reviseRows(db, 'bill_invoices', { status: 'VOID' }, `${givenBack} AND period < ?`, values)
  reviseRows(db, 'bill_invoices', { status: 'DRAFT', ...neverIssued }, `${givenBack} AND period >= ?`, values)
  reviseRow(db, 'bill_schedules', scheduleId, { end_on: null })
}
