import { BEFORE_ISSUE, MADE_AHEAD } from '../../../billing/invoices'
import { storedPeriods } from '../../../billing/schedules/schedule-runs'
import { insertAuditLog } from '../../../core/audit-log'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
} from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { stableIdFromKey } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { nextSort } from '../../../group/next-sort'
import { requireVivovManage } from '../../../group/rights'
import { presentMonth } from '../../../group/settings'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import { type FeeCycle, feeCycles, isMonthly, nextTurn } from '../../../shared/fee-cycles'
import { groupedBy } from '../../../shared/grouped'
import { parseJsonObject } from '../../../shared/json'
import { isWholeBetween } from '../../../shared/numbers'
import { nextMonthKey } from '../../../shared/periods'
import { trimToNull } from '../../../shared/text'
import { loadStartsOfCycles } from './fees-ahead'
import { takeDueDay, takeSavedFees } from './member-terms'
import { isBilledFee } from './newest-terms'

const TABLE = 'vivov_fee_catalog'
const LONGEST_LABEL = 60
const LONGEST_CODE = 30
const HIGHEST_PRICE = 100_000_000

type FeeRow = Row<typeof TABLE>

/** What members pay again and again: a price for each class, and how often. */
export interface FeeCatalogEntry {
  id: string
  /** Made from the first label, and kept when the fee is renamed: bills and funds go by it. */
  code: string
  label: string
  purpose: string | null
  /** Only "RUTIN" is billed. */
  kind: string
  /** What is voluntary is never billed, so that nobody owes it. */
  mandatory: boolean
  /** Whole rupiah by the id of the class; a class without a price pays nothing. */
  prices: Record<string, number>
  cycle: FeeCycle
  /** Which fund its payments go to. */
  fundId: string | null
  /** From when the cycle counts; nothing until it is applied. */
  startPeriod: string | null
  createdAt: string
  active: boolean
}

/** The same fee has the same id on every phone of the group. */
export const feeIdFor = (locationId: string, code: string): string =>
  stableIdFromKey(`vivov-fee|${locationId}|${code}`)

export const listFeeCatalog = (db: AppDatabase, { activeOnly = false } = {}): FeeCatalogEntry[] =>
  queryAll<FeeRow>(
    db,
    `SELECT * FROM vivov_fee_catalog WHERE deleted_at IS NULL AND location_id = ? ${activeOnly ? 'AND active = 1' : ''} ORDER BY sort, code`,
    [requireStoreLocationId(db)],
  ).map(feeEntryFromRow)

const feeEntryFromRow = (row: FeeRow): FeeCatalogEntry => ({
  id: row.id,
  code: row.code,
  label: row.label,
  purpose: row.purpose,
  kind: row.kind,
  mandatory: row.mandatory === 1,
  prices: parseJsonObject<Record<string, number>>(row.prices_json) ?? {},
  cycle: parseJsonObject<FeeCycle>(row.cycle_json) ?? {},
  fundId: row.fund_id,
  startPeriod: row.start_period,
  createdAt: row.created_at,
  active: row.active === 1,
})

/** As the bills of new members count it: a fee of every few months goes on from the month with which it began. */
export const standingCycle = ({ cycle, startPeriod }: FeeCatalogEntry): FeeCycle =>
  startPeriod && !cycle.months?.length ? { from: startPeriod, ...cycle } : cycle

/** When a fee of every few months is billed next; its label doesn't tell from which month it counts. */
export function nextTurnOf(db: AppDatabase, fee: FeeCatalogEntry): string | undefined {
  const { cycle, startPeriod } = fee
  if (!startPeriod || !isBilledFee(fee) || cycle.months?.length || isMonthly(cycle)) return undefined
  const month = presentMonth(db)
  return nextTurn(standingCycle(fee), isMonthIssued(db, month) ? nextMonthKey(month) : month)
}

/** The fees for which bills are made again and again. */
export const listBilledFees = (db: AppDatabase): FeeCatalogEntry[] =>
  listFeeCatalog(db, { activeOnly: true }).filter(isBilledFee)

/** What a new member of the class pays each month; fees of longer cycles aren't counted. */
export const monthlyDuesOf = (fees: readonly FeeCatalogEntry[], classId: string): number =>
  fees
    .filter(fee => isBilledFee(fee) && isMonthly(fee.cycle))
    .reduce((sum, { prices }) => sum + (prices[classId] ?? 0), 0)

export interface FeeEntryInput {
  label: string
  purpose?: string | null
  mandatory: boolean
  prices: Readonly<Record<string, number>>
  everyMonths: number
  /** Billed in these months only. */
  months?: readonly number[]
  active?: boolean
}

/** What the officer doesn't see stays: the prices of other classes, the fund, and the month with which it began. */
export function saveFeeCatalogEntry(context: ServiceContext, input: FeeEntryInput, id?: string): string {
  requireVivovManage(context)
  checkFee(input)
  const { db, user } = context
  return inTransaction(db, () => {
    const stored = id ? requireFeeRow(db, id) : undefined
    const label = input.label.trim()
    const prices = { ...(stored && feeEntryFromRow(stored).prices), ...input.prices }
    const months = [...new Set(input.months)].sort((a, b) => a - b)
    const cycle = { every_months: input.everyMonths, ...(months.length > 0 && { months }) }
    const now = nowIso()
    const values = {
      label,
      purpose: trimToNull(input.purpose),
      mandatory: input.mandatory,
      prices_json: JSON.stringify(prices),
      cycle_json: JSON.stringify(cycle),
      start_period: startAfterChange(stored, cycle),
      active: input.active ?? true,
      updated_at: now,
    }
    if (stored) {
      reviseRow(db, TABLE, stored.id, values)
      insertAuditLog(db, user.id, 'UPDATE', TABLE, { entityId: stored.id, after: { label, prices } })
      return stored.id
    }
    const locationId = requireStoreLocationId(db)
    const code = feeCodeFromLabel(db, locationId, label)
    const newFeeId = feeIdFor(locationId, code)
    const sort = nextSort(db, 'vivov_fee_catalog', locationId)
    insertRow(db, TABLE, { id: newFeeId, location_id: locationId, code, ...values, sort, created_at: now })
    insertAuditLog(db, user.id, 'CREATE', TABLE, { entityId: newFeeId, after: { code, label } })
    return newFeeId
  })
}

/** A new fee, or one that gets another cycle, begins when it is applied. */
export const startAfterChange = (
  stored: Pick<FeeRow, 'cycle_json' | 'start_period'> | undefined,
  cycle: FeeCycle,
): string | null => (stored?.cycle_json === JSON.stringify(cycle) ? stored.start_period : null)

function checkFee({ label: typed, everyMonths, months = [], prices }: FeeEntryInput): void {
  const label = typed.trim()
  if (label === '') throw newInvalidError('Nama vivov wajib diisi')
  if (label.length > LONGEST_LABEL) throw newInvalidError(`Nama vivov paling banyak ${LONGEST_LABEL} huruf`)
  if (!feeCycles.includes(everyMonths)) {
    const offered = `${feeCycles.slice(0, -1).join(', ')}, atau ${feeCycles.at(-1)}`
    throw newInvalidError(`Siklus vivov harus tiap ${offered} bulan`)
  }
  if (!months.every(month => isWholeBetween(month, 1, 12))) throw newInvalidError('Bulan vivov tidak valid')
  if (!Object.values(prices).every(price => isWholeBetween(price, 0, HIGHEST_PRICE)))
    throw newInvalidError('Nominal vivov tidak valid')
}

function requireFeeRow(db: AppDatabase, id: string): FeeRow {
  const row = queryOne<FeeRow>(db, 'SELECT * FROM vivov_fee_catalog WHERE id = ? AND deleted_at IS NULL', [
    id,
  ])
  if (!row) throw newNotFoundError('Jenis vivov')
  return row
}

/** "Vivov keamanan" becomes "keamanan". The code of a deleted fee is not given again: old bills still carry it. */
function feeCodeFromLabel(db: AppDatabase, locationId: string, label: string): string {
  const words = label
    .toLowerCase()
    .replace(/^vivov\s+/, '')
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
  const code = words.slice(0, LONGEST_CODE) || 'vivov'
  const taken = new Set(
    queryAll<{ code: string }>(db, 'SELECT code FROM vivov_fee_catalog WHERE location_id = ?', [
      locationId,
    ]).map(fee => fee.code),
  )
  let free = code
  for (let number = 2; taken.has(free); number++) free = `${code}_${number}`
  return free
}

export interface FeeChange {
  /** How many members are billed otherwise than before. */
  members: number
  /** With which month that begins: once its bills are out, for most of them. */
  firstMonth: string
}

/** Bills every active member from a month on by a fee that was just saved, and by those that were put off. */
export function applyFeeChangeToMembers(
  context: ServiceContext,
  fromMonth: string,
  savedFeeId?: string,
): FeeChange {
  requireVivovManage(context)
  const { db, user } = context
  return inTransaction(db, () => {
    const isIssued = isMonthIssued(db, fromMonth)
    const firstMonth = isIssued ? nextMonthKey(fromMonth) : fromMonth
    beginFees(db, { fromMonth, firstMonth, savedFeeId })
    const members = listBilledMembers(db)
    const changes = members.flatMap(({ id, schedule_id }, index) => {
      context.progress(index, members.length)
      const month = takeSavedFees(context, id, fromMonth, savedFeeId)
      if (!month) return []
      // Whose class had no price may lack the bill that others have.
      return storedPeriods(db, schedule_id).issued.has(month) ? nextMonthKey(month) : month
    })
    const after = { from: fromMonth, members: changes.length }
    insertAuditLog(db, user.id, 'VIVOV_FEES_APPLY', TABLE, { after })
    // One whose class had no price doesn't speak for all whose bills are out.
    const begins = isIssued ? mostFrequent(changes) : changes.sort()[0]
    return { members: changes.length, firstMonth: begins ?? firstMonth }
  })
}

/** The earliest of several. */
function mostFrequent(months: readonly string[]): string | undefined {
  const alike = [...groupedBy([...months].sort(), month => month).values()]
  return alike.sort((a, b) => b.length - a.length)[0]?.[0]
}

interface FeesBeginning {
  fromMonth: string
  /** Whose bills aren't out. */
  firstMonth: string
  savedFeeId: string | undefined
}

/**
 * A fee of every few months has its first turn in a month whose bills can still ask for it, and a new cycle begins for all
 * once the old one is over.
 */
function beginFees(db: AppDatabase, { fromMonth, firstMonth, savedFeeId }: FeesBeginning): void {
  const startsOfCycles = loadStartsOfCycles(db, firstMonth)
  for (const { id, cycle, startPeriod } of listFeeCatalog(db)) {
    const earliest = isMonthly(cycle) || cycle.months?.length ? fromMonth : firstMonth
    const start = startsOfCycles.get(id) ?? earliest
    if (!startPeriod || (id === savedFeeId && start < startPeriod))
      reviseRow(db, TABLE, id, { start_period: start })
  }
}

export const isMonthIssued = (db: AppDatabase, month: string): boolean =>
  hasBills(db, `period = ? AND status NOT IN ${BEFORE_ISSUE}`, month)

/** Bills that were only made because somebody paid ahead don't count. */
export const hasBills = (db: AppDatabase, condition: string, ...values: string[]): boolean =>
  queryOne(
    db,
    `SELECT 1 FROM bill_invoices i WHERE app = 'VIVOV' AND location_id = ? AND deleted_at IS NULL
       AND ${condition} AND NOT ${MADE_AHEAD} LIMIT 1`,
    [requireStoreLocationId(db), ...values],
  ) !== undefined

/** Moves every active member's bills to the group's due day from a month on; what they ask for stays. */
export function applyDueDayToMembers(context: ServiceContext, fromMonth: string): void {
  const members = listBilledMembers(context.db)
  members.forEach(({ id }, index) => {
    context.progress(index, members.length)
    takeDueDay(context, id, fromMonth)
  })
}

const listBilledMembers = (db: AppDatabase) =>
  queryAll<{ id: string; schedule_id: string }>(
    db,
    "SELECT id, schedule_id FROM vivov_members WHERE deleted_at IS NULL AND status = 'AKTIF' AND schedule_id IS NOT NULL AND location_id = ?",
    [requireStoreLocationId(db)],
  )
