import { type AppDatabase, queryOne, reviseRow } from '../../core/database'
import { getMeta, putMeta } from '../../core/settings'
import { heardUntil, lastOutboxEntry, loadSyncSettings } from '../../core/sync-settings'
import { parseJsonObject } from '../../shared/json'

/*
 * The opening balance of an account isn't booked but set. When this phone must take its own back, because another one
 * began the books before it, the account returns to what the others know. So that is kept while they know no better.
 */

const CHANGES = 'vivov_opening_changes'

interface OpeningChange {
  accountId: string
  /** The last entry of the outbox before it. */
  after: number
  /** What the other phones go by until they hear of it. */
  heard: number
}

export function setOpeningBalance(db: AppDatabase, accountId: string, amount: number): void {
  const heard = openingBalanceOf(db, accountId)
  if (amount !== heard) noteUnheardOpening(db, accountId, heard)
  reviseRow(db, 'cash_accounts', accountId, { opening_balance: amount })
}

const noteUnheardOpening = (db: AppDatabase, accountId: string, heard: number): void =>
  saveChanges(db, [...unheardChanges(db), { accountId, after: lastOutboxEntry(db), heard }])

/** An older version noted nothing. */
export const notesOpenings = (db: AppDatabase): boolean => getMeta(db, CHANGES) !== undefined

/** For accounts that this phone has set since it last met the others. The audit log tells what was typed before that. */
export function noteOlderOpenings(db: AppDatabase, accountIds: readonly string[]): void {
  saveChanges(db, [])
  for (const id of accountIds) {
    const known = queryOne<{ amount: number }>(
      db,
      `SELECT after_json ->> ?1 AS amount FROM audit_logs
       WHERE action = 'VIVOV_OPENING' AND at < ?2 AND after_json ->> ?1 IS NOT NULL ORDER BY at DESC LIMIT 1`,
      [`$.accounts."${id}"`, heardUntil(db)],
    )
    noteUnheardOpening(db, id, known?.amount ?? 0)
  }
}

/** Another phone has set it too. */
export const noteHeardOpening = (db: AppDatabase, accountId: string, heard: number): void =>
  saveChanges(
    db,
    unheardChanges(db).map(change => (change.accountId === accountId ? { ...change, heard } : change)),
  )

export const heardOpeningOf = (db: AppDatabase, accountId: string): number =>
  unheardChanges(db).find(change => change.accountId === accountId)?.heard ?? openingBalanceOf(db, accountId)

export const openingBalanceOf = (db: AppDatabase, accountId: string): number =>
  queryOne<{ amount: number }>(db, 'SELECT opening_balance AS amount FROM cash_accounts WHERE id = ?', [
    accountId,
  ])?.amount ?? 0

function unheardChanges(db: AppDatabase): OpeningChange[] {
  const { heardUpTo } = loadSyncSettings(db)
  return (parseJsonObject<OpeningChange[]>(getMeta(db, CHANGES)) ?? []).filter(
    ({ after }) => after >= heardUpTo,
  )
}

const TAKEN_BACK = 'vivov_beginning_taken_back'

/** By location, the period of the report for which this phone's beginning of the books was taken back. */
const takenBack = (db: AppDatabase): Record<string, string> =>
  parseJsonObject<Record<string, string>>(getMeta(db, TAKEN_BACK)) ?? {}

/** So that whoever typed it can be told that it counts no more. */
export const noteBeginningTakenBack = (db: AppDatabase, locationId: string, period: string): void =>
  putMeta(db, TAKEN_BACK, JSON.stringify({ ...takenBack(db), [locationId]: period }))

export const beginningTakenBackAt = (db: AppDatabase, locationId: string): string | undefined =>
  takenBack(db)[locationId]

const saveChanges = (db: AppDatabase, changes: readonly OpeningChange[]): void =>
  putMeta(db, CHANGES, JSON.stringify(changes))
