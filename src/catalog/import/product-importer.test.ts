/*
 * Tests the product import at three depths: a CSV file through the open and save services, tables
 * applied directly, and single rows that are only planned. Each test, and each case of the table,
 * starts with a group of its own. Messages are compared word for word, so rewording a rule's text
 * means changing the expectation here too.
 */
import { expect, test } from 'vitest'
import { type AppDatabase, execute, queryAll } from '../../core/database'
import { applyImport, planImport } from '../../documents/imports/run'
import { aCsvFile, aTable } from '../../testing/files'
import { aGroup } from '../../testing/group'
import { fillCatalog } from '../testing'
import { productImporter } from './product-importer'

/**
 * Gives one array per variant, in the order of the selected columns: name, price, stock in
 * thousandths, unit code, category. The left joins keep goods that lack stock, unit or category
 * and show null there. Ordering by the item's rowid keeps an updated product in its place.
 */
const goods = (db: AppDatabase) =>
  queryAll(
    db,
    `SELECT i.name, v.sell_price, s.on_hand_milli, u.code, c.name AS category FROM items i
     JOIN item_variants v ON v.item_id = i.id LEFT JOIN stock_levels s ON s.variant_id = v.id
     LEFT JOIN units u ON u.id = i.unit_id LEFT JOIN categories c ON c.id = i.category_id
     WHERE item_type = 'STOCKED_GOOD' ORDER BY i.rowid`,
  ).map(row => Object.values(row))

test('a stock list becomes products, and the same file again changes nothing', async () => {
  const { db, ask } = await aGroup()
  // The titles are aliases of the import columns, so no mapping by hand is needed. The cells also
  // try the local number format: 5.000 is five thousand, and 2,5 is two and a half.
  const file = aCsvFile(
    'Stok warung',
    'Nama barang;Harga;Stok;Satuan',
    'Teh botol;5.000;24;botol',
    'Gula;15.500;2,5;kilo',
  )
  const { mapping, needsMapping } = await ask('imports', 'open', file, 'products')
  expect(needsMapping).toBe(false)
  const save = () => ask('imports', 'save', file, { purpose: 'products', mapping }, false)
  expect(await save()).toEqual({ total: 2, created: 2, updated: 0, unchanged: 0, openingBalances: 0 })
  // The first save has given both goods a stock history, so the stock cells are now ignored and
  // the other cells equal what is stored.
  expect(await save()).toMatchObject({ created: 0, updated: 0, unchanged: 2 })
  // Stock of 24_000 and not 48_000 shows that the second save added nothing.
  expect(goods(db)).toEqual([
    ['Teh botol', 5000, 24_000, 'botol', null],
    ['Gula', 15_500, 2500, 'kg', null],
  ])
})

test('rows share the category and the unit that the first of them makes, and an empty cell clears nothing', async () => {
  const { db, context } = await aGroup()
  // With no units left, the import has to make the unit itself. "Kilo" and "kg" both come to the
  // code kg, so the second row must reuse what the first one made.
  execute(db, 'DELETE FROM units')
  const titles = 'nama;harga;kategori;satuan'
  applyImport(context, productImporter, aTable(titles, 'Gula;1;Sembako;Kilo', 'Beras;2;sembako;kg'))
  // Finds "Gula" by its name in lower case and changes only the spelling of that name; the price,
  // category and unit must survive their empty cells.
  applyImport(context, productImporter, aTable(titles, 'GULA;;;'))
  expect(goods(db)).toEqual([
    ['GULA', 1, null, 'kg', 'Sembako'],
    ['Beras', 2, null, 'kg', 'Sembako'],
  ])
  // The single unit bears the name as the first row wrote it.
  expect(queryAll(db, 'SELECT name FROM units')).toEqual([{ name: 'Kilo' }])
})

// The last row is judged.
// biome-ignore format: a table
test.each<[string[], string, ...string[]]>([
  [['Teh manis;T1'], 'update', 'diubah: nama'],
  [['Kopi;;;;2500;10'], 'update', 'diubah: harga modal, stok awal'],
  [['Teh;;111;;2500;10'], 'unchanged', 'stok awal diabaikan (barang sudah punya riwayat stok; ubah lewat Stok opname)',
    'harga modal diabaikan (mengikuti rata-rata stok Rp3.000)'],
  [['Antar;;;1;;2,5;mililiter'], 'create', 'satuan baru "ml" dibuat', 'stok awal 2,5 masuk sebagai "Stok awal"'],
  [[';X'], 'wrong', 'nama wajib diisi'],
  [['Gula'], 'wrong', 'harga jual wajib diisi untuk barang baru'],
  [['Gula;;;1;;2,5;krat'], 'wrong', 'stok awal harus bilangan bulat: "2,5" (satuan krat tidak boleh desimal)'],
  [['Gula;;;1;;;karung besar'], 'wrong',
    'satuan "karung besar" belum ada dan kodenya terlalu panjang (maks. 10 huruf) — pakai singkatan, mis. "pcs"'],
  [['Gula;;999;1'], 'wrong', 'barcode "999" sudah dipakai satuan krat produk "Teh"'],
  [['Gula;T1;222'], 'wrong', 'SKU "T1" milik "Teh" tetapi barcode "222" milik "Kopi"'],
  [['Gula;G1;222'], 'wrong', 'barcode "222" sudah dipakai produk "Kopi" (SKU K1) — samakan SKU atau ganti barcode'],
  [['Gula;SYS-X'], 'wrong', 'SKU "SYS-X" sudah dipakai item sistem'],
  [['Gula;P1'], 'wrong', 'SKU "P1" milik paket barang "Parsel" — paket barang diubah lewat menu Produk'],
  [['Gula;A1'], 'wrong', 'SKU "A1" sudah dipakai jasa / menu "Antar"'],
  [['Gula;KS'], 'wrong', 'SKU "KS" milik produk bervarian "Kaos" — ubah lewat menu Produk'],
  [['Parsel'], 'wrong', '"Parsel" adalah paket barang — paket barang diubah lewat menu Produk'],
  [['Kaos'], 'wrong', '"Kaos" punya beberapa varian — ubah lewat menu Produk'],
  [['ROTI'], 'wrong', 'ada 2 barang bernama "ROTI" — isi SKU agar tidak tertukar'],
  [['teh;T2'], 'wrong', 'nama sama dengan produk "Teh" yang SKU-nya T1 — samakan SKU atau ganti nama'],
  [['Gula;T1;222', 'Garam;T1'], 'wrong', 'SKU "T1" sama dengan baris 2'],
  [['Gula;;;1', 'gula;;;1'], 'wrong', 'nama barang "gula" sama dengan baris 2'],
  [['Teh manis;T1', 'Teh'], 'wrong', 'produk yang sama dengan baris 2'],
])('the rows %j: %s', async (lines, ...expected) => {
  // Each case gets a freshly filled catalog, so no case sees another's products. The titles are
  // row 1, which is why a clash with the first line is reported as "baris 2".
  const { context } = await aGroup()
  fillCatalog(context)
  const table = aTable('nama;sku;barcode;harga;modal;stok;satuan', ...lines)
  // Earlier lines only prepare the ground, for instance by claiming an SKU that the last line then
  // repeats.
  const { action, errors, warnings } = planImport(context, productImporter, table).rows.at(-1)!
  // Errors hide the action and the warnings. The whole list is compared, so a message too many
  // fails a case just as a missing one does.
  expect(errors.length > 0 ? ['wrong', ...errors] : [action, ...warnings]).toEqual(expected)
})

test('a refusal of the catalog names its row and takes back those before it', async () => {
  const { db, context } = await aGroup()
  const titles = 'nama;harga;satuan;stok_minimum'
  applyImport(context, productImporter, aTable(titles, 'Gula;1;kg;1,5'))
  // Planning lets row 3 pass, because the minimum of 1,5 is stored with the product and isn't in
  // the row. The refusal comes only on saving, when that minimum meets the unit pcs, which takes
  // whole numbers. By then row 2 has been applied.
  expect(() => applyImport(context, productImporter, aTable(titles, 'Teh;1', 'Gula;;pcs'))).toThrow(
    'Baris 3: Stok minimum harus bilangan bulat untuk satuan ini. Tidak ada yang disimpan',
  )
  // "Teh" from row 2 is gone again, and "Gula" still has its old unit.
  expect(goods(db)).toEqual([['Gula', 1, null, 'kg', null]])
})
