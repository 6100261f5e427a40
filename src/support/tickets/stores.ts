import type { AppEnv } from '../../app/environment'
import type { AppDatabase } from '../../core/database'
import { getMeta, putMeta } from '../../core/settings'
import { asJsonObject, isJsonObject, parseJsonObject } from '../../shared/json'
import { compareByCodeUnits } from '../../shared/text'

/*
 * Screens never wait for the maker's server: what an officer writes goes into a queue on the phone, and what the
 * server knows is kept in a cache. A store that can't be read counts as empty.
 */

export type Json = Record<string, unknown>

export const objectsIn = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isJsonObject) : [])

function readObject(db: AppDatabase, key: string): Json {
  return asJsonObject(parseJsonObject(getMeta(db, key)))
}

export interface SupportCache {
  /** As the server sent them, the newest first. */
  tickets: Json[]
  /** These three are of the last answer to a request for the list. */
  etag?: string | null
  at?: unknown
  since?: string
}

export function readSupportCache(db: AppDatabase): SupportCache {
  const cache = readObject(db, 'support_cache')
  return { ...cache, tickets: objectsIn(cache.tickets) }
}

export const changeSupportCache = (db: AppDatabase, changes: Partial<SupportCache>): void =>
  putMeta(db, 'support_cache', JSON.stringify({ ...readSupportCache(db), ...changes }))

export function cacheSupportTicket(db: AppDatabase, ticket: Json): void {
  const others = readSupportCache(db).tickets.filter(({ number }) => number !== ticket.number)
  const tickets = [...others, ticket].sort((a, b) =>
    compareByCodeUnits(String(b.createdAt), String(a.createdAt)),
  )
  changeSupportCache(db, { tickets })
}

export interface QueueEntry {
  kind: 'ticket' | 'reply'
  /** By it the server knows a body that comes twice. */
  clientId: string
  /** Of a report only once the server has taken it. */
  number?: string
  at: string
  body: Json
  /** The ids of the pictures that are still to be sent. */
  files: string[]
  sent?: true
  /** The server refused it for good. */
  error?: { code: string; message: string; status: number }
}

export const readSupportQueue = (db: AppDatabase): QueueEntry[] =>
  objectsIn(parseJsonObject(getMeta(db, 'support_queue'))) as unknown as QueueEntry[]

export const findQueueEntry = (db: AppDatabase, id: string): QueueEntry | undefined =>
  readSupportQueue(db).find(({ clientId }) => clientId === id)

export const saveSupportQueue = (db: AppDatabase, entries: readonly QueueEntry[]): void =>
  putMeta(db, 'support_queue', JSON.stringify(entries))

export const updateQueuedEntries = (db: AppDatabase, id: string, changes: Partial<QueueEntry>): void =>
  saveSupportQueue(
    db,
    readSupportQueue(db).map(entry => (entry.clientId === id ? { ...entry, ...changes } : entry)),
  )

export const picturePath = (pictureId: string): string => `support/${pictureId}.jpg`

/** Takes an entry out of the queue, with the pictures that it still holds. */
export function discardQueuedTicket({ db, files }: AppEnv, id: string): void {
  const pictures = findQueueEntry(db, id)?.files ?? []
  saveSupportQueue(
    db,
    readSupportQueue(db).filter(({ clientId }) => clientId !== id),
  )
  for (const pictureId of pictures) files.delete(picturePath(pictureId))
}

/** How many of the team's messages in a ticket have been seen. */
export const seenReplyCount = (db: AppDatabase, number: string): number =>
  Math.trunc(Number(readObject(db, 'support_seen')[number])) || 0

export const saveSeenReplyCount = (db: AppDatabase, number: string, count: number): void =>
  putMeta(db, 'support_seen', JSON.stringify({ ...readObject(db, 'support_seen'), [number]: count }))
