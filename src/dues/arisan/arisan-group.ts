/*
 * Gives an arisan a location of its own in the same database and moves the device between that
 * location and the main one. Creation looks for a location that is still active before it makes
 * one, and writes the location, its cash accounts, its default classes and funds, the setting and
 * the audit entry in one transaction. The location's id, once in the dues settings, is where
 * looking up the other group and switching both begin.
 */
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryAll, queryOne } from '../../core/database'
import {
  clearDeviceLocationCache,
  findDefaultLocationId,
  requireStoreLocationId,
  setManagedOutlet,
} from '../../core/device-location'
import { newId, stableIdFromKey } from '../../core/ids'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { nowIso } from '../../core/time'
import { arisanGroupLocationId, isArisanGroupLocation } from '../../group/group-kind'
import { mergeDuesSettings } from '../../group/settings'
import { newInvalidError, newNotFoundError } from '../../shared/errors'
import { seedDefaultFunds } from '../ledger/funds'
import { seedDefaultMemberClasses } from '../members/fees/classes'
import { requireArisanName } from './arisans'

/* A group may keep one arisan as a group of its own on the same phones: a location with its own members and cash. */

interface GroupLocation {
  id: string
  name: string
}

/** Answers the location's id. Two phones that both make it make the same one: else one would vanish with its money. */
export function createArisanGroup(context: ServiceContext, typedName: string): string {
  const { db, user } = context
  requirePermission(context, 'settings.manage')
  const name = requireArisanName(typedName)
  return inTransaction(db, () => {
    // The key holds the default location's id, so phones that share it reach the same id without
    // being in touch.
    const stableId = stableIdFromKey(`vivov-arisan-group|${findDefaultLocationId(db)}`)
    // The location in the settings goes first. The stable id finds one that exists while the
    // settings do not point to it.
    const active = findActiveLocation(db, arisanGroupLocationId(db)) ?? findActiveLocation(db, stableId)
    // Unlike findActiveLocation this also sees deleted and inactive rows. If such a row holds the
    // stable id, a fresh id is taken, so the old group's books stay apart.
    const wasSwitchedOff = queryOne(db, 'SELECT 1 FROM locations WHERE id = ?', [stableId])
    const id = active?.id ?? (wasSwitchedOff ? newId() : stableId)
    if (id !== arisanGroupLocationId(db)) mergeDuesSettings(context, { arisanGroup: { id } })
    // An existing group is answered as it is: the typed name was checked but does not rename it.
    if (active) return id
    insertGroupLocation(db, id, name)
    seedDefaultMemberClasses(db, id, 'ARISAN')
    seedDefaultFunds(db, id, 'ARISAN')
    insertAuditLog(db, user.id, 'VIVOV_ARISAN_GROUP', 'locations', { entityId: id, after: { name } })
    return id
  })
}

/**
 * A missing id becomes null, and `id = NULL` matches no row, so the answer is undefined.
 */
const findActiveLocation = (db: AppDatabase, id: string | undefined): GroupLocation | undefined =>
  queryOne(db, 'SELECT id, name FROM locations WHERE id = ? AND deleted_at IS NULL AND active = 1', [
    id ?? null,
  ])

function insertGroupLocation(db: AppDatabase, id: string, name: string): void {
  const now = nowIso()
  const stamps = { created_at: now, updated_at: now }
  insertRow(db, 'locations', { id, name, type: 'STORE', code: freeLocationCode(db), ...stamps })
  const own = { location_id: id, ...stamps }
  // Both account ids come from the location's id, so two phones that make the same location make
  // the same accounts.
  insertRow(db, 'cash_accounts', { id: `drawer-${id}`, name: 'Tunai arisan', type: 'CASH_DRAWER', ...own })
  insertRow(db, 'cash_accounts', { id: `bank-${id}`, name: 'Rekening arisan', type: 'BANK', ...own })
}

function freeLocationCode(db: AppDatabase): string {
  const taken = queryAll<{ code: string }>(
    db,
    'SELECT upper(code) AS code FROM locations WHERE deleted_at IS NULL AND code IS NOT NULL',
  )
  // With ARS and AR2 taken this gives AR3. Codes of deleted locations may be used again.
  for (let number = 1; ; number++) {
    const code = number === 1 ? 'ARS' : `AR${number}`
    if (!taken.some(location => location.code === code)) return code
  }
}

/** The arisan group as seen from the main one, and the other way round. */
export function otherGroupLocation(db: AppDatabase): GroupLocation | undefined {
  const arisanId = arisanGroupLocationId(db)
  if (!isArisanGroupLocation(db)) return findActiveLocation(db, arisanId)
  // Seen from the arisan group: another active store, the default one first, then the oldest.
  return queryOne(
    db,
    "SELECT id, name FROM locations WHERE deleted_at IS NULL AND active = 1 AND type = 'STORE' AND id <> ? ORDER BY is_default DESC, created_at LIMIT 1",
    [arisanId],
  )
}

/** Lasts until the officer signs out or the program ends. */
export function switchGroupLocation(db: AppDatabase, targetId: string): void {
  const arisanId = arisanGroupLocationId(db)
  if (!arisanId) throw newInvalidError('Belum ada kelompok Arisan')
  if (targetId === arisanId) setManagedOutlet(db, arisanId)
  else if ([otherGroupLocation(db)?.id, requireStoreLocationId(db)].includes(targetId))
    clearDeviceLocationCache(db)
  else throw newNotFoundError('Kelompok')
}
