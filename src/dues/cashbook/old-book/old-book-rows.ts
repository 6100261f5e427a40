import type { TitledField } from '../../../documents/imports/importer'
import { cellIsNumeric, type FieldRow, importCellText } from '../../../documents/imports/row-readers'
import { buildSingleSheetXlsx } from '../../../documents/xlsx-writer'
import type { DuesFund } from '../../ledger/funds'
import { findImportFund, parseDuesImportDate, parseDuesImportMoney } from '../../ledger/import-cells'

export const oldBookColumnAliases: readonly (TitledField & { optional?: true })[] = [
  { key: 'tanggal', aliases: ['tgl', 'date', 'hari_tanggal'] },
  { key: 'keterangan', aliases: ['uraian', 'ket', 'catatan', 'deskripsi', 'rincian'] },
  { key: 'masuk', aliases: ['pemasukan', 'uang_masuk', 'debet', 'debit', 'penerimaan'] },
  { key: 'keluar', aliases: ['pengeluaran', 'uang_keluar', 'kredit', 'credit'] },
  { key: 'pos_dana', aliases: ['pos', 'dana', 'pos_kas'], optional: true },
]

export const buildOldBookTemplate = () =>
  buildSingleSheetXlsx('Buku kas', [
    oldBookColumnAliases.map(({ key }) => key),
    ['', 'Saldo awal kas umum', '4930000', '', 'Kas umum'],
    ['', 'Saldo awal dana sosial', '2100000', '', 'Dana sosial & duka'],
    ['03/07/2026', 'Vivov warga Juli', '3400000', '', 'Kas umum'],
    ['05/07/2026', 'Gaji satpam Juli', '', '1800000', 'Kas umum'],
    ['20/09/2026', 'Santunan duka Pak Slamet', '', '500000', 'Dana sosial & duka'],
  ])

export const oldBookProblemMessages = {
  TEXT: 'Keterangan kosong atau lebih dari 120 huruf',
  NIK: 'Keterangan berisi 16 angka seperti NIK. Hapus angka itu.',
  AMOUNT: 'Nominal tidak terbaca. Tulis seperti 1.800.000',
  BOTH: 'Isi masuk atau keluar saja, jangan keduanya',
  NONE: 'Isi nominal masuk atau keluar',
  OPENING_OUT: 'Saldo awal ditulis di kolom masuk',
  FUND: 'Pos dana belum ada. Tambah dulu di Pos dana, atau kosongkan.',
  DATE: 'Tanggal tidak terbaca. Tulis seperti 05/10/2026',
  FUTURE: 'Tanggal belum datang',
  AFTER_START: 'Tanggal sesudah mulai memakai aplikasi. Catat lewat aplikasi saja.',
} as const

type OldBookProblem = keyof typeof oldBookProblemMessages

/** What can't be read is empty or 0, and the row has a problem. */
export interface OldBookRow {
  rowNumber: number
  date: string
  description: string
  moneyIn: number
  moneyOut: number
  fundId: string
  /** What the fund held before the first dated row. It needs no date. */
  isOpening: boolean
  problems: OldBookProblem[]
}

/** What holds for all rows of a file. */
export interface OldBookFacts {
  funds: readonly DuesFund[]
  today: string
  /** From this day on the money is recorded in the program. */
  startDate: string
}

export function parseOldBookRow(facts: OldBookFacts, cells: FieldRow): OldBookRow {
  const description = importCellText(cells, 'keterangan').replace(/\s+/g, ' ')
  const isOpening = description.toLowerCase().startsWith('saldo awal')
  const moneyIn = parseDuesImportMoney(importCellText(cells, 'masuk'))
  const moneyOut = parseDuesImportMoney(importCellText(cells, 'keluar'))
  const fundId = findImportFund(importCellText(cells, 'pos_dana'), facts.funds)
  const writtenDate = importCellText(cells, 'tanggal')
  const date = parseDuesImportDate(writtenDate, cellIsNumeric(cells, 'tanggal'))
  const problems = [
    textProblem(description),
    amountProblem(moneyIn, moneyOut, isOpening),
    fundId ? undefined : ('FUND' as const),
    isOpening && writtenDate === '' ? undefined : dateProblem(facts, date, isOpening),
  ]
  return {
    rowNumber: cells.row.rowNumber,
    date: date ?? '',
    description,
    moneyIn: moneyIn ?? 0,
    moneyOut: moneyOut ?? 0,
    fundId: fundId ?? '',
    isOpening,
    problems: problems.filter(problem => problem !== undefined),
  }
}

function textProblem(description: string): OldBookProblem | undefined {
  if (description === '' || description.length > 120) return 'TEXT'
  if (/\d{16}/.test(description)) return 'NIK'
  return undefined
}

function amountProblem(
  moneyIn: number | undefined,
  moneyOut: number | undefined,
  isOpening: boolean,
): OldBookProblem | undefined {
  if (moneyIn === undefined || moneyOut === undefined) return 'AMOUNT'
  if (moneyIn > 0 && moneyOut > 0) return 'BOTH'
  if (moneyIn === 0 && moneyOut === 0) return 'NONE'
  if (isOpening && moneyOut > 0) return 'OPENING_OUT'
  return undefined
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
