import { hasSeveralStoreLocations } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { listingLocationId } from '../../setup/branches'
import { isIndonesiaCountry } from '../../shared/listing/regions'
import { joinWithAmpersand } from '../../shared/text'
import type { LocationRow } from '../profile'
import { publicProfileEditDenial } from '../rights'
import { loadLiveLocationRow } from '../save-profile'

/** How this phone's outlet stands on the map; none when the officer could change nothing about it. */
export function loadListingTile(context: ServiceContext) {
  const locationId = listingLocationId(context.db)
  if (!locationId || publicProfileEditDenial(context, locationId)) return null
  const row = loadLiveLocationRow(context.db, locationId)
  const prefix = hasSeveralStoreLocations(context.db) ? `Outlet ${row.name} · ` : ''
  return { locationId, isListed: row.public_listed === 1, status: prefix + listingStatusText(row) }
}

function listingStatusText(row: LocationRow): string {
  if (row.type === 'WAREHOUSE') return 'Gudang tidak tampil di peta'
  const isClosed = (row.temp_closed_until ?? '') >= nowIso().slice(0, 10)
  if (row.public_listed === 1) return isClosed ? 'Tampil di peta · tutup sementara' : 'Tampil di peta Lumeka'
  const regionIds = [
    row.region_id,
    row.city_id,
    ...(isIndonesiaCountry(row.country_code) ? [row.area_id] : []),
  ]
  const missing = [
    row.public_group === null && 'kategori',
    regionIds.includes(null) && 'wilayah',
    row.latitude_e6 === null && 'titik lokasi',
  ].filter(word => word !== false)
  return missing.length > 0
    ? `Belum tampil · belum ada ${joinWithAmpersand(missing)}`
    : 'Belum tampil di peta'
}
