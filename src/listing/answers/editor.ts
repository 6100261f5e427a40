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
import { mapStandingOf } from '../push/standing'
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
    barrier: context.barrierTo('server'),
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

/**
 * What the directory last said of the outlet, and how the last push went. Nothing where the listing travels by
 * synchronisation: then no answer comes, and an old one would hold for ever.
 */
function listingStatusOf(db: AppDatabase, row: LocationRow) {
  const state = loadPublicProfilePushState(db)
  if (state.cloud || syncEnabled(db)) return null
  const result = state.outlets[row.id]
  return {
    url: result?.url ?? null,
    /** The directory has the outlet, and doesn't show it. */
    isHidden: row.public_listed === 1 && mapStandingOf(db, row) === 'HIDDEN',
    warnings: result?.warnings ?? [],
    push: publicProfilePushStatusLine(state),
  }
}

function publicProfilePushStatusLine({ failedAt, lastError, sentAt }: PublicProfilePushState): string | null {
  const site = buildSettings.directorySiteName
  if (!failedAt) return sentAt && `Terakhir dikirim ke ${site} ${formatLocalStamp(sentAt)}.`
  const reason =
    lastError === 'STORE_DELETED'
      ? 'toko tidak aktif di server'
      : 'belum tersambung ke internet atau server sibuk'
  return `Belum terkirim ke ${site} (${reason}). Dicoba lagi otomatis. Terakhir dicoba ${formatLocalStamp(failedAt)}.`
}

/** "05/03/2026 09.07", by the phone's clock. */
function formatLocalStamp(instant: string): string {
  const at = new Date(instant)
  const day = `${padTwo(at.getDate())}/${padTwo(at.getMonth() + 1)}/${at.getFullYear()}`
  return `${day} ${padTwo(at.getHours())}.${padTwo(at.getMinutes())}`
}
