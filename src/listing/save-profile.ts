/*
 * Stores an outlet's public profile and keeps its listing stamp, consent version, push mark and
 * audit log in step. A save checks the right to edit, then the right to switch on, then the
 * profile itself, and writes nothing if the outcome equals the stored row. Confirming the consent
 * goes through the same permission check but touches a single column. The checks refuse by
 * throwing, so callers see a boolean only for permitted requests.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryOne, reviseRow } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { newNotFoundError } from '../shared/errors'
import { listingLimits } from '../shared/listing/options'
import { roundHalfAwayFromZero } from '../shared/numbers'
import { trimToNull } from '../shared/text'
import {
  type LocationRow,
  type PublicProfile,
  publicProfileFromLocationRow,
  publicProfileToRow,
} from './profile'
import { markPublicProfilePushDue } from './push/state'
import { listingSwitchDenial, publicProfileEditDenial, refuseWith } from './rights'
import { PublicProfileValidationError, validatePublicProfile } from './validation'

/** Of the text under the editor's switch. Who was listed under an older one is asked to look again. */
const CONSENT_VERSION = 2

/** Answers whether anything changed. The outlet's address stays as it is unless one is given. */
export function savePublicProfile(
  context: ServiceContext,
  locationId: string,
  profile: PublicProfile,
  address?: string,
): boolean {
  const { db, user } = context
  // Reading, comparing and the three writes share one transaction, so the audit's "before" is the
  // very row that was revised.
  return inTransaction(db, () => {
    const row = requireEditableLocation(context, locationId)
    const wasListed = row.public_listed === 1
    // Asked only when the profile is to be listed; switching off needs no more than the right to
    // edit.
    if (profile.listed) refuseWith(listingSwitchDenial(context, wasListed))
    requireValidProfile(profile, row)
    // Later spreads add columns to the profile's own. A column left out here is neither compared
    // nor written, which is how an omitted address and an untouched stamp survive.
    const values = {
      ...publicProfileToRow(profile),
      ...(address !== undefined && { address: checkAddress(address) }),
      ...listingStamp(user.id, wasListed, profile.listed),
    }
    // Strict equality per column, so the values must already be in stored form: an undefined where
    // the row holds null would count as a change.
    if (Object.entries(values).every(([column, value]) => row[column as keyof LocationRow] === value))
      return false

    reviseRow(db, 'locations', locationId, values)
    markPublicProfilePushDue(db)
    // The address enters both images only when this save was given one. "After" is the old row
    // overlaid with the new values, without a second read.
    const imageOf = (state: LocationRow) => ({
      ...roundAuditPoint(publicProfileFromLocationRow(state)),
      ...(address !== undefined && { address: state.address }),
    })
    const switched = profile.listed ? 'Tampil di peta dinyalakan' : 'Tampil di peta dimatikan'
    insertAuditLog(db, user.id, 'LOCATION_PUBLIC_PROFILE', 'locations', {
      entityId: locationId,
      before: imageOf(row),
      after: imageOf({ ...row, ...values }),
      note: profile.listed === wasListed ? null : switched,
    })
    return true
  })
}

/**
 * Off clears time and person but leaves the consent version. Staying on adds nothing, so an
 * ordinary edit under an older consent doesn't count as confirming it. Only the step from off to
 * on stamps all three.
 */
function listingStamp(userId: string, wasListed: boolean, listed: boolean): Partial<LocationRow> {
  if (!listed) return { public_listed_at: null, public_listed_by: null }
  if (wasListed) return {}
  return { public_listed_at: nowIso(), public_listed_by: userId, public_consent_version: CONSENT_VERSION }
}

function checkAddress(address: string): string | null {
  // Measured after trimming, in UTF-16 units, so spaces at the ends don't use up the limit.
  if (address.trim().length <= listingLimits.addressMax) return trimToNull(address)
  const message = `Alamat maksimal ${listingLimits.addressMax} huruf`
  throw new PublicProfileValidationError([{ field: 'address', code: 'TOO_LONG', message }])
}

/**
 * A missing version counts as 1, so such a listed outlet is asked. An unlisted one isn't, whatever
 * its version.
 */
export const consentReviewNeeded = (row: LocationRow): boolean =>
  row.public_listed === 1 && (row.public_consent_version ?? 1) < CONSENT_VERSION

/** "Sudah sesuai". Answers whether there was something to confirm. */
export function confirmPublicProfileConsent(context: ServiceContext, locationId: string): boolean {
  if (!consentReviewNeeded(requireEditableLocation(context, locationId))) return false
  reviseRow(context.db, 'locations', locationId, { public_consent_version: CONSENT_VERSION })
  return true
}

/**
 * The right is checked before the row is loaded, so an officer without it gets the refusal and
 * doesn't learn whether the outlet exists.
 */
export function requireEditableLocation(context: ServiceContext, locationId: string): LocationRow {
  refuseWith(publicProfileEditDenial(context, locationId))
  return loadLiveLocationRow(context.db, locationId)
}

export function loadLiveLocationRow(db: AppDatabase, id: string): LocationRow {
  const row = queryOne<LocationRow>(db, 'SELECT * FROM locations WHERE id = ? AND deleted_at IS NULL', [id])
  if (!row) throw newNotFoundError('Outlet')
  return row
}

export function requireValidProfile(profile: PublicProfile, row: LocationRow): void {
  const errors = validatePublicProfile(profile, row.type)
  if (errors.length > 0) throw new PublicProfileValidationError(errors)
}

/** To about a hundred metres: the log is read by many, and the point may be somebody's home. */
export function roundAuditPoint<T extends Pick<PublicProfile, 'latitudeE6' | 'longitudeE6'>>(record: T): T {
  // Null passes through, and so does 0. Otherwise -6_914_500 becomes -6914.5, rounds away from
  // zero to -6915 and ends as -6_915_000.
  const round = (valueE6: number | null) => valueE6 && roundHalfAwayFromZero(valueE6 / 1000) * 1000
  return { ...record, latitudeE6: round(record.latitudeE6), longitudeE6: round(record.longitudeE6) }
}
