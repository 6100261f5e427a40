/*
 * Decides who the collectors are and which blocks each one serves. The users table tells who is a
 * collector, through the system role in the configuration, while the blocks sit in that person's
 * entry in vivov_officers. Giving or taking a single block is turned into a complete new list, and
 * setCollectorBlocks is the one path by which such a list is checked, tidied, stored and logged.
 * An entry is made the first time blocks are stored for a collector; after that the same entry is
 * revised.
 */
import { insertAuditLog } from '../../../core/audit-log'
import { editionConfig } from '../../../core/config'
import {
  type AppDatabase,
  insertRow,
  inTransaction,
  queryAll,
  queryOne,
  reviseRow,
} from '../../../core/database'
import { inBooksOf, requireStoreLocationId } from '../../../core/device-location'
import { newId, stableIdFromKey } from '../../../core/ids'
import type { ServiceContext } from '../../../core/service-context'
import { nowIso } from '../../../core/time'
import { collectorBlocks, collectorEntry } from '../../../group/collector-blocks'
import { listOfficersWithBlocks } from '../../../group/officers'
import { canManageOfficers, requireVivovManage } from '../../../group/rights'
import { loadDuesSettings, todayKeyInZone } from '../../../group/settings'
import { AppError, newInvalidError, newNotFoundError } from '../../../shared/errors'
import { compareNatural } from '../../../shared/text'
import { listMemberBlocks } from '../../members/members'

export interface CollectorEntry {
  userId: string
  name: string
  /** None: the collector serves the whole neighbourhood. */
  blocks: string[]
}

/** The collectors, and the blocks that can be given to them. */
export function loadCollectorBlocks(context: ServiceContext) {
  requireVivovManage(context)
  const { db } = context
  return inBooksOf(db, null, () => ({
    collectors: listCollectors(db),
    blocks: listMemberBlocks(db).filter(block => block !== ''),
    takesQris: loadDuesSettings(db).collectorQris,
    canChange: canManageOfficers(context),
  }))
}

/**
 * Starts from the user accounts, so a collector without an officer entry is listed too, with no
 * blocks. Deleted and inactive users are left out, and the id settles the order of equal names.
 */
export function listCollectors(db: AppDatabase): CollectorEntry[] {
  const officers = listOfficersWithBlocks(db)
  return queryAll<{ userId: string; name: string }>(
    db,
    `SELECT u.id AS userId, u.name FROM users u JOIN roles r ON r.id = u.role_id
     WHERE r.system_role = ? AND u.deleted_at IS NULL AND u.active = 1 ORDER BY u.name, u.id`,
    [editionConfig.collector.role],
  ).map(user => ({ ...user, blocks: collectorEntry(officers, user.userId)?.blocks ?? [] }))
}

/** Gives a collector one more block, or takes one away. */
export function setCollectorBlock(
  context: ServiceContext,
  userId: string,
  block: string,
  isGiven: boolean,
): void {
  // The block is dropped first in both cases, so giving one twice can't double it: A, B with B
  // given becomes A, then A, B. The match is exact, so a block to be taken away must be spelled as
  // collectorBlocks returns it. Taking the last one leaves an empty list, which means the whole
  // neighbourhood.
  const others = collectorBlocks(context.db, userId).filter(other => other !== block)
  setCollectorBlocks(context, userId, isGiven ? [...others, block] : others)
}

export function setCollectorBlocks(context: ServiceContext, userId: string, blocks: readonly string[]): void {
  const { db, user } = context
  if (!canManageOfficers(context))
    throw new AppError('FORBIDDEN', 'Hanya pemilik akun yang mengatur blok penagih')
  const name = requireCollectorName(db, userId)
  // Trimming and capitals come before the set, so that different spellings fall together: " a1",
  // "A1" and "" end as the single block A1.
  const given = new Set(blocks.map(block => block.trim().toUpperCase()))
  given.delete('')
  const sorted = [...given].sort(compareNatural)
  // The blocks and their audit entry stand or fall together: if the log can't be written, the
  // change is undone as well.
  inTransaction(db, () => {
    inBooksOf(db, null, () => storeBlocks(db, { userId, name, blocks: sorted }))
    insertAuditLog(db, user.id, 'VIVOV_COLLECTOR_BLOCKS', 'vivov_officers', {
      entityId: userId,
      after: { blocks: sorted },
    })
  })
}

function requireCollectorName(db: AppDatabase, userId: string): string {
  // The LEFT JOIN keeps a user who has no role, so that such a user is refused as not being a
  // collector, not reported as unknown.
  const officer = queryOne<{ name: string; system_role: string | null }>(
    db,
    'SELECT u.name, r.system_role FROM users u LEFT JOIN roles r ON r.id = u.role_id WHERE u.id = ?',
    [userId],
  )
  if (!officer) throw newNotFoundError('Pengurus')
  if (officer.system_role !== editionConfig.collector.role)
    throw newInvalidError('Blok tugas hanya untuk penagih')
  return officer.name
}

function storeBlocks(db: AppDatabase, { userId, name, blocks }: CollectorEntry): void {
  const now = nowIso()
  const current = collectorEntry(listOfficersWithBlocks(db), userId)
  // Only the blocks change in an entry that exists; its name, position and from_on stay as they
  // were first written.
  if (current) {
    reviseRow(db, 'vivov_officers', current.id, { blocks_json: JSON.stringify(blocks) })
    return
  }
  const locationId = requireStoreLocationId(db)
  insertRow(db, 'vivov_officers', {
    id: collectorEntryId(db, locationId, userId),
    location_id: locationId,
    user_id: userId,
    name,
    position: 'PENAGIH',
    blocks_json: JSON.stringify(blocks),
    from_on: todayKeyInZone(db),
    created_at: now,
    updated_at: now,
  })
}

/** The first entry that two phones make is one; who has been a collector before keeps that time as it was. */
export function collectorEntryId(db: AppDatabase, locationId: string, userId: string): string {
  // The id follows from location and user alone, so two phones that each make the first entry
  // arrive at the same one. If that id is already taken here, by an entry that collectorEntry
  // didn't return, a new id leaves the older row untouched.
  const id = stableIdFromKey(`vivov-officer|${locationId}|PENAGIH|${userId}`)
  return queryOne(db, 'SELECT 1 FROM vivov_officers WHERE id = ?', [id]) ? newId() : id
}
