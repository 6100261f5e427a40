import { insertRow, queryOne } from '../core/database'
import { newId } from '../core/ids'
import type { ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'

/**
 * Money that comes in is recorded as a sale, and a sale needs something that was sold: an archived service that
 * appears in no catalog. Each SKU keeps its own, so that reports can tell the kinds of money apart.
 */
export function ensureServiceVariantForSku({ db }: ServiceContext, sku: string, name: string): string {
  const variant = queryOne<{ id: string }>(
    db,
    'SELECT v.id FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.sku = ? AND v.deleted_at IS NULL AND i.deleted_at IS NULL',
    [sku],
  )
  if (variant) return variant.id
  const now = nowIso()
  const itemId = newId()
  const id = newId()
  insertRow(db, 'items', {
    id: itemId,
    name,
    item_type: 'SERVICE',
    archived: 1,
    taxable: 0,
    created_at: now,
    updated_at: now,
  })
  insertRow(db, 'item_variants', {
    id,
    item_id: itemId,
    is_default: 1,
    sku,
    created_at: now,
    updated_at: now,
  })
  return id
}
