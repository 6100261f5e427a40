/*
 * Saves products, units and categories in a test group's database and reads back the rows, stock
 * movements and audit log. The first test follows one product through three saves. The table then
 * tries inputs that must be refused, against the catalog that fillCatalog builds, and the last
 * test covers unique codes and names and the permission check.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../core/database'
import { aGroup } from '../testing/group'
import type { ProductInput } from './product-rules'
import { saveProduct } from './save-product'
import { aProduct, fillCatalog } from './testing'
import { createCategory, createUnit } from './units-and-categories'

test('a product gets its opening stock once, and only a new price is logged as one', async () => {
  const { db, context } = await aGroup()
  const id = saveProduct(context, aProduct(' Teh ', { sku: 'T1', barcode: ' ', openingStockMilli: 2000 }))
  // Same prices as before, so this save logs UPDATE alone; the next one raises 5000 to 6000 and
  // adds PRICE_CHANGE. Neither passes opening stock, which would be refused now that a movement
  // exists.
  saveProduct(context, aProduct('Teh', { id, sku: 'T1' }))
  saveProduct(context, aProduct('Teh', { id, sku: 'T1', sellPrice: 6000 }))
  // One insert and two revisions make version 3, and the blank barcode was stored as null.
  expect(queryAll(db, 'SELECT * FROM item_variants WHERE item_id = ?', [id])).toMatchObject([
    { sku: 'T1', barcode: null, sell_price: 6000, cost_price: 3000, is_default: 1, version: 3 },
  ])
  expect(queryAll(db, 'SELECT * FROM stock_movements')).toMatchObject([
    { type: 'INITIAL', qty_milli: 2000, unit_cost: 3000, ref_type: 'item', ref_id: id, reason: 'Stok awal' },
  ])
  const log = queryAll(db, "SELECT * FROM audit_logs WHERE entity LIKE 'item%' ORDER BY rowid")
  expect(log.map(({ action }) => action)).toEqual(['CREATE', 'UPDATE', 'UPDATE', 'PRICE_CHANGE'])
  expect(log[3].before_json).toBe('{"sellPrice":5000,"costPrice":3000}')
})

// The changes apply to a new "Gula" unless an id is given. One case hangs on the order of checks:
// barcode 999 belongs to a unit of "Teh" itself, so it passes the code check and the cost price is
// what gets refused.
test.each<[string, Partial<ProductInput>]>([
  ['Nama produk wajib diisi', { name: ' ' }],
  ['Nama produk terlalu panjang', { name: 'x'.repeat(121) }],
  ['Jenis produk tidak valid', { itemType: 'SERVICE' }],
  ['Harga jual tidak boleh negatif', { sellPrice: -1 }],
  ['Harga modal tidak boleh negatif', { costPrice: -1 }],
  ['Jumlah stok tidak boleh negatif', { openingStockMilli: -1000 }],
  ['SKU / barcode maksimal 40 karakter', { barcode: '1'.repeat(41) }],
  ['Satuan tidak ditemukan', { unitId: 'x' }],
  ['Kategori tidak ditemukan', { categoryId: 'x' }],
  ['Stok minimum harus bilangan bulat untuk satuan ini', { minStockMilli: 1500 }],
  ['Stok awal harus bilangan bulat untuk satuan ini', { openingStockMilli: 1500 }],
  ['Produk tidak ditemukan', { id: 'x' }],
  ['SKU "T1" sudah dipakai oleh produk "Teh"', { sku: 'T1' }],
  ['Barcode "111" sudah dipakai oleh produk "Teh"', { id: 'Kopi', barcode: '111' }],
  ['Barcode "999" sudah dipakai satuan krat produk "Teh"', { barcode: '999' }],
  ['Jenis produk (barang / paket) tidak bisa diubah dari HP', { id: 'Parsel' }],
  ['Produk ini bukan barang berstok', { id: 'Antar' }],
  ['Harga modal "Gula" mengikuti rata-rata stok', { id: 'Teh', barcode: '999', costPrice: 1 }],
  ['Stok awal hanya bisa diisi untuk barang yang belum', { id: 'Teh', openingStockMilli: 1000 }],
])('refused: %s', async (message, { id, ...changes }) => {
  const { context } = await aGroup()
  const ids = fillCatalog(context)
  // Names such as "Teh" become real ids, while "x" is not in the map and goes through as an
  // unknown id. toThrow looks for a part of the message, so the table may hold shortened texts.
  expect(() => saveProduct(context, aProduct('Gula', { id: id && (ids[id] ?? id), ...changes }))).toThrow(
    message,
  )
})

test('units and categories exist once, whatever their capitals', async () => {
  const group = await aGroup()
  const { context } = group
  // Answers a function, so that expect can make the call itself and catch the error.
  const unit = (code: string) => () => createUnit(context, { code, name: 'Karung', fractional: false })
  unit(' KRG ')()
  expect(unit('krg')).toThrow('Kode satuan sudah dipakai')
  expect(unit('x'.repeat(11))).toThrow('Kode satuan maksimal 10 karakter')
  createCategory(context, 'Camilan')
  expect(() => createCategory(context, 'camilan')).toThrow('Nama kategori sudah dipakai')
  expect(() => createCategory(context, ' ')).toThrow('Nama kategori wajib diisi')
  expect(() => saveProduct(group.as('CASHIER'), aProduct('Teh'))).toThrow('tidak memiliki akses')
})
