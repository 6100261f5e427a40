/*
 * Tells the server how the phone is doing and hands over the errors that are waiting. A report is
 * built from the device, the sync settings and the database, and can also be built without sending
 * it. Sending takes the errors out of the log first and puts them back if anything fails, while
 * the settings entry keeps the time of the last success and the last error.
 */
import type { AppEnv } from '../app/environment'
import { type ErrorEntry, errorEntryToJson, restorePendingErrors, takePendingErrors } from '../app/error-log'
import { credentialFitsBooks } from '../core/barriers'
import { type AppDatabase, queryOne } from '../core/database'
import { getMeta, getSetting, putSetting } from '../core/settings'
import { activeDeviceCode, loadSyncSettings, pendingOutboxCount } from '../core/sync-settings'
import { nowIso, wasWithin } from '../core/time'
import { readDeviceInfo } from '../platform/device'
import { errorText } from '../shared/errors'
import { AppIdentity } from '../shared/identity'
import { redactDiagnosticText } from '../shared/redaction'
import { syncCallWithTokenRetry } from '../sync/server-calls'
import { oneAtATime } from './one-at-a-time'

const KEY = 'telemetry'
const PAUSE_MS = 15 * 60_000
const MOST_ERRORS = 50

interface TelemetrySettings {
  enabled: boolean
  lastSentAt: string | null
  lastError: string | null
}

export function readTelemetrySettings(db: AppDatabase): TelemetrySettings {
  const {
    enabled,
    lastSentAt = null,
    lastError = null,
  } = getSetting<Partial<TelemetrySettings> | null>(db, KEY) ?? {}
  // On unless it was explicitly switched off: a phone with nothing stored yet reports too.
  return { enabled: enabled !== false, lastSentAt, lastError }
}

const writeTelemetrySettings = (db: AppDatabase, changes: Partial<TelemetrySettings>): void =>
  putSetting(db, KEY, { ...readTelemetrySettings(db), ...changes }, nowIso())

/**
 * Only a success renews lastSentAt, so a failed report doesn't start the pause. The sender doesn't
 * ask this itself; the pause holds only for callers that do.
 */
export function isDeviceReportDue(db: AppDatabase): boolean {
  const { enabled, lastSentAt } = readTelemetrySettings(db)
  return enabled && !wasWithin(PAUSE_MS, lastSentAt)
}

/** How the phone and its books are doing. It names no person. */
export async function buildDeviceReport({ db, deviceIdentity }: AppEnv, errors: readonly ErrorEntry[] = []) {
  const { abi, release, model } = await readDeviceInfo()
  const { enabled, lastPullAt, lastError } = loadSyncSettings(db)
  // Pages times page size, free pages included: 250 pages of 4096 bytes give 1,024,000.
  const size = 'SELECT page_count * page_size AS bytes FROM pragma_page_count, pragma_page_size'
  return {
    appVersion: deviceIdentity.appVersion,
    platform: deviceIdentity.platform,
    arch: abi ?? null,
    osRelease: release ? `Android ${release}` : null,
    app: AppIdentity.current.androidPackage,
    model: model ?? null,
    health: {
      deviceCode: activeDeviceCode(db) ?? null,
      syncEnabled: enabled,
      lastSyncAt: lastPullAt,
      lastSyncError: lastError?.message ? redactDiagnosticText(lastError.message).slice(0, 300) : null,
      outboxCount: pendingOutboxCount(db),
      dbSizeBytes: queryOne<{ bytes: number }>(db, size)!.bytes,
      lastBackupAt: getMeta(db, 'lastBackupAt') ?? null,
      uptimeSec: Math.trunc(performance.now() / 1000),
    },
    errors: errors.map(errorEntryToJson),
  }
}

/** Only a phone that is connected to the server reports. Errors that don't arrive there wait for the next report. */
export const sendDeviceReport = oneAtATime(undefined, async env => {
  const { db, errorLog, apiAccess } = env
  if (!readTelemetrySettings(db).enabled || !credentialFitsBooks(apiAccess)) return
  const errors = takePendingErrors(errorLog)
  // splice keeps the first 50 in `errors` and answers the rest, which goes straight back: of 70
  // errors 50 are sent and 20 wait.
  restorePendingErrors(errorLog, errors.splice(MOST_ERRORS))
  // The report is built inside the try too, so the errors return to the log even if reading the
  // device or the books fails.
  try {
    await syncCallWithTokenRetry(
      apiAccess,
      'POST',
      '/api/v1/devices/report',
      await buildDeviceReport(env, errors),
      15_000,
    )
    writeTelemetrySettings(db, { lastSentAt: nowIso(), lastError: null })
  } catch (error) {
    restorePendingErrors(errorLog, errors)
    writeTelemetrySettings(db, { lastError: errorText(error).slice(0, 300) })
  }
})
