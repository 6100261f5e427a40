/*
 * Lets the signed-in officer confirm or replace their PIN. `changeOwnPin` checks the new PIN
 * first, then has `confirmOwnPin` test the old one, and writes hash and log entry in one
 * transaction. Wrong PINs go into the same count as sign-in and approvals, kept under the
 * username.
 */
import { insertAuditLog } from '../core/audit-log'
import { inTransaction, queryOne, updateRows } from '../core/database'
import type { Row } from '../core/schema/rows'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { AppError, newNotFoundError } from '../shared/errors'
import { beginPinAttempt } from './pin-attempts'
import { checkPinFormat, hashPinInBackground, verifyPinInBackground } from './pins'

interface PinChange {
  current: string
  next: string
  /** The new one typed again. */
  repeated: string
}

export async function changeOwnPin(
  context: ServiceContext,
  { current, next, repeated }: PinChange,
): Promise<void> {
  const { db, user } = context
  const pin = next.trim()
  // Format and repetition are checked before the old PIN, so a typing slip there doesn't use up an
  // attempt.
  checkPinFormat(pin)
  if (repeated.trim() !== pin) throw new AppError('VALIDATION', 'Ulangi PIN tidak sama')
  const isOwn = await confirmOwnPin(context, current)
  // Hashing is awaited before the transaction, whose callback runs synchronously and can't wait.
  const pinHash = await hashPinInBackground(pin)
  inTransaction(db, () => {
    // `confirmOwnPin` also answers false for a missing account, so this check comes first to tell
    // that apart from a wrong PIN.
    if (!queryOne(db, 'SELECT id FROM users WHERE id = ?', [user.id])) throw newNotFoundError('Pengguna')
    if (!isOwn) throw new AppError('LOGIN_FAILED', 'Username atau PIN salah')
    updateRows(db, 'users', { pin_hash: pinHash, updated_at: nowIso() }, 'id = ?', [user.id])
    insertAuditLog(db, user.id, 'CHANGE_PIN', 'users', { entityId: user.id })
  })
}

/** Whether the PIN is the signed-in officer's own: asked again before some corrections. */
export async function confirmOwnPin(
  { db, deviceValues, user }: ServiceContext,
  pin: string,
): Promise<boolean> {
  const row = queryOne<Row<'users'>>(db, 'SELECT * FROM users WHERE id = ?', [user.id])
  if (!row) return false
  // Throws while the username is locked, so the PIN isn't even compared then.
  const attempt = beginPinAttempt(deviceValues, row.username)
  const isOwn = await verifyPinInBackground(pin.trim(), row.pin_hash)
  // Without this call the attempt stays counted as a wrong one.
  if (isOwn) attempt.succeed()
  return isOwn
}
