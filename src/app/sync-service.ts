import type { ApiAccess } from '../core/api-client'
import type { AppDatabase } from '../core/database'

/** What the synchronisation keeps in memory. Its work is done in `sync/`; the shell hangs the hooks on it. */
export interface SyncService {
  readonly db: AppDatabase
  readonly apiAccess: ApiAccess
  readonly rules: MergeRules
  /** Awaited in turn before a run pushes, so that what they write leaves with it. */
  readonly prePushHooks: (() => unknown)[]
  /** Awaited in turn after each whole run, with the tables that it changed. */
  readonly tableChangeListeners: ((tables: ReadonlySet<string>) => unknown)[]
  /** Of which the listeners haven't heard yet: a run can be cut off between two pages. */
  readonly changedTables: Set<string>
  /** Called after each batch and each page. */
  onProgress: () => void
  /** Told of whatever a run, a hook or a listener throws: nobody else would ever see it. */
  onFailure: (error: unknown) => void
  /** The run that is under way: every caller shares it. */
  running: Promise<void> | undefined
  /** Ends the join that is under way, without waiting for the server. */
  stopJoin: (() => void) | undefined
  /** How many changes of other phones the last run brought. */
  lastPulled: number
  /** The last number of the server's log, as the newest page told it. */
  lastInLog: number
  /** The server refused a push, and may keep the other phones waiting for the next one. */
  pushIsExpected: boolean
}

/** What only the features know about two versions of their rows. */
export interface MergeRules {
  /**
   * Takes back what this phone did offline, where a pulled row shows that another phone did it first. `was` is the row
   * before that phone's change; a new one has none.
   */
  withdrawRivals(
    db: AppDatabase,
    table: string,
    id: string,
    row: Record<string, unknown>,
    was: Record<string, unknown> | null | undefined,
  ): void
  /** Whether a value only stands in until somebody knows the real one. */
  isPlaceholder(table: string, column: string, value: unknown): boolean
  /** Gives a member another code, as one from another phone has the same. */
  recodeMember(db: AppDatabase, memberId: string): void
  /** Puts together what this phone and another decided apart about what a member owes, once the other's terms are written. */
  joinDecisions(db: AppDatabase, newTermsIds: ReadonlySet<string>): void
}

export const initSyncService = (db: AppDatabase, apiAccess: ApiAccess, rules: MergeRules): SyncService => ({
  db,
  apiAccess,
  rules,
  prePushHooks: [],
  tableChangeListeners: [],
  changedTables: new Set(),
  onProgress: () => {},
  onFailure: () => {},
  running: undefined,
  stopJoin: undefined,
  lastPulled: 0,
  lastInLog: 0,
  pushIsExpected: false,
})
