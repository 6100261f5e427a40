import { takeBackMetDifferences } from '../../cash/differences/caused-differences'
import { type AppDatabase, inTransaction, queryAll } from '../../core/database'
import { inBooksOf } from '../../core/device-location'
import type { ServiceContext } from '../../core/service-context'
import { getMeta, putMeta } from '../../core/settings'
import { heardUntil } from '../../core/sync-settings'
import { parseJsonObject } from '../../shared/json'

/*
 * A count of the box books what is missing through a record noted by mistake, and whoever undoes that record takes the
 * difference back. Where one phone has counted and another undone, neither could do so.
 */

const MET = 'vivov_counts_met'

interface Met {
  /** Shifts whose count found a difference. */
  counts: string[]
  /** What money has moved for since, on the other phone: some of it may have undone a record. */
  moved: string[]
}

const whatMet = (db: AppDatabase): Met => ({
  counts: [],
  moved: [],
  ...parseJsonObject<Partial<Met>>(getMeta(db, MET)),
})

function noteMet(db: AppDatabase, added: Met): void {
  if (added.counts.length === 0 || added.moved.length === 0) return
  const { counts, moved } = whatMet(db)
  const met: Met = { counts: [...counts, ...added.counts], moved: [...moved, ...added.moved] }
  putMeta(db, MET, JSON.stringify(met))
}

/** For each movement of money on another phone, before this phone's own rows are sent. */
export function noteMovementMet(db: AppDatabase, { ref_type, ref_id, at }: Record<string, unknown>): void {
  const pulled = [String(ref_id)]
  if (ref_type === COUNT)
    noteMet(db, { counts: pulled, moved: listUnheard(db, 'ref_type <> ? AND t.at > ?', String(at)) })
  else noteMet(db, { counts: listUnheard(db, 'ref_type = ? AND t.at < ?', String(at)), moved: pulled })
}

const COUNT = 'shift_close'

const listUnheard = (db: AppDatabase, condition: string, at: string): string[] =>
  queryAll<{ id: string }>(
    db,
    `SELECT ref_id AS id FROM account_transactions t WHERE ${condition} AND t.at >= ? AND ref_id > ''
       AND EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = 'account_transactions' AND row_id = t.id)`,
    [COUNT, at, heardUntil(db)],
  ).map(({ id }) => id)

/** After a run. */
export function settleCounts(context: ServiceContext): void {
  const { db } = context
  const { counts, moved } = whatMet(db)
  if (counts.length === 0) return
  inTransaction(db, () => {
    for (const books of listBooksOf(db, counts))
      inBooksOf(db, books, () => takeBackMetDifferences(context, counts, moved))
    putMeta(db, MET, '')
  })
}

/** The main group and its arisan may both have counted. */
const listBooksOf = (db: AppDatabase, counts: readonly string[]): string[] =>
  queryAll<{ id: string }>(
    db,
    'SELECT DISTINCT location_id AS id FROM shifts WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(counts)],
  ).map(({ id }) => id)
