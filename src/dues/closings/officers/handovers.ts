/*
 * Keeps a handover from its start to its end: `startHandover` stores the report, `agreeHandover`
 * ticks each side, and `finishHandover` puts the successor in place, unless `cancelHandover` comes
 * first. There is no status column. Where a handover stands follows from its row: the two
 * agreement times, the successor's id and `deleted_at`. Each step writes its change and its audit
 * entry in one transaction.
 */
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
import { newId } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { isSameName } from '../../../customers/auto-merge'
import { requireOfficerManager } from '../../../group/rights'
import { newInvalidError, newNotFoundError } from '../../../shared/errors'
import { parseJsonObject } from '../../../shared/json'
import { canonicalJson, canonicalJsonSha256 } from '../fingerprint'
import { buildHandoverSnapshot, type HandoverSnapshot } from './handover-snapshot'
import { normalizeOfficerName, replaceOfficer, requireServingOfficer } from './officer-terms'

/** The officer who leaves, and the one who comes. */
export type HandoverSide = 'LAMA' | 'BARU'

/** One officer gives the books to the next. Its report is taken once, at the start, and never changes. */
export interface VivovHandover {
  id: string
  /**
   * Empty when the row names no officer.
   */
  fromOfficerId: string
  /** The successor, once it is finished. */
  toOfficerId: string | null
  /**
   * Stands as it was on the day of the start, whatever is paid or booked afterwards.
   */
  snapshot: HandoverSnapshot
  /**
   * Taken from the canonical text of the snapshot when the handover starts.
   */
  textHash: string | null
  /**
   * True once the row holds a time for that side.
   */
  agreed: Record<HandoverSide, boolean>
}

/** The newest first, without those that were cancelled. */
export const listHandovers = (db: AppDatabase): VivovHandover[] =>
  queryAll<Row<'vivov_handover'>>(
    db,
    `SELECT * FROM vivov_handover WHERE deleted_at IS NULL
       AND (location_id = ? OR location_id IS NULL) ORDER BY created_at DESC, id`,
    [requireStoreLocationId(db)],
  ).map(handoverFromRow)

/**
 * A cancelled handover counts as not found, so the other steps refuse it too.
 */
export function getHandover(db: AppDatabase, id: string): VivovHandover {
  const row = queryOne<Row<'vivov_handover'>>(
    db,
    'SELECT * FROM vivov_handover WHERE id = ? AND deleted_at IS NULL',
    [id],
  )
  if (!row) throw newNotFoundError('Serah terima')
  return handoverFromRow(row)
}

/** What a stored report lacks counts as empty. */
const emptySnapshot: HandoverSnapshot = {
  kind: 'SERAH_TERIMA',
  group: '',
  on: '',
  position: 'BENDAHARA',
  from: '',
  to: '',
  accounts: [],
  funds: [],
  total: 0,
  withCollectors: 0,
  arrears: [],
  arrearsTotal: 0,
  campaigns: [],
  arisans: [],
  reports: [],
}

/**
 * Stored members win over the empty ones, so an older report with fewer fields can still be shown.
 * The hash is taken from the row and not computed again: a filled-in field would change the text
 * and with it the hash.
 */
const handoverFromRow = (row: Row<'vivov_handover'>): VivovHandover => ({
  id: row.id,
  fromOfficerId: row.from_officer_id ?? '',
  toOfficerId: row.to_officer_id,
  snapshot: { ...emptySnapshot, ...parseJsonObject<HandoverSnapshot>(row.snapshot_json) },
  textHash: row.text_hash,
  agreed: { LAMA: row.agreed_from_at !== null, BARU: row.agreed_to_at !== null },
})

/** The officer serves on until it is finished; answers its id. */
export function startHandover(context: ServiceContext, officerId: string, incomingName: string): string {
  // An officer may have several handovers running at once. The first to finish ends the term, and
  // the rest can then only be cancelled.
  const { db, user } = context
  requireOfficerManager(context)
  const officer = requireServingOfficer(db, officerId)
  const to = normalizeOfficerName(incomingName)
  // Case and extra spaces don't make another person: " bu  ANI" is refused as the successor of "Bu
  // Ani".
  if (isSameName(to, officer.name)) throw newInvalidError('Nama pengurus baru sama dengan pengurus lama')
  const snapshot = buildHandoverSnapshot(context, officer, to)
  const id = newId()
  const now = nowIso()
  inTransaction(db, () => {
    // The stored text and the hash come from the same snapshot object, so hashing the report after
    // reading it back gives `text_hash` again.
    insertRow(db, 'vivov_handover', {
      id,
      location_id: requireStoreLocationId(db),
      from_officer_id: officerId,
      snapshot_json: canonicalJson(snapshot),
      text_hash: canonicalJsonSha256(snapshot),
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'CREATE', 'vivov_handover', {
      entityId: id,
      after: { from: officer.name, to, position: officer.position },
    })
  })
  return id
}

/** A tick for a side, whoever sets it: the two sign on paper. It can't be taken back. */
export function agreeHandover(context: ServiceContext, id: string, side: HandoverSide): void {
  const { db, user } = context
  requireOfficerManager(context)
  // A second tick for the same side writes nothing and keeps the first time. A finished or
  // cancelled handover throws instead.
  if (requireRunning(db, id).agreed[side]) return
  inTransaction(db, () => {
    reviseRow(
      db,
      'vivov_handover',
      id,
      side === 'LAMA' ? { agreed_from_at: nowIso() } : { agreed_to_at: nowIso() },
    )
    insertAuditLog(db, user.id, 'VIVOV_HANDOVER_AGREE', 'vivov_handover', { entityId: id, after: { side } })
  })
}

/** The successor serves from the day of the report; answers the successor's id. */
export function finishHandover(context: ServiceContext, id: string): string {
  const { db, user } = context
  requireOfficerManager(context)
  // Not `requireRunning`, since finishing twice is allowed: the second call answers the same
  // successor and writes nothing.
  const { fromOfficerId, toOfficerId, snapshot, agreed } = getHandover(db, id)
  if (toOfficerId) return toOfficerId
  if (!agreed.LAMA || !agreed.BARU)
    throw newInvalidError('Pengurus lama dan pengurus baru perlu menyetujui laporan dulu')
  // The old term, the new officer and the handover's own row change together. Otherwise a
  // successor could serve while the handover still looked unfinished.
  return inTransaction(db, () => {
    // The day of the report counts, not today. A report of 1 March that is finished on 4 March
    // lets the successor serve from 1 March.
    const officer = replaceOfficer(context, fromOfficerId, snapshot.on, snapshot.to)
    reviseRow(db, 'vivov_handover', id, { to_officer_id: officer })
    insertAuditLog(db, user.id, 'VIVOV_HANDOVER_DONE', 'vivov_handover', { entityId: id, after: { officer } })
    return officer
  })
}

export function cancelHandover(context: ServiceContext, id: string): void {
  const { db, user } = context
  requireOfficerManager(context)
  // Once a successor serves, cancelling is refused, as it would not bring the old officer back.
  requireRunning(db, id)
  inTransaction(db, () => {
    // The row and its report stay in the table; the queries here just pass over them.
    reviseRow(db, 'vivov_handover', id, { deleted_at: nowIso() })
    insertAuditLog(db, user.id, 'VIVOV_HANDOVER_CANCEL', 'vivov_handover', { entityId: id })
  })
}

/**
 * For the steps that make no sense after the end. Cancelled handovers already fail in
 * `getHandover`.
 */
function requireRunning(db: AppDatabase, id: string): VivovHandover {
  const handover = getHandover(db, id)
  if (handover.toOfficerId) throw newInvalidError('Serah terima ini sudah selesai')
  return handover
}
