import { type AppDatabase, execute, hasContractTable, queryAll, queryOne, reviseRow } from '../core/database'
import { currentStoreLocationId } from '../core/device-location'
import { stableIdFromKey } from '../core/ids'
import type { TableName } from '../core/schema/rows'
import { activeDeviceCode } from '../core/sync-settings'
import { nowIso } from '../core/time'
import { resolveMergedCustomerId } from './families'
import { REMAINING_QUOTA } from './quotas'

interface OpenDocuments {
  table: TableName
  /** Which of the customer's rows move. */
  open: string
  /** What changes with the customer. */
  alsoSet?: string
  /** Its name in the audit log. */
  label?: string
}

const OPEN_ORDER = "status NOT IN ('PICKED_UP', 'CANCELLED')"

/**
 * What is still open moves to the surviving customer; what is closed stays, and counts through the family. In the
 * texts ?1 is the merged customer, ?2 the time, ?3 the survivor and ?4 the survivor's name.
 */
const openDocuments: readonly OpenDocuments[] = [
  {
    table: 'held_sales',
    open: "status IN ('OPEN', 'READY')",
    alsoSet: "cart_json = json_replace(cart_json, '$.customerId', ?3, '$.customerName', ?4)",
    label: 'heldSales',
  },
  { table: 'receivables', open: "status = 'OPEN'", label: 'openReceivables' },
  // Before their orders, by whose customer they are found.
  {
    table: 'service_trips',
    open: `order_id IN (SELECT id FROM service_orders WHERE customer_id = ?1 AND ${OPEN_ORDER})`,
  },
  { table: 'service_orders', open: OPEN_ORDER, label: 'serviceOrders' },
  {
    table: 'laundry_quota_txns',
    open: `kind = 'GRANT' AND expires_at > ?2 AND ${REMAINING_QUOTA} > 0`,
    label: 'quotaGrants',
  },
  { table: 'vehicles', open: 'deleted_at IS NULL', alsoSet: 'version = version + 1', label: 'vehicles' },
  { table: 'loyalty_vouchers', open: "status = 'ACTIVE'", label: 'vouchers' },
  { table: 'fnb_orders', open: "status NOT IN ('PAID', 'CANCELLED')", label: 'fnbOrders' },
]

/** Answers how many documents of each kind moved. */
export function repointCustomerReferences(
  db: AppDatabase,
  fromId: string,
  to: { id: string; name: string },
  now: string,
): Record<string, number> {
  const moved: Record<string, number> = {}
  for (const { table, open, alsoSet, label } of openDocuments) {
    if (!hasContractTable(db, table)) continue
    const changes = ['customer_id = ?3', 'updated_at = ?2', ...(alsoSet ? [alsoSet] : [])].join(', ')
    const { length } = queryAll(
      db,
      `UPDATE ${table} SET ${changes} WHERE customer_id = ?1 AND ${open} RETURNING ?4`,
      [fromId, now, to.id, to.name],
    )
    if (label && length > 0) moved[label] = length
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
    const name =
      queryOne<{ name: string }>(db, 'SELECT name FROM customers WHERE id = ?', [survivor])?.name ?? ''
    repointCustomerReferences(db, link.via, { id: survivor, name }, now)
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
