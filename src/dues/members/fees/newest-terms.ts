import {
  noLateFee,
  type ScheduleTerms,
  type TermsFee,
  type TermsRelief,
} from '../../../billing/schedules/schedule-terms'
import { type AppDatabase, queryAll } from '../../../core/database'
import type { Row } from '../../../core/schema/rows'
import { loadDuesSettings } from '../../../group/settings'
import type { FeeCycle } from '../../../shared/fee-cycles'
import { nextMonthKey } from '../../../shared/periods'

/* What the fee catalog, a member's class and the reliefs say of a month by what is newest. */

type BilledMember = Pick<Row<'vivov_members'>, 'id' | 'location_id' | 'class_id'>
export type CatalogFee = Row<'vivov_fee_catalog'>
type Relief = Row<'vivov_reliefs'>

export const duesDueDay = (db: AppDatabase): number => loadDuesSettings(db).dueDay

/** By what a new member is billed from that month on, and anybody of whom nothing else is known. */
export const newestTerms = (db: AppDatabase, member: BilledMember, fromMonth: string): ScheduleTerms => ({
  ...termsWithoutFees(db),
  fees: loadFeeCatalog(db, member.location_id).flatMap(
    fee => newestForm(fee, member.class_id, fromMonth) ?? [],
  ),
  relief: reliefsIn(fromMonth, loadMemberReliefs(db, member.id)),
})

export function termsWithoutFees(db: AppDatabase): ScheduleTerms {
  const { dueDay, draftDaysBefore } = loadDuesSettings(db)
  return {
    rent: { monthly_idr: 0 },
    due: { rule: 'FIXED_DAY', day: dueDay, draft_days_before: draftDaysBefore },
    grace_days: 0,
    late: noLateFee,
    fees: [],
    relief: [],
  }
}

export const loadFeeCatalog = (db: AppDatabase, locationId: string | null): CatalogFee[] =>
  queryAll(
    db,
    'SELECT * FROM vivov_fee_catalog WHERE location_id IS ? AND deleted_at IS NULL ORDER BY sort, code',
    [locationId],
  )

export const loadMemberReliefs = (db: AppDatabase, memberId: string): Relief[] =>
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

export const startOf = ({ start_period }: CatalogFee): string => start_period ?? ''

export const standingForm = ({ code }: CatalogFee, terms: ScheduleTerms | undefined): TermsFee | undefined =>
  terms?.fees?.find(fee => fee.code === code)

/** Only what every member pays, month after month, and what has a price for the class. */
export function newestForm(
  fee: CatalogFee,
  classId: string | null,
  fromMonth: string,
  stands?: TermsFee,
): TermsFee | undefined {
  const price = decode<Record<string, number>>(fee.prices_json)?.[classId ?? ''] ?? 0
  if (!isBilledFee(fee) || price < 1) return undefined
  return {
    code: fee.code,
    label: fee.label,
    amount_idr: price,
    per: 'UNIT',
    cycle: feeCycle(fee, fromMonth, stands),
  }
}

/**
 * A fee of every few months counts them from its first month; one of fixed calendar months needs no start. Whoever pays it
 * in the same cycle already goes on counting.
 */
function feeCycle(fee: CatalogFee, fromMonth: string, stands?: TermsFee): FeeCycle {
  const cycle = cycleOf(fee)
  if (cycle.months?.length || cycle.from) return cycle
  const start = fee.start_period ?? fromMonth
  const before = isInCycle(fee, stands) ? stands?.cycle?.from : undefined
  return { ...cycle, from: before && before < start ? before : start }
}

export const cycleOf = ({ cycle_json }: CatalogFee): FeeCycle => decode(cycle_json) ?? { every_months: 1 }

export const isInCycle = (fee: CatalogFee, stands: TermsFee | undefined): boolean =>
  stands !== undefined && isSameCycle(cycleOf(fee), stands.cycle)

export const isSameCycle = (a: FeeCycle = {}, b: FeeCycle = {}): boolean =>
  (a.every_months ?? 1) === (b.every_months ?? 1) && String(a.months) === String(b.months)

const decode = <T>(json: string | null): T | undefined => (json ? (JSON.parse(json) as T) : undefined)

export const reliefChanges = (reliefs: readonly Relief[]): string[] =>
  reliefs.flatMap(({ from_period, until_period }) => [
    from_period ?? '',
    until_period ? nextMonthKey(until_period) : '',
  ])

/** One for each fee. */
export const reliefsIn = (month: string, reliefs: readonly Relief[]): TermsRelief[] =>
  [...new Set(reliefs.map(({ fee_code }) => fee_code))].flatMap(
    code => pickMemberRelief(reliefs, code, month) ?? [],
  )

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
