import { labelOf } from './label-of'

export const expenseCategories = [
  { code: 'GAJI_SATPAM', label: 'Gaji satpam' },
  { code: 'PETUGAS_SAMPAH', label: 'Petugas sampah' },
  { code: 'LISTRIK', label: 'Listrik pos ronda' },
  { code: 'PERBAIKAN', label: 'Perbaikan' },
  { code: 'KONSUMSI', label: 'Konsumsi rapat' },
  { code: 'SANTUNAN', label: 'Santunan' },
  { code: 'SERAH_ARISAN', label: 'Serah dana arisan' },
  { code: 'LAIN', label: 'Lain-lain' },
] as const

export type ExpenseCategory = (typeof expenseCategories)[number]['code']

/** Expenses are stored with it. */
export const expenseCategoryLabel = (code: ExpenseCategory): string => labelOf(expenseCategories, code)

export const incomeKinds = [
  { code: 'SUMBANGAN', label: 'Sumbangan' },
  { code: 'SEWA_ALAT', label: 'Sewa tenda dan kursi' },
  { code: 'BAZAR', label: 'Hasil bazar' },
  { code: 'BUNGA_BANK', label: 'Bunga bank' },
  { code: 'LAIN', label: 'Lain-lain' },
] as const

export type IncomeKind = (typeof incomeKinds)[number]['code']

export const fundKinds = [
  { code: 'UMUM', label: 'Kas umum' },
  { code: 'TERIKAT', label: 'Dana dengan tujuan tertentu' },
  { code: 'ARISAN', label: 'Dana arisan' },
] as const

export type FundKind = (typeof fundKinds)[number]['code']

/** Donation boxes. */
export const boxes = [
  { code: 'JUMAT', label: 'Kotak Jumat' },
  { code: 'KELILING', label: 'Kotak keliling' },
  { code: 'HARIAN', label: 'Kotak harian' },
  { code: 'KENCLENG', label: 'Kencleng' },
  { code: 'IBADAH_MINGGU', label: 'Kotak ibadah Minggu' },
] as const

export type BoxCode = (typeof boxes)[number]['code']

/** The notes and coins that a box is counted by. */
export const denominations = [100_000, 50_000, 20_000, 10_000, 5000, 2000, 1000, 500, 200, 100]

export const boxLabel = (code: string): string => labelOf(boxes, code)

/** Of counting boxes and closing books. */
export const m5Texts = {
  boxTwoPeople: 'Kotak amal dihitung dua orang: penghitung dan saksi.',
  boxLocked:
    'Hitungan kotak amal tidak bisa diubah sesudah disimpan. Bila salah, catat koreksi dengan alasan.',
  beginningTakenBackShort: 'Uang awal dari HP ini tidak dipakai. Ketuk untuk melihat.',
  beginningTakenBack:
    'Uang awal yang dicatat di HP ini tidak dipakai, karena HP lain lebih dulu mencatat uang awal atau laporan. Cocokkan saldo kas dengan uang yang ada. Bila berbeda, isi saldo nyata saat tutup buku berikutnya.',
  closeOtherDevice: 'Laporan diterbitkan di HP lain. Isi di bawah adalah laporan yang terbit.',
} as const

/** For whoever cancels the money of a box anywhere else. */
export const boxMoneyRefusal = 'Uang ini dari hitungan kotak amal. Bila salah, pakai Koreksi di Kotak amal.'

/** Beside income and gifts, for whoever finds the sales on the home. */
export const wrongIncomeNote =
  'Salah catat? Cari catatannya di "Transaksi" di Beranda, lalu batalkan atau retur.'

/** Shown for a collector to whom no blocks were given. */
export const noBlocksNote = 'Belum dibatasi: Penagih melihat semua blok.'
