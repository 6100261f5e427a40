import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryAll, queryOne } from '../../core/database'
import { newId } from '../../core/ids'
import type { Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { activeDeviceCode } from '../../core/sync-settings'
import { formatUtcTimestamp, nowIso } from '../../core/time'
import { isMonthPeriodCode } from '../../shared/bill-periods'
import { newInvalidError, newNotFoundError } from '../../shared/errors'
import type { FeeCycle } from '../../shared/fee-cycles'
import { asJsonObject, isJsonObject } from '../../shared/json'
import { isWholeBetween } from '../../shared/numbers'
import { requireBillingAppRight } from '../bill-apps'

/** Who is billed for what, and from when. The prices stand in dated versions of its terms. */
export type BillSchedule = Row<'bill_schedules'>

/** Stored as JSON, hence the names. A key that is left out takes the default given here. */
export interface ScheduleTerms {
  rent: {
    monthly_idr: number
    /** The length of the contract; 1. */
    period_months?: number
    /** The price of a whole contract of several months. */
    period_price_idr?: number
    /** Whether the first and the last part of a month are charged by the day; else as whole months. */
    prorate_in?: boolean
    prorate_out?: boolean
  }
  due: {
    /** Due on the day of the month on which the schedule starts, or on one day for everybody. */
    rule: 'FOLLOW_START' | 'FIXED_DAY'
    /** The day of the month for FIXED_DAY; the 1st when left out. */
    day?: number
    /** How long before its due date a bill is written; 5 days when left out. */
    draft_days_before?: number
  }
  /** How long after its due date a bill is not yet late; 3 days when left out. */
  grace_days?: number
  late?: LateRule
  fees?: TermsFee[]
  addons?: { code: string; label?: string; amount_idr: number }[]
  relief?: TermsRelief[]
  /** For fees per person; one when left out. */
  occupants?: number
}

export interface LateRule {
  mode?: 'OFF' | 'PER_DAY' | 'ONCE' | 'PERCENT'
  amount_idr?: number
  bps?: number
  /** 0 for no upper limit. */
  cap_idr?: number
}

export const noLateFee: LateRule = { mode: 'OFF' }

export interface TermsFee {
  code: string
  label?: string
  amount_idr: number
  /** "UNIT" bills it once, "PERSON" for every occupant, anything else `qty` times. */
  per?: string
  qty?: number
  cycle?: FeeCycle
}

export interface TermsRelief {
  /** The code of the fee that it lowers. */
  code: string
  mode: string
  amount_idr?: number
  bps?: number
  from?: string
  until?: string
  reason_id?: string
}

export interface ScheduleTermsVersion {
  effectiveOn: string
  terms: ScheduleTerms
}

export interface SavedTermsVersion extends ScheduleTermsVersion {
  id: string
  at: string
}

export function requireBillSchedule(db: AppDatabase, id: string): BillSchedule {
  const schedule = queryOne<BillSchedule>(
    db,
    'SELECT * FROM bill_schedules WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!schedule) throw newNotFoundError('Jadwal tagihan')
  return schedule
}

export type StoredTerms = Pick<
  Row<'bill_schedule_terms'>,
  'id' | 'effective_on' | 'reason' | 'terms_json' | 'at'
>

/**
 * In the order in which they were saved, the same on every phone. Damaged ones are an error, unless the caller knows
 * what they must have been.
 */
export const loadScheduleTermsHistory = (
  db: AppDatabase,
  scheduleId: string,
  mend?: (damaged: StoredTerms) => ScheduleTerms,
): SavedTermsVersion[] =>
  queryAll<StoredTerms>(
    db,
    `SELECT id, effective_on, reason, terms_json, at FROM bill_schedule_terms
     WHERE schedule_id = ? AND deleted_at IS NULL ORDER BY at, id`,
    [scheduleId],
  ).map(stored => ({
    id: stored.id,
    at: stored.at,
    effectiveOn: stored.effective_on,
    terms: mend ? (soundTerms(stored.terms_json) ?? mend(stored)) : decodeTerms(stored.terms_json),
  }))

function decodeTerms(json: string): ScheduleTerms {
  const terms: unknown = JSON.parse(json)
  if (!isJsonObject(terms)) throw new Error(`Not the terms of a schedule: ${json}`)
  return terms as unknown as ScheduleTerms
}

/** Of the versions that hold by that day, the one saved last: a newer decision replaces older ones. */
export const termsInForceAt = (
  versions: readonly ScheduleTermsVersion[],
  day: string,
): ScheduleTerms | undefined => versions.findLast(version => version.effectiveOn <= day)?.terms

export function saveBillScheduleTerms(
  context: ServiceContext,
  scheduleId: string,
  effectiveOn: string,
  reason: string,
  terms: ScheduleTerms,
): void {
  const schedule = requireBillSchedule(context.db, scheduleId)
  requireBillingAppRight(context, schedule.app, 'customers.manage')
  validateScheduleTerms(terms)
  inTransaction(context.db, () => {
    const at = instantOfNextVersion(context.db, scheduleId)
    insertScheduleTermsVersion(context, scheduleId, effectiveOn, terms, reason, at)
    insertAuditLog(context.db, context.user.id, 'BILL_TERMS', 'bill_schedules', {
      entityId: scheduleId,
      after: { effectiveOn },
      note: reason,
    })
  })
}

/** Behind all others, also when the clock was set back: else the old prices would go on. */
export function instantOfNextVersion(db: AppDatabase, scheduleId: string): string {
  const now = nowIso()
  const { last } = queryOne<{ last: string | null }>(
    db,
    'SELECT max(at) AS last FROM bill_schedule_terms WHERE schedule_id = ? AND deleted_at IS NULL',
    [scheduleId],
  )!
  return last && last >= now ? formatUtcTimestamp(new Date(Date.parse(last) + 1)) : now
}

export function insertScheduleTermsVersion(
  { db, user }: Pick<ServiceContext, 'db'> & Partial<ServiceContext>,
  scheduleId: string,
  effectiveOn: string,
  terms: ScheduleTerms,
  reason: string | null,
  at: string,
  id = newId(),
): void {
  insertRow(db, 'bill_schedule_terms', {
    id,
    schedule_id: scheduleId,
    effective_on: effectiveOn,
    terms_json: JSON.stringify(terms),
    reason,
    user_id: user?.id ?? null,
    device_code: activeDeviceCode(db) ?? null,
    at,
    created_at: at,
    updated_at: at,
  })
}

/** Terms can come from a file or another screen: the types alone prove nothing. */
export function validateScheduleTerms(terms: unknown): void {
  const { rent, due, fees = [], relief = [] } = asJsonObject(terms)
  if (!isJsonObject(rent) || !isWholeBetween(rent.monthly_idr, 0))
    throw newInvalidError('Harga sewa tidak valid')
  if (!isJsonObject(due) || !isOneOf(due.rule, 'FOLLOW_START', 'FIXED_DAY'))
    throw newInvalidError('Aturan jatuh tempo tidak valid')
  if (due.rule === 'FIXED_DAY' && Number(rent.period_months ?? 1) > 1) throw newFixedDayContractError()
  for (const fee of asList(fees)) if (isJsonObject(fee) && fee.cycle != null) validateFeeCycle(fee.cycle)
  for (const entry of asList(relief)) validateRelief(entry)
}

function soundTerms(json: string): ScheduleTerms | undefined {
  try {
    const terms = decodeTerms(json)
    validateScheduleTerms(terms)
    return terms
  } catch {
    return undefined
  }
}

export const newFixedDayContractError = () =>
  newInvalidError('Kontrak lebih dari 1 bulan selalu jatuh tempo ikut tanggal masuk')

function validateFeeCycle(cycle: unknown): void {
  if (!isJsonObject(cycle)) throw newInvalidError('Siklus vivov tidak valid')
  const { every_months, months, from } = cycle
  if (every_months != null && !isOneOf(every_months, 1, 2, 3, 4, 6, 12))
    throw newInvalidError('Siklus vivov harus 1, 2, 3, 4, 6, atau 12 bulan')
  if (months != null && !(Array.isArray(months) && months.every(month => isWholeBetween(month, 1, 12))))
    throw newInvalidError('Bulan vivov tidak valid')
  if (!isMonthOrAbsent(from)) throw newInvalidError('Bulan mulai vivov tidak valid')
}

function validateRelief(relief: unknown): void {
  if (
    !isJsonObject(relief) ||
    typeof relief.code !== 'string' ||
    !isOneOf(relief.mode, 'FREE', 'AMOUNT', 'PERCENT')
  )
    throw newInvalidError('Keringanan tidak valid')
  if (relief.mode === 'AMOUNT' && !isWholeBetween(relief.amount_idr, 0))
    throw newInvalidError('Nominal keringanan tidak valid')
  if (relief.mode === 'PERCENT' && !isWholeBetween(relief.bps, 0, 10_000))
    throw newInvalidError('Persen keringanan tidak valid')
  if (!isMonthOrAbsent(relief.from) || !isMonthOrAbsent(relief.until))
    throw newInvalidError('Bulan keringanan tidak valid')
}

const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

const isOneOf = (value: unknown, ...allowed: unknown[]): boolean => allowed.includes(value)

const isMonthOrAbsent = (value: unknown): boolean =>
  value == null || (typeof value === 'string' && isMonthPeriodCode(value))
