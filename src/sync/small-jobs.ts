/*
 * Two small errands beside the main exchange, both made as a registered device through
 * callAsDevice. One fetches the public base address and stores it as a setting when it has
 * changed; the other sends changed contacts and remembers up to when it got. Neither lets a failed
 * call reach its caller.
 */
import type { ApiAccess } from '../core/api-client'
import { productConfig } from '../core/config'
import { type AppDatabase, queryAll } from '../core/database'
import { getMeta, getSetting, putMeta, putSetting } from '../core/settings'
import { syncEnabled } from '../core/sync-settings'
import { appClock, nowIso } from '../core/time'
import { PUBLIC_BASE_SETTING } from '../group/resident-links'
import { EXCHANGE_TIMEOUT_MS } from './protocol'
import { callAsDevice } from './server-calls'

const TRACK_CONFIG_LIFE_MS = 30 * 60_000
const trackConfigAskedAt = new WeakMap<ApiAccess, number>()

/** Asks now and then where the residents' pages lie. */
export async function fetchTrackConfig(access: ApiAccess): Promise<void> {
  const now = appClock().getTime()
  // The absolute difference also covers a clock that was set back. Two hours back gives -120
  // minutes, which counts as 120 and asks again; without it the phone would stay silent until the
  // clock had caught up.
  if (Math.abs(now - (trackConfigAskedAt.get(access) ?? 0)) < TRACK_CONFIG_LIFE_MS) return
  // Noted before the call, so a failed call also waits its half hour, and a second caller
  // meanwhile does not ask again.
  trackConfigAskedAt.set(access, now)
  const reply = await callAsDevice(access, 'GET', '/api/store/track/v1/config', undefined, 6000).catch(
    () => {},
  )
  storeTrackConfig(access.db, reply?.publicBaseUrl)
}

export function storeTrackConfig(db: AppDatabase, address: unknown): void {
  if (typeof address !== 'string' || !/^https?:\/\//i.test(address)) return
  const baseUrl = address.replace(/\/+$/, '')
  if (baseUrl === getSetting<{ baseUrl?: unknown } | null>(db, PUBLIC_BASE_SETTING)?.baseUrl) return
  putSetting(db, PUBLIC_BASE_SETTING, { baseUrl, fetchedAt: nowIso() }, nowIso())
}

const CONTACTS_PUSHED_AT = 'contacts_pushed_at'

/** Sends the staff and customers that changed since it last succeeded. It never throws: the next hour tries again. */
export async function runContactsPushJob({
  db,
  apiAccess,
}: {
  db: AppDatabase
  apiAccess: ApiAccess
}): Promise<void> {
  if (!syncEnabled(db)) return
  try {
    // The time is taken before the rows are read. A row that changes while the call is under way
    // is therefore at or after the mark, and goes along next time.
    const [since, now] = [getMeta(db, CONTACTS_PUSHED_AT) ?? '', nowIso()]
    const changed = 'deleted_at IS NULL AND updated_at >= ?'
    const staff = queryAll(db, `SELECT id, name, phone, NULL AS email FROM users WHERE ${changed}`, [since])
    const customers = queryAll(
      db,
      `SELECT id, name, phone, email FROM customers WHERE ${changed} AND merged_into IS NULL AND id <> ?`,
      [since, productConfig.walkInCustomer.id],
    )
    if (staff.length + customers.length === 0) return
    await callAsDevice(
      apiAccess,
      'POST',
      '/api/v1/devices/contacts',
      { staff, customers },
      EXCHANGE_TIMEOUT_MS,
    )
    // Moved only after the server accepted the call; a failure leaves the old mark, and the same
    // rows are chosen again.
    putMeta(db, CONTACTS_PUSHED_AT, now)
  } catch (error) {
    console.info(`[akun] kontak belum terkirim: ${error}`)
  }
}
