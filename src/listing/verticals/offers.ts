/*
 * Reads the settings of a trade from the database and translates them for the listing: the
 * services switched on become directory types, and a laundry's trip setting becomes a mode and a
 * minimum total. Salon and pet settings pass through their own normalizers first, while the rental
 * and lodging lists are filtered by their catalogs directly.
 */
import { productConfig } from '../../core/config'
import type { AppDatabase } from '../../core/database'
import { getSetting } from '../../core/settings'
import { asJsonObject } from '../../shared/json'
import { isWholeBetween } from '../../shared/numbers'
import { careServiceTypeCatalog, normalizeCareSettings } from './care-settings'
import { normalizePetSettings, petServiceTypeCatalog } from './pet-settings'
import { oneOf, selectedCodes } from './tolerant'

const lodgingModeCatalog = {
  ROOM: ['inap.homestay-hotel'],
  UNIT: ['inap.villa'],
  BED: ['inap.hostel'],
  PITCH: ['inap.perkemahan-glamping'],
}

/**
 * Several segments share a type, so MOTOR and CAR together give 'kendaraan.sewa-kendaraan' just
 * once.
 */
const rentalSegmentCatalog = {
  MOTOR: ['kendaraan.sewa-kendaraan'],
  CAR: ['kendaraan.sewa-kendaraan'],
  CAR_DRIVER: ['kendaraan.sewa-kendaraan'],
  CAMERA: ['acara.sewa-kamera'],
  CAMPING: ['acara.sewa-alat-camping'],
  PARTY: ['acara.sewa-alat-pesta'],
  ATTIRE: ['acara.sewa-baju'],
  BABY: ['rumah-tangga.sewa-perlengkapan-bayi'],
  RV: ['kendaraan.sewa-kendaraan'],
}

/** The directory's types for what the business has switched on in the settings of its trade. */
export function verticalStoreTypeCodes(db: AppDatabase, businessType: string): string[] {
  switch (businessType) {
    case 'SALON':
      return typesOf(careServiceTypeCatalog, normalizeCareSettings(readSetting(db, 'care')).serviceTypes)
    case 'PET':
      return typesOf(petServiceTypeCatalog, normalizePetSettings(readSetting(db, 'pet')).serviceTypes)
    case 'RENTAL':
      return typesOf(rentalSegmentCatalog, readSetting(db, 'rental').segments)
    case 'LODGING':
      return typesOf(lodgingModeCatalog, readSetting(db, 'lodging').modes)
    default:
      return []
  }
}

/**
 * Codes that are not in the catalog are dropped before the lookup, so `catalog[code]` is there for
 * each one left. A code with an empty list, such as TRANSPORT, adds nothing.
 */
const typesOf = (catalog: Record<string, string[]>, offered: unknown): string[] => [
  ...new Set(selectedCodes(offered, catalog).flatMap(code => catalog[code])),
]

/** Whether a laundry fetches and brings, and from which total it does so for free. */
export function loadLaundryTripSetting(db: AppDatabase) {
  const { mode, freeFeeMinTotal: total } = readSetting(db, productConfig.tripService.setting)
  // An unknown or missing mode becomes BOTH. A total that is not a whole number of at least 1,
  // such as 0, becomes null.
  return {
    mode: oneOf(mode, ['BOTH', 'NONE', 'DELIVERY', 'PICKUP']),
    freeFeeMinTotal: isWholeBetween(total, 1) ? total : null,
  }
}

const readSetting = (db: AppDatabase, key: string) => asJsonObject(getSetting(db, key))
