import { type AppDatabase, queryOne } from '../core/database'
import type { Row } from '../core/schema/rows'
import { newInvalidError, newNotFoundError } from '../shared/errors'
import { trimToNull } from '../shared/text'

export type ItemType = 'STOCKED_GOOD' | 'SERVICE' | 'NON_STOCKED' | 'COMPOSITE'

export const LONGEST_PRODUCT_NAME = 120
export const LONGEST_PRODUCT_CODE = 40

/** A stocked good with its one variant, to which the codes and prices belong. */
export interface ProductInput {
  /** None for a new one. */
  id?: string
  name: string
  itemType: ItemType
  sku: string | null
  barcode: string | null
  categoryId: string | null
  unitId: string | null
  sellPrice: number
  costPrice: number
  minStockMilli: number
  openingStockMilli: number
  taxable: boolean
  favorite: boolean
}

/** What can be told without the books; answers the input as it will be stored. */
export function checkProductInput(input: ProductInput): ProductInput {
  const name = input.name.trim()
  const sku = trimToNull(input.sku)
  const barcode = trimToNull(input.barcode)
  if (name === '') throw newInvalidError('Nama produk wajib diisi')
  if (name.length > LONGEST_PRODUCT_NAME) throw newInvalidError('Nama produk terlalu panjang')
  // A bundle would need its components, which nothing here can name.
  if (input.itemType !== 'STOCKED_GOOD') throw newInvalidError('Jenis produk tidak valid')
  if (input.sellPrice < 0) throw newInvalidError('Harga jual tidak boleh negatif')
  if (input.costPrice < 0) throw newInvalidError('Harga modal tidak boleh negatif')
  if (input.minStockMilli < 0 || input.openingStockMilli < 0)
    throw newInvalidError('Jumlah stok tidak boleh negatif')
  if ([sku, barcode].some(code => code && code.length > LONGEST_PRODUCT_CODE))
    throw newInvalidError(`SKU / barcode maksimal ${LONGEST_PRODUCT_CODE} karakter`)
  return { ...input, name, sku, barcode }
}

/** A deleted unit or category still counts: products that have it must stay savable. */
export function checkUnitAndCategory(db: AppDatabase, product: ProductInput): void {
  const { unitId, categoryId } = product
  const unit = unitId ? queryOne<Row<'units'>>(db, 'SELECT * FROM units WHERE id = ?', [unitId]) : undefined
  if (unitId && !unit) throw newNotFoundError('Satuan')
  if (categoryId && !queryOne(db, 'SELECT 1 FROM categories WHERE id = ?', [categoryId]))
    throw newNotFoundError('Kategori')
  if (unit?.fractional === 1) return
  if (product.minStockMilli % 1000 !== 0)
    throw newInvalidError('Stok minimum harus bilangan bulat untuk satuan ini')
  if (product.openingStockMilli % 1000 !== 0)
    throw newInvalidError('Stok awal harus bilangan bulat untuk satuan ini')
}

/** A scanned or typed code must lead to one product. */
export function requireFreeCodes(
  db: AppDatabase,
  { sku, barcode }: ProductInput,
  ownVariantId?: string,
): void {
  requireFreeCode(db, 'SKU', sku, ownVariantId)
  requireFreeCode(db, 'Barcode', barcode, ownVariantId)
  if (!barcode) return
  const use = queryOne<UnitBarcodeUse>(db, `${unitBarcodeUses} AND vu.barcode = ? AND v.id IS NOT ?`, [
    barcode,
    ownVariantId ?? null,
  ])
  if (use)
    throw newInvalidError(
      `Barcode "${barcode}" sudah dipakai satuan ${use.unit_code} produk "${use.item_name}"`,
    )
}

function requireFreeCode(
  db: AppDatabase,
  label: 'SKU' | 'Barcode',
  code: string | null,
  ownVariantId?: string,
) {
  if (!code) return
  const holder = queryOne<{ name: string }>(
    db,
    `SELECT i.name FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.${label.toLowerCase()} = ? AND v.id IS NOT ? AND v.deleted_at IS NULL AND i.deleted_at IS NULL`,
    [code, ownVariantId ?? null],
  )
  if (holder) throw newInvalidError(`${label} "${code}" sudah dipakai oleh produk "${holder.name}"`)
}

/** A box of something can have a barcode of its own. */
export interface UnitBarcodeUse {
  barcode: string
  unit_code: string
  item_name: string
}

export const unitBarcodeUses = `SELECT vu.barcode, u.code AS unit_code, i.name AS item_name
  FROM variant_units vu JOIN units u ON u.id = vu.unit_id JOIN item_variants v ON v.id = vu.variant_id
  JOIN items i ON i.id = v.item_id
  WHERE vu.barcode IS NOT NULL AND vu.deleted_at IS NULL AND v.deleted_at IS NULL AND i.deleted_at IS NULL`

/** From its first movement on, a variant's cost and stock belong to the stock ledger. */
export const hasStockHistory = (db: AppDatabase, variantId: string): boolean =>
  queryOne(db, 'SELECT 1 FROM stock_movements WHERE variant_id = ? LIMIT 1', [variantId]) !== undefined
