import type { AppDatabase } from '../../core/database'
import { getMeta, putMeta } from '../../core/settings'
import { parseJsonObject } from '../../shared/json'

const KEY = 'public_profile_push'

/** What the directory said of one outlet. */
export interface OutletListingResult {
  /** "LISTED" when it shows the outlet. */
  state: string | null
  url: string | null
  warnings: string[]
  hiddenReason: string | null
}

/** What this phone has told the directory, and how that went. */
export interface PublicProfilePushState {
  /** The text of the last payload that was accepted. */
  sentBody: string | null
  sentAt: string | null
  failedAt: string | null
  lastError: string | null
  lastHeartbeatAt: string | null
  /** The directory has the listing by synchronisation. */
  cloud: boolean
  /** Since the last success. */
  failures: number
  /** A change was saved, and no push has been tried since. */
  due: boolean
  outlets: Partial<Record<string, OutletListingResult>>
}

export const loadPublicProfilePushState = (db: AppDatabase): PublicProfilePushState => ({
  sentBody: null,
  sentAt: null,
  failedAt: null,
  lastError: null,
  lastHeartbeatAt: null,
  cloud: false,
  failures: 0,
  due: false,
  outlets: {},
  ...parseJsonObject<object>(getMeta(db, KEY)),
})

/** The error of a server that takes a group's listing only by synchronisation. */
export const USE_SYNC = 'USE_SYNC'

/** Whether something was saved of which the directory, which had the listing by synchronisation, has yet to hear. */
export const owesChange = ({ cloud, due, failedAt }: PublicProfilePushState): boolean =>
  cloud && (due || failedAt !== null)

/** Writes only what is news: every write makes the screens ask again. */
export function updatePublicProfilePushState(db: AppDatabase, change: Partial<PublicProfilePushState>): void {
  const state = JSON.stringify({ ...loadPublicProfilePushState(db), ...change })
  if (state !== getMeta(db, KEY)) putMeta(db, KEY, state)
}

export const markPublicProfilePushDue = (db: AppDatabase): void =>
  updatePublicProfilePushState(db, { due: true })
