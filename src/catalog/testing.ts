/*
 * Builds product inputs and a filled catalog for tests. fillCatalog saves ordinary products
 * through saveProduct, then uses direct SQL for states that saveProduct refuses or cannot make, so
 * its context must be one that may manage the catalog.
 */
import { execute, queryOne } from '../core/database'
import type { ServiceContext } from '../core/service-context'
import type { ProductInput } from './product-rules'
import { saveProduct } from './save-product'
import { createUnit } from './units-and-categories'

export const aProduct = (name: string, changes: Partial<ProductInput> = {}): ProductInput => ({
  name,
  itemType: 'STOCKED_GOOD',
  sku: null,
  barcode: null,
  categoryId: null,
  unitId: null,
  sellPrice: 5000,
  costPrice: 3000,
  minStockMilli: 0,
  openingStockMilli: 0,
  taxable: true,
  favorite: false,
  ...changes,
})

/** Besides plain goods, what only the group's other programs can make. Answers the items' ids by their names. */
export function fillCatalog(context: ServiceContext): Record<string, string> {
  const { db } = context
  // The opening stock gives "Teh" a stock history, so that cost price refusals can be tried on it.
  // The names become keys of the answer: "Roti" and "roti" differ only in capitals and stay two
  // entries.
  const products = [
    aProduct('Teh', { sku: 'T1', barcode: '111', openingStockMilli: 2000 }),
    aProduct('Kopi', { sku: 'K1', barcode: '222' }),
    aProduct('Parsel', { sku: 'P1' }),
    aProduct('Antar', { sku: 'A1' }),
    aProduct('Kaos', { sku: 'KS' }),
    aProduct('Iuran', { sku: 'SYS-X' }),
    aProduct('Roti'),
    aProduct('roti'),
  ]
  const ids = Object.fromEntries(products.map(product => [product.name, saveProduct(context, product)]))
  // Done after saving, because checkProductInput accepts only STOCKED_GOOD.
  execute(db, "UPDATE items SET item_type = 'COMPOSITE' WHERE name = 'Parsel'")
  execute(db, "UPDATE items SET item_type = 'SERVICE' WHERE name = 'Antar'")
  execute(db, "INSERT INTO item_variants (id, item_id, created_at, updated_at) VALUES ('xl', ?, '', '')", [
    ids.Kaos,
  ])
  // Gives the variant of "Teh" a crate barcode 999 next to its own 111, for clashes between a
  // product's barcode and a unit's.
  execute(
    db,
    "INSERT INTO variant_units (id, variant_id, unit_id, barcode, created_at, updated_at) VALUES ('u', ?, ?, '999', '', '')",
    [
      queryOne(db, "SELECT id FROM item_variants WHERE sku = 'T1'")!.id,
      createUnit(context, { code: 'krat', name: 'Krat', fractional: false }),
    ],
  )
  return ids
}
