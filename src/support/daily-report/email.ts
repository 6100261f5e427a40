/*
 * Decides whether yesterday's report is due, has it composed and sent through the server, and
 * remembers the outcome in one settings entry. The job calls the sender, which checks the switch,
 * the address, the hour and the last day sent, in that order, before it gathers any figures. The
 * entry is the only memory between calls: a success marks the day as done, and a failure leaves it
 * open for the next call.
 */
import { ownerServiceContext } from '../../access/session-user'
import type { AppEnv } from '../../app/environment'
import type { AppDatabase } from '../../core/database'
import { getSetting, putSetting } from '../../core/settings'
import { appClock, nowIso } from '../../core/time'
import { businessName, hasBusinessProfile } from '../../group/business-profile'
import { previousDayKey } from '../../shared/dates'
import { errorText } from '../../shared/errors'
import { syncCallWithTokenRetry } from '../../sync/server-calls'
import { oneAtATime } from '../one-at-a-time'
import { composeDailyReportEmail, gatherDailyReportData } from './report'

const KEY = 'reports.dailyEmail'
/**
 * Compared with the hour of the local clock: at 05:59 getHours gives 5, which is too early.
 */
const FIRST_HOUR = 6

/** Of this device. No screen of this edition switches the report on. */
interface DailyEmailSettings {
  enabled: boolean
  to: string | null
  /**
   * The key of the day reported on, not of the day of sending; this is what prevents a second
   * mail.
   */
  lastSentFor: string | null
  lastSentAt: string | null
  lastError: string | null
  lastAttemptAt: string | null
}

export function loadDailyEmailSettings(db: AppDatabase): DailyEmailSettings {
  // The stored value is checked field by field: anything but a string becomes null, and only a
  // real true switches the mail on.
  const stored = getSetting<Record<string, unknown> | null>(db, KEY) ?? {}
  const text = (key: string) => (typeof stored[key] === 'string' ? stored[key] : null)
  return {
    enabled: stored.enabled === true,
    to: text('to'),
    lastSentFor: text('lastSentFor'),
    lastSentAt: text('lastSentAt'),
    lastError: text('lastError'),
    lastAttemptAt: text('lastAttemptAt'),
  }
}

/**
 * Reads, merges and writes the whole entry, so fields that aren't in the changes keep their
 * values.
 */
export const updateDailyEmailSettings = (db: AppDatabase, changes: Partial<DailyEmailSettings>): void =>
  putSetting(db, KEY, { ...loadDailyEmailSettings(db), ...changes }, nowIso())

export interface DailyReportResult {
  sent: boolean
  day?: string
  code?: 'OFF' | 'NO_ADDRESS' | 'TOO_EARLY' | 'ALREADY_SENT' | 'BUSY' | 'FAILED'
  error?: string
}

/** Mails yesterday's report, once. A day that was missed isn't made up for. */
export const sendDailyReportEmail = oneAtATime<[], DailyReportResult>(
  { sent: false, code: 'BUSY' },
  async env => {
    const now = appClock()
    const { enabled, to, lastSentFor } = loadDailyEmailSettings(env.db)
    if (!enabled) return { sent: false, code: 'OFF' }
    if (to === null) return { sent: false, code: 'NO_ADDRESS' }
    // On 11 January this is the 10th, however late the call comes; from the 12th on, the 10th is
    // never tried again.
    const day = previousDayKey(now)
    if (now.getHours() < FIRST_HOUR) return { sent: false, day, code: 'TOO_EARLY' }
    if (lastSentFor === day) return { sent: false, day, code: 'ALREADY_SENT' }
    const result = await sendReportOf(env, day, to)
    const at = now.toISOString()
    // After a failure lastSentFor and lastSentAt stay as they were, so the next call tries the
    // same day again. The attempt and its error are noted either way.
    const outcome = result.sent ? { lastSentFor: day, lastSentAt: at } : {}
    updateDailyEmailSettings(env.db, { ...outcome, lastError: result.error ?? null, lastAttemptAt: at })
    return result
  },
)

async function sendReportOf(env: AppEnv, day: string, to: string): Promise<DailyReportResult> {
  const context = ownerServiceContext(env)
  // Without a code the job logs nothing; the text is still kept as lastError.
  if (!context) return { sent: false, day, error: 'Tidak ada pemilik yang aktif' }
  const fromName = businessName(env.db) || 'Toko'
  try {
    // Gathering stands inside the try as well, so a failing query ends as FAILED like a failing
    // call.
    const email = composeDailyReportEmail(gatherDailyReportData(context, day), fromName)
    await syncCallWithTokenRetry(
      env.apiAccess,
      'POST',
      '/api/v1/devices/email',
      { to, ...email, replyTo: null, fromName },
      30_000,
    )
    return { sent: true, day }
  } catch (error) {
    return { sent: false, day, code: 'FAILED', error: errorText(error) }
  }
}

export async function runDailyReportEmailJob(env: AppEnv): Promise<void> {
  if (!hasBusinessProfile(env.db)) return
  const { sent, day, code, error } = await sendDailyReportEmail(env)
  if (sent) console.info(`[laporan] laporan ${day} terkirim`)
  if (code === 'FAILED') console.warn(`[laporan] gagal: ${error}`)
}
