/*
 * Reads a waiting location point from an outlet's row and settles it: approval copies it into the
 * outlet's own coordinates, rejection drops it, and both empty the pending columns. The row is
 * read, compared with what the user saw, revised and audited within one transaction. The `at` of a
 * proposal is what a caller has to hand back as `seenAt`.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { AppError } from '../shared/errors'
import type { GeoPointE6 } from '../shared/listing/map-point'
import { roundHalfUp } from '../shared/numbers'
import { type LocationRow, publicProfileFromLocationRow } from './profile'
import { requireEditableLocation, requireValidProfile, roundAuditPoint } from './save-profile'

/** A point that somebody sent from the outlet's door. It arrives by synchronisation, and waits for a decision. */
export interface PendingPointProposal extends GeoPointE6 {
  locationId: string
  locationName: string
  by: string | null
  byName: string
  /** Empty when unknown. */
  at: string
}

export function pendingPointProposalFromRow(db: AppDatabase, row: LocationRow): PendingPointProposal | null {
  const { pending_point_lat_e6: latE6, pending_point_lng_e6: lngE6, pending_point_by: by } = row
  // Both coordinates must be whole numbers: null or half a point counts as no proposal, while a
  // zero passes.
  if (!Number.isInteger(latE6) || !Number.isInteger(lngE6)) return null
  return {
    locationId: row.id,
    locationName: row.name,
    latE6: latE6!,
    lngE6: lngE6!,
    accuracyM: row.pending_point_accuracy_m ?? 0,
    by,
    byName: queryOne<{ name: string }>(db, 'SELECT name FROM users WHERE id = ?', [by])?.name ?? 'Staf',
    at: row.pending_point_at ?? '',
  }
}

/**
 * Part of either decision, so that a settled proposal can't be decided a second time.
 */
const noProposal = {
  pending_point_lat_e6: null,
  pending_point_lng_e6: null,
  pending_point_accuracy_m: null,
  pending_point_by: null,
  pending_point_at: null,
}

/** `seenAt` is the time of the proposal on screen: a newer one may have taken its place since. */
export function decidePendingPoint(
  context: ServiceContext,
  locationId: string,
  approve: boolean,
  seenAt: string,
): PendingPointProposal {
  const { db, user } = context
  return inTransaction(db, () => {
    const row = requireEditableLocation(context, locationId)
    const proposal = pendingPointProposalFromRow(db, row)
    if (!proposal) throw new AppError('NOT_FOUND', 'Tidak ada titik lokasi yang menunggu persetujuan')
    // A proposal without a time has '' here, so it is matched by an empty `seenAt`.
    if (proposal.at !== seenAt)
      throw new AppError('CONFLICT', 'Ada titik lokasi baru yang dikirim. Periksa lagi sebelum memutuskan')
    const { latE6, lngE6, accuracyM, by, byName } = proposal
    const point = {
      latitude_e6: latE6,
      longitude_e6: lngE6,
      location_source: 'GPS',
      location_accuracy_m: roundHalfUp(accuracyM),
    }
    // On rejection `false` is spread, which adds nothing: just the pending columns change, and the
    // outlet keeps its stored coordinates.
    const changes = { ...noProposal, ...(approve && point) }
    // Made from the merged row before anything is written, so that validation judges the outlet as
    // it would become. A rejection isn't validated, or a point that can't be approved could never
    // be cleared.
    const after = publicProfileFromLocationRow({ ...row, ...changes })
    if (approve) requireValidProfile(after, row)

    reviseRow(db, 'locations', locationId, changes)
    // Rounded like the two profiles beside it, so the audit entry holds the point less exactly
    // than the row does.
    const pendingPoint = roundAuditPoint({ latitudeE6: latE6, longitudeE6: lngE6, accuracyM, by })
    insertAuditLog(db, user.id, 'LOCATION_PUBLIC_PROFILE', 'locations', {
      entityId: locationId,
      before: { ...roundAuditPoint(publicProfileFromLocationRow(row)), pendingPoint },
      after: { ...roundAuditPoint(after), pendingPoint: null },
      note: `Titik lokasi dari ${byName} ${approve ? 'disetujui' : 'ditolak'}`,
    })
    // Still filled, though its columns in the row are empty by now.
    return proposal
  })
}
