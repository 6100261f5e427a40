/*
 * Joins the product import to the general importer: a run starts from one copy of the catalog,
 * rows are planned against it, and planned rows are then saved as products. A plan holds only what
 * the file gave, so saving fills the gaps from the stored product. Categories and units that the
 * catalog lacks are made on the way, and their ids are remembered for later rows of the run.
 */
import type { Importer } from '../../documents/imports/importer'
import { saveProduct } from '../save-product'
import { createCategory, createUnit } from '../units-and-categories'
import { nameKey, readCatalogCopy } from './catalog-copy'
import { productImportColumns } from './columns'
import { type PlannedProduct, type ProductPlanning, planProductRow } from './plan-product'

interface ProductImportRun extends ProductPlanning {
  /** Many rows name one new category or unit: the first creates it. */
  createdCategoryIds: Map<string, string>
  /**
   * By the unit's code, not its name: rows with "Kilo" and "kg" share one entry.
   */
  createdUnitIds: Map<string, string>
}

export const productImporter: Importer<ProductImportRun, PlannedProduct> = {
  kind: 'products',
  permission: 'catalog.manage',
  entity: 'items',
  columns: () => productImportColumns,
  loadExisting: context => ({
    context,
    catalog: readCatalogCopy(context.db),
    firstRowBySku: new Map(),
    firstRowByBarcode: new Map(),
    firstRowByName: new Map(),
    firstRowByTarget: new Map(),
    createdCategoryIds: new Map(),
    createdUnitIds: new Map(),
  }),
  planRow: planProductRow,
  applyRow: applyProductRow,
}

/**
 * Hands over a complete product, so whatever the row left empty is taken from the target, or from
 * a default if the product is new. The fallbacks use ??, so a price of 0 in the file is kept.
 * Files have no column for tax or favorite: a new product is taxable and no favorite, and an
 * existing one keeps both settings.
 */
function applyProductRow(run: ProductImportRun, planned: PlannedProduct): number {
  const { item, variant } = planned.target ?? {}
  saveProduct(run.context, {
    id: item?.id,
    name: planned.name,
    itemType: 'STOCKED_GOOD',
    sku: planned.sku ?? variant?.sku ?? null,
    barcode: planned.barcode ?? variant?.barcode ?? null,
    categoryId: resolveImportCategoryId(run, planned) ?? item?.category_id ?? null,
    unitId: resolveImportUnitId(run, planned) ?? item?.unit_id ?? null,
    sellPrice: planned.sellPrice ?? variant?.sell_price ?? 0,
    costPrice: planned.costPrice ?? variant?.cost_price ?? 0,
    minStockMilli: planned.minStockMilli ?? item?.min_stock_milli ?? 0,
    openingStockMilli: planned.openingStockMilli ?? 0,
    taxable: !item || item.taxable === 1,
    favorite: item?.favorite === 1,
  })
  return 0
}

function resolveImportCategoryId(
  { context, createdCategoryIds }: ProductImportRun,
  { category }: PlannedProduct,
) {
  if (!category || category.id) return category?.id
  return createOnce(createdCategoryIds, nameKey(category.name), () => createCategory(context, category.name))
}

function resolveImportUnitId({ context, createdUnitIds }: ProductImportRun, { unit }: PlannedProduct) {
  if (!unit || unit.id) return unit?.id
  return createOnce(createdUnitIds, unit.code, () => createUnit(context, unit))
}

/**
 * Runs create only for the first row with a key. If it throws, nothing is remembered under that
 * key.
 */
function createOnce(createdIds: Map<string, string>, key: string, create: () => string): string {
  if (!createdIds.has(key)) createdIds.set(key, create())
  return createdIds.get(key)!
}
