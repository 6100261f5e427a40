import type { ImportColumn } from '../../documents/imports/importer'

// biome-ignore format: a table
export const productImportColumns: readonly ImportColumn[] = [
  {
    key: 'nama', label: 'Nama produk', required: true,
    aliases: ['name', 'nama_produk', 'produk', 'nama_barang', 'barang', 'item', 'nama_layanan', 'layanan',
      'nama_menu', 'menu', 'jasa'],
    extendedAliases: ['item_name', 'product_name', 'nama_item', 'nama_produk_jasa', 'items', 'product', 'products',
      'nama_artikel'],
    hint: 'Teks, maks. 120 huruf', example: 'Teh botol 350 ml', note: 'Nama yang sama = data itu diperbarui',
  },
  {
    key: 'kategori',
    aliases: ['category', 'kategori_produk', 'grup_produk'],
    extendedAliases: ['category_name', 'nama_kategori', 'kategori_item', 'item_category', 'product_category',
      'kelompok_barang', 'golongan_barang'],
    hint: 'Teks, maks. 60 huruf', example: 'Minuman',
    note: 'Kategori yang belum ada dibuat otomatis. Kosong = tanpa kategori / tidak diubah',
  },
  {
    key: 'satuan',
    aliases: ['unit', 'uom'],
    extendedAliases: ['unit_name', 'nama_satuan', 'satuan_dasar', 'base_unit', 'uom_name', 'unit_of_measure'],
    hint: 'kg / pcs / pak / box / botol / liter …', example: 'botol',
    note: 'kilo = kg, buah = pcs. Satuan yang belum ada dibuat otomatis',
  },
  {
    key: 'harga_jual', required: true,
    aliases: ['sell_price', 'harga', 'price', 'harga_satuan'],
    extendedAliases: ['selling_price', 'sale_price', 'base_price', 'harga_jual_satuan', 'retail_price', 'unit_price',
      'harga_eceran', 'harga_ecer', 'price_per_item'],
    hint: 'Angka tanpa Rp, boleh 15.000', example: '5000',
  },
  {
    key: 'harga_modal',
    needs: {
      permission: 'purchasing.view',
      warning: 'Kolom harga modal diabaikan (butuh akses "Lihat harga modal")',
    },
    aliases: ['cost_price', 'hpp', 'modal', 'harga_beli'],
    extendedAliases: ['cost', 'capital_price', 'purchase_price', 'buying_price', 'harga_pokok', 'harga_dasar', 'cogs',
      'average_cost', 'harga_beli_satuan'],
    hint: 'Angka tanpa Rp, boleh 12.000', example: '3500',
    note: 'Kosong = 0 / tidak diubah. Barang yang sudah punya riwayat stok memakai rata-rata stok',
  },
  {
    key: 'sku', label: 'SKU', keepAsText: true,
    aliases: ['kode', 'kode_barang', 'kode_produk', 'plu'],
    extendedAliases: ['sku_code', 'kode_sku', 'item_code', 'product_code', 'kode_item', 'kode_artikel', 'item_sku'],
    hint: 'Teks, maks. 40 huruf', example: 'TB350', note: 'Harus unik. SKU yang sudah ada = produk itu diperbarui',
  },
  {
    key: 'barcode', keepAsText: true,
    aliases: ['kode_batang', 'ean', 'upc'],
    extendedAliases: ['barcode_number', 'no_barcode', 'nomor_barcode', 'kode_barcode', 'gtin'],
    hint: 'Teks, maks. 40 huruf', example: '8991234567891', note: 'Harus unik',
  },
  {
    key: 'stok_awal',
    aliases: ['stock', 'stok', 'qty', 'jumlah_stok'],
    extendedAliases: ['in_stock', 'stock_qty', 'quantity', 'current_stock', 'stok_tersedia', 'sisa_stok',
      'stock_on_hand', 'on_hand', 'stok_akhir', 'available_stock', 'jumlah'],
    hint: 'Angka (koma untuk kg: 2,5)', example: '24',
    note: 'Hanya untuk barang baru / belum punya riwayat stok; masuk sebagai "Stok awal" di cabang HP ini',
  },
  {
    key: 'stok_minimum',
    aliases: ['min_stock', 'stok_min', 'minimum_stok'],
    extendedAliases: ['minimum_stock', 'stock_alert', 'low_stock_alert', 'reorder_point', 'stok_minimal', 'batas_stok'],
    hint: 'Angka', example: '5', note: 'Batas peringatan stok menipis',
  },
]
