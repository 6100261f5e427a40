import type { AppDatabase } from '../core/database'
import { getMeta, putMeta } from '../core/settings'
import { nowIso } from '../core/time'
import { summarizeError } from '../shared/error-summary'
import { isJsonObject, parseJsonObject } from '../shared/json'

const MOST_PENDING = 100
const MOST_RECENT = 10

export interface ErrorEntry {
  /** Equal for repeats of one error. */
  hash: string
  /** The latest occurrence. */
  at: string
  source: string
  message: string
  stack?: string
  count: number
}

/** Unexpected errors, kept on this device until a report takes them to the maker's support. */
export interface ErrorLog {
  readonly db: AppDatabase
  /** By hash, in the order of first occurrence. */
  readonly pending: Map<string, ErrorEntry>
  /** The newest first. */
  recent: ErrorEntry[]
  pendingChanged: boolean
  recentChanged: boolean
}

export function loadErrorLog(db: AppDatabase): ErrorLog {
  const pending = new Map(storedEntries(db, 'pending_errors').map(entry => [entry.hash, entry]))
  const recent = storedEntries(db, 'recent_errors').slice(0, MOST_RECENT)
  return { db, pending, recent, pendingChanged: false, recentChanged: false }
}

/** Never fails: an error that can't be recorded must not become a second one. */
export function recordAppError(log: ErrorLog, text: string, stack: string | undefined, source: string): void {
  try {
    const summary = summarizeError(source, text, stack)
    if (!summary) return
    const known = log.pending.get(summary.hash)
    if (known) Object.assign(known, { count: known.count + 1, at: nowIso() })
    else if (log.pending.size >= MOST_PENDING) return
    else log.pending.set(summary.hash, { ...summary, at: nowIso(), source, count: 1 })
    log.pendingChanged = true
    addRecentError(log, log.pending.get(summary.hash)!)
    persistErrorLog(log)
  } catch {}
}

function addRecentError(log: ErrorLog, entry: ErrorEntry): void {
  const others = log.recent.filter(({ hash }) => hash !== entry.hash)
  log.recent = [{ ...entry }, ...others].slice(0, MOST_RECENT)
  log.recentChanged = true
}

/** Writes what changed, but never into a transaction that could still be rolled back. */
export function persistErrorLog(log: ErrorLog): void {
  if (log.db.depth > 0) return
  try {
    if (log.pendingChanged) putMeta(log.db, 'pending_errors', toJson(log.pending.values()))
    if (log.recentChanged) putMeta(log.db, 'recent_errors', toJson(log.recent))
    log.pendingChanged = false
    log.recentChanged = false
  } catch {
    // The flags stay set: the next call writes.
  }
}

/** Takes the errors out for a report, which gives them back when it does not arrive. */
export function takePendingErrors(log: ErrorLog): ErrorEntry[] {
  const taken = [...log.pending.values()]
  log.pending.clear()
  log.pendingChanged = true
  persistErrorLog(log)
  return taken
}

export function restorePendingErrors(log: ErrorLog, entries: readonly ErrorEntry[]): void {
  for (const entry of entries) {
    const known = log.pending.get(entry.hash)
    if (known) known.count += entry.count
    else if (log.pending.size < MOST_PENDING) log.pending.set(entry.hash, entry)
  }
  log.pendingChanged = true
  persistErrorLog(log)
}

export const copyErrorEntries = (log: ErrorLog): ErrorEntry[] => log.recent.map(entry => ({ ...entry }))

function storedEntries(db: AppDatabase, key: string): ErrorEntry[] {
  const stored = parseJsonObject(getMeta(db, key))
  return Array.isArray(stored) ? stored.flatMap(value => errorEntryFromJson(value) ?? []) : []
}

const toJson = (entries: Iterable<ErrorEntry>) => JSON.stringify([...entries].map(errorEntryToJson))

/** The form in which reports send an entry. */
export const errorEntryToJson = ({ hash, at, source, message, stack, count }: ErrorEntry) => ({
  hash,
  at,
  level: 'ERROR',
  source,
  message,
  stack: stack ?? null,
  count,
})

function errorEntryFromJson(value: unknown): ErrorEntry | undefined {
  if (!isJsonObject(value)) return undefined
  const { hash, message, at, source, stack, count } = value
  if (typeof hash !== 'string' || typeof message !== 'string') return undefined
  return {
    hash,
    message,
    at: String(at ?? nowIso()),
    source: String(source ?? 'app'),
    stack: typeof stack === 'string' ? stack : undefined,
    count: typeof count === 'number' ? Math.trunc(count) : 1,
  }
}
