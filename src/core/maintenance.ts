import { type AppDatabase, execute, queryOne } from './database'
import { withoutOutbox } from './sync-settings'

const KEPT_MS = 90 * 24 * 60 * 60 * 1000

/**
 * Deletes notes on merged customers that nobody needs any more; answers how many. Each device does this
 * for itself: a deletion that travelled would race with devices that still need them.
 */
export function purgeStaleMaintenanceRows(db: AppDatabase): number {
  const before = new Date(Date.now() - KEPT_MS).toISOString()
  if (!queryOne(db, 'SELECT 1 FROM customer_chain_fixes WHERE at < ? LIMIT 1', [before])) return 0
  return withoutOutbox(db, () => {
    execute(db, 'DELETE FROM customer_chain_fixes WHERE at < ?', [before])
    return queryOne<{ n: number }>(db, 'SELECT changes() AS n')!.n
  })
}
