import { newSyncReplyError } from './credential'

/* What push and pull carry; docs/server.md tells the rules. */

export const EXCHANGE_TIMEOUT_MS = 30_000

/** A row as it travels: it may have columns that this version of the program doesn't know. */
export type TravellingRow = Record<string, unknown>

export interface Change {
  table: string
  id: string
  /** None for a row that was deleted. */
  row: TravellingRow | null
}

export interface PulledChange extends Change {
  /** The row as this phone last knew it from the server. */
  was?: TravellingRow | null
}

export interface Page {
  cursor: number
  last: number
  changes: PulledChange[]
}

/** A reply that was cut off arrives as an empty object, and must not pass for one that brings nothing. */
export function cursorOf({ cursor }: Record<string, unknown>): number {
  if (!Number.isSafeInteger(cursor)) throw newSyncReplyError()
  return cursor as number
}

export function pageOf(reply: Record<string, unknown>, asked: number): Page {
  const cursor = cursorOf(reply)
  const { last, changes } = reply
  if (typeof last !== 'number' || !Array.isArray(changes)) throw newSyncReplyError()
  // Asked again, a page that leads nowhere would come for ever.
  if (cursor < asked || (cursor === asked && cursor < last)) throw newSyncReplyError()
  return { cursor, last, changes }
}
