import { writtenMonths } from '../../../shared/dates'

/** What a row calls itself; only the other rows tell whether it is right. */
export type RowKind = 'entry' | 'balance' | 'sum'

export const isOpeningName = (name: string): boolean => /^saldo awal\b/i.test(name)

const balanceName = new RegExp(
  `^((jumlah |total )?saldo|pindahan|(uang )?kas (awal|(bulan )?lalu|sebelumnya)|sisa (uang )?(kas|saldo|bulan|${writtenMonths.join('|')}))\\b`,
  'i',
)
const sumName = /^((sub|grand)[ -]?)?(total|jumlah|jml)\b/i

export function rowKindOf(name: string): RowKind {
  if (balanceName.test(name)) return 'balance'
  return sumName.test(name) ? 'sum' : 'entry'
}

const usualWords = new Set([
  ...'jumlah jml total sub grand saldo sisa uang kas bank tunai rekening rt rw'.split(' '),
  ...'awal akhir lalu kemarin sebelumnya ini per sampai s d sd dengan sekarang dan'.split(' '),
  ...'tgl tanggal minggu pekan bulan bln tahun hal halaman dipindahkan'.split(' '),
  ...'masuk keluar pemasukan pengeluaran penerimaan debet debit kredit'.split(' '),
  ...'semua seluruh seluruhnya keseluruhan'.split(' '),
  ...writtenMonths,
])

/** A balance or a sum and nothing else: "Sisa kas panitia" and "Total iuran" may be money that came in. */
export const isUsualName = (name: string): boolean =>
  name !== '' &&
  (/^((jumlah|total) )?saldo|^pindahan/i.test(name) ||
    name
      .toLowerCase()
      .split(/[^a-z0-9]+/)
      .every(word => /^\d*$/.test(word) || usualWords.has(word)))
