export type ClosingStatus = 'DRAF' | 'DIPERIKSA' | 'TERBIT'

export const closingWords = {
  difference: 'Selisih kas',
  unchecked: 'Belum diperiksa Ketua',
  imported: 'Diimpor dari catatan lama',
  locked: 'Laporan ini sudah terbit dan terkunci. Koreksi masuk ke laporan bulan berikutnya.',
  withChair: 'Laporan sedang diperiksa Ketua. Minta Ketua mengembalikan dulu bila perlu diubah.',
  otherDevice: 'Laporan diterbitkan di HP lain. Isi di bawah adalah laporan yang terbit.',
} as const
