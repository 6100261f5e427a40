import { takeBackMetDifferences } from '../../cash/caused-differences'
import { type AppDatabase, inTransaction, queryAll, queryOne } from '../../core/database'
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

/** For each count of another phone that found a difference: before this phone's own rows are sent. */
export function noteCountMet(db: AppDatabase, id: string, closedAt: string): void {
  if (queryOne(db, 'SELECT 1 FROM shifts WHERE id = ? AND closed_at = ?', [id, closedAt])) return
  const moved = queryAll<{ id: string }>(
    db,
    `SELECT ref_id AS id FROM account_transactions t WHERE at > ? AND at >= ? AND ref_id > ''
       AND EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = 'account_transactions' AND row_id = t.id)`,
    [closedAt, heardUntil(db)],
  )
  noteMet(db, { counts: [id], moved: moved.map(movement => movement.id) })
}

/** For each movement of money on another phone. */
export function noteMovementMet(db: AppDatabase, { ref_id, at }: Record<string, unknown>): void {
  const counts = queryAll<{ id: string }>(
    db,
    `SELECT id FROM shifts s WHERE cash_diff <> 0 AND closed_at < ? AND closed_at >= ?
       AND EXISTS (SELECT 1 FROM sync_outbox WHERE table_name = 'shifts' AND row_id = s.id)`,
    [String(at), heardUntil(db)],
  )
  noteMet(db, { counts: counts.map(({ id }) => id), moved: [String(ref_id)] })
}

/** After a run. */
export function settleCounts(context: ServiceContext): void {
  const { db } = context
  const { counts, moved } = whatMet(db)
  if (counts.length === 0) return
  inTransaction(db, () => {
    takeBackMetDifferences(context, [...new Set(counts)], moved)
    putMeta(db, MET, '')
  })
}
