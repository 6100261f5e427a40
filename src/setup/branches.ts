import { listLocations, type StoreLocation } from '../access/locations'
import type { AppEnv } from '../app/environment'
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../core/database'
import { needsBranchChoice, requireStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { loadSyncSettings, saveSyncSettings, syncEnabled } from '../core/sync-settings'
import { businessName } from '../group/business-profile'
import { arisanGroupLocationId } from '../group/group-kind'
import { newForbiddenError, newInvalidError, newNotFoundError } from '../shared/errors'
import { registerDevice } from '../sync/server-calls'

/** What a phone shows that has not said yet for which branch it works. */
export const loadBranchChoice = ({ db }: Pick<AppEnv, 'db'>) => ({
  businessName: businessName(db),
  branches: listBranches(db),
})

/** The location that the public directory shows; none when it isn't clear which. */
export function listingLocationId(db: AppDatabase): string | undefined {
  const branches = listBranches(db)
  if (branches.length <= 1) return branches[0]?.id
  const here = requireStoreLocationId(db)
  return branches.find(({ id }) => id === here)?.id
}

/** The arisan of a group has books of its own, but is no place to work for. */
function listBranches(db: AppDatabase): StoreLocation[] {
  const arisan = arisanGroupLocationId(db)
  return listLocations(db, { activeOnly: true, storeOnly: true }).filter(({ id }) => id !== arisan)
}

/** Open to whoever holds the phone, as nobody can sign in before; once the choice is made it isn't theirs any more. */
export function chooseBranch(env: AppEnv, locationId: string): void {
  if (!needsBranchChoice(env.db)) throw newForbiddenError()
  moveDeviceToBranch(env, locationId)
}

/** The move holds at once; the server hears of it when it can be reached, and nobody waits for that. */
function moveDeviceToBranch({ db, apiAccess }: AppEnv, locationId: string): void {
  moveDeviceLocation(db, locationId)
  if (syncEnabled(db)) registerDevice(apiAccess).catch(() => {})
}

function moveDeviceLocation(db: AppDatabase, locationId: string): void {
  inTransaction(db, () => {
    const target = queryOne<Row<'locations'>>(
      db,
      'SELECT * FROM locations WHERE id = ? AND deleted_at IS NULL',
      [locationId],
    )
    if (!target) throw newNotFoundError('Lokasi')
    if (target.active !== 1) throw newInvalidError(`Lokasi "${target.name}" tidak aktif`)
    const current = requireStoreLocationId(db)
    if (locationId !== current && hasOpenShiftHere(db))
      throw newInvalidError('Tutup semua shift yang masih terbuka sebelum memindahkan lokasi perangkat.')
    saveSyncSettings(db, { locationId, branchChosen: true })
    insertAuditLog(db, undefined, 'UPDATE', 'settings', {
      entityId: 'sync.locationId',
      before: { locationId: current },
      after: { locationId },
    })
  })
}

/** The numbers of shifts carry the code of the device that opened them. */
function hasOpenShiftHere(db: AppDatabase): boolean {
  const { deviceCode } = loadSyncSettings(db)
  const open = queryAll<{ number: string }>(db, "SELECT number FROM shifts WHERE status = 'OPEN'")
  return deviceCode ? open.some(({ number }) => number.split('-').includes(deviceCode)) : open.length > 0
}
