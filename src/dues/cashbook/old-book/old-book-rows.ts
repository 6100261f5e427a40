import { cellIsNumeric, type FieldRow, importCellText } from '../../../documents/imports/row-readers'
import { collapseSpaces } from '../../../shared/text'
import type { DuesFund } from '../../ledger/funds'
import {
  findImportFund,
  parseDuesImportDate,
  parseDuesImportMoney,
  parseDuesImportMonth,
} from '../../ledger/import-cells'
import { rowKindOf } from './row-names'
import type { RowMeaning, WrittenRow } from './tell-rows-apart'

export const oldBookProblemMessages = {
  TEXT: 'Keterangan kosong atau lebih dari 120 huruf',
  NIK: 'Keterangan berisi 16 angka seperti NIK. Hapus angka itu.',
  AMOUNT: 'Nominal tidak terbaca. Tulis seperti 1.800.000',
  BOTH: 'Isi masuk atau keluar saja, jangan keduanya',
  NONE: 'Isi nominal masuk atau keluar, atau hapus barisnya',
  OPENING_OUT: 'Saldo awal ditulis di kolom masuk',
  FUND: 'Pos dana belum ada. Tambah dulu di Pos dana, atau kosongkan.',
  DATE: 'Tanggal tidak terbaca. Tulis seperti 05/10/2026',
  FUTURE: 'Tanggal belum datang',
  AFTER_START: 'Tanggal sesudah mulai memakai aplikasi. Catat lewat aplikasi saja.',
  BALANCE: 'Ini saldo, bukan uang masuk. Hapus barisnya.',
  ODD_BALANCE:
    'Ini saldo, bukan uang masuk. Hapus barisnya. Kalau ini uang lain, tulis dari mana uangnya, atau isi pos dananya.',
  SUM: 'Ini jumlah baris lain. Hapus barisnya, atau ganti namanya kalau ini uang lain.',
  LENDS_DATE: 'Sebelum dihapus, tulis tanggalnya di baris bawahnya.',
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
  today: string
  /** From this day on the money is recorded in the program. */
  startDate: string
}

/** A row as it stands in the file. */
export interface ReadRow extends WrittenRow {
  rowNumber: number
  writtenDate: string
  /** The row below has no date but this one's. */
  lendsDate?: boolean
  areAmountsReadable: boolean
  /** Nothing in it looks like a number. */
  isAllWords: boolean
}

/** A CSV file of an American spreadsheet has "500,000": no book has thousandths of a rupiah. */
export const parseBookMoney = (cell: string): number | undefined =>
  parseDuesImportMoney(cell.trim().replace(/^(\D*\d{1,3}),(\d{3})$/, '$1.$2'))

export function readOldBookRow(funds: readonly DuesFund[], cells: FieldRow): ReadRow {
  const read = (key: string) => importCellText(cells, key)
  const texts = cells.row.cells.map(cell => cell.trim())
  // "Saldo awal" and "Jumlah" are often written across the first columns.
  const name = read('keterangan') || (texts.find(text => rowKindOf(text) !== 'entry') ?? '')
  const day = read('tanggal')
  const writtenDate = day !== name && /[\p{L}\d]/u.test(day) ? day : '' // not the marks that repeat the day above
  const amounts = [read('masuk'), read('keluar')].map(parseBookMoney)
  const [moneyIn = 0, moneyOut = 0] = amounts
  return {
    rowNumber: cells.row.rowNumber,
    name: collapseSpaces(name),
    writtenDate,
    date: parseDuesImportDate(writtenDate, cellIsNumeric(cells, 'tanggal')),
    fundId: findImportFund(read('pos_dana'), funds) ?? '',
    namesFund: read('pos_dana') !== '',
    moneyIn,
    moneyOut,
    areAmountsReadable: !amounts.includes(undefined),
    isAllWords: !texts.some(text => /^(rp\.?)?\s*[-(]?\d/i.test(text)),
  }
}

/** Rows are prepared for later, with a running number, a date, the formula of the balance. */
export const isPrepared = ({ name, moneyIn, moneyOut, areAmountsReadable }: ReadRow): boolean =>
  name === '' && moneyIn === 0 && moneyOut === 0 && areAmountsReadable

/** The name of a month above its entries, signatures below them. */
export const isHeading = ({ date, isAllWords }: ReadRow): boolean => !date && isAllWords

/**
 * Many books write a day only once, above all of its entries, and some a month: "Juli 2026", and "5" below it. Below
 * another heading or a sum it may be another day.
 */
export function lendDates(rows: readonly ReadRow[]): ReadRow[] {
  let month: string | undefined
  let above: string | undefined
  const dated = rows.map(row => {
    const isEntry = row.name !== '' && rowKindOf(row.name) === 'entry' && !isHeading(row)
    if (isHeading(row)) month = parseDuesImportMonth(row.writtenDate || row.name, false)
    const date = row.date ?? dayInMonth(month, row.writtenDate)
    if (row.writtenDate || !(isEntry || isPrepared(row))) above = date
    return { ...row, date: isEntry ? above : date }
  })
  return dated.map((row, index) => ({
    ...row,
    lendsDate: hasLentDate(dated[index + 1]) && !hasLentDate(row),
  }))
}

const dayInMonth = (month: string | undefined, day: string): string | undefined =>
  month && /^\d{1,2}$/.test(day) ? parseDuesImportDate(`${month}-${day}`, false) : undefined

export const hasLentDate = (row: ReadRow | undefined): boolean =>
  row !== undefined && row.writtenDate === '' && row.date !== undefined

export function checkOldBookRow(
  facts: OldBookFacts,
  row: ReadRow,
  meaning: RowMeaning | undefined,
): OldBookRow {
  const { rowNumber, name, date, moneyIn, moneyOut, fundId } = row
  const isOpening = meaning === 'OPENING'
  const repeats = row.areAmountsReadable && !isOpening ? meaning : undefined
  const found = repeats
    ? [repeats]
    : [
        textProblem(name),
        amountProblem(row, isOpening),
        fundId ? undefined : ('FUND' as const),
        isOpening && row.writtenDate === '' ? undefined : dateProblem(facts, date, isOpening),
      ]
  const problems: OldBookProblem[] = found.filter(problem => problem !== undefined)
  if (row.lendsDate && (repeats || problems.includes('NONE'))) problems.push('LENDS_DATE')
  return { rowNumber, date: date ?? '', description: name, moneyIn, moneyOut, fundId, isOpening, problems }
}

function textProblem(description: string): OldBookProblem | undefined {
  if (description === '' || description.length > 120) return 'TEXT'
  if (/\d{16}/.test(description)) return 'NIK'
  return undefined
}

function amountProblem(
  { areAmountsReadable, moneyIn, moneyOut }: ReadRow,
  isOpening: boolean,
): OldBookProblem | undefined {
  if (!areAmountsReadable) return 'AMOUNT'
  if (moneyIn > 0 && moneyOut > 0) return 'BOTH'
  if (isOpening && moneyIn === 0) return 'OPENING_OUT'
  if (moneyIn === 0 && moneyOut === 0) return 'NONE'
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
