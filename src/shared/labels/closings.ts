export const closingKinds = [
  { code: 'BULAN', label: 'Bulanan' },
  { code: 'PEKAN', label: 'Pekanan' },
  { code: 'TAHUN', label: 'Tahunan' },
] as const

export const closingStatuses = [
  { code: 'DRAF', label: 'Draf' },
  { code: 'DIPERIKSA', label: 'Diperiksa Ketua' },
  { code: 'TERBIT', label: 'Terbit' },
] as const

export type ClosingStatus = (typeof closingStatuses)[number]['code']

export const closingWords = {
  difference: 'Selisih kas',
  unchecked: 'Belum diperiksa Ketua',
  imported: 'Diimpor dari catatan lama',
  locked: 'Laporan ini sudah terbit dan terkunci. Koreksi masuk ke laporan bulan berikutnya.',
  otherDevice: 'Laporan diterbitkan di HP lain. Isi di bawah adalah laporan yang terbit.',
} as const
