/*
 * Names what keeps a counted row of an old book from being saved. One check each looks at text,
 * amount, fund and date, so a row has four problems at most, in that order, and an empty list when
 * nothing is wrong.
 */
import type { ReadRow } from './old-book-rows'

export const oldBookProblemMessages = {
  TEXT: 'Keterangan kosong atau lebih dari 120 huruf',
  NIK: 'Keterangan berisi 16 angka seperti NIK. Hapus angka itu.',
  AMOUNT: 'Nominal tidak terbaca. Tulis seperti 1.800.000',
  BOTH: 'Isi masuk atau keluar saja, jangan keduanya',
  FUND: 'Pos dana belum ada. Tambah dulu di Pos dana, atau kosongkan.',
  DATE: 'Tanggal tidak terbaca. Tulis seperti 05/10/2026',
  FUTURE: 'Tanggal belum datang',
} as const

export type OldBookProblem = keyof typeof oldBookProblemMessages

/** Of a row that is to be saved. */
export function problemsOf(today: string, row: ReadRow, isOpening: boolean): OldBookProblem[] {
  // An opening may go without a date, but one that was written must still be readable.
  const needsDate = !isOpening || row.writtenDate !== ''
  return [
    textProblem(row.name),
    amountProblem(row),
    row.fundId ? undefined : ('FUND' as const),
    needsDate ? dateProblem(today, row.date) : undefined,
  ].filter(problem => problem !== undefined)
}

function textProblem(description: string): OldBookProblem | undefined {
  if (description === '' || description.length > 120) return 'TEXT'
  if (/\d{16}/.test(description)) return 'NIK'
  return undefined
}

function amountProblem({ areAmountsReadable, moneyIn, moneyOut }: ReadRow): OldBookProblem | undefined {
  // Comes first, so that unreadable amounts are never called BOTH as well.
  if (!areAmountsReadable) return 'AMOUNT'
  return moneyIn > 0 && moneyOut > 0 ? 'BOTH' : undefined
}

function dateProblem(today: string, date: string | undefined): OldBookProblem | undefined {
  if (!date) return 'DATE'
  // Day keys compare as text, and today itself passes.
  return date > today ? 'FUTURE' : undefined
}
