import { type AppDatabase, queryAll, queryOne } from '../core/database'
import { userHasPermission } from '../core/service-context'
import { parseJsonStringList } from '../shared/json'
import { pinTexts } from '../shared/labels/access'
import { actorAccess, checkStaffGrantRules, loadRoleGrant } from './grants'
import { loadSessionUser } from './session-user'

/* Nobody can read a PIN. Whoever forgets it needs somebody else who may change the account, and gives it a new one. */

interface Account {
  id: string
  role_id: string
  location_ids_json: string | null
}

const accountWhere = (db: AppDatabase, column: 'id' | 'username', value: string): Account | undefined =>
  queryOne(
    db,
    `SELECT id, role_id, location_ids_json FROM users WHERE ${column} = ? AND active = 1 AND deleted_at IS NULL`,
    [value],
  )

/** After a wrong PIN: whom to ask. Nothing where nobody could help. */
export function helpWithForgottenPin(db: AppDatabase, username: string): string | undefined {
  const account = accountWhere(db, 'username', username.trim().toLowerCase())
  if (!account || !canGetNewPin(db, account)) return undefined
  const isOwner = loadRoleGrant(db, account.role_id).systemRole === 'OWNER'
  return isOwner ? pinTexts.forgottenByOwner : pinTexts.forgotten
}

/** For whoever chooses a PIN that nobody could replace. */
export function warningOfOnlyPin(db: AppDatabase, userId: string): string | undefined {
  const account = accountWhere(db, 'id', userId)
  return account && !canGetNewPin(db, account) ? pinTexts.onlyKey : undefined
}

function canGetNewPin(db: AppDatabase, { id, role_id, location_ids_json }: Account): boolean {
  const role = loadRoleGrant(db, role_id)
  const outlets = parseJsonStringList(location_ids_json)
  return queryAll<{ id: string }>(
    db,
    'SELECT id FROM users WHERE active = 1 AND deleted_at IS NULL AND id <> ?',
    [id],
  )
    .map(other => loadSessionUser(db, other.id))
    .some(
      user =>
        userHasPermission(user, 'users.manage') &&
        !checkStaffGrantRules(actorAccess({ db, user }), role, outlets, { role, outlets }),
    )
}
