import { type AppEnv, requireServiceContext, setSessionUser } from '../app/environment'
import { recordAppError } from '../app/error-log'
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import {
  clearDeviceLocationCache,
  hasSeveralStoreLocations,
  requireOwnBranchId,
  requireStoreLocationId,
} from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { type SessionUser, userLocationScope } from '../core/service-context'
import { nowIso } from '../core/time'
import { runDailyLoyaltyJobIfDue } from '../customers/loyalty-jobs'
import { businessName } from '../group/business-profile'
import { AppError, unlessRefused } from '../shared/errors'
import { helpWithForgottenPin } from './forgotten-pin'
import { beginPinAttempt } from './pin-attempts'
import { verifyPinInBackground } from './pins'
import { loadSessionUser } from './session-user'

type ActiveUser = Pick<Row<'users'>, 'id' | 'name' | 'username'>

/** The group, and who may sign in on this device. */
export const loadSignInPage = ({ db }: AppEnv) => ({
  groupName: businessName(db),
  outletName: hasSeveralStoreLocations(db) ? currentOutletName(db) : undefined,
  officers: listActiveUsers(db),
})

const currentOutletName = (db: AppDatabase): string | undefined =>
  queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [requireStoreLocationId(db)])
    ?.name

const listActiveUsers = (db: AppDatabase): ActiveUser[] =>
  queryAll<ActiveUser>(
    db,
    'SELECT id, name, username FROM users WHERE active = 1 AND deleted_at IS NULL ORDER BY name COLLATE NOCASE',
  ).filter(user => !assignmentError(db, user.id))

/** Lets an officer in who knows the PIN. */
export async function signIn(env: AppEnv, username: string, pin: string): Promise<void> {
  const userId = await verifyLoginPin(env, username, pin).catch(error => {
    const help = error.code === 'LOGIN_FAILED' && helpWithForgottenPin(env.db, username)
    throw help ? new AppError('LOGIN_FAILED', `${error.message}. ${help}`) : error
  })
  setSessionUser(env, enter(env.db, userId))
  try {
    runDailyLoyaltyJobIfDue(requireServiceContext(env))
  } catch (error) {
    // No reason to keep the officer out.
    recordAppError(env.errorLog, String(error), (error as Error).stack, 'worker')
  }
}

/** Answers the id of the officer whose PIN it is. Nobody learns whether username or PIN was wrong. */
export async function verifyLoginPin(
  { db, storage }: AppEnv,
  typedName: string,
  pin: string,
): Promise<string> {
  const username = typedName.trim().toLowerCase()
  const attempt = beginPinAttempt(storage.deviceValues, username)
  const user = queryOne<Row<'users'>>(
    db,
    'SELECT * FROM users WHERE username = ? AND active = 1 AND deleted_at IS NULL',
    [username],
  )
  if (!user || !(await verifyPinInBackground(pin, user.pin_hash)))
    throw new AppError('LOGIN_FAILED', 'Username atau PIN salah')
  attempt.succeed()
  return user.id
}

function enter(db: AppDatabase, userId: string): SessionUser {
  clearDeviceLocationCache(db)
  const refusal = assignmentError(db, userId)
  if (refusal) throw refusal
  inTransaction(db, () => {
    updateRows(db, 'users', { last_login_at: nowIso() }, 'id = ?', [userId])
    insertAuditLog(db, userId, 'LOGIN', 'users', { entityId: userId })
  })
  return loadSessionUser(db, userId)
}

/**
 * Another phone may have switched the officer off, or changed what the role allows: whoever may no longer sign in here
 * is signed out, and everybody else goes on with the rights of now.
 */
export function renewSession(env: AppEnv): void {
  const { db, session } = env
  if (!session) return
  const mayStay = listActiveUsers(db).some(({ id }) => id === session.id)
  const user = mayStay ? loadSessionUser(db, session.id) : undefined
  if (!user || textOf(user) !== textOf(session)) setSessionUser(env, user)
}

const textOf = ({ permissions, ...user }: SessionUser): string =>
  JSON.stringify({ ...user, permissions: [...permissions] })

/** Why an officer may not work on this device: it belongs to a branch that is not theirs. */
function assignmentError(db: AppDatabase, userId: string): AppError | undefined {
  const scope = userLocationScope(db, userId)
  const here = unlessRefused(() => requireOwnBranchId(db), undefined)
  if (!scope || !here || scope.includes(here)) return undefined
  const branch = queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [here])
  return new AppError(
    'LOCATION_NOT_ALLOWED',
    `Anda tidak ditugaskan di cabang "${branch?.name || 'ini'}". Hubungi pemilik untuk mengatur cabang penempatan.`,
  )
}
