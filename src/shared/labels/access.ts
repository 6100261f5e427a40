/** What a role of the group is built on; the group may rename its roles, never these codes. */
export type SystemRole =
  'OWNER' | 'ADMIN' | 'SUPERVISOR' | 'MANAGER' | 'CASHIER' | 'GUDANG' | 'PELAYAN' | 'PETUGAS'

/** Every right there is, in the order in which the role editor lists them. */
export const permissions = {
  'settings.manage': 'Kelola pengaturan usaha',
  'users.manage': 'Kelola pengguna & role',
  'audit.view': 'Lihat audit log',
  'catalog.view': 'Lihat produk',
  'catalog.manage': 'Kelola produk & harga',
  'inventory.view': 'Lihat stok',
  'inventory.adjust': 'Koreksi stok & stock opname',
  'sales.checkout': 'Melakukan transaksi kasir',
  'sales.discount': 'Memberi diskon manual',
  'sales.discount.unlimited': 'Diskon tanpa batas',
  'sales.view': 'Lihat riwayat transaksi',
  'sales.void': 'Void / refund transaksi',
  'shift.manage': 'Buka/tutup shift & kas',
  'reports.view': 'Lihat laporan',
  'customers.view': 'Lihat pelanggan',
  'customers.manage': 'Kelola pelanggan',
  'customers.contact': 'Lihat kontak pelanggan (no. HP & alamat)',
  'customers.sensitive': 'Lihat catatan kesehatan, foto & ekspor data pelanggan',
  'purchasing.view': 'Lihat pembelian & supplier',
  'purchasing.manage': 'Kelola pembelian & supplier',
  'finance.view': 'Lihat keuangan',
  'finance.manage': 'Kelola kas, pengeluaran, piutang & utang',
  'backup.manage': 'Backup & restore',
  'fnb.operate': 'F&B: buka meja, catat & kirim pesanan',
  'fnb.manage': 'F&B: kelola meja & modifier',
  'fnb.serve': 'F&B: mode pelayan (catat pesanan, kirim ke dapur, tandai disajikan, minta tagihan)',
  'kitchen.view': 'Layar dapur / bar',
  'services.operate': 'Order layanan (laundry/bengkel): terima & update',
  'services.manage': 'Order layanan: batalkan & atur',
  'appointments.manage': 'Janji temu (salon)',
  'commissions.manage': 'Komisi staf: aturan & pembayaran',
  'production.manage': 'Produksi, lot/serial & waste',
  'crm.manage': 'Loyalitas, pengingat, kampanye & pengiriman',
  'sync.manage': 'Sinkronisasi perangkat',
  'accounting.view': 'Lihat akuntansi (jurnal, buku besar, laporan keuangan)',
  'accounting.manage': 'Kelola akuntansi (COA, jurnal manual, tutup buku)',
  'branches.manage': 'Kelola cabang & transfer stok',
  'integrations.manage': 'Kelola integrasi (pembayaran, WhatsApp, ekspor)',
  'payments.verify': 'Verifikasi pembayaran transfer/QRIS',
  'hr.manage': 'Karyawan: jadwal, absensi & penggajian',
  'targets.manage': 'Atur target penjualan',
  'giftcards.manage': 'Kelola gift card / voucher bernilai',
  'loyalty.void': 'Batalkan penukaran hadiah poin (poin & stok kembali)',
} as const

/**
 * Taken from the keys, so a right is added in `permissions` alone, and a misspelt code such as
 * 'sale.void' doesn't compile. Rewording a label leaves this type as it is; renaming a key changes
 * it. The type is gone at run time, so a code that arrives as plain text has to be looked up in
 * `allPermissions`.
 */
export type Permission = keyof typeof permissions

/**
 * `Object.keys` gives text keys in the order in which they are written, so the list runs from
 * 'settings.manage' to 'loyalty.void'. The cast is needed because TypeScript types the result as
 * `string[]`, and it holds because the literal has no other keys. The list is built once and
 * shared: copy it before sorting or changing it.
 */
export const allPermissions = Object.keys(permissions) as readonly Permission[]

/** Only an owner may change an owner's account. */
export const pinTexts = {
  onlyKey:
    'Tanpa PIN ini pembukuan tidak bisa dibuka. Hanya Pemilik kedua yang bisa memberi PIN baru: tambahkan di Akun masuk & PIN.',
  forgotten: 'Lupa PIN? Pemilik atau admin bisa menggantinya di Akun masuk & PIN.',
  forgottenByOwner: 'Lupa PIN? Pemilik lain bisa menggantinya di Akun masuk & PIN.',
}

/** The staff's tiers: the lower the number, the more senior. */
export const positions = [
  { code: 'OWNER', label: 'pemilik', tier: 0 },
  { code: 'ADMIN', label: 'admin', tier: 1 },
  { code: 'MANAGER', label: 'manajer', tier: 2 },
  { code: 'SUPERVISOR', label: 'supervisor', tier: 3 },
  { code: 'CASHIER', label: 'kasir', tier: 4 },
  { code: 'GUDANG', label: 'gudang', tier: 5 },
  { code: 'PELAYAN', label: 'pelayan', tier: 6 },
  { code: 'PETUGAS', label: 'petugas', tier: 6 },
  { code: 'COURIER', label: 'kurir', tier: 7 },
  { code: 'STAFF', label: 'staf', tier: 8 },
] as const

/**
 * `as const` on the list keeps each code as a literal; without it this would be plain `string`.
 * Every `SystemRole` is among these codes, but COURIER and STAFF are not system roles, so a
 * position can't stand in for a role. Tiers are not unique either: PELAYAN and PETUGAS both have
 * 6, so neither is senior to the other, and a tier doesn't lead back to one code.
 */
export type PositionCode = (typeof positions)[number]['code']
