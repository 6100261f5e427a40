/*
 * Works out the status line that an officer sees for this phone's outlet on the public map. The
 * checks go from the outside in: first whether the officer may edit at all, then whether the
 * server can be reached, and after that the outlet's row and its standing. The standing picks the
 * sentence, and where it explains nothing, the empty columns of the row do.
 */
import { hasSeveralStoreLocations } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { listingLocationId } from '../../setup/branches'
import { barrierTexts } from '../../shared/barriers'
import { isIndonesiaCountry } from '../../shared/listing/regions'
import { joinWithAmpersand } from '../../shared/text'
import type { LocationRow } from '../profile'
import { type MapStanding, mapStandingOf } from '../push/standing'
import { publicProfileEditDenial } from '../rights'
import { loadLiveLocationRow } from '../save-profile'

/** How this phone's outlet stands on the map; none when the officer could change nothing about it. */
export function loadListingTile(context: ServiceContext) {
  const locationId = listingLocationId(context.db)
  if (!locationId || publicProfileEditDenial(context, locationId)) return null
  const barrier = context.barrierTo('server')
  // With a barrier to the server the tile tells of the barrier alone; neither the row nor the
  // standing is read.
  if (barrier) return { locationId, isShown: false, status: barrierTexts[barrier.kind] }
  const row = loadLiveLocationRow(context.db, locationId)
  const prefix = hasSeveralStoreLocations(context.db) ? `Outlet ${row.name} · ` : ''
  const standing = mapStandingOf(context.db, row)
  return { locationId, isShown: standing === 'SHOWN', status: prefix + listingStatusText(row, standing) }
}

function listingStatusText(row: LocationRow, standing: MapStanding): string {
  if (row.type === 'WAREHOUSE') return 'Gudang tidak tampil di peta'
  // The last closed day still counts as closed: with '2025-01-10' stored, the outlet is closed on
  // the 10th and open on the 11th. A null becomes '', which sorts before every date.
  const isClosed = (row.temp_closed_until ?? '') >= nowIso().slice(0, 10)
  if (standing === 'SHOWN') return isClosed ? 'Tampil di peta · tutup sementara' : 'Tampil di peta Lumeka'
  if (standing === 'WAITING') return 'Belum tampil di peta · akan tampil setelah terkirim'
  if (standing === 'LEAVING') return 'Perubahan belum sampai ke peta · akan terkirim sendiri'
  if (standing === 'NEEDS_SYNC') return 'Perubahan belum sampai ke peta · nyalakan sinkronisasi dulu'
  // An area is asked for in Indonesia alone, so elsewhere a null area isn't reported as missing.
  const regionIds = [
    row.region_id,
    row.city_id,
    ...(isIndonesiaCountry(row.country_code) ? [row.area_id] : []),
  ]
  // However many region columns are null, "wilayah" is named once.
  const missing = [
    row.public_group === null && 'kategori',
    regionIds.includes(null) && 'wilayah',
    row.latitude_e6 === null && 'titik lokasi',
  ].filter(word => word !== false)
  return missing.length > 0
    ? `Belum tampil · belum ada ${joinWithAmpersand(missing)}`
    : 'Belum tampil di peta'
}
