/*
 * Saves a stocked good as an item row and one variant row, with audit log entries and, if given,
 * an opening stock movement. saveProduct checks permission and the input's own values first, then
 * opens a transaction for the checks that need the database and for the writes. An input with an
 * id takes the update path, one without it the insert path; both answer the item and variant ids
 * that the opening stock needs.
 */
import { insertAuditLog } from '../core/audit-log'
import { type AppDatabase, insertRow, inTransaction, queryOne, reviseRow } from '../core/database'
import { requireStoreLocationId } from '../core/device-location'
import { newId } from '../core/ids'
import type { Row } from '../core/schema/rows'
import { requirePermission, type ServiceContext } from '../core/service-context'
import { nowIso } from '../core/time'
import { applyStockMovement } from '../sales/stock/stock-movements'
import { newInvalidError, newNotFoundError } from '../shared/errors'
import {
  checkProductInput,
  checkUnitAndCategory,
  hasStockHistory,
  type ProductInput,
  requireFreeCodes,
} from './product-rules'

export interface StoredProduct {
  item: Row<'items'>
  variant: Row<'item_variants'>
}

/** Creates or changes a stocked good with its one variant; answers the item's id. */
export function saveProduct(context: ServiceContext, input: ProductInput): string {
  requirePermission(context, 'catalog.manage')
  const product = checkProductInput(input)
  return inTransaction(context.db, () => saveSimpleProductTx(context, product))
}

function saveSimpleProductTx(context: ServiceContext, product: ProductInput): string {
  const { db, user } = context
  checkUnitAndCategory(db, product)
  const stored = product.id ? requireProduct(db, product.id) : undefined
  // On a change the product's own variant is left out of the search, so that it can keep its
  // codes; a new product has none to leave out.
  requireFreeCodes(db, product, stored?.variant.id)
  const locationId = requireStoreLocationId(db)
  const { itemId, variantId } = stored
    ? updateProduct(context, stored, product)
    : insertProduct(context, product)
  // Comes after the row writes, since the movement refers to their ids. On a change, updateProduct
  // has by then refused opening stock for a variant that already has movements.
  if (product.openingStockMilli > 0) {
    applyStockMovement(db, {
      variantId,
      locationId,
      type: 'INITIAL',
      qtyMilli: product.openingStockMilli,
      unitCost: product.costPrice,
      refType: 'item',
      refId: itemId,
      reason: 'Stok awal',
      userId: user.id,
    })
  }
  return itemId
}

function requireProduct(db: AppDatabase, id: string): StoredProduct {
  const item = queryOne<Row<'items'>>(db, 'SELECT * FROM items WHERE id = ? AND deleted_at IS NULL', [id])
  // The default variant wins, then the oldest; a save leaves the item's other variants alone.
  const variant = queryOne<Row<'item_variants'>>(
    db,
    'SELECT * FROM item_variants WHERE item_id = ? AND deleted_at IS NULL ORDER BY is_default DESC, created_at LIMIT 1',
    [id],
  )
  if (!item || !variant) throw newNotFoundError('Produk')
  return { item, variant }
}

function insertProduct({ db, user }: ServiceContext, product: ProductInput) {
  const itemId = newId()
  const variantId = newId()
  const now = nowIso()
  const stamps = { created_at: now, updated_at: now }
  const item = itemColumns(product)
  insertRow(db, 'items', { id: itemId, ...item, ...stamps })
  const after = { ...itemForLog(item), variants: 1 }
  insertAuditLog(db, user.id, 'CREATE', 'items', { entityId: itemId, after })
  insertRow(db, 'item_variants', { id: variantId, item_id: itemId, ...variantColumns(product), ...stamps })
  return { itemId, variantId }
}

function updateProduct({ db, user }: ServiceContext, stored: StoredProduct, product: ProductInput) {
  checkProductChange(db, stored, product)
  const { item, variant } = stored
  const changes = { ...itemColumns(product), updated_at: nowIso() }
  reviseRow(db, 'items', item.id, changes)
  // Laying the changes over the stored item keeps description and image path in the log, though
  // this save does not touch them.
  insertAuditLog(db, user.id, 'UPDATE', 'items', {
    entityId: item.id,
    before: itemForLog(item),
    after: itemForLog({ ...item, ...changes }),
  })
  reviseRow(db, 'item_variants', variant.id, { ...variantColumns(product), updated_at: changes.updated_at })
  const { sellPrice, costPrice } = product
  // Prices get an entry of their own, on the variant: going from 5000 to 6000 logs the old and the
  // new pair, while equal prices log nothing here.
  if (sellPrice !== variant.sell_price || costPrice !== variant.cost_price) {
    insertAuditLog(db, user.id, 'PRICE_CHANGE', 'item_variants', {
      entityId: variant.id,
      before: { sellPrice: variant.sell_price, costPrice: variant.cost_price },
      after: { sellPrice, costPrice },
    })
  }
  return { itemId: item.id, variantId: variant.id }
}

function checkProductChange(db: AppDatabase, { item, variant }: StoredProduct, product: ProductInput): void {
  // Comes first to give bundles their own message; checkProductInput lets only STOCKED_GOOD
  // through, so the next check would refuse them too.
  if (item.item_type === 'COMPOSITE')
    throw newInvalidError('Jenis produk (barang / paket) tidak bisa diubah dari HP')
  if (item.item_type !== product.itemType) throw newInvalidError('Produk ini bukan barang berstok')
  // Without movements the cost may be retyped and opening stock given; from the first movement on,
  // both are refused.
  if (!hasStockHistory(db, variant.id)) return
  if (product.costPrice !== variant.cost_price)
    throw newInvalidError(
      `Harga modal "${product.name}" mengikuti rata-rata stok dan tidak bisa diubah manual`,
    )
  if (product.openingStockMilli > 0)
    throw newInvalidError('Stok awal hanya bisa diisi untuk barang yang belum punya riwayat stok')
}

const itemColumns = (product: ProductInput) => ({
  name: product.name,
  item_type: product.itemType as string,
  category_id: product.categoryId,
  unit_id: product.unitId,
  taxable: Number(product.taxable),
  min_stock_milli: product.minStockMilli,
  favorite: Number(product.favorite),
})

const variantColumns = ({ sku, barcode, sellPrice, costPrice }: ProductInput) => ({
  name: '',
  sku,
  barcode,
  sell_price: sellPrice,
  cost_price: costPrice,
  is_default: 1,
  archived: 0,
})

/**
 * Takes a full stored row as well as freshly built columns, which lack description and image path:
 * those become null. The flags go from 0 and 1 to booleans.
 */
const itemForLog = (item: ReturnType<typeof itemColumns> & Partial<Row<'items'>>) => ({
  name: item.name,
  description: item.description ?? null,
  itemType: item.item_type,
  categoryId: item.category_id,
  unitId: item.unit_id,
  imagePath: item.image_path ?? null,
  taxable: item.taxable === 1,
  minStockMilli: item.min_stock_milli,
  favorite: item.favorite === 1,
})
