import type { ApiAccess } from '../core/api-client'
import type { AppDatabase } from '../core/database'

/** What the synchronisation keeps in memory. Its work is done in `sync/`; the shell hangs the hooks on it. */
export interface SyncService {
  readonly db: AppDatabase
  readonly apiAccess: ApiAccess
  /** Awaited in turn before a run pushes, so that what they write leaves with it. */
  readonly prePushHooks: (() => unknown)[]
  /** Awaited in turn after each whole run, with the tables that it changed. */
  readonly tableChangeListeners: ((tables: ReadonlySet<string>) => unknown)[]
  /** The run that is under way: every caller shares it. */
  running: Promise<void> | undefined
  /** How many changes of other phones the last run brought. */
  lastPulled: number
  /** The server refused a push, and may keep the other phones waiting for the next one. */
  pushIsExpected: boolean
}

export const initSyncService = (db: AppDatabase, apiAccess: ApiAccess): SyncService => ({
  db,
  apiAccess,
  prePushHooks: [],
  tableChangeListeners: [],
  running: undefined,
  lastPulled: 0,
  pushIsExpected: false,
})
