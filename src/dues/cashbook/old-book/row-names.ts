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

const commonWords = [
  ...'jumlah jml total uang kas semua seluruh seluruhnya keseluruhan'.split(' '),
  ...'akhir lalu kemarin sebelumnya ini per sampai sd s d dengan sekarang tgl tanggal bulan bln tahun hal halaman'.split(
    ' ',
  ),
  ...writtenMonths,
]
const balanceWords = new Set([...commonWords, ...'sisa bank tunai rekening rt rw'.split(' ')])
const sumWords = new Set([
  ...commonWords,
  ...'sub grand pemasukan penerimaan pengeluaran masuk keluar debet debit kredit dan dipindahkan'.split(' '),
])

const hasOnly = (words: ReadonlySet<string>, name: string): boolean =>
  name
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .every(word => /^\d*$/.test(word) || words.has(word))

/** "Sisa kas panitia" may be money that came in. */
export const saysOnlyBalance = (name: string): boolean =>
  /^((jumlah|total) )?saldo|^pindahan/i.test(name) || hasOnly(balanceWords, name)

/** "Total iuran" may be money that came in. */
export const saysOnlySum = (name: string): boolean => name !== '' && hasOnly(sumWords, name)
