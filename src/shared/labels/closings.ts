/**
 * Names the states of a closing and holds the sentences shown while it is checked, published or
 * recalled. The texts are keyed by situation, not by status code, so the caller has to choose the
 * one that fits.
 */
export type ClosingStatus = 'DRAF' | 'DIPERIKSA' | 'TERBIT'

export const closingWords = {
  difference: 'Selisih kas',
  unchecked: 'Belum diperiksa Ketua',
  imported: 'Diimpor dari catatan lama',
  locked: 'Laporan ini sudah terbit dan terkunci. Koreksi masuk ke laporan bulan berikutnya.',
  withChair: 'Laporan sedang diperiksa Ketua. Minta Ketua mengembalikan dulu bila perlu diubah.',
  sent: 'Menunggu diperiksa Ketua',
  checked: 'Sudah diperiksa Ketua, siap terbit',
  fixWanted: 'Ketua minta perbaiki',
  isRecalled: 'Laporan ditarik kembali. Hitung kas dan terbitkan lagi.',
  recalled:
    'Laporan ini ditarik kembali, karena HP lain lebih dulu mencatat uang awal, laporan lain, atau uang yang sama. Hitung kas lagi, lalu terbitkan dan bagikan lagi.',
} as const
