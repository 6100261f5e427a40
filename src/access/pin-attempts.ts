import { appClock } from '../core/time'
import type { DeviceValues } from '../platform/device-values'
import { AppError } from '../shared/errors'
import { parseJsonObject } from '../shared/json'

const FAILURES_BEFORE_LOCK = 5
const LOCK_MS = 30_000

interface LoginFailure {
  failureCount: number
  /** In milliseconds since 1970; 0 while the username is not locked. */
  lockedUntilMs: number
}

/**
 * To be called before every check of somebody's PIN, whether anybody has the username or not. The attempt counts as
 * wrong until `succeed` is called, so that neither a reload nor many attempts at once get round the count. It is kept
 * among the device's values: a refused action that is rolled back doesn't take it along.
 */
export function beginPinAttempt(values: DeviceValues, username: string): { succeed(): void } {
  const key = `login_failures|${username}`
  const { failureCount = 0, lockedUntilMs = 0 } = parseJsonObject<LoginFailure>(values.get(key)) ?? {}
  const now = appClock().getTime()
  // A longer wait means that the clock was set back meanwhile: the officer would wait for hours.
  if (lockedUntilMs > now && lockedUntilMs - now <= LOCK_MS)
    throw new AppError('LOGIN_LOCKED', 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.')
  const failure: LoginFailure = {
    failureCount: failureCount + 1,
    lockedUntilMs: failureCount + 1 >= FAILURES_BEFORE_LOCK ? now + LOCK_MS : 0,
  }
  values.put(key, JSON.stringify(failure))
  return { succeed: () => values.delete(key) }
}
