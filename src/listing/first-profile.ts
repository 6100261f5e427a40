/*
 * Decides which profile the editor opens with. An outlet that has any listing choice stored gets
 * its own columns; for the others a profile is put together in layers: an empty one, the default
 * type of the trade, the types that the trade's settings name, and the ways of serving that suit
 * it. Each layer overrides the one before, so their order matters. Nothing is written here.
 */
import type { AppDatabase } from '../core/database'
import { storeTypeGroupCode } from '../shared/listing/categories'
import { listingLimits } from '../shared/listing/options'
import {
  emptyPublicProfile,
  type LocationRow,
  type PublicProfile,
  publicProfileFromLocationRow,
} from './profile'
import { loadLaundryTripSetting, verticalStoreTypeCodes } from './verticals/offers'

/**
 * A trade that isn't listed, such as VIVOV, begins without a category.
 */
const defaultByBusinessType: Partial<Record<string, string>> = {
  RETAIL: 'belanja.warung-sembako',
  WHOLESALE: 'belanja.grosir',
  FNB: 'makan.warung-makan',
  BAKERY: 'makan.bakery-kue',
  FASHION: 'belanja.pakaian',
  ELECTRONICS: 'belanja.hp-elektronik',
  BUILDING: 'belanja.bahan-bangunan',
  LAUNDRY: 'kinclong.laundry-kiloan',
  SALON: 'cakep.salon',
  WORKSHOP: 'kendaraan.bengkel-motor',
  CARWASH: 'kendaraan.cuci-kendaraan',
  PET: 'hewan.pet-grooming',
  JASTIP: 'belanja.jastip',
  CATERING: 'makan.katering',
  KOS: 'inap.kos',
  RENTAL: 'kendaraan.sewa-kendaraan',
  LODGING: 'inap.homestay-hotel',
  MITRA: 'servis.service-ac',
}

/** What the editor begins with: the stored profile, or for an outlet that has none, what its trade suggests. */
export const storedOrFirstProfile = (
  db: AppDatabase,
  row: LocationRow,
  businessType: string,
): PublicProfile =>
  hasPublicProfileColumns(row)
    ? publicProfileFromLocationRow(row)
    : derivePublicProfile(db, row, businessType)

/**
 * The coordinates don't count as a profile: an outlet with a point and nothing else still gets the
 * suggestions, and `derivePublicProfile` carries its point over.
 */
const hasPublicProfileColumns = (row: LocationRow): boolean =>
  row.public_listed === 1 ||
  [row.public_group, row.public_types_json, row.country_code, row.service_modes_json].some(
    value => value !== null,
  )

export function basePublicProfile(businessType: string): PublicProfile {
  const type = defaultByBusinessType[businessType]
  return {
    ...emptyPublicProfile,
    ...categoryChoiceFromTypes(type ? [type] : []),
    serviceModes: ['IN_STORE'],
    countryCode: 'ID',
  }
}

/**
 * When the settings name no types, their layer is empty and the trade's default stays. A point
 * already in the row counts as set by hand, for its source isn't looked up.
 */
const derivePublicProfile = (db: AppDatabase, row: LocationRow, businessType: string): PublicProfile => ({
  ...basePublicProfile(businessType),
  ...categoryChoiceFromTypes(verticalStoreTypeCodes(db, businessType)),
  ...serviceOfTrade(db, businessType),
  latitudeE6: row.latitude_e6,
  longitudeE6: row.longitude_e6,
  locationSource: row.latitude_e6 === null ? null : 'MANUAL',
})

/**
 * What each trip mode adds to IN_STORE: BOTH gives IN_STORE, PICKUP and DELIVERY.
 */
const laundryTrips = { NONE: [], PICKUP: ['PICKUP'], DELIVERY: ['DELIVERY'], BOTH: ['PICKUP', 'DELIVERY'] }

function serviceOfTrade(db: AppDatabase, businessType: string): Partial<PublicProfile> {
  if (businessType === 'LAUNDRY')
    return { serviceModes: ['IN_STORE', ...laundryTrips[loadLaundryTripSetting(db).mode]] }
  // These modes replace the IN_STORE of the base, and the exact spot is hidden from the start.
  if (businessType === 'JASTIP') return { serviceModes: ['ONLINE', 'DELIVERY'], hideExact: true }
  return businessType === 'CATERING' ? { serviceModes: ['DELIVERY', 'PICKUP'] } : {}
}

/** The first type names the group; those of other groups are what the business does besides. */
function categoryChoiceFromTypes(codes: readonly string[]): Partial<PublicProfile> {
  // An empty object and not empty lists, which would wipe the choice of the layer below.
  if (codes.length === 0) return {}
  const group = storeTypeGroupCode(codes[0])
  const isOfGroup = (code: string) => storeTypeGroupCode(code) === group
  // For the codes kendaraan.sewa-kendaraan, acara.sewa-kamera and acara.sewa-alat-pesta the first
  // stays in `types` and the two others become extras. Extras beyond the limit are dropped from
  // the end, so the order of the codes decides which remain.
  return {
    group,
    types: codes.filter(isOfGroup),
    extraTypes: codes.filter(code => !isOfGroup(code)).slice(0, listingLimits.extraTypesMax),
  }
}
