import { type AppDatabase, insertRow, queryAll, queryOne, reviseRow } from '../../core/database'
import { requireStoreLocationId } from '../../core/device-location'
import { stableIdFromKey } from '../../core/ids'
import type { NewRow, Row } from '../../core/schema/rows'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { isChair } from '../../group/rights'
import type { DifferenceCause } from '../../shared/cash-count'
import { newInvalidError } from '../../shared/errors'
import { parseJsonObject } from '../../shared/json'
import { type ClosingStatus, closingWords } from '../../shared/labels/closings'
import { type PeriodKind, periodKindOfKey } from '../../shared/periods'
import type { ClosingSnapshot } from './report/snapshot'

/** The closing of one period's books, on its way from draft to published report. */
export interface VivovClosing {
  id: string
  period: string
  status: ClosingStatus
  /** The report as it was last stored. */
  snapshot: ClosingSnapshot | undefined
  textHash: string | null
  work: ClosingWork
}

/** What treasurer and chair noted while they worked on it; each step keeps what earlier ones wrote. */
export interface ClosingWork {
  /** What was counted on each cash account, in rupiah by its id. */
  actual?: Record<string, number>
  /** Why the count differs. */
  reason?: string
  /** What each of these amounts was measured against. Versions that know nothing of it leave it as it was. */
  measured?: Record<string, MeasuredAmount>
  /** Set while the report waits for the chair, with who sent it: nobody checks a report of their own. */
  sentAt?: string | null
  sentBy?: string
  /** What the chair asked to have mended. */
  fixNote?: string | null
  fixBy?: string
  /** The code of the phone that last stored the report. */
  storedBy?: string
  /** It was taken back, as another phone had begun the books or closed them before it. */
  isRecalled?: boolean
}

/** Keeps the difference of a count while the books go on. */
export interface MeasuredAmount {
  amount: number
  /** What the books name for it: beside that, only the difference to be booked is left. */
  sum: number
  /** When it was counted. */
  at: string
  /** When its cause was last told, by whoever knew what had been recorded by then. */
  answeredAt?: string
  /** With what the account had begun by the books that named that sum. */
  beginning?: number
  /** Why it differs from the books. */
  cause?: DifferenceCause
}

export const closingIsChecked = ({ status }: VivovClosing): boolean => status === 'DIPERIKSA'

export const closingIsPublished = ({ status }: VivovClosing): boolean => status === 'TERBIT'

export const closingIsSentForReview = (closing: VivovClosing): boolean =>
  closing.work.sentAt != null && !closingIsPublished(closing)

/** The report and its count stand as they were sent, until the chair gives them back. */
export const closingIsLocked = (closing: VivovClosing): boolean =>
  closing.status !== 'DRAF' || closingIsSentForReview(closing)

/** One closing per location and period, whatever phone makes it. */
export const vivovClosingId = (db: AppDatabase, period: string): string =>
  stableIdFromKey(`vivov-close|${requireStoreLocationId(db)}|${period}`)

export function loadVivovClosing(db: AppDatabase, period: string): VivovClosing | undefined {
  const row = queryOne<Row<'vivov_closings'>>(
    db,
    'SELECT * FROM vivov_closings WHERE id = ? AND deleted_at IS NULL',
    [vivovClosingId(db, period)],
  )
  return row && closingRecordFromRow(row)
}

/** This location's, the newest period first. */
export const listVivovClosings = (
  db: AppDatabase,
  { kind, publishedOnly = false }: { kind?: PeriodKind; publishedOnly?: boolean } = {},
): VivovClosing[] =>
  queryAll<Row<'vivov_closings'>>(
    db,
    `SELECT * FROM vivov_closings
     WHERE location_id = ? AND deleted_at IS NULL AND kind = coalesce(?, kind) AND (status = 'TERBIT' OR NOT ?)
     ORDER BY period DESC`,
    [requireStoreLocationId(db), kind ?? null, publishedOnly],
  ).map(closingRecordFromRow)

/** The last period whose report is out, without reading the reports. */
export const latestPublishedPeriod = (db: AppDatabase, kind: PeriodKind): string | undefined =>
  queryOne<{ period: string | null }>(
    db,
    "SELECT max(period) AS period FROM vivov_closings WHERE location_id = ? AND deleted_at IS NULL AND kind = ? AND status = 'TERBIT'",
    [requireStoreLocationId(db), kind],
  )?.period ?? undefined

/** Those that were begun and aren't out, the newest period first. */
export const listUnpublishedClosings = (db: AppDatabase, kind: PeriodKind): VivovClosing[] =>
  queryAll<Row<'vivov_closings'>>(
    db,
    `SELECT * FROM vivov_closings
     WHERE location_id = ? AND deleted_at IS NULL AND kind = ? AND status <> 'TERBIT' ORDER BY period DESC`,
    [requireStoreLocationId(db), kind],
  ).map(closingRecordFromRow)

/** The period whose report will be the first of its kind, once the chair has checked it and it is out. */
export const findWaitingFirstReport = (db: AppDatabase, kind: PeriodKind): string | undefined =>
  latestPublishedPeriod(db, kind) ? undefined : listVivovClosings(db, { kind }).find(closingIsLocked)?.period

/** The drafts that wait for the chair, the newest period first. */
export const listClosingsSentForCheck = (db: AppDatabase): VivovClosing[] =>
  queryAll<Row<'vivov_closings'>>(
    db,
    "SELECT * FROM vivov_closings WHERE location_id = ? AND deleted_at IS NULL AND status = 'DRAF' ORDER BY period DESC",
    [requireStoreLocationId(db)],
  )
    .map(closingRecordFromRow)
    .filter(closingIsSentForReview)

/** Nobody checks a report of their own. */
export const closingAwaitsCheckBy = (context: ServiceContext, { work }: VivovClosing): boolean =>
  isChair(context) && work.sentBy !== context.user.id

const closingRecordFromRow = (row: Row<'vivov_closings'>): VivovClosing => ({
  id: row.id,
  period: row.period,
  status: row.status as ClosingStatus,
  snapshot: parseJsonObject<ClosingSnapshot>(row.snapshot_json),
  textHash: row.text_hash,
  work: parseJsonObject<ClosingWork>(row.actual_json) ?? {},
})

/** Writes the given columns of a period's closing, which is made when it doesn't exist. */
export function upsertVivovClosing(
  db: AppDatabase,
  period: string,
  columns: Partial<NewRow<'vivov_closings'>>,
): void {
  const id = vivovClosingId(db, period)
  const now = nowIso()
  if (queryOne(db, 'SELECT 1 FROM vivov_closings WHERE id = ?', [id])) {
    reviseRow(db, 'vivov_closings', id, columns)
    return
  }
  insertRow(db, 'vivov_closings', {
    id,
    location_id: requireStoreLocationId(db),
    period,
    kind: periodKindOfKey(period),
    created_at: now,
    updated_at: now,
    ...columns,
  })
}

/** Before every change: what was published stands. */
export function throwIfClosingPublished(closing: VivovClosing | undefined): void {
  if (closing && closingIsPublished(closing)) throw newInvalidError(closingWords.locked)
}
