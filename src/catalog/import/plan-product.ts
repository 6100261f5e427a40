/*
 * Turns one row of a product list into a plan, without writing to the catalog. The cells are read
 * first; then the steps check the codes, find the product, read the stock and settle the action,
 * each relying on what the earlier ones put into the planned product. Errors, warnings and the
 * action go into the row's result. The maps of first rows are shared by the rows of a run, so the
 * verdict on a row depends on those before it.
 */
import type { AppDatabase } from '../../core/database'
import type { ServiceContext } from '../../core/service-context'
import type { ImportRowContext, ImportRowResult } from '../../documents/imports/importer'
import { formatMilliDecimal, parseImportMilli } from '../../documents/imports/number-cells'
import {
  claimInFileKey,
  readImportCell,
  readMoneyCell,
  readTextCell,
  requireImportCell,
} from '../../documents/imports/row-readers'
import { formatRupiah } from '../../shared/money'
import { hasStockHistory, LONGEST_PRODUCT_CODE, LONGEST_PRODUCT_NAME } from '../product-rules'
import type { StoredProduct } from '../save-product'
import { type CatalogCopy, type ImportUnit, nameKey } from './catalog-copy'
import { codeConflicts, findProductOfRow, type ProductKeys } from './find-product'
import { planImportUnit } from './units'

export interface ProductPlanning {
  context: ServiceContext
  catalog: CatalogCopy
  firstRowBySku: Map<string, number>
  firstRowByBarcode: Map<string, number>
  firstRowByName: Map<string, number>
  /** By the id of the item that a row changes. */
  firstRowByTarget: Map<string, number>
}

/** What a row leaves empty is missing here, and stays as the product has it. */
export interface PlannedProduct extends ProductKeys {
  /** None for a new product. */
  target?: StoredProduct
  /** One that exists has an id. */
  category?: { id?: string; name: string }
  unit?: ImportUnit
  sellPrice?: number
  costPrice?: number
  /**
   * In thousandths of the unit: a cell with 2,5 becomes 2500.
   */
  openingStockMilli?: number
  minStockMilli?: number
}

/**
 * Answers undefined only for a row without a usable name. A row with other errors still yields a
 * product, so its result has to be looked at too.
 */
export function planProductRow(run: ProductPlanning, row: ImportRowContext): PlannedProduct | undefined {
  requireImportCell(row, 'nama')
  const name = readTextCell(row, 'nama', LONGEST_PRODUCT_NAME)
  if (!name) return
  row.result.label = name
  const product = readProductCells(run.catalog, row, name)
  planGoodsRow(run, row, product)
  return product
}

type Step = (run: ProductPlanning, row: ImportRowContext, product: PlannedProduct) => void

/** Ends at the first step with errors: the next would only repeat them. */
const planGoodsRow: Step = (run, row, product) => {
  // The order matters: findTarget relies on codes without conflicts, readStock needs the target
  // for its unit and for the price rule, and settleAction compares the quantities that readStock
  // has read.
  for (const step of [checkCodes, findTarget, readStock, settleAction]) {
    step(run, row, product)
    // Errors from reading the cells count as well: after a bad price, checkCodes still runs and
    // then the row ends.
    if (row.result.errors.length > 0) return
  }
}

const readProductCells = (catalog: CatalogCopy, row: ImportRowContext, name: string): PlannedProduct => ({
  name,
  category: planImportCategory(catalog, row),
  sku: readTextCell(row, 'sku', LONGEST_PRODUCT_CODE),
  barcode: readTextCell(row, 'barcode', LONGEST_PRODUCT_CODE),
  sellPrice: readMoneyCell(row, 'harga_jual'),
  costPrice: readMoneyCell(row, 'harga_modal'),
  unit: planImportUnit(catalog.importUnits, row),
})

/**
 * The name is matched without regard to case or outer spaces. The catalog copy doesn't grow while
 * planning, so every row that names a new category gets the warning, though only one category will
 * be made.
 */
function planImportCategory(catalog: CatalogCopy, row: ImportRowContext): PlannedProduct['category'] {
  const name = readTextCell(row, 'kategori', 60)
  if (!name) return undefined
  const id = catalog.categoryIdsByName.get(nameKey(name))
  if (!id) row.result.warnings.push(`kategori baru "${name}" dibuat`)
  return { id, name }
}

const checkCodes: Step = ({ catalog, firstRowBySku, firstRowByBarcode }, row, product) => {
  const { sku, barcode } = product
  row.result.errors.push(...codeConflicts(catalog, product))
  if (sku) claimInFileKey(row, firstRowBySku, sku, `SKU "${sku}"`)
  if (barcode) claimInFileKey(row, firstRowByBarcode, barcode, `barcode "${barcode}"`)
}

const findTarget: Step = ({ catalog, firstRowByName }, row, product) => {
  const { product: target, refusal } = findProductOfRow(catalog, product)
  product.target = target
  // A name is claimed only when the row isn't refused. The key is in lower case, so "Gula" and
  // "gula" in one file collide.
  if (refusal) row.result.errors.push(refusal)
  else claimInFileKey(row, firstRowByName, nameKey(product.name), `nama barang "${product.name}"`)
}

const readStock: Step = ({ catalog }, row, product) => {
  const { errors } = row.result
  const { target } = product
  // Only an empty price is refused here; a product that exists keeps the price it has.
  if (!target && product.sellPrice === undefined) errors.push('harga jual wajib diisi untuk barang baru')
  // The row's own unit wins over the stored one, because the quantities will be in that unit. With
  // no unit at all, the quantity must be whole.
  const unit = product.unit ?? catalog.importUnits.find(({ id }) => id === target?.item.unit_id)
  const readQuantity = (key: string) =>
    readImportCell(row, key, (text, label, numeric) =>
      parseImportMilli(text, label, numeric, { whole: !unit?.fractional }),
    )
  product.openingStockMilli = readQuantity('stok_awal')
  // Recognises the error by its wording, so a change of that text in the number parser would drop
  // the unit from the message. It has to come before the minimum stock is read, or it could extend
  // that cell's error instead.
  if (errors.at(-1)?.includes('bilangan bulat'))
    errors[errors.length - 1] += ` (satuan ${unit?.code ?? 'tanpa satuan'} tidak boleh desimal)`
  product.minStockMilli = readQuantity('stok_minimum')
}

const settleAction: Step = ({ context, firstRowByTarget }, row, product) => {
  const { result } = row
  const { target } = product
  if (!target) {
    const stock = product.openingStockMilli
    if (stock) result.warnings.push(`stok awal ${formatMilliDecimal(stock)} masuk sebagai "Stok awal"`)
    return
  }
  // Must come before changesOf: it removes the stock and cost that will be ignored, so a row that
  // differs only in these ends as "unchanged".
  leaveToStockLedger(context.db, product, target, result)
  const changes = changesOf(product, target)
  result.action = changes.length > 0 ? 'update' : 'unchanged'
  if (changes.length > 0) result.warnings.push(`diubah: ${changes.join(', ')}`)
  // Two rows can reach one product by different keys, which the claims on codes and names miss:
  // "Teh manis" with SKU T1, then the old name "Teh". The item's id catches the second.
  claimInFileKey(row, firstRowByTarget, target.item.id, 'produk yang')
}

/** Stock and cost of a product that has moved are no longer the file's to say. */
function leaveToStockLedger(
  db: AppDatabase,
  product: PlannedProduct,
  { variant }: StoredProduct,
  { warnings }: ImportRowResult,
): void {
  if (!hasStockHistory(db, variant.id)) return
  if (product.openingStockMilli)
    warnings.push('stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)')
  // A cost equal to the stored one is dropped without a warning, so a file that is imported again
  // stays quiet.
  if (differs(product.costPrice, variant.cost_price))
    warnings.push(`harga modal diabaikan (mengikuti rata-rata stok ${formatRupiah(variant.cost_price)})`)
  product.openingStockMilli = undefined
  product.costPrice = undefined
}

/**
 * Undefined stands for an empty cell and is no difference; a given 0 is compared like any other
 * value.
 */
const differs = <Value>(given: Value | undefined, stored: Value): boolean =>
  given !== undefined && given !== stored

/**
 * Lists the labels of what would change, for the warning and for the choice between "update" and
 * "unchanged". A new category or unit has no id yet, so it differs from whatever is stored.
 * Opening stock counts whenever it isn't 0.
 */
function changesOf(product: PlannedProduct, { item, variant }: StoredProduct): string[] {
  const changes = {
    nama: product.name !== item.name,
    kategori: product.category && product.category.id !== item.category_id,
    satuan: product.unit && product.unit.id !== item.unit_id,
    'harga jual': differs(product.sellPrice, variant.sell_price),
    'harga modal': differs(product.costPrice, variant.cost_price),
    SKU: differs(product.sku, variant.sku),
    barcode: differs(product.barcode, variant.barcode),
    'stok minimum': differs(product.minStockMilli, item.min_stock_milli),
    'stok awal': product.openingStockMilli,
  }
  return Object.entries(changes).flatMap(([label, changed]) => (changed ? label : []))
}
