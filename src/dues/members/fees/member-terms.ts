import { BEFORE_ISSUE, GIVEN_BACK } from '../../../billing/invoices'
import { redraftBills, storedPeriods } from '../../../billing/schedules/schedule-runs'
import {
  loadScheduleTermsHistory,
  requireBillSchedule,
  type SavedTermsVersion,
  type ScheduleTerms,
  type ScheduleTermsVersion,
  saveBillScheduleTerms,
  type TermsFee,
  termsInForceAt,
} from '../../../billing/schedules/schedule-terms'
import { type AppDatabase, queryAll, queryOne, reviseRow, reviseRows } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { loadDuesSettings, presentMonth } from '../../../group/settings'
import { isMonthPeriodCode, OF_MONTH } from '../../../shared/bill-periods'
import { dateKeyInZone, padTwo } from '../../../shared/dates'
import { newNotFoundError } from '../../../shared/errors'
import { isMonthly, isTurn } from '../../../shared/fee-cycles'
import { isSameJson } from '../../../shared/json'
import { nextMonthKey } from '../../../shared/periods'
import { firstOpenTurn, type IssuedMonths, startOfCycle } from './new-cycle'
import {
  type CatalogFee,
  duesDueDay,
  isInCycle,
  isSameCycle,
  loadFeeCatalog,
  loadMemberReliefs,
  newestForm,
  newestTerms,
  reliefChanges,
  reliefsIn,
  standingForm,
  startOf,
  termsWithoutFees,
} from './newest-terms'

/*
 * Nobody types the terms of a dues member: what is owed for a month follows from the member's class, the group's fees and
 * the reliefs that the chair approved, each as it holds in that month. The catalog and the member's row know what is
 * newest; what holds in which month is known to the terms alone. So every decision takes the terms that stand for each
 * month from its own first one on, changes its own part of them, and leaves the rest.
 */

type Member = Row<'vivov_members'>

/** The reason of the terms by which a member owes nothing for the time away; they are saved at the return. */
const ABSENCE = 'Tidak aktif'

/** Why a member takes what is newest; it holds from the next month on. */
const TAKING_NEWEST = ['Golongan diganti', 'Aktif lagi'] as const

/** No bill was out yet: the class holds in this month, or earlier, already. */
const CLASS_PUT_RIGHT = 'Golongan dibetulkan'

/** New people take it from their first month on, with which the schedule begins anew. */
export const MOVING_IN = 'Warga baru'

export function takeNewestTerms(
  context: ServiceContext,
  memberId: string,
  fromMonth: string,
  reason: (typeof TAKING_NEWEST)[number] | typeof MOVING_IN,
): void {
  const { db } = context
  const member = findBilledMember(db, memberId)
  if (!member) return
  const reliefs = loadMemberReliefs(db, memberId)
  const fees = newestFees(db, member, fromMonth)
  decide(context, member, {
    fromMonth,
    reason,
    changes: [...beginnings(fees), ...reliefChanges(reliefs)],
    part: (standing, month) => ({
      ...termsWithoutFees(db),
      fees: feesIn(month, fees, standing),
      relief: reliefsIn(month, reliefs),
    }),
  })
}

/** Another class changes what the fees cost. The months in which the member was away stay free. */
export function takeClass(context: ServiceContext, memberId: string, chosenMonth?: string): void {
  const { db } = context
  const member = findBilledMember(db, memberId)
  if (!member) return
  const fromMonth = chosenMonth ?? monthOfNewClass(db, member)
  const fees = newestFees(db, member, fromMonth)
  const back = monthAfter(db, member, ABSENCE)
  decide(context, member, {
    fromMonth,
    reason: fromMonth > presentMonth(db) ? 'Golongan diganti' : CLASS_PUT_RIGHT,
    changes: beginnings(fees),
    part: (standing, month) =>
      month < back && !standing.fees?.length
        ? standing
        : { ...standing, fees: feesIn(month, fees, standing) },
  })
}

/**
 * From when another class holds: next month, but from the first one as long as no month is billed, as classes are often
 * set only after the houses were made. Months that are over and asked for nothing stay free.
 */
function monthOfNewClass(db: AppDatabase, member: ScheduledMember): string {
  const [first, now] = [notBeforeStart(db, member, ''), presentMonth(db)]
  const { issued } = storedPeriods(db, member.schedule_id)
  if ([...issued].some(period => isMonthPeriodCode(period) && period >= first)) return nextMonthKey(now)
  const versions = loadMemberTerms(db, member)
  const isFree = (month: string) =>
    !termsOfMonth(versions, month)!.fees?.some(fee => isTurn(fee.cycle, month, first))
  let month = first
  if (first < now) while (month <= now && isFree(month)) month = nextMonthKey(month)
  return month
}

/** The month of whose bill that is true. */
export function firstBillOfNewClass(db: AppDatabase, memberId: string): string {
  const member = findBilledMember(db, memberId)!
  const lastIssued = lastIssuedMonth(db, member.schedule_id)
  return [monthOfNewClass(db, member), lastIssued ? nextMonthKey(lastIssued) : ''].sort()[1]
}

/** Every fee as it was saved last, for a member who takes all of them from a month on. */
function newestFees(db: AppDatabase, member: ScheduledMember, fromMonth: string): DecidedFee[] {
  const first = notBeforeStart(db, member, fromMonth)
  const versions = loadMemberTerms(db, member)
  const issued = () => loadIssuedMonths(db, member)
  return loadFeeCatalog(db, member.location_id).map(stored => {
    const start = stored.start_period ?? startOfCycle(stored, first, versions)
    const begins = firstOpenTurn({ ...stored, start_period: start }, first, versions, issued)
    const fee = { ...stored, start_period: stored.start_period ?? begins }
    const newest = (stands?: TermsFee) => newestForm(fee, member.class_id, first, stands)
    return { ...fee, begins, newest }
  })
}

interface DecidedFee extends CatalogFee {
  begins: string
  /** Its newest form beside the one that stands; nothing for a fee about which nothing was decided. */
  newest?: (stands: TermsFee | undefined) => TermsFee | undefined
}

const beginnings = (fees: readonly DecidedFee[]): string[] => fees.map(({ begins }) => begins)

/** Until a fee begins in its new cycle, what stood goes on, unless the fee has ended. */
const feesIn = (month: string, fees: readonly DecidedFee[], standing: ScheduleTerms): TermsFee[] =>
  fees.flatMap(fee => {
    const stands = standingForm(fee, standing)
    if (!fee.newest) return stands ?? []
    const newest = fee.newest(stands)
    const hasBegun = fee.begins <= month || isInCycle(fee, stands)
    return (newest && !hasBegun ? stands : newest) ?? []
  })

const loadIssuedMonths = (db: AppDatabase, { schedule_id }: ScheduledMember): IssuedMonths =>
  new Map(
    queryAll<{ period: string; at: string }>(
      db,
      `SELECT period, coalesce(issued_at, created_at) AS at FROM bill_invoices i
       WHERE schedule_id = ? AND ${OF_MONTH} AND deleted_at IS NULL
         AND status NOT IN ${BEFORE_ISSUE} AND NOT ${GIVEN_BACK}`,
      [schedule_id],
    ).map(({ period, at }) => [period, at]),
  )

/**
 * Bills the member by a fee as it was just saved. Of the others, one whose change was put off comes with it; one that the
 * last terms know as it is has a month of its own, and waits for that. A class that begins next month counts already.
 * Answers the first month that is billed otherwise than before, if any is.
 */
export function takeSavedFees(
  context: ServiceContext,
  memberId: string,
  fromMonth: string,
  savedFeeId: string | undefined,
): string | undefined {
  const { db } = context
  const member = findBilledMember(db, memberId)
  if (!member) return undefined
  const versions = loadMemberTerms(db, member)
  const issued = () => loadIssuedMonths(db, member)
  const last = versions.at(-1)?.terms
  const fees = loadFeeCatalog(db, member.location_id).map(fee => {
    const newest = (stands?: TermsFee) => newestForm(fee, member.class_id, fromMonth, stands)
    const atLast = standingForm(fee, last)
    const isTaken = fee.id === savedFeeId || !isChargedAlike(newest(atLast), atLast)
    return isTaken
      ? { ...fee, newest, begins: firstOpenTurn(fee, fromMonth, versions, issued) }
      : { ...fee, begins: startOf(fee) }
  })
  return decide(context, member, {
    fromMonth: [fromMonth, monthAfter(db, member, ABSENCE)].sort()[1],
    reason: 'Jenis vivov diubah',
    changes: beginnings(fees),
    part: (standing, month) => ({ ...standing, fees: feesIn(month, fees, standing) }),
  })
}

export function takeReliefs(
  context: ServiceContext,
  memberId: string,
  fromMonth: string,
  reason: string,
): void {
  const member = findBilledMember(context.db, memberId)
  if (!member) return
  const reliefs = loadMemberReliefs(context.db, memberId)
  decide(context, member, {
    fromMonth,
    reason,
    changes: reliefChanges(reliefs),
    part: (standing, month) => ({ ...standing, relief: reliefsIn(month, reliefs) }),
  })
}

export function takeDueDay(context: ServiceContext, memberId: string, fromMonth: string): void {
  const member = findBilledMember(context.db, memberId)
  if (!member) return
  const day = duesDueDay(context.db)
  decide(context, member, {
    fromMonth,
    reason: 'Jatuh tempo diubah',
    changes: [],
    part: standing => ({ ...standing, due: { ...standing.due, day } }),
  })
}

interface Decision {
  fromMonth: string
  reason: string
  /** Further months with which its part changes. */
  changes: readonly string[]
  part: (standing: ScheduleTerms, month: string) => ScheduleTerms
}

/** Saves what becomes of the terms wherever that differs from them, and redrafts the bills; answers from which month on. */
function decide(
  context: ServiceContext,
  member: ScheduledMember,
  { fromMonth, reason, changes, part }: Decision,
): string | undefined {
  const { db } = context
  const scheduleId = member.schedule_id
  const first = notBeforeStart(db, member, fromMonth)
  let changedFrom: string | undefined
  const before = loadMemberTerms(db, member, (id, terms) => {
    reviseRow(db, 'bill_schedule_terms', id, { terms_json: JSON.stringify(terms) })
    changedFrom = first
  })
  const months = [first, ...changes, ...before.map(({ effectiveOn }) => effectiveOn.slice(0, 7))]
  const after: ScheduleTermsVersion[] = [...before]
  for (const month of [...new Set(months)].filter(month => month >= first).sort()) {
    const terms = part(termsOfMonth(before, month)!, month)
    if (isSameJson(terms, termsOfMonth(after, month))) continue
    const version = { effectiveOn: `${month}-01`, terms }
    saveBillScheduleTerms(context, scheduleId, version.effectiveOn, reason, terms)
    after.push(version)
    changedFrom ??= month
  }
  if (changedFrom) redraftBills(db, scheduleId)
  return changedFrom
}

/** As long as no month is billed. What was owed for the first one is owed from the new one on. */
export function moveFirstMonth(db: AppDatabase, scheduleId: string, month: string): void {
  const { start_on } = requireBillSchedule(db, scheduleId)
  const [before, after] = [start_on.slice(0, 7), `${month}-01`]
  reviseRow(db, 'bill_schedules', scheduleId, { start_on: `${month}-${padTwo(duesDueDay(db))}` })
  reviseRows(
    db,
    'bill_schedule_terms',
    { effective_on: after },
    'schedule_id = ? AND effective_on BETWEEN ? AND ?',
    [scheduleId, after, `${before}-31`],
  )
  redraftBills(db, scheduleId, [before, month].sort()[0])
}

/** Nobody is billed before the schedule begins. */
export const notBeforeStart = (db: AppDatabase, { schedule_id }: ScheduledMember, month: string): string =>
  [month, requireBillSchedule(db, schedule_id).start_on.slice(0, 7)].sort()[1]

export const termsOfMonth = (
  versions: readonly ScheduleTermsVersion[],
  month: string,
): ScheduleTerms | undefined => termsInForceAt(versions, `${month}-31`)

/** A fee that only got another name was not put off. */
export const isChargedAlike = (a: TermsFee | undefined, b: TermsFee | undefined): boolean =>
  a?.amount_idr === b?.amount_idr && isSameJson(a?.cycle, b?.cycle)

/** At a member's return: nothing is owed from a month on, until newer terms hold. */
export const saveAbsence = (context: ServiceContext, scheduleId: string, fromMonth: string): void =>
  saveBillScheduleTerms(context, scheduleId, `${fromMonth}-01`, ABSENCE, termsWithoutFees(context.db))

/** Whether the member came back in the course of this month, for which nothing is owed. */
export const isStillAway = (db: AppDatabase, member: ScheduledMember, month: string): boolean =>
  month < monthAfter(db, member, ABSENCE) && !termsOfMonth(loadMemberTerms(db, member), month)?.fees?.length

/** The month after the one in which terms were last saved for one of these reasons. */
function monthAfter(db: AppDatabase, { schedule_id }: ScheduledMember, ...reasons: string[]): string {
  const { at } = queryOne<{ at: string | null }>(
    db,
    `SELECT max(at) AS at FROM bill_schedule_terms
     WHERE schedule_id = ? AND reason IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [schedule_id, JSON.stringify(reasons)],
  )!
  return at ? nextMonthKey(dateKeyInZone(new Date(at), loadDuesSettings(db).zone).slice(0, 7)) : ''
}

/**
 * By what months ahead are paid: each has its own reliefs, and the prices are those of this month, or of the first that
 * is billed by the member's class. A fee that has another cycle by then has its own price, too.
 */
export function termsAhead(db: AppDatabase, memberId: string, lastMonth: string): ScheduleTermsVersion[] {
  const member = findBilledMember(db, memberId)
  if (!member) throw newNotFoundError('Anggota')
  const versions = loadMemberTerms(db, member)
  const pricedIn = monthOfPrices(db, member)
  const { fees: priced = [] } = termsOfMonth(versions, pricedIn)!
  const ahead: ScheduleTermsVersion[] = []
  for (let month = nextMonthKey(pricedIn); month <= lastMonth; month = nextMonthKey(month)) {
    const terms = termsOfMonth(versions, month)!
    const fees = priced.map(fee => {
      const own = terms.fees?.find(({ code }) => code === fee.code)
      return own && !isSameCycle(own.cycle, fee.cycle) ? own : fee
    })
    ahead.push({ effectiveOn: `${month}-01`, terms: { ...terms, fees } })
  }
  return [...versions, ...ahead]
}

/** What the member pays each month by the same prices, without reliefs; fees of longer cycles aren't counted. */
export function monthlyDuesOfMember(db: AppDatabase, memberId: string): number | undefined {
  const member = findBilledMember(db, memberId)
  if (!member) return undefined
  const month = monthOfPrices(db, member)
  return monthlyDuesIn(termsOfMonth(loadMemberTerms(db, member), month)!, month)
}

export const monthlyDuesIn = ({ fees = [] }: ScheduleTerms, month: string): number =>
  fees
    .filter(fee => isMonthly(fee.cycle) && isTurn(fee.cycle, month))
    .reduce((sum, fee) => sum + fee.amount_idr, 0)

function monthOfPrices(db: AppDatabase, member: ScheduledMember): string {
  const begins = [presentMonth(db), monthOfNewest(db, member)]
  const month = notBeforeStart(db, member, begins.sort()[1])
  // Who lived there before may have paid the newcomers' first months, or be asked for them.
  const last = queryOne<{ period: string | null }>(
    db,
    `SELECT max(period) AS period FROM bill_invoices i WHERE schedule_id = ? AND period >= ? AND ${OF_MONTH}
       AND customer_id <> ? AND status IN ('ISSUED', 'PART', 'PAID') AND deleted_at IS NULL AND NOT ${GIVEN_BACK}`,
    [member.schedule_id, month, member.customer_id],
  )!.period
  return last ? nextMonthKey(last) : month
}

/** With which a member last took what was newest; "" for who never did. */
export const monthOfNewest = (db: AppDatabase, member: ScheduledMember): string =>
  monthAfter(db, member, ...TAKING_NEWEST)

/** Of the bills that are out, the last month from this one on: no decision reaches them. */
export function lastIssuedMonth(db: AppDatabase, scheduleId: string): string | undefined {
  const thisMonth = presentMonth(db)
  return [...storedPeriods(db, scheduleId).issued]
    .filter(period => isMonthPeriodCode(period) && period >= thisMonth)
    .sort()
    .at(-1)
}

export type ScheduledMember = Member & { schedule_id: string }

export const findBilledMember = (db: AppDatabase, id: string): ScheduledMember | undefined =>
  queryOne(
    db,
    'SELECT * FROM vivov_members WHERE id = ? AND schedule_id IS NOT NULL AND deleted_at IS NULL',
    [id],
  )

/** Terms can be damaged, as those of a restored backup. They follow from the rest, and so from what is newest. */
export const loadMemberTerms = (
  db: AppDatabase,
  member: ScheduledMember,
  write = (_id: string, _terms: ScheduleTerms) => {},
): SavedTermsVersion[] =>
  loadScheduleTermsHistory(db, member.schedule_id, ({ id, effective_on, reason }) => {
    const terms =
      reason === ABSENCE ? termsWithoutFees(db) : newestTerms(db, member, effective_on.slice(0, 7))
    write(id, terms)
    return terms
  })
