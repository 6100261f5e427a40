/*
 * Keeps the update settings as one record under a single key. Loading trusts no stored field: each
 * is tested, and falls back to `stable` or null. Saving goes through loading, so what is written
 * back has been tidied too.
 */
import type { AppDatabase } from '../../core/database'
import { getSetting, putSetting } from '../../core/settings'
import { nowIso } from '../../core/time'
import { unlessRefused } from '../../shared/errors'
import { AppIdentity } from '../../shared/identity'
import { parseUpdateFeed, type UpdateChannelName, type UpdateFeed } from './feed'

/** This phone's own. With the last feed, a release is also offered or enforced without a network. */
export interface UpdateSettings {
  channel: UpdateChannelName
  lastCheckAt: string | null
  postponedVersion: string | null
  postponedAt: string | null
  lastFeed: UpdateFeed | null
}

const KEY = 'update.mobile'

export function loadUpdateSettings(db: AppDatabase): UpdateSettings {
  const stored = getSetting<Record<string, unknown> | null>(db, KEY) ?? {}
  // Wrapped in a function so that parsing runs inside `unlessRefused`, where a refused feed
  // becomes null.
  const parseFeed = () => parseUpdateFeed(JSON.stringify(stored.lastFeed), AppIdentity.current.androidPackage)
  return {
    channel: stored.channel === 'beta' ? 'beta' : 'stable',
    lastCheckAt: instantOf(stored.lastCheckAt),
    postponedVersion: typeof stored.postponedVersion === 'string' ? stored.postponedVersion : null,
    postponedAt: instantOf(stored.postponedAt),
    lastFeed: stored.lastFeed ? unlessRefused(parseFeed, null) : null,
  }
}

/**
 * Fields missing from `changes` keep their stored value; passing null clears one.
 */
export const saveUpdateSettings = (db: AppDatabase, changes: Partial<UpdateSettings>): void =>
  putSetting(db, KEY, { ...loadUpdateSettings(db), ...changes }, nowIso())

/**
 * Rewrites any readable time as UTC: 07:00+07:00 becomes 00:00:00.000Z.
 */
const instantOf = (value: unknown): string | null =>
  typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? new Date(value).toISOString() : null
