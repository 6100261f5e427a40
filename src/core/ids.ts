import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import type { TableName } from './schema/rows'

const COUNTER_LIMIT = 2 ** 42
const LOW_COUNTER = 2 ** 30

let lastMillisecond = -1
let counter = 0
const random = new Uint32Array(3)

/**
 * A new id for a new record. Ids of one device rise strictly as text, even when its clock stands still or
 * steps back, so that sorting by id gives the order of writing.
 */
export function newId(): string {
  crypto.getRandomValues(random)
  const now = Date.now()
  if (lastMillisecond < now) {
    lastMillisecond = now
    // The top bit starts at 0: half of the counter is left for ids within the same millisecond.
    counter = (random[0] % 2 ** 20) * 2 ** 21 + (random[1] % 2 ** 21)
  } else if (++counter === COUNTER_LIMIT) {
    lastMillisecond++
    counter = 0
  }
  const time = hex(lastMillisecond, 12)
  const high = hex(Math.floor(counter / LOW_COUNTER), 3)
  const low = hex(2 ** 31 + (counter % LOW_COUNTER), 8)
  return hyphenated(`${time}7${high}${low}${hex(random[2], 8)}`)
}

/** The same id for the same key on every device: one act done on two phones gives one record. */
export function stableIdFromKey(key: string): string {
  const bytes = sha256(utf8ToBytes(key)).slice(0, 16)
  bytes[6] = (bytes[6] % 16) + 0x80
  bytes[8] = (bytes[8] % 64) + 0x80
  return hyphenated(bytesToHex(bytes))
}

/**
 * Gives the ids of the rows that one act writes: fresh ones for a key without "|", else ids that follow from the key.
 * A key that names a record, such as "link|" and a request's id,
 * can come up on two phones that are offline: the rows of both acts take the same ids, so that the money counts
 * once when the phones meet. Where one act hands its key on to another, each needs a word of its own behind it.
 */
export function actIds(key?: string | null): (table: TableName) => string {
  if (!key?.includes('|')) return newId
  const written = new Map<TableName, number>()
  return table => {
    const number = (written.get(table) ?? 0) + 1
    written.set(table, number)
    return stableIdFromKey(`${key}|${table}|${number}`)
  }
}

const hex = (value: number, digits: number) => value.toString(16).padStart(digits, '0')

const hyphenated = (digits: string) =>
  `${digits.slice(0, 8)}-${digits.slice(8, 12)}-${digits.slice(12, 16)}-${digits.slice(16, 20)}-${digits.slice(20)}`

const uuid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** An id that came from elsewhere may hold anything: check it before it goes into a path or an address. */
export const isUuid = (id: string): boolean => uuid.test(id)
