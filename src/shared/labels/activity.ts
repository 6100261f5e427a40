/*
 * What the activity log says. Whoever logs something new gives it a word here: officers can't read codes.
 */

const actions = {
  LOGIN: 'Masuk',
  LOGOUT: 'Keluar',
  LOCK: 'Kunci layar',
  UNLOCK: 'Buka kunci',
  CREATE: 'Tambah',
  UPDATE: 'Ubah',
  UPDATE_RESET_PIN: 'Ubah & ganti PIN',
  DELETE: 'Hapus',
  CANCEL: 'Batal',
  VOID: 'Void',
  REFUND: 'Retur',
  APPROVE: 'Setujui',
  REJECT: 'Tolak',
  ACTIVATE: 'Aktifkan',
  DEACTIVATE: 'Nonaktifkan',
  OPEN: 'Buka shift',
  CLOSE: 'Tutup shift',
  ADJUST: 'Koreksi',
  PRICE_CHANGE: 'Ubah harga',
  CHANGE_PIN: 'Ganti PIN sendiri',
  TOPUP: 'Top up saldo',
  PAY: 'Bayar',
  ARCHIVE: 'Arsipkan',
  RESTORE: 'Pulihkan',
  MANAGE_OUTLET: 'Kelola outlet',

  ACCEPT_TERMS: 'Setujui syarat & privasi',
  SETUP_INITIALIZE: 'Buat',
  MERGE_CUSTOMER_AUTO: 'Gabung otomatis',
  IMPORT: 'Impor',
  EXPORT_ALL_DATA: 'Ekspor semua data',

  CASH_IN: 'Uang masuk',
  CASH_OUT: 'Uang keluar',
  CASH_MODE_CHANGE: 'Ubah cara mencatat uang',
  SHIFT_OPEN_AUTO: 'Buka otomatis',
  SHIFT_CLOSE_AUTO: 'Tutup otomatis',
  TRANSFER: 'Pindah uang',

  BILL_SCHEDULE_CREATE: 'Tambah',
  BILL_TERMS: 'Ubah',
  BILL_PREPAY: 'Bayar di muka',
  BILL_ISSUE: 'Terbitkan',
  BILL_CHECKED: 'Sudah dicek',
  BILL_LINE_ADD: 'Tambah baris',
  BILL_LINE_REMOVE: 'Hapus baris',
  BILL_LATE_WAIVE: 'Kurangi denda',
  BILL_PAY: 'Terima pembayaran',
  BILL_PAY_VOID: 'Batalkan pembayaran',
  BILL_PAY_KEEP_TWICE: 'Biarkan dua pembayaran',

  VIVOV_SETUP: 'Atur',
  VIVOV_BILLING_SETTINGS: 'Ubah tagihan & pengingat',
  VIVOV_FEE_TEMPLATES: 'Tambah dari templat',
  VIVOV_FEES_APPLY: 'Terapkan tarif',
  VIVOV_MEMBER_END: 'Pindah / berhenti',
  VIVOV_MEMBER_REACTIVATE: 'Aktifkan lagi',
  VIVOV_CONTACT_CHANGE: 'Ganti kontak utama',
  VIVOV_COLLECTOR_BLOCKS: 'Ubah blok tugas',
  VIVOV_CASH_HANDOVER: 'Setor ke bendahara',
  VIVOV_OPENING: 'Isi saldo awal',
  VIVOV_CASH_IMPORT: 'Impor buku kas lama',
  VIVOV_INCOME: 'Uang masuk lain',
  VIVOV_EXPENSE: 'Catat',
  VIVOV_EXPENSE_APPROVE: 'Setujui',
  VIVOV_FUND_MOVE: 'Pindah dana',
} as const

/**
 * The second half of a title, after the action's word. Some codes share a word: `cash_accounts`
 * and `account_transactions` both read "Akun kas", `vivov_funds` and `vivov_fund_moves` both "Pos
 * dana". Tell records apart by code, not by the word shown.
 */
const entities = {
  users: 'Staf',
  roles: 'Peran',
  locations: 'Outlet',
  sales: 'Transaksi',
  refunds: 'Retur',
  shifts: 'Shift',
  service_orders: 'Order',
  customers: 'Pelanggan',
  items: 'Barang / layanan',
  item_variants: 'Harga',
  expenses: 'Pengeluaran',
  settings: 'Pengaturan',
  approval_requests: 'Persetujuan',
  customer_credits: 'Saldo pelanggan',
  laundry_packages: 'Paket',
  storefronts: 'Halaman toko',
  auth: 'Masuk / keluar',

  business_profile: 'Profil kelompok',
  system: 'Aplikasi',
  units: 'Satuan',
  categories: 'Kategori',
  receivables: 'Piutang',
  cash_accounts: 'Akun kas',
  account_transactions: 'Akun kas',
  cash_movements: 'Laci kas',
  bill_schedules: 'Tagihan rutin',
  bill_invoices: 'Tagihan',
  vivov: 'Kelompok',
  vivov_members: 'Rumah / anggota',
  vivov_member_contacts: 'Kontak',
  vivov_member_classes: 'Golongan',
  vivov_fee_catalog: 'Jenis vivov',
  vivov_cash_links: 'Buku kas',
  vivov_funds: 'Pos dana',
  vivov_fund_moves: 'Pos dana',
  vivov_officers: 'Pengurus',
} as const

/**
 * Code typed with this can't name an action that has no word above. `activityTitle` takes plain
 * text instead, since a logged code may be one that this list doesn't have.
 */
export type AuditAction = keyof typeof actions
/**
 * These codes are in lower case and the actions in capitals, so swapping the two in typed code
 * doesn't compile.
 */
export type AuditEntity = keyof typeof entities

/** "Ubah · Staf". What a newer version of the program logged on another phone shows as its code. */
export const activityTitle = (action: string, entity: string): string =>
  `${wordIn(actions, action)} · ${wordIn(entities, entity)}`

/**
 * `Object.hasOwn` keeps inherited names out: a plain lookup of 'constructor' would find a function
 * instead of a text. A code without a word comes back unchanged, so 'FOO' on 'users' gives "FOO ·
 * Staf". The constant stands below `activityTitle`, which works because the name is looked up only
 * when that function is called; a call while the module is still loading, above this line, would
 * throw.
 */
const wordIn = (words: Readonly<Record<string, string>>, code: string): string =>
  Object.hasOwn(words, code) ? words[code] : code
