import { softDelete } from '../../../billing/schedules/planned-invoices'
import { storedPeriods } from '../../../billing/schedules/schedule-runs'
import {
  type AppDatabase,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
  reviseRows,
} from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import type { ServiceContext } from '../../../core/service-context'
import { loadDuesSettings, presentMonth } from '../../../group/settings'
import { OF_MONTH } from '../../../shared/bill-periods'
import { dateKeyInZone } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { isSameJson } from '../../../shared/json'
import { formatPeriodLabel, nextMonthKey } from '../../../shared/periods'
import { defaultFirstBilledMonth } from '../members'
import { hasBills, listBilledFees, listFeeCatalog } from './fees'
import { loadMemberTerms, moveFirstMonth, type ScheduledMember } from './member-terms'
import { duesDueDay } from './newest-terms'

/*
 * A group begins with one month: its fees, and all members who have no later one of their own. Whoever overlooked it in the
 * set-up can choose another until the first bills are out, or a month's money of all houses would be lost.
 */

/** The month with which the group's fees begin, or can begin at the earliest: nobody gets a bill for the time before. */
export function firstFeeMonth(db: AppDatabase): string {
  const { zone } = loadDuesSettings(db)
  const fees = listBilledFees(db)
  // What a group adds before its first bills doesn't bring them forward.
  const begun = isBeginning(db) ? fees.filter(({ startPeriod }) => startPeriod) : fees
  const months = begun.map(
    ({ startPeriod, createdAt }) => startPeriod ?? dateKeyInZone(new Date(createdAt), zone).slice(0, 7),
  )
  return months.sort()[0] ?? presentMonth(db)
}

/** Its first month was chosen, and no bill is out. One that was tried and cancelled is none. */
export const isBeginning = (db: AppDatabase): boolean =>
  listBilledFees(db).some(({ startPeriod }) => startPeriod !== null) &&
  !hasBills(db, `${OF_MONTH} AND status IN ('ISSUED', 'PART', 'PAID')`)

/**
 * From which month new members may be billed, and which one forms and lists propose: the next, but for a group that begins.
 * Its members often come some days after its fees, also in the month after, and none of them may miss the first bills.
 */
export function firstMonthChoice(db: AppDatabase): { earliestMonth: string; proposedMonth: string } {
  const [start, month] = [firstFeeMonth(db), presentMonth(db)]
  const notBeforeStart = (key: string) => [start, key].sort()[1]
  const begins = isBeginning(db)
  const earliestMonth = begins && nextMonthKey(start) === month ? start : notBeforeStart(month)
  return {
    earliestMonth,
    proposedMonth: begins ? earliestMonth : notBeforeStart(defaultFirstBilledMonth(db)),
  }
}

/** The first month for which anybody is billed. */
export function startOfGroup(db: AppDatabase): string {
  const { month } = queryOne<{ month: string | null }>(
    db,
    `SELECT substr(min(s.start_on), 1, 7) AS month FROM vivov_members m JOIN bill_schedules s ON s.id = m.schedule_id
     WHERE m.deleted_at IS NULL AND m.status = 'AKTIF' AND m.location_id = ?`,
    [requireStoreLocationId(db)],
  )!
  return [firstFeeMonth(db), month ?? ''].sort()[1]
}

/** Who begins later than `before` has a month of his own. Does nothing once bills are out. */
export function beginWith({ db, progress }: ServiceContext, month: string, before: string): void {
  if (!isBeginning(db)) return
  refuseAfterPaidMonth(db, month)
  const moved = (begins: string) => (begins <= before || begins < month ? month : begins)
  inTransaction(db, () => {
    for (const { id, startPeriod } of listFeeCatalog(db))
      if (startPeriod) reviseRow(db, 'vivov_fee_catalog', id, { start_period: moved(startPeriod) })
    const members = listMembers(db)
    for (const [index, member] of members.entries()) {
      progress(index, members.length)
      moveTerms(db, member, moved)
      const { first, status, movedInOn, paidUntil } = member
      const isActive = status === 'AKTIF'
      const months = [moved(first), paidUntil ? nextMonthKey(paidUntil) : '', ownMonth(db, member)]
      if (movedInOn || !isActive) dropDraftsBefore(db, member.schedule_id, month)
      moveFirstMonth(db, member.schedule_id, isActive ? months.sort()[2] : first)
    }
  })
}

/** Newcomers aren't asked for what was due before them. */
function ownMonth(db: AppDatabase, { first, movedInOn }: Member): string {
  if (!movedInOn) return ''
  const month = movedInOn.slice(0, 7)
  const isDue = Number(movedInOn.slice(8)) > duesDueDay(db)
  return [first, isDue ? nextMonthKey(month) : month].sort()[0]
}

/** Those of newcomers' predecessors would go on waiting. */
function dropDraftsBefore(db: AppDatabase, scheduleId: string, month: string): void {
  for (const { id, period } of storedPeriods(db, scheduleId).drafts)
    if (period < month) softDelete(db, 'bill_invoices', id)
}

/** Who has paid a month ahead would have paid it for nothing. */
function refuseAfterPaidMonth(db: AppDatabase, month: string): void {
  const paid = queryOne<{ code: string; period: string }>(
    db,
    `SELECT m.code, i.period FROM bill_invoices i JOIN vivov_members m ON m.schedule_id = i.schedule_id
     WHERE i.period < ? AND i.paid_idr > 0 AND i.deleted_at IS NULL AND m.location_id = ? ORDER BY i.period LIMIT 1`,
    [month, requireStoreLocationId(db)],
  )
  if (!paid) return
  const label = formatPeriodLabel(paid.period)
  throw newInvalidError(`${paid.code} sudah membayar ${label}. Mulai ditagih paling lambat bulan itu.`)
}

/** No bill is out by the old ones. */
function moveTerms(db: AppDatabase, member: ScheduledMember, moved: (begins: string) => string): void {
  for (const { id, terms } of loadMemberTerms(db, member)) {
    const fees = terms.fees?.map(fee => {
      const from = fee.cycle?.from
      return from ? { ...fee, cycle: { ...fee.cycle, from: moved(from) } } : fee
    })
    const after = { ...terms, fees, due: { ...terms.due, day: duesDueDay(db) } }
    if (!isSameJson(after, terms))
      reviseRow(db, 'bill_schedule_terms', id, { terms_json: JSON.stringify(after) })
  }
}

/** Stands before the month, as the reason of a member's first terms. */
const PAID = 'Lunas sampai '

const PAID_UNTIL = `(SELECT max(substr(reason, ${PAID.length + 1})) FROM bill_schedule_terms t
  WHERE t.schedule_id = s.id AND t.reason LIKE '${PAID}%' AND t.deleted_at IS NULL)`

interface Member extends ScheduledMember {
  first: string
  status: string
  /** The day on which others left the house to them. */
  movedInOn: string | null
  paidUntil: string | null
}

const listMembers = (db: AppDatabase): Member[] =>
  queryAll(
    db,
    `SELECT m.*, substr(s.start_on, 1, 7) AS first, ${PAID_UNTIL} AS paidUntil,
       (SELECT max(to_on) FROM vivov_member_contacts c
        WHERE c.member_id = m.id AND c.role = 'UTAMA' AND c.deleted_at IS NULL) AS movedInOn
     FROM vivov_members m JOIN bill_schedules s ON s.id = m.schedule_id
     WHERE m.deleted_at IS NULL AND m.location_id = ?`,
    [requireStoreLocationId(db)],
  )

/** By the old records. Whatever month the group begins with, nobody pays twice. */
export const notePaidUntil = (db: AppDatabase, scheduleId: string, month: string): void =>
  reviseRows(
    db,
    'bill_schedule_terms',
    { reason: PAID + month },
    'id = (SELECT id FROM bill_schedule_terms WHERE schedule_id = ? AND deleted_at IS NULL ORDER BY at, id LIMIT 1)',
    [scheduleId],
  )

export const paidUntil = (db: AppDatabase, scheduleId: string): string | null =>
  queryOne<{ month: string | null }>(db, `SELECT ${PAID_UNTIL} AS month FROM bill_schedules s WHERE id = ?`, [
    scheduleId,
  ])!.month

/**
 * Who had paid a month before the group used the program gets no bill for it, but has paid all the same. Reads the month
 * once; answers what to say of a member, by the schedule.
 */
export function readPaidBefore(
  db: AppDatabase,
  month: string,
): (scheduleId: string | null) => string | undefined {
  const startingLater = queryAll<{ id: string; until: string | null }>(
    db,
    `SELECT id, ${PAID_UNTIL} AS until FROM bill_schedules s WHERE start_on > ?`,
    [`${month}-31`],
  )
  const paid = new Map(startingLater.map(({ id, until }) => [id, until ?? '']))
  return scheduleId => {
    const until = paid.get(scheduleId ?? '') ?? ''
    return until < month ? undefined : `Lunas sampai ${formatPeriodLabel(until)} menurut catatan lama.`
  }
}
