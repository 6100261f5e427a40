import { type AppDatabase, queryOne } from '../../core/database'
import { localDateOf } from '../../group/days'
import { inTheseBooks } from '../../group/group-kind'

/**
 * The day of the cash book's first money that still stands: what was cancelled or returned whole was only a try, and a
 * transfer is no money that came or went. Of each account it reads no further than to that entry.
 */
export function firstMoneyDay(db: AppDatabase): string | undefined {
  const { at } = queryOne<{ at: string | null }>(
    db,
    `SELECT min((
       SELECT t.at FROM account_transactions t
       WHERE t.account_id = a.id AND ${isOriginal} AND ${stands}
       ORDER BY t.at LIMIT 1)) AS at
     FROM cash_accounts a WHERE ${inTheseBooks(db, 'a.location_id')}`,
  )!
  return at ? localDateOf(db, at) : undefined
}

const isOriginal = "(t.ref_type = 'refund' OR t.ref_type LIKE '%_void') IS NOT TRUE"

/** What a record has moved and what undid it don't cancel out. */
const stands = `(
  SELECT sum(iif(direction = 'IN', amount, -amount)) FROM account_transactions
  WHERE ref_type IN (t.ref_type, t.ref_type || '_void', 'refund')
    AND ref_id IN (SELECT t.ref_id UNION ALL SELECT id FROM refunds WHERE sale_id = t.ref_id)) IS NOT 0`
