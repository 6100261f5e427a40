import type { AppDatabase } from '../../core/database'
import { hasSeveralStoreLocations } from '../../core/device-location'
import { hasPermission, type ServiceContext } from '../../core/service-context'
import { syncEnabled } from '../../core/sync-settings'
import { nowIso } from '../../core/time'
import { requireBusinessProfile } from '../../group/business-profile'
import { buildSettings } from '../../shared/build-settings'
import { padTwo } from '../../shared/dates'
import { unlessRefused } from '../../shared/errors'
import { profileFormOf } from '../editor-form'
import { storedOrFirstProfile } from '../first-profile'
import { todayOpeningSummary } from '../opening-hours'
import { pendingPointProposalFromRow } from '../pending-point'
import type { LocationRow } from '../profile'
import { listPublicPriceCandidates } from '../public-prices'
import { loadPublicProfilePushState, type PublicProfilePushState } from '../push/state'
import { listingSwitchDenial } from '../rights'
import { consentReviewNeeded, requireEditableLocation } from '../save-profile'

/** All that the editor of an outlet's public profile shows. */
export function loadPublicProfileEditorSeed(context: ServiceContext, locationId: string) {
  const { db } = context
  const row = requireEditableLocation(context, locationId)
  const business = requireBusinessProfile(db)
  const multiOutlet = hasSeveralStoreLocations(db)
  // Of several outlets none can be assumed to be where the business is.
  const fallback = multiOutlet ? { address: null, phone: null } : business
  const isListed = row.public_listed === 1
  return {
    form: profileFormOf(
      storedOrFirstProfile(db, row, business.business_type),
      row.address ?? fallback.address,
    ),
    outletName: multiOutlet ? row.name : null,
    /** What the card says while the profile has no name of its own. */
    defaultName: multiOutlet ? `${business.name} · ${row.name}` : business.name,
    phone: row.phone ?? fallback.phone,
    todaysHours: todayOpeningSummary(row.opening_hours_json ?? business.opening_hours_json) ?? null,
    utcToday: nowIso().slice(0, 10),
    isListed,
    listedAt: row.public_listed_at,
    isWarehouse: row.type === 'WAREHOUSE',
    switchDenial: listingSwitchDenial(context, isListed) ?? null,
    consentReviewNeeded: consentReviewNeeded(row),
    pendingPoint: pendingPointProposalFromRow(db, row),
    status: listingStatusOf(db, row),
    /** None for an officer who may not choose them. */
    shownPrices: hasPermission(context, 'catalog.manage')
      ? unlessRefused(() => listPublicPriceCandidates(context), []).filter(({ shown }) => shown)
      : null,
  }
}

/** What the directory last said of the outlet, and how the last push went. */
function listingStatusOf(db: AppDatabase, row: LocationRow) {
  const state = loadPublicProfilePushState(db)
  const travelsBySync = state.cloud || syncEnabled(db)
  // Then no new answer comes: the old one would show an outlet that has left the map as on it for ever.
  const result = travelsBySync && row.public_listed !== 1 ? undefined : state.outlets[row.id]
  return {
    url: result?.url ?? null,
    warnings: result?.warnings ?? [],
    push: travelsBySync ? null : publicProfilePushStatusLine(state),
  }
}

const failureReasons: Partial<Record<string, string>> = {
  STORE_DELETED: 'toko tidak aktif di server',
  NO_SERVER: 'aplikasi versi ini belum punya server',
}

function publicProfilePushStatusLine({ failedAt, lastError, sentAt }: PublicProfilePushState): string | null {
  const site = buildSettings.directorySiteName
  if (!failedAt) return sentAt && `Terakhir dikirim ke ${site} ${formatLocalStamp(sentAt)}.`
  const reason = failureReasons[lastError ?? ''] ?? 'belum tersambung ke internet atau server sibuk'
  return `Belum terkirim ke ${site} (${reason}). Dicoba lagi otomatis. Terakhir dicoba ${formatLocalStamp(failedAt)}.`
}

/** "05/03/2026 09.07", by the phone's clock. */
function formatLocalStamp(instant: string): string {
  const at = new Date(instant)
  const day = `${padTwo(at.getDate())}/${padTwo(at.getMonth() + 1)}/${at.getFullYear()}`
  return `${day} ${padTwo(at.getHours())}.${padTwo(at.getMinutes())}`
}
