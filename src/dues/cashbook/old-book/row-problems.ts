import type { ReadRow } from './old-book-rows'

export const oldBookProblemMessages = {
  TEXT: 'Keterangan kosong atau lebih dari 120 huruf',
  NIK: 'Keterangan berisi 16 angka seperti NIK. Hapus angka itu.',
  AMOUNT: 'Nominal tidak terbaca. Tulis seperti 1.800.000',
  BOTH: 'Isi masuk atau keluar saja, jangan keduanya',
  FUND: 'Pos dana belum ada. Tambah dulu di Pos dana, atau kosongkan.',
  DATE: 'Tanggal tidak terbaca. Tulis seperti 05/10/2026',
  FUTURE: 'Tanggal belum datang',
  AFTER_START: 'Tanggal sesudah mulai memakai aplikasi. Catat lewat aplikasi saja.',
} as const

export type OldBookProblem = keyof typeof oldBookProblemMessages

/** What holds for all rows of a file. */
export interface OldBookFacts {
  today: string
  /** From this day on the money is recorded in the program. */
  startDate: string
}

/** Of a row that counts as money. */
export function problemsOf(facts: OldBookFacts, row: ReadRow, isOpening: boolean): OldBookProblem[] {
  const needsDate = !isOpening || row.writtenDate !== ''
  return [
    textProblem(row.name),
    amountProblem(row),
    row.fundId ? undefined : ('FUND' as const),
    needsDate ? dateProblem(facts, row.date, isOpening) : undefined,
  ].filter(problem => problem !== undefined)
}

function textProblem(description: string): OldBookProblem | undefined {
  if (description === '' || description.length > 120) return 'TEXT'
  if (/\d{16}/.test(description)) return 'NIK'
  return undefined
}

function amountProblem({ areAmountsReadable, moneyIn, moneyOut }: ReadRow): OldBookProblem | undefined {
  if (!areAmountsReadable) return 'AMOUNT'
  return moneyIn > 0 && moneyOut > 0 ? 'BOTH' : undefined
}

function dateProblem(
  { today, startDate }: OldBookFacts,
  date: string | undefined,
  isOpening: boolean,
): OldBookProblem | undefined {
  if (!date) return 'DATE'
  if (date > today) return 'FUTURE'
  if (!isOpening && date >= startDate) return 'AFTER_START'
  return undefined
}
