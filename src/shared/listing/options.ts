/**
 * Lists the choices a store listing offers, each a stored code with its label, and the limits of
 * its fields. A selection passes through `inOptionOrder`, which walks the options rather than the
 * selection, so duplicates collapse and codes that the list lacks are dropped.
 */
export interface ListingOption {
  readonly code: string
  readonly label: string
}

/**
 * Moving an entry changes what `inOptionOrder` returns for the same choices: ONLINE and DELIVERY,
 * tapped in that order, now come out as DELIVERY, ONLINE.
 */
export const serviceModes: readonly ListingOption[] = [
  { code: 'IN_STORE', label: 'Di tempat' },
  { code: 'DELIVERY', label: 'Antar ke pelanggan' },
  { code: 'PICKUP', label: 'Jemput barang' },
  { code: 'ON_SITE', label: 'Datang ke lokasi pelanggan' },
  { code: 'ONLINE', label: 'Jarak jauh (online)' },
]

export const classFormats: readonly ListingOption[] = [
  { code: 'PRIVATE', label: 'Privat' },
  { code: 'GROUP', label: 'Kelompok' },
]

export const amenities: readonly ListingOption[] = [
  { code: 'PARKING_MOTOR', label: 'Parkir motor' },
  { code: 'PARKING_CAR', label: 'Parkir mobil' },
  { code: 'AC', label: 'AC' },
  { code: 'WIFI', label: 'Wi-Fi' },
  { code: 'PRAYER_ROOM', label: 'Musala' },
  { code: 'TOILET', label: 'Toilet' },
  { code: 'KID_FRIENDLY', label: 'Ramah anak' },
  { code: 'ACCESSIBLE', label: 'Ramah difabel' },
  { code: 'DINE_IN', label: 'Bisa duduk / makan di tempat' },
]

/** In whatever order they were tapped, the same choices are stored the same. */
export const inOptionOrder = (options: readonly ListingOption[], chosen: readonly string[]): string[] =>
  options.map(({ code }) => code).filter(code => chosen.includes(code))

/**
 * These are bare figures that nothing here enforces; code that accepts a listing has to compare
 * against them.
 */
export const listingLimits = {
  nameMax: 80,
  descriptionMax: 160,
  landmarkMax: 120,
  categorySuggestionMax: 60,
  tempClosedNoteMax: 120,
  addressMax: 300,
  websiteMax: 200,
  extraTypesMax: 2,
  serviceAreasMax: 30,
  serviceRadiusMaxM: 200_000,
  locationAccuracyMaxM: 100_000,
  pricesMax: 20,
} as const
