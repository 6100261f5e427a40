/*
 * Builds what the listing tests start from: a filled-in profile, region refs, and a shop whose
 * outlet can be read, changed and saved. The helpers that `anOutlet` returns are bound to one
 * database and one outlet id, so a test passes only what differs. The audit reader parses the
 * stored JSON, so that tests can compare objects.
 */
import { regionIdOf } from '../../scripts/regions-file.mjs'
import { type AppDatabase, insertRow, queryAll, updateRows } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import type { NewRow, Row } from '../core/schema/rows'
import { aShop } from '../testing/sales'
import { emptyPublicProfile, type PublicProfile } from './profile'
import { loadLiveLocationRow, savePublicProfile } from './save-profile'

/**
 * The id is worked out from the code alone; the name plays no part in it.
 */
export const ref = (code: string, name: string) => ({ id: regionIdOf(code), code, name })

export const stamps = { created_at: '2025-01-01T00:00:00.000Z', updated_at: '2025-01-01T00:00:00.000Z' }

/** Has all that the map asks for. */
export const cafe: PublicProfile = {
  ...emptyPublicProfile,
  listed: true,
  group: 'makan',
  types: ['makan.kafe'],
  serviceModes: ['IN_STORE'],
  countryCode: 'ID',
  region: ref('32', 'Jawa Barat'),
  city: ref('32.73', 'Kota Bandung'),
  area: ref('32.73.25', 'Cibiru'),
  latitudeE6: -6_914_744,
  longitudeE6: 107_609_500,
  locationSource: 'MANUAL',
}

/**
 * Sorting by rowid lets a test compare the entries by their place in the list.
 */
export const profileAudits = (db: AppDatabase) =>
  queryAll<Row<'audit_logs'>>(
    db,
    "SELECT * FROM audit_logs WHERE action = 'LOCATION_PUBLIC_PROFILE' ORDER BY rowid",
  ).map(row => ({ note: row.note, before: JSON.parse(row.before_json!), after: JSON.parse(row.after_json!) }))

/** A shop with one outlet that has no public profile yet. */
export async function anOutlet() {
  const shop = await aShop()
  const { db, context } = shop
  const id = requireStoreLocationId(db)
  return {
    ...shop,
    id,
    // Queries on each call, so it shows the row as it is after a change or a save.
    row: () => loadLiveLocationRow(db, id),
    /** As a row that arrives from another phone. */
    change: (columns: Partial<NewRow<'locations'>>) => updateRows(db, 'locations', columns, 'id = ?', [id]),
    /** The café, but for these changes. */
    save: (changes: Partial<PublicProfile> = {}, by = context) =>
      savePublicProfile(by, id, { ...cafe, ...changes }),
    // The given columns are spread last and so win over the id, name and stamps set here.
    addOutlet: (columns: Partial<NewRow<'locations'>> = {}) =>
      insertRow(db, 'locations', { id: 'second', name: 'Cabang', ...stamps, ...columns }),
  }
}
