/*
 * Keeps the list of catalog items whose prices are public, and proposes items for it from recent
 * sales. The list lives in two columns of `items`: `public_price` says whether an item is shown,
 * `public_sort` at which place. Saving replaces the whole list and marks the public profile as due
 * for a push in the same transaction.
 */
import { insertAuditLog } from '../core/audit-log'
import { inTransaction, queryAll, reviseRows } from '../core/database'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { appClock, formatUtcTimestamp } from '../core/time'
import { listingLimits } from '../shared/listing/options'
import { markPublicProfilePushDue } from './push/state'

const TOP_SELLERS = 5
const TOP_SELLERS_WITHIN_MS = 30 * 86_400_000

/** A thing of the catalog whose price the directory may show. */
export interface PublicPriceItem {
  id: string
  name: string
  unit: string | null
  price: number
  shown: boolean
}

/** Those that are shown in their order, then the others by name. */
export function listPublicPriceCandidates(context: ServiceContext): PublicPriceItem[] {
  requirePermission(context, 'catalog.view')
  return queryAll<Omit<PublicPriceItem, 'shown'> & { shown: number }>(
    context.db,
    `SELECT i.id, i.name, NULLIF(u.code, '') AS unit, v.sell_price AS price, i.public_price AS shown
     FROM items i
     JOIN item_variants v ON v.item_id = i.id AND v.is_default = 1 AND v.deleted_at IS NULL
     LEFT JOIN units u ON u.id = i.unit_id
     WHERE i.deleted_at IS NULL AND i.archived = 0
     ORDER BY i.public_price DESC, COALESCE(i.public_sort, 1000000), i.name COLLATE NOCASE`,
  ).map(item => ({ ...item, shown: item.shown === 1 }))
}

/** What most sales of the last month held; without any, the first of the catalog. */
export function topSellingItemIds(context: ServiceContext): string[] {
  requirePermission(context, 'catalog.view')
  // Formatted like the stored `at`, since the query compares the two as texts.
  const since = formatUtcTimestamp(new Date(appClock().getTime() - TOP_SELLERS_WITHIN_MS))
  // Counts sales, not lines or quantities: three lines of one item in a sale count once. Items
  // that were archived or deleted since are passed over.
  const sold = queryAll<{ id: string }>(
    context.db,
    `SELECT i.id FROM sales s
     JOIN sale_items line ON line.sale_id = s.id
     JOIN item_variants v ON v.id = line.variant_id
     JOIN items i ON i.id = v.item_id
     WHERE s.status = 'COMPLETED' AND s.at >= ? AND i.deleted_at IS NULL AND i.archived = 0
     GROUP BY i.id ORDER BY COUNT(DISTINCT s.id) DESC, i.name COLLATE NOCASE`,
    [since],
  )
  // The catalog steps in just when nothing was sold. Two items sold give two ids; the list isn't
  // filled up to five.
  return (sold.length > 0 ? sold : listPublicPriceCandidates(context))
    .slice(0, TOP_SELLERS)
    .map(({ id }) => id)
}

/** Shows these prices in this order, and no others. Answers how many that are. */
export function savePublicPriceList(context: ServiceContext, itemIds: readonly string[]): number {
  requirePermission(context, 'catalog.manage')
  const { db, user } = context
  // A Set keeps the first place of a repeated id. Repeats go before the cut, so [a, a, b] gives a
  // place 0 and b place 1, and no place is wasted.
  const items = [...new Set(itemIds)].slice(0, listingLimits.pricesMax)
  inTransaction(db, () => {
    // Takes the mark from items that leave the list; those that stay are revised once, below. The
    // ids travel as one JSON text, so the statement needs one parameter for a list of any length,
    // even an empty one, which clears all.
    reviseRows(
      db,
      'items',
      { public_price: 0, public_sort: null },
      'public_price = 1 AND deleted_at IS NULL AND id NOT IN (SELECT value FROM json_each(?))',
      [JSON.stringify(items)],
    )
    for (const [place, id] of items.entries())
      reviseRows(db, 'items', { public_price: 1, public_sort: place }, 'id = ? AND deleted_at IS NULL', [id])
    // The entry is about the list as a whole, so a fixed word stands where an item's id would.
    insertAuditLog(db, user.id, 'UPDATE', 'items', { entityId: 'public_price', after: { items } })
    markPublicProfilePushDue(db)
  })
  return items.length
}
