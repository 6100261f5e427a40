import { type AppDatabase, queryAll, queryOne, sqlPlaceholders } from '../core/database'

/*
 * A customer who was merged into another keeps its record, with `merged_into` set. The two are one family:
 * its money and its points are one balance, and new entries go to the customer who survived.
 */

const LONGEST_CHAIN = 5

/** The surviving customer of a family; a chain that runs in a circle or too far leaves the id as it is. */
export function resolveMergedCustomerId(db: AppDatabase, id: string): string {
  const seen = new Set([id])
  let current = id
  for (let link = 0; link < LONGEST_CHAIN; link++) {
    const next = mergedInto(db, current)
    if (!next) return current
    if (seen.has(next)) return id
    seen.add(next)
    current = next
  }
  return id
}

/** Everybody whose entries count as this customer's, the survivor first. */
export function customerMergeIds(db: AppDatabase, id: string): string[] {
  const survivor = resolveMergedCustomerId(db, id)
  const merged = queryAll<{ id: string }>(
    db,
    'SELECT id FROM customers WHERE merged_into = ? ORDER BY created_at, id',
    [survivor],
  )
  return [survivor, ...merged.map(customer => customer.id)]
}

export function sumByCustomerIds(
  db: AppDatabase,
  table: 'customer_credits' | 'loyalty_ledger',
  column: 'amount' | 'points',
  ids: readonly string[],
): number {
  const sql = `SELECT coalesce(sum(${column}), 0) AS v FROM ${table} WHERE customer_id IN (${sqlPlaceholders(ids)})`
  return queryOne<{ v: number }>(db, sql, ids)!.v
}

const mergedInto = (db: AppDatabase, id: string) =>
  queryOne<{ merged_into: string | null }>(db, 'SELECT merged_into FROM customers WHERE id = ?', [id])
    ?.merged_into

/** Joins a contact as `c`. Who was merged into another customer goes by what is known of that one. */
export const joinContact = (customerId: string): string =>
  `LEFT JOIN customers own ON own.id = ${customerId} LEFT JOIN customers c ON c.id = coalesce(own.merged_into, own.id)`
