import { type AppEnv, requireServiceContext, setSessionUser } from '../app/environment'
import { recordAppError } from '../app/error-log'
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, inTransaction, queryAll, queryOne, updateRows } from '../core/database'
import { clearDeviceLocationCache, currentStoreLocationId } from '../core/device-location'
import type { Row } from '../core/schema/rows'
import { type SessionUser, userLocationScope } from '../core/service-context'
import { appClock, nowIso } from '../core/time'
import { runDailyLoyaltyJobIfDue } from '../customers/loyalty-jobs'
import { businessName } from '../group/business-profile'
import { AppError } from '../shared/errors'
import { verifyPinInBackground } from './pins'
import { loadSessionUser } from './session-user'

const FAILURES_BEFORE_LOCK = 5
const LOCK_MS = 30_000

interface LoginFailure {
  failureCount: number
  /** In milliseconds since 1970; 0 while the username is not locked. */
  lockedUntilMs: number
}

/** By username, whether somebody has it or not. A restart forgets them. */
const loginFailures = new WeakMap<AppDatabase, Map<string, LoginFailure>>()

type ActiveUser = Pick<Row<'users'>, 'id' | 'name' | 'username'>

/** The group, and who may sign in on this device. */
export const loadSignInPage = ({ db }: AppEnv) => ({
  groupName: businessName(db),
  officers: listActiveUsers(db),
})

const listActiveUsers = (db: AppDatabase): ActiveUser[] =>
  queryAll<ActiveUser>(
    db,
    'SELECT id, name, username FROM users WHERE active = 1 AND deleted_at IS NULL ORDER BY name COLLATE NOCASE',
  ).filter(user => !assignmentError(db, user.id))

/** Lets an officer in who knows the PIN. */
export async function signIn(env: AppEnv, username: string, pin: string): Promise<void> {
  setSessionUser(env, enter(env.db, await verifyLoginPin(env.db, username, pin)))
  try {
    runDailyLoyaltyJobIfDue(requireServiceContext(env))
  } catch (error) {
    // No reason to keep the officer out.
    recordAppError(env.errorLog, String(error), (error as Error).stack, 'worker')
  }
}

/** Answers the id of the officer whose PIN it is. Nobody learns whether username or PIN was wrong. */
export async function verifyLoginPin(db: AppDatabase, typedName: string, pin: string): Promise<string> {
  const username = typedName.trim().toLowerCase()
  const failures = failuresOf(db)
  const lockedForMs = (failures.get(username)?.lockedUntilMs ?? 0) - appClock().getTime()
  // More than that means that the clock was set back meanwhile: the officer would wait for hours.
  if (lockedForMs > 0 && lockedForMs <= LOCK_MS)
    throw new AppError('LOGIN_LOCKED', 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.')

  const user = queryOne<Row<'users'>>(
    db,
    'SELECT * FROM users WHERE username = ? AND active = 1 AND deleted_at IS NULL',
    [username],
  )
  if (!user || !(await verifyPinInBackground(pin, user.pin_hash))) {
    const failureCount = (failures.get(username)?.failureCount ?? 0) + 1
    const locks = failureCount >= FAILURES_BEFORE_LOCK
    failures.set(username, { failureCount, lockedUntilMs: locks ? appClock().getTime() + LOCK_MS : 0 })
    throw new AppError('LOGIN_FAILED', 'Username atau PIN salah')
  }
  failures.delete(username)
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

/** Why an officer may not work on this device: it belongs to a branch that is not theirs. */
function assignmentError(db: AppDatabase, userId: string): AppError | undefined {
  const scope = userLocationScope(db, userId)
  const here = currentStoreLocationId(db)
  if (!scope || !here || scope.includes(here)) return undefined
  const branch = queryOne<{ name: string }>(db, 'SELECT name FROM locations WHERE id = ?', [here])
  return new AppError(
    'LOCATION_NOT_ALLOWED',
    `Anda tidak ditugaskan di cabang "${branch?.name || 'ini'}". Hubungi pemilik untuk mengatur cabang penempatan.`,
  )
}

function failuresOf(db: AppDatabase): Map<string, LoginFailure> {
  let failures = loginFailures.get(db)
  if (!failures) {
    failures = new Map()
    loginFailures.set(db, failures)
  }
  return failures
}
