/*
 * Begins, changes and ends the terms of officers. A term is one row with a first day and, once it
 * is over, a last day; `endTerm` sets that last day both when an officer simply stops and when a
 * successor takes over. Names go through `normalizeOfficerName` before they are stored.
 * `replaceOfficer` leaves the check of rights and the transaction to its caller, while the other
 * exported changes do both themselves.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne, reviseRow } from '../../../core/database'
import { requireStoreLocationId } from '../../../core/device-location'
import { newId, stableIdFromKey } from '../../../core/ids'
import type { Row } from '../../../core/schema/rows'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import {
  getOfficer,
  listActiveOfficers,
  type OfficerRecord,
  officerPositionLabel,
} from '../../../group/officers'
import { requireOfficerManager } from '../../../group/rights'
import { todayKeyInZone } from '../../../group/settings'
import { addDaysToKey, isCalendarDay } from '../../../shared/dates'
import { newInvalidError } from '../../../shared/errors'
import { officerPositions } from '../../../shared/labels/group'
import { collapseSpaces } from '../../../shared/text'

/* An officer is never deleted: the term ends, and the name stays in the group's history. */

export type OfficerInput = Pick<OfficerRecord, 'name' | 'position' | 'userId'>

/**
 * Other positions may have several officers at the same time.
 */
const heldByOne = ['KETUA', 'BENDAHARA']

export function addOfficer(
  context: ServiceContext,
  { name: typedName, position, userId }: OfficerInput,
): string {
  const { db, user } = context
  requireOfficerManager(context)
  if (!officerPositions.some(({ code }) => code === position)) throw newInvalidError('Jabatan tidak dikenal')
  const name = normalizeOfficerName(typedName)
  // Only those still serving count, so the post is free again once the term has ended.
  if (heldByOne.includes(position) && listActiveOfficers(db).some(officer => officer.position === position))
    throw newInvalidError(
      `Sudah ada ${officerPositionLabel(position)}. Pakai Ganti pengurus supaya riwayatnya tercatat.`,
    )
  const id = newId()
  const now = nowIso()
  inTransaction(db, () => {
    insertRow(db, 'vivov_officers', {
      id,
      location_id: requireStoreLocationId(db),
      user_id: userId,
      name,
      position,
      from_on: todayKeyInZone(db),
      created_at: now,
      updated_at: now,
    })
    insertAuditLog(db, user.id, 'CREATE', 'vivov_officers', { entityId: id, after: { position, name } })
  })
  return id
}

/** The position stays: who takes another begins a new term. */
export function updateOfficer(
  context: ServiceContext,
  id: string,
  changes: Omit<OfficerInput, 'position'>,
): void {
  const { db, user } = context
  requireOfficerManager(context)
  // An ended term can still be corrected, since this doesn't ask for a serving officer.
  getOfficer(db, id)
  const name = normalizeOfficerName(changes.name)
  inTransaction(db, () => {
    // The account is written along with the name, so a caller who changes only the name must pass
    // the current `userId` too. Null unlinks it.
    reviseRow(db, 'vivov_officers', id, { name, user_id: changes.userId })
    insertAuditLog(db, user.id, 'UPDATE', 'vivov_officers', { entityId: id, after: { name } })
  })
}

export function endOfficerTerm(context: ServiceContext, id: string): void {
  const { db, user } = context
  requireOfficerManager(context)
  const officer = requireServingOfficer(db, id)
  inTransaction(db, () => {
    // The audit entry gets the day that was really stored, which can be later than today.
    const toOn = endTerm(db, officer, todayKeyInZone(db))
    insertAuditLog(db, user.id, 'VIVOV_OFFICER_END', 'vivov_officers', { entityId: id, after: { toOn } })
  })
}

/** Part of finishing a handover. The successor has the same position and blocks, and no account yet; answers the id. */
export function replaceOfficer(
  { db, user }: ServiceContext,
  id: string,
  fromOn: string,
  typedName: string,
): string {
  const officer = requireServingOfficer(db, id)
  const name = normalizeOfficerName(typedName)
  // The day comes from a stored report, where a missing one reads as an empty text. It is refused
  // before any date is worked out from it.
  if (!isCalendarDay(fromOn)) throw newInvalidError('Tanggal tidak valid')
  // The old term ends the day before: with a successor from 2025-03-01 it ends on 2025-02-28.
  endTerm(db, officer, addDaysToKey(fromOn, -1))
  // These columns go into the new row as they are, the blocks still as JSON. `user_id` is not
  // among them, which is why the successor starts without an account.
  const post = queryOne<Pick<Row<'vivov_officers'>, 'location_id' | 'position' | 'blocks_json'>>(
    db,
    'SELECT location_id, position, blocks_json FROM vivov_officers WHERE id = ?',
    [id],
  )!
  // Both sides may finish, each on a phone that is offline: the group gets one successor.
  const successorId = stableIdFromKey(`vivov-successor|${id}`)
  const now = nowIso()
  insertRow(db, 'vivov_officers', {
    ...post,
    id: successorId,
    name,
    from_on: fromOn,
    created_at: now,
    updated_at: now,
  })
  insertAuditLog(db, user.id, 'VIVOV_OFFICER_REPLACE', 'vivov_officers', {
    entityId: successorId,
    before: { officer: id, name: officer.name },
    after: { name, fromOn },
  })
  return successorId
}

/** A term never ends before it began; answers its last day. */
function endTerm(db: AppDatabase, { id, fromOn }: OfficerRecord, day: string): string {
  // Day keys sort as text in date order. A term that began on 2025-01-10 and is ended while the
  // clock says 2025-01-05 gets 2025-01-10 as its last day. Without a known first day, the given
  // day stands.
  const toOn = fromOn && fromOn > day ? fromOn : day
  reviseRow(db, 'vivov_officers', id, { to_on: toOn })
  return toOn
}

export function requireServingOfficer(db: AppDatabase, id: string): OfficerRecord {
  const officer = getOfficer(db, id)
  // Any last day counts as ended, even when it is today, so a term can't be ended or replaced
  // twice.
  if (officer.toOn) throw newInvalidError('Masa jabatan ini sudah selesai')
  return officer
}

export function normalizeOfficerName(typed: string): string {
  // Spaces are collapsed before the checks: " Bu   Ani " becomes "Bu Ani", a name of only spaces
  // counts as empty, and the limit of 80 applies to what is stored.
  const name = collapseSpaces(typed)
  if (name === '') throw newInvalidError('Nama pengurus wajib diisi')
  if (name.length > 80) throw newInvalidError('Nama pengurus terlalu panjang')
  return name
}
