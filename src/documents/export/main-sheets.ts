/** `qty` is stored in thousandths, `bool` as 1 or 0. */
type ExportColumnKind = 'qty' | 'bool'

/**
 * The expression is pasted into the SELECT as it stands, so it may be any SQL that uses the
 * aliases of the sheet's own FROM, such as a sum or a subquery. The kind changes only how the
 * value is written: 2500 as 'qty' becomes 2.5, and 1 as 'bool' becomes "ya". Without a kind the
 * value goes out as stored.
 */
export type ExportColumn = readonly [title: string, expression: string, kind?: ExportColumnKind]

/** A spreadsheet that people can read: names in place of ids. */
export interface ExportSheetDef {
  /**
   * The name in the archive, extension included, at the top level next to the readme. The readme
   * pads it to 24 characters to line up its list; the longest one here, penjualan_item.xlsx, has
   * 19.
   */
  readonly fileName: string
  /**
   * The tab's name in the workbook, and the description of the file in the readme. Excel takes at
   * most 31 characters here and none of : \ / ? * [ ].
   */
  readonly sheetName: string
  /**
   * Their order is the order of the cells. The export aliases each expression by its position, so
   * two columns may both select something called name.
   */
  readonly columns: readonly ExportColumn[]
  /** The query from its FROM on. */
  readonly from: string
}

/**
 * Shared by the product and stock sheets, which rely on the aliases v and i. The inner join drops
 * a variant whose item row doesn't exist.
 */
const variantsWithItems = 'item_variants v JOIN items i ON i.id = v.item_id'
/**
 * Both marks are tested, because a variant of a deleted item may carry no mark of its own.
 * Archived products are not deleted: they stay on both sheets, and the product sheet says so in
 * its last column.
 */
const liveVariant = 'v.deleted_at IS NULL AND i.deleted_at IS NULL'

/**
 * Adds the points of customers merged into this one, since the sheet leaves those customers out
 * and their points would be missing. With 120 points of its own and 30 from a merged customer, the
 * row shows 150. Without ledger entries the sum is null, which coalesce turns into 0. It needs the
 * outer query to call the customers table c.
 */
const familyPoints = `(SELECT coalesce(sum(points), 0) FROM loyalty_ledger
  WHERE customer_id IN (SELECT c.id UNION ALL SELECT m.id FROM customers m WHERE m.merged_into = c.id))`

// biome-ignore format: a table
export const mainSheets: readonly ExportSheetDef[] = [
  {
    fileName: 'pelanggan.xlsx', sheetName: 'Pelanggan',
    columns: [
      ['Kode', 'code'], ['Nama', 'name'], ['Telepon', 'phone'], ['Email', 'email'], ['Alamat', 'address'],
      ['Catatan', 'notes'], ['Grup harga', 'customer_group'], ['Limit kredit', 'credit_limit'],
      ['Poin', familyPoints], ['Tingkat member', 'tier'], ['No. member', 'member_no'],
      ['Tanggal lahir', 'birth_date'], ['Dibuat', 'created_at'],
    ],
    from: 'customers c WHERE deleted_at IS NULL AND merged_into IS NULL ORDER BY name',
  },
  {
    fileName: 'produk.xlsx', sheetName: 'Produk & layanan',
    columns: [
      ['Nama', 'i.name'], ['Varian', 'v.name'], ['SKU', 'v.sku'], ['Barcode', 'v.barcode'], ['Kategori', 'c.name'],
      ['Satuan', 'u.code'], ['Jenis', 'i.item_type'], ['Harga jual', 'v.sell_price'], ['HPP', 'v.cost_price'],
      ['Diarsipkan', 'i.archived = 1 OR v.archived = 1', 'bool'],
    ],
    from: `${variantsWithItems} LEFT JOIN categories c ON c.id = i.category_id LEFT JOIN units u ON u.id = i.unit_id
      WHERE ${liveVariant} ORDER BY i.name, v.name`,
  },
  {
    fileName: 'stok.xlsx', sheetName: 'Stok per cabang',
    columns: [
      ['Produk', 'i.name'], ['Varian', 'v.name'], ['SKU', 'v.sku'], ['Cabang', 'l.name'],
      ['Stok', 's.on_hand_milli', 'qty'], ['HPP rata-rata', 's.avg_cost'], ['Diperbarui', 's.updated_at'],
    ],
    from: `${variantsWithItems} JOIN stock_levels s ON s.variant_id = v.id LEFT JOIN locations l ON l.id = s.location_id
      WHERE ${liveVariant} ORDER BY i.name, v.name, l.name`,
  },
  {
    fileName: 'penjualan.xlsx', sheetName: 'Penjualan (per nota)',
    columns: [
      ['No. nota', 's.number'], ['Waktu', 's.at'], ['Cabang', 'l.name'], ['Kasir', 'u.name'], ['Pelanggan', 'c.name'],
      ['Status', 's.status'], ['Status bayar', 's.payment_status'], ['Subtotal', 's.subtotal'],
      ['Diskon', 's.discount_total'], ['Pajak', 's.tax_total'], ['Total', 's.grand_total'],
      ['Dibayar', 's.paid_total'], ['Sisa tagihan', 's.due_amount'], ['Direfund', 's.refunded_total'],
      ['Catatan', 's.note'], ['Alasan void', 's.void_reason'],
    ],
    from: `sales s LEFT JOIN locations l ON l.id = s.location_id LEFT JOIN users u ON u.id = s.user_id
      LEFT JOIN customers c ON c.id = s.customer_id ORDER BY s.at, s.number`,
  },
  {
    fileName: 'penjualan_item.xlsx', sheetName: 'Penjualan (per barang)',
    columns: [
      ['No. nota', 's.number'], ['Waktu', 's.at'], ['Status nota', 's.status'], ['Barang / layanan', 'i.name_snapshot'],
      ['SKU', 'i.sku'], ['Qty', 'i.qty_milli', 'qty'], ['Harga satuan', 'i.unit_price'],
      ['Diskon', 'i.line_discount + i.cart_discount_share'], ['Total', 'i.total'],
      ['Qty direfund', 'i.refunded_qty_milli', 'qty'], ['Catatan', 'i.note'],
    ],
    from: 'sale_items i JOIN sales s ON s.id = i.sale_id ORDER BY s.at, s.number, i.rowid',
  },
  {
    fileName: 'pembayaran.xlsx', sheetName: 'Pembayaran penjualan',
    columns: [
      ['No. nota', 's.number'], ['Waktu', 'p.at'], ['Metode', 'p.method'], ['Jumlah', 'p.amount'],
      ['Referensi', 'p.reference'], ['Verifikasi', 'p.verification_status'],
    ],
    from: 'payments p LEFT JOIN sales s ON s.id = p.sale_id ORDER BY p.at',
  },
  {
    fileName: 'pengeluaran.xlsx', sheetName: 'Pengeluaran',
    columns: [
      ['No.', 'e.number'], ['Waktu', 'e.at'], ['Kategori', 'e.category'], ['Jumlah', 'e.amount'],
      ['Dibayar dari', 'a.name'], ['Penerima', 'e.payee'], ['Catatan', 'e.note'], ['Cabang', 'l.name'],
      ['Prive pemilik', 'e.prive', 'bool'], ['Dibatalkan', 'e.voided_at'],
    ],
    from: `expenses e LEFT JOIN cash_accounts a ON a.id = e.account_id LEFT JOIN locations l ON l.id = e.location_id
      ORDER BY e.at, e.number`,
  },
  {
    fileName: 'piutang.xlsx', sheetName: 'Piutang pelanggan',
    columns: [
      ['No.', 'r.number'], ['Pelanggan', 'c.name'], ['No. nota', 's.number'], ['Tanggal', 'r.at'],
      ['Jatuh tempo', 'r.due_date'], ['Jumlah', 'r.amount'], ['Dibayar', 'r.paid_amount'],
      ['Sisa', 'r.amount - r.paid_amount'], ['Status', 'r.status'], ['Catatan', 'r.note'],
    ],
    from: `receivables r LEFT JOIN customers c ON c.id = r.customer_id LEFT JOIN sales s ON s.id = r.sale_id
      ORDER BY r.at, r.number`,
  },
]
