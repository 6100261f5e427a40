export type ClosingStatus = 'DRAF' | 'DIPERIKSA' | 'TERBIT'

export const closingWords = {
  difference: 'Selisih kas',
  unchecked: 'Belum diperiksa Ketua',
  imported: 'Diimpor dari catatan lama',
  locked: 'Laporan ini sudah terbit dan terkunci. Koreksi masuk ke laporan bulan berikutnya.',
  otherDevice: 'Laporan diterbitkan di HP lain. Isi di bawah adalah laporan yang terbit.',
} as const
