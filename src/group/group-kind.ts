import type { AppDatabase } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { type GroupKind, type GroupKindWords, groupKindEntry, type MemberKind } from '../shared/group-kinds'
import { loadDuesSettings } from './settings'

export const arisanGroupLocationId = (db: AppDatabase): string | undefined =>
  loadDuesSettings(db).arisanGroup?.id

/** Whether this phone is working in the books of the group's arisan. */
export function isArisanGroupLocation(db: AppDatabase): boolean {
  const id = arisanGroupLocationId(db)
  return id !== undefined && id === requireStoreLocationId(db)
}

/**
 * An SQL condition on a column that names a location: whether the row belongs to the books in which this phone is
 * working. What names the arisan group is that group's, everything else the main group's.
 */
export function inTheseBooks(db: AppDatabase, column: string): string {
  if (arisanGroupLocationId(db) === undefined) return 'TRUE'
  const arisanGroup = "(SELECT value_json ->> '$.arisanGroup.id' FROM settings WHERE key = 'vivov')"
  return `+${column} ${isArisanGroupLocation(db) ? 'IS' : 'IS NOT'} ${arisanGroup}`
}

export const currentGroupKind = (db: AppDatabase): GroupKind =>
  isArisanGroupLocation(db) ? 'ARISAN' : (loadDuesSettings(db).groupKind ?? 'LINGKUNGAN')

/** Whether new members are houses or persons; those who are there keep their kind. */
export const currentMemberKind = (db: AppDatabase): MemberKind =>
  groupKindEntry(currentGroupKind(db)).memberKind

/** What the group calls its members, payers, blocks and itself. */
export const groupKindWords = (db: AppDatabase): GroupKindWords => groupKindEntry(currentGroupKind(db)).words

export const duesTitle = (db: AppDatabase): string => `Vivov ${groupKindWords(db).payer.toLowerCase()}`
