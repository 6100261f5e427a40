import { redraftBills } from '../../billing/schedules/schedule-runs'
import {
  type FeeCycle,
  loadScheduleTermsHistory,
  noLateFee,
  requireBillSchedule,
  type ScheduleTerms,
  type ScheduleTermsVersion,
  saveBillScheduleTerms,
  type TermsFee,
  type TermsRelief,
  termsInForceAt,
} from '../../billing/schedules/schedule-terms'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { type DuesSettings, loadDuesSettings } from '../../group/settings'
import { dateKeyInZone, padTwo } from '../../shared/dates'
import { nextMonthKey } from '../../shared/periods'

/*
 * Nobody types the terms of a dues member: they follow from the group's fees, the member's class and the reliefs
 * that the chair approved.
 */

type Member = Row<'vivov_members'>
type CatalogFee = Row<'vivov_fee_catalog'>
type Relief = Row<'vivov_reliefs'>

/** The reason of the terms by which a member owes nothing for the time away; they are saved at the return. */
const ABSENCE = 'Tidak aktif'

export const duesDueDay = (db: AppDatabase): number => loadDuesSettings(db).dueDay

/**
 * Saves the member's terms from a month on wherever they differ from those in force, and redrafts the bills; answers
 * how many versions. To be called whenever something changes that shapes a member's bill.
 */
export function refreshMemberScheduleTerms(
  context: ServiceContext,
  memberId: string,
  fromMonth: string,
  reason: string,
): number {
  const { db } = context
  const member = queryOne<Member>(db, 'SELECT * FROM vivov_members WHERE id = ? AND deleted_at IS NULL', [
    memberId,
  ])
  if (!member?.schedule_id) return 0
  const versions = loadScheduleTermsHistory(db, member.schedule_id)
  const laterMonths = versions
    .map(version => version.effectiveOn.slice(0, 7))
    .filter(month => month > fromMonth)
  const dueDay = padTwo(duesDueDay(db))
  let saved = 0
  for (const version of composeMemberScheduleTerms(db, member, fromMonth, laterMonths)) {
    const inForce = termsInForceAt(versions, `${version.effectiveOn.slice(0, 7)}-${dueDay}`)
    if (inForce && JSON.stringify(inForce) === JSON.stringify(version.terms)) continue
    saveBillScheduleTerms(context, member.schedule_id, version.effectiveOn, reason, version.terms)
    versions.push(version)
    saved++
  }
  if (saved > 0) redraftBills(db, member.schedule_id)
  return saved
}

/** Saves the terms from a month on again as they stand, but for the group's due day, and redrafts the bills. */
export function refreshDueDay(context: ServiceContext, scheduleId: string, fromMonth: string): void {
  const { db } = context
  const versions = loadScheduleTermsHistory(db, scheduleId)
  const first = firstBilledMonth(db, scheduleId, fromMonth)
  const changes = versions.map(({ effectiveOn }) => effectiveOn.slice(0, 7))
  for (const month of termChangeMonths(first, [], changes)) {
    const terms = termsInForceAt(versions, `${month}-31`)!
    const due = { ...terms.due, day: duesDueDay(db) }
    saveBillScheduleTerms(context, scheduleId, `${month}-01`, 'Jatuh tempo diubah', { ...terms, due })
  }
  redraftBills(db, scheduleId)
}

/** A version for each month, from the given one on, with which the member's terms may change. */
export function composeMemberScheduleTerms(
  db: AppDatabase,
  member: Pick<Member, 'id' | 'location_id' | 'class_id' | 'schedule_id'>,
  fromMonth: string,
  laterMonths: readonly string[],
): ScheduleTermsVersion[] {
  const first = member.schedule_id ? firstBilledMonth(db, member.schedule_id, fromMonth) : fromMonth
  const settings = loadDuesSettings(db)
  const fees = feesOfClass(feeCatalogForTerms(db, member.location_id), member.class_id ?? '')
  const reliefs = loadMemberReliefs(db, member.id)
  return termChangeMonths(first, reliefs, laterMonths).map(month => ({
    effectiveOn: `${month}-01`,
    terms: buildMemberTermsJson(
      settings,
      fees,
      fees.flatMap(fee => pickMemberRelief(reliefs, fee.code, month) ?? []),
    ),
  }))
}

/** The order of the keys is part of the comparison with what is stored. */
const buildMemberTermsJson = (
  { dueDay, draftDaysBefore }: DuesSettings,
  fees: TermsFee[],
  relief: TermsRelief[],
): ScheduleTerms => ({
  rent: { monthly_idr: 0 },
  due: { rule: 'FIXED_DAY', day: dueDay, draft_days_before: draftDaysBefore },
  grace_days: 0,
  late: noLateFee,
  fees,
  relief,
})

/** At a member's return: nothing is owed from a month on, until the terms are refreshed. */
export function saveAbsence(context: ServiceContext, scheduleId: string, fromMonth: string): void {
  const nothingOwed = buildMemberTermsJson(loadDuesSettings(context.db), [], [])
  saveBillScheduleTerms(context, scheduleId, `${fromMonth}-01`, ABSENCE, nothingOwed)
}

/** Nobody is billed before the schedule begins, nor for the months of an absence, which end with that of the return. */
export function firstBilledMonth(db: AppDatabase, scheduleId: string, fromMonth: string): string {
  const start = requireBillSchedule(db, scheduleId).start_on.slice(0, 7)
  const { returnedAt } = queryOne<{ returnedAt: string | null }>(
    db,
    'SELECT max(at) AS returnedAt FROM bill_schedule_terms WHERE schedule_id = ? AND reason = ? AND deleted_at IS NULL',
    [scheduleId, ABSENCE],
  )!
  const returned = returnedAt && dateKeyInZone(new Date(returnedAt), loadDuesSettings(db).zone).slice(0, 7)
  return [fromMonth, start, returned ? nextMonthKey(returned) : ''].sort().at(-1)!
}

const feeCatalogForTerms = (db: AppDatabase, locationId: string | null): CatalogFee[] =>
  queryAll(
    db,
    'SELECT * FROM vivov_fee_catalog WHERE location_id IS ? AND deleted_at IS NULL ORDER BY sort, code',
    [locationId],
  )

const loadMemberReliefs = (db: AppDatabase, memberId: string): Relief[] =>
  queryAll(
    db,
    "SELECT * FROM vivov_reliefs WHERE member_id = ? AND status = 'DISETUJUI' AND deleted_at IS NULL ORDER BY created_at, id",
    [memberId],
  )

interface FeeKind {
  active: number | boolean
  kind: string
  mandatory: number | boolean
}

/** Whether bills are made for a fee, by its row or its entry in the catalog. */
export const isBilledFee = ({ active, kind, mandatory }: FeeKind): boolean =>
  Boolean(active && mandatory) && kind === 'RUTIN'

/** Only what every member pays, month after month, and what has a price for the class. */
const feesOfClass = (catalog: readonly CatalogFee[], classId: string): TermsFee[] =>
  catalog.flatMap(fee => {
    const price = decode<Record<string, number>>(fee.prices_json)?.[classId] ?? 0
    if (!isBilledFee(fee) || price < 1) return []
    const cycle = feeCycle(fee)
    return { code: fee.code, label: fee.label, amount_idr: price, per: 'UNIT', ...(cycle && { cycle }) }
  })

/** A fee of every few months counts them from its first month; one of fixed calendar months needs no start. */
function feeCycle(fee: CatalogFee): FeeCycle | undefined {
  const cycle = decode<FeeCycle>(fee.cycle_json)
  if (!fee.start_period || cycle?.from || cycle?.months?.length) return cycle
  return { ...(cycle ?? { every_months: 1 }), from: fee.start_period }
}

const decode = <T>(json: string | null): T | undefined => (json ? (JSON.parse(json) as T) : undefined)

function termChangeMonths(
  first: string,
  reliefs: readonly Relief[],
  laterMonths: readonly string[],
): string[] {
  const changes = reliefs.flatMap(({ from_period, until_period }) => [
    from_period || first,
    until_period ? nextMonthKey(until_period) : first,
  ])
  return [...new Set([first, ...changes, ...laterMonths])].filter(month => month >= first).sort()
}

/** Of several reliefs for one fee, the one that began last. */
function pickMemberRelief(
  reliefs: readonly Relief[],
  feeCode: string,
  month: string,
): TermsRelief | undefined {
  const startOf = (relief: Relief) => `${relief.from_period ?? ''}|${relief.approved_at ?? ''}`
  const [relief, ...others] = reliefs.filter(
    ({ fee_code, from_period, until_period }) =>
      fee_code === feeCode && (from_period || month) <= month && (until_period || month) >= month,
  )
  if (!relief) return
  const latest = others.reduce((best, next) => (startOf(next) >= startOf(best) ? next : best), relief)
  return {
    code: feeCode,
    mode: latest.mode,
    ...(latest.mode === 'AMOUNT' && { amount_idr: latest.amount_idr }),
    ...(latest.mode === 'PERCENT' && { bps: latest.bps ?? 0 }),
    ...(latest.from_period && { from: latest.from_period }),
    ...(latest.until_period && { until: latest.until_period }),
    reason_id: latest.id,
  }
}
