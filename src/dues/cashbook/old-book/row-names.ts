import { writtenMonths } from '../../../shared/date-words'

/** What a row calls itself; only the other rows tell whether it is right. */
export type RowKind = 'entry' | 'balance' | 'sum'

export const isOpeningName = (name: string): boolean => /^saldo awal\b/i.test(name)

const balanceName = new RegExp(
  `^((jumlah |total )?saldo|pindahan|(uang )?kas (awal|(bulan )?lalu|sebelumnya)|sisa (uang )?(kas|saldo|bulan|${writtenMonths.join('|')}))\\b`,
  'i',
)
/** Of a balance and nothing else: "Sisa kas panitia" may be money that came in. */
const balanceWords = new Set([
  ...'jumlah total saldo sisa uang kas bank tunai rekening rt rw akhir lalu kemarin sebelumnya'.split(' '),
  ...'pindahan per hal halaman tgl tanggal bulan bln tahun'.split(' '),
  ...writtenMonths,
])
export const saysOnlyBalance = (name: string): boolean =>
  isOpeningName(name) ||
  name
    .toLowerCase()
    .split(/[^a-z0-9]+/)
    .every(word => /^\d*$/.test(word) || balanceWords.has(word))

const sumName = /^((sub|grand)[ -]?)?(total|jumlah|jml)\b/i
export const saysOnlySum = (name: string): boolean => /^((sub|grand)[ -]?)?(total|jumlah|jml)\W*$/i.test(name)

export function rowKindOf(name: string): RowKind {
  if (balanceName.test(name)) return 'balance'
  return sumName.test(name) ? 'sum' : 'entry'
}
