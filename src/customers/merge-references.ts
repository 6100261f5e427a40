import { type AppDatabase, execute, queryAll, queryOne, reviseRow, updateRows } from '../core/database'
import { currentStoreLocationId } from '../core/device-location'
import { stableIdFromKey } from '../core/ids'
import { activeDeviceCode } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { resolveMergedCustomerId } from './families'

/** What is still open moves to the surviving customer; what is closed stays, and counts through the family. */
const openDocuments = [
  { table: 'receivables', open: "status = 'OPEN'", label: 'openReceivables' },
  { table: 'loyalty_vouchers', open: "status = 'ACTIVE'", label: 'vouchers' },
] as const

/** Answers how many documents of each kind moved. */
export function repointCustomerReferences(
  db: AppDatabase,
  fromId: string,
  toId: string,
  now: string,
): Record<string, number> {
  const moved: Record<string, number> = {}
  for (const { table, open, label } of openDocuments) {
    const condition = `customer_id = ? AND ${open}`
    const { n } = queryOne<{ n: number }>(db, `SELECT count(*) AS n FROM ${table} WHERE ${condition}`, [
      fromId,
    ])!
    if (n === 0) continue
    updateRows(db, table, { customer_id: toId, updated_at: now }, condition, [fromId])
    moved[label] = n
  }
  return moved
}

type MergedCustomer = { id: string; version: number }

/** Those who were merged into a customer before follow it, so that families stay one level deep. */
export function repointMergedChildren(db: AppDatabase, fromId: string, toId: string, now: string): number {
  const children = queryAll<MergedCustomer>(db, 'SELECT id, version FROM customers WHERE merged_into = ?', [
    fromId,
  ])
  for (const child of children) repointCustomer(db, child, fromId, toId, now, 'MERGE_REPOINT')
  return children.length
}

/** Two phones may merge at the same time, A into B and B into C: once they meet, A goes straight to C. */
export function repairCustomerMergeChains(db: AppDatabase): number {
  const links = queryAll<MergedCustomer & { via: string }>(
    db,
    'SELECT c.id, c.version, c.merged_into AS via FROM customers c JOIN customers p ON p.id = c.merged_into WHERE p.merged_into IS NOT NULL ORDER BY c.created_at, c.id',
  )
  const now = nowIso()
  let repaired = 0
  for (const link of links) {
    const survivor = resolveMergedCustomerId(db, link.via)
    if (survivor === link.via || survivor === link.id) continue
    repointCustomerReferences(db, link.via, survivor, now)
    repointCustomer(db, link, link.via, survivor, now, 'CHAIN_FIX')
    repaired++
  }
  return repaired
}

function repointCustomer(
  db: AppDatabase,
  customer: MergedCustomer,
  fromId: string,
  toId: string,
  now: string,
  reason: 'MERGE_REPOINT' | 'CHAIN_FIX',
): void {
  reviseRow(db, 'customers', customer.id, { merged_into: toId, updated_at: now })
  execute(
    db,
    'INSERT OR IGNORE INTO customer_chain_fixes (id, customer_id, old_merged_into, new_merged_into, at, location_id, device_code, reason) VALUES (?, ?, ?, ?, ?, ?, ?, ?)',
    [
      stableIdFromKey(`customer-chain-fix|${customer.id}|${fromId}|${toId}`),
      customer.id,
      fromId,
      toId,
      now,
      currentStoreLocationId(db) ?? null,
      activeDeviceCode(db) ?? null,
      reason,
    ],
  )
}
