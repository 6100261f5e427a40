import { productConfig } from '../core/config'
import { type AppDatabase, execute, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import type { Row } from '../core/schema/rows'
import { getMeta, putMeta } from '../core/settings'
import { nowIso } from '../core/time'
import { insertSystemRole, storedPermissions, topUpCollectorRolePermissions } from './roles'

const { fixedRoleIds } = productConfig

/** Rights that came with later versions. Each is given once: the group may withdraw it again. */
const laterGrants = [
  {
    marker: 'upgrade_supervisor_commissions',
    permission: 'commissions.manage',
    systemRoles: ['SUPERVISOR', 'MANAGER'],
  },
  {
    marker: 'upgrade_care_sensitive',
    permission: 'customers.sensitive',
    systemRoles: ['OWNER', 'ADMIN', 'MANAGER', 'SUPERVISOR'],
  },
]

/** Roles that came from the group's other phones are as the group wants them. */
export function markRoleUpgradesDone(db: AppDatabase): void {
  for (const { marker } of laterGrants) putMeta(db, marker, '1')
}

/** Gives the roles of older books what later versions added. Runs at every start, before anything reads them. */
export function upgradeRoles(db: AppDatabase): void {
  grantCustomerContactRightOnce(db)
  ensureSystemRole(db, 'MANAGER')
  ensureSystemRole(db, 'PETUGAS')
  topUpCollectorRolePermissions(db)
  for (const grant of laterGrants) grantOnce(db, grant)
  applyKosRolePresetsOnce(db)
}

const isSetUp = (db: AppDatabase): boolean =>
  queryOne(db, "SELECT id FROM roles WHERE system_role = 'OWNER' LIMIT 1") !== undefined

/** Contacts once showed to everybody who saw customers. A group that has given the right out itself has decided. */
function grantCustomerContactRightOnce(db: AppDatabase): void {
  const marker = 'upgrade_contact_permission'
  if (getMeta(db, marker) !== undefined) return
  const decided = queryOne(
    db,
    `SELECT id FROM roles WHERE coalesce(system_role, '') NOT IN ('OWNER', 'MANAGER') AND id <> ? AND permissions_json LIKE '%"customers.contact"%' LIMIT 1`,
    [fixedRoleIds.MANAGER!],
  )
  if (isSetUp(db) && !decided) {
    execute(
      db,
      `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', 'customers.contact') WHERE json_valid(permissions_json) AND permissions_json LIKE '%"customers.view"%' AND permissions_json NOT LIKE '%"customers.contact"%' AND coalesce(system_role, '') <> 'GUDANG'`,
    )
  }
  putMeta(db, marker, '1')
}

/** A role that the group deleted counts as there. */
function ensureSystemRole(db: AppDatabase, code: 'MANAGER' | 'PETUGAS'): void {
  const stored = 'SELECT id FROM roles WHERE system_role = ? OR id = ? LIMIT 1'
  if (isSetUp(db) && !queryOne(db, stored, [code, fixedRoleIds[code]!])) insertSystemRole(db, code, nowIso())
}

function grantOnce(db: AppDatabase, { marker, permission, systemRoles }: (typeof laterGrants)[number]): void {
  if (getMeta(db, marker) !== undefined || !isSetUp(db)) return
  execute(
    db,
    `UPDATE roles SET permissions_json = json_insert(permissions_json, '$[#]', ?1) WHERE json_valid(permissions_json) AND system_role IN (SELECT value FROM json_each(?2)) AND permissions_json NOT LIKE '%"' || ?1 || '"%'`,
    [permission, JSON.stringify(systemRoles)],
  )
  putMeta(db, marker, '1')
}

/** In boarding houses the cashier manages the house. */
const kosRolePresets = [
  { systemRole: 'CASHIER', label: 'Pengelola', add: ['services.manage', 'reports.view'] },
]

function applyKosRolePresetsOnce(db: AppDatabase): void {
  const marker = 'upgrade_kos_pengelola'
  if (getMeta(db, marker) !== undefined) return
  const profile = queryOne<{ business_type: string }>(
    db,
    'SELECT business_type FROM business_profile LIMIT 1',
  )
  if (profile?.business_type !== 'KOS') return
  inTransaction(db, () => {
    for (const { systemRole, label, add } of kosRolePresets) {
      const rows = queryAll<Row<'roles'>>(db, 'SELECT * FROM roles WHERE system_role = ?', [systemRole])
      for (const row of rows) {
        const permissions = [...new Set([...storedPermissions(row), ...add])]
        const changes = { name: label, permissions_json: JSON.stringify(permissions), updated_at: nowIso() }
        updateRows(db, 'roles', changes, 'id = ?', [row.id])
      }
    }
    putMeta(db, marker, '1')
  })
}
