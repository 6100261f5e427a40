import { formatYmdKey } from '../shared/dates'
import { type AppDatabase, execute, queryOne } from './database'
import { currentStoreLocationId } from './device-location'
import { activeDeviceCode } from './sync-settings'
import { appClock } from './time'

/** Service orders of every kind share one sequence. */
const SERVICE_ORDERS = new Set(['LDR', 'WO', 'WRN', 'SRV', 'CW', 'MT'])

/**
 * The next number of a kind of document, such as INV for invoices. It is taken inside the caller's
 * transaction: a document that is not written gives its number back.
 */
export function nextDocumentNumber(
  db: AppDatabase,
  prefix: string,
  instant = appClock(),
  group = '',
): string {
  const location = currentLocationCode(db)
  const device = activeDeviceCode(db)
  const head = (location ?? prefix) + (device ? `-${device}` : '')
  const day = formatYmdKey(instant) // people read it on paper: the day on this phone
  const key = documentCounterKey(head, day, location && (group || counterGroupFor(prefix)))
  return formatDocumentNumber(head, day, nextCounterValue(db, key))
}

/** The branch's code leads the numbers of its documents. */
function currentLocationCode(db: AppDatabase): string | undefined {
  const row = queryOne<{ code: string | null }>(db, 'SELECT code FROM locations WHERE id = ?', [
    currentStoreLocationId(db),
  ])
  return row?.code?.trim().toUpperCase() || undefined
}

function nextCounterValue(db: AppDatabase, key: string): number {
  execute(
    db,
    'INSERT INTO counters(key, value) VALUES(?, 1) ON CONFLICT(key) DO UPDATE SET value = value + 1',
    [key],
  )
  return queryOne<{ value: number }>(db, 'SELECT value FROM counters WHERE key = ?', [key])!.value
}

/** Behind a branch's code all numbers look alike, so the kind of document must keep the sequences apart. */
const documentCounterKey = (head: string, day: string, group: string | undefined): string =>
  group ? `${group}|${head}:${day}` : `${head}:${day}`

const counterGroupFor = (prefix: string): string => (SERVICE_ORDERS.has(prefix) ? 'SO' : prefix)

const formatDocumentNumber = (head: string, day: string, sequence: number): string =>
  `${head}-${day.replaceAll('-', '')}-${String(sequence).padStart(4, '0')}`
