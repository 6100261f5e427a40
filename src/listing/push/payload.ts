/*
 * Gathers what the directory is told: the business, and its outlets with their profiles and
 * prices. An outlet that isn't publicly listed is still reported, without profile or prices, so
 * that the directory can take it down. Prices are worked out per outlet, from the variants it
 * offers and the scheduled changes in force at the given moment. Nothing is written here, and
 * lists come in a stable order wherever prices are concerned.
 */
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { requireBusinessProfile } from '../../group/business-profile'
import { AppIdentity } from '../../shared/identity'
import { parseJsonList, parseJsonObject } from '../../shared/json'
import { listingLimits } from '../../shared/listing/options'
import type { LocationRow } from '../profile'

/** What the directory gets of a listed outlet, as it is stored. */
// biome-ignore format: a list of names
const publicProfileColumns = [
  'public_listed', 'public_group', 'public_types_json', 'public_extra_types_json', 'public_category_suggestion',
  'public_name', 'public_description', 'public_hide_exact', 'service_modes_json', 'class_formats_json',
  'service_radius_m', 'service_areas_json', 'country_code', 'region_id', 'region_code', 'region_name',
  'city_id', 'city_code', 'city_name', 'area_id', 'area_code', 'area_name', 'subarea_id', 'subarea_code',
  'subarea_name', 'postal_code', 'address_landmark', 'location_source', 'location_accuracy_m', 'whatsapp',
  'social_json', 'amenities_json', 'temp_closed_until', 'temp_closed_note', 'public_listed_at',
  'public_listed_by', 'timezone', 'name', 'type', 'address', 'phone', 'opening_hours_json', 'latitude_e6',
  'longitude_e6', 'public_consent_version',
] as const

export type PublicProfilePayload = ReturnType<typeof buildPublicProfilePayload>

/** The business with all its outlets. The same data give the same text: by that a push knows that nothing changed. */
export function buildPublicProfilePayload(db: AppDatabase, at: string) {
  const business = requireBusinessProfile(db)
  // An aggregate without GROUP BY gives one row even when no item matches, hence the `!`; its
  // value is null then.
  const pricesChangedAt = queryOne<{ at: string | null }>(
    db,
    'SELECT MAX(updated_at) AS at FROM items WHERE public_price = 1 AND deleted_at IS NULL',
  )!.at

  // Runs for each outlet, but `business` and `pricesChangedAt` are read once and shared.
  function buildOutletPayload(row: LocationRow) {
    // The latest of the three times: ISO texts sort as times do, and '' sorts before them. A
    // changed business or public item thus renews all outlets. `at` steps in just when all three
    // are empty; using it always would make each payload differ from the last.
    const updatedAt = [row.updated_at, business.updated_at, pricesChangedAt ?? ''].sort().at(-1) || at
    const outlet = { locationId: row.id, updatedAt, listed: isPubliclyListedLocationRow(row) }
    // Ends here for an outlet that was never listed as well as for one that was taken down.
    if (!outlet.listed) return outlet
    // Values are copied as stored, so the JSON columns travel as texts inside the JSON.
    const profile = Object.fromEntries(publicProfileColumns.map(column => [column, row[column]]))
    return { ...outlet, profile, prices: buildPublicPriceEntries(db, row.id, at) }
  }
  return {
    app: AppIdentity.current.id,
    appVersion: AppIdentity.current.version,
    business: {
      name: business.name,
      businessType: business.business_type || undefined,
      timezone: business.timezone || undefined,
      openingHours: parseJsonObject(business.opening_hours_json) ?? undefined,
      paymentMethods: [],
    },
    outlets: queryAll<LocationRow>(db, 'SELECT * FROM locations WHERE deleted_at IS NULL').map(
      buildOutletPayload,
    ),
  }
}

/**
 * Wanting to be listed isn't enough: a warehouse, an inactive outlet or an archived one stays off,
 * whatever its mark says.
 */
const isPubliclyListedLocationRow = (row: LocationRow): boolean =>
  row.public_listed === 1 && row.type !== 'WAREHOUSE' && row.active === 1 && row.archived_at === null

interface OfferedVariant {
  id: string
  itemId: string
  itemName: string
  unit: string | null
  name: string
  sellPrice: number
  outletPrice: number | null
}

/**
 * Gathers the variants under their items, then gives each item its lowest price. Both queries fix
 * their order, which the result keeps.
 */
function buildPublicPriceEntries(db: AppDatabase, locationId: string, at: string) {
  // A variant with no entry in `outlet_services` counts as offered; an entry has to say otherwise.
  const offered = listOfferedVariants(db, locationId)
  const changed = changedPrices(db, locationId, at)
  // A Map keeps the order in which items were first added, and so the order of the query.
  const items = new Map<string, { item: OfferedVariant; variants: { name: string; price: number }[] }>()
  for (const variant of offered) {
    // The outlet's own price comes first, then the scheduled one, then that of the catalog. `??`
    // lets a price of 0 stand, where `||` would pass on to the next.
    const price = variant.outletPrice ?? changed.get(variant.id) ?? variant.sellPrice
    // Skipped before its item is added, so an item in the map has at least one price and
    // `Math.min` below never gets an empty list.
    if (price < 0) continue
    if (!items.has(variant.itemId)) items.set(variant.itemId, { item: variant, variants: [] })
    items.get(variant.itemId)!.variants.push({ name: variant.name.trim(), price })
  }
  // The limit counts items, not variants. An item with variants at 15,000 and 12,000 gets the
  // price 12,000 and both variants; with a single one the list stays empty, as the price says it
  // all.
  return [...items.values()].slice(0, listingLimits.pricesMax).map(({ item, variants }) => ({
    itemId: item.itemId,
    name: item.itemName,
    unit: item.unit,
    price: Math.min(...variants.map(({ price }) => price)),
    variants: variants.length > 1 ? variants : [],
  }))
}

/** Of the items whose price is public, in their order; without those that the outlet has switched off. */
const listOfferedVariants = (db: AppDatabase, locationId: string) =>
  queryAll<OfferedVariant>(
    db,
    `SELECT v.id, i.id AS itemId, i.name AS itemName, u.name AS unit, v.name, v.sell_price AS sellPrice,
       (SELECT price FROM location_prices
        WHERE variant_id = v.id AND location_id = ? AND deleted_at IS NULL) AS outletPrice
     FROM items i
     JOIN item_variants v ON v.item_id = i.id AND v.deleted_at IS NULL
     LEFT JOIN units u ON u.id = i.unit_id
     WHERE i.public_price = 1 AND i.archived = 0 AND i.deleted_at IS NULL AND NOT EXISTS (
       SELECT 1 FROM outlet_services WHERE id = v.id || ':' || ? AND deleted_at IS NULL AND available <> 1)
     ORDER BY i.public_sort NULLS LAST, i.rowid, v.id`,
    [locationId, locationId],
  )

/** By variant, the scheduled price that began last; of two that began together, the one that names the outlet. */
function changedPrices(db: AppDatabase, locationId: string, at: string): Map<string, number> {
  // A change that begins exactly at `at` is already in force. The order by rowid settles ties
  // below the same way each time.
  const changes = queryAll<Row<'price_changes'>>(
    db,
    'SELECT * FROM price_changes WHERE cancelled_at IS NULL AND deleted_at IS NULL AND starts_at <= ? ORDER BY rowid',
    [at],
  )
  const inForce = new Map<string, { price: number; startsAt: string; namesOutlet: boolean }>()
  for (const { variant_id, price, starts_at: startsAt, location_ids_json } of changes) {
    const outlets = parseJsonList(location_ids_json)
    // Without a list a change holds for all outlets. An empty array is truthy and includes nobody,
    // so it holds for none.
    if (outlets && !outlets.includes(locationId)) continue
    const best = inForce.get(variant_id)
    // A later start wins even over a change that names the outlet; naming counts just when both
    // began together. Say 5000 for all and 6000 for this outlet start at 09:00: 6000 stays,
    // whichever is read first. When both name the outlet, or neither does, the one read first
    // stays.
    if (!best || startsAt > best.startsAt || (startsAt === best.startsAt && outlets && !best.namesOutlet))
      inForce.set(variant_id, { price, startsAt, namesOutlet: outlets !== undefined })
  }
  // Start and scope served the comparison; callers need the price.
  return new Map([...inForce].map(([id, { price }]) => [id, price]))
}
