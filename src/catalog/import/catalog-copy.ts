import { type AppDatabase, queryAll } from '../../core/database'
import type { Row } from '../../core/schema/rows'
import { type UnitBarcodeUse, unitBarcodeUses } from '../product-rules'
import type { StoredProduct } from '../save-product'
import type { UnitInput } from '../units-and-categories'

/** An item with all its variants; `variant` is the default one. */
export interface CatalogProduct extends StoredProduct {
  variants: Row<'item_variants'>[]
}

/** The product that carries an SKU or a barcode, and on which of its variants. */
export interface CodeHolder {
  product: CatalogProduct
  variant: Row<'item_variants'>
}

/** A unit that exists has an id. */
export type ImportUnit = UnitInput & { id?: string }

export type CatalogCopy = ReturnType<typeof readCatalogCopy>

export const nameKey = (name: string): string => name.trim().toLowerCase()

/** What the suite's programs make for themselves, such as a gift card. */
export const isSystemProduct = ({ variants }: CatalogProduct): boolean =>
  variants.some(({ sku }) => sku?.startsWith('SYS-'))

/** The catalog as it is before the import, by everything that a row may know it by. */
export function readCatalogCopy(db: AppDatabase) {
  const products = readProducts(db)
  const holders = products.flatMap(product => product.variants.map(variant => ({ product, variant })))
  const by = (code: 'sku' | 'barcode') =>
    new Map<string | null, CodeHolder>(holders.map(holder => [holder.variant[code], holder]))
  const categories = queryAll<Row<'categories'>>(db, 'SELECT * FROM categories WHERE deleted_at IS NULL')
  return {
    categoryIdsByName: new Map(categories.map(({ id, name }) => [nameKey(name), id])),
    importUnits: queryAll<Row<'units'>>(db, 'SELECT * FROM units WHERE deleted_at IS NULL').map(
      ({ id, code, name, fractional }): ImportUnit => ({ id, code, name, fractional: fractional === 1 }),
    ),
    variantsBySku: by('sku'),
    variantsByBarcode: by('barcode'),
    unitBarcodes: new Map(queryAll<UnitBarcodeUse>(db, unitBarcodeUses).map(use => [use.barcode, use])),
    goodsByName: goodsByName(products),
  }
}

/** An item without a variant can't be sold: no row finds it. */
function readProducts(db: AppDatabase): CatalogProduct[] {
  const items = queryAll<Row<'items'>>(db, 'SELECT * FROM items WHERE deleted_at IS NULL')
  const variantsOf = new Map(items.map(({ id }) => [id, [] as Row<'item_variants'>[]]))
  const sql = 'SELECT * FROM item_variants WHERE deleted_at IS NULL ORDER BY is_default DESC, rowid'
  for (const variant of queryAll<Row<'item_variants'>>(db, sql))
    variantsOf.get(variant.item_id)?.push(variant)
  return items.flatMap(item => {
    const variants = variantsOf.get(item.id)!
    return variants.length > 0 ? { item, variant: variants[0], variants } : []
  })
}

function goodsByName(products: readonly CatalogProduct[]): Map<string, CatalogProduct[]> {
  const goods = new Map<string, CatalogProduct[]>()
  for (const product of products) {
    const { name, item_type } = product.item
    if (isSystemProduct(product) || (item_type !== 'STOCKED_GOOD' && item_type !== 'COMPOSITE')) continue
    goods.set(nameKey(name), [...(goods.get(nameKey(name)) ?? []), product])
  }
  return goods
}
