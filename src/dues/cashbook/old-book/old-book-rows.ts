import { cellIsNumeric, type FieldRow, importCellText } from '../../../documents/imports/row-readers'
import { collapseSpaces } from '../../../shared/text'
import type { DuesFund } from '../../ledger/funds'
import {
  findImportFund,
  parseDuesImportDate,
  parseDuesImportMoney,
  parseDuesImportMonth,
} from '../../ledger/import-cells'
import type { MoneyRow } from './count-rows'
import { exampleRows } from './old-book-columns'

/** A row as it stands in the file. */
export interface ReadRow extends MoneyRow {
  readonly rowNumber: number
  readonly writtenDate: string
  readonly areAmountsReadable: boolean
  /** One of the template's own rows. */
  readonly isExample: boolean
}

/** A CSV file of an American spreadsheet has "500,000": no book has thousandths of a rupiah. */
export const parseBookMoney = (cell: string): number | undefined =>
  parseDuesImportMoney(cell.trim().replace(/^(\D*\d{1,3}),(\d{3})$/, '$1.$2'))

export function readOldBookRow(funds: readonly DuesFund[], cells: FieldRow): ReadRow {
  const read = (key: string) => importCellText(cells, key)
  const day = read('tanggal')
  const name = read('keterangan') || nameBefore(cells)
  const writtenDate = day !== name && /[\p{L}\d]/u.test(day) ? day : '' // not the marks that repeat the day above
  const date = parseDuesImportDate(writtenDate, cellIsNumeric(cells, 'tanggal'))
  const spent = read('keluar').replace(/^(rp\.? ?)?[-(]|\)$/gi, '') // accountants put it below zero
  const amounts = [read('masuk'), spent].map(cell => (hasDigit(cell) ? parseBookMoney(cell) : 0))
  const [moneyIn = 0, moneyOut = 0] = amounts
  const isExample = exampleRows.some(
    ([exampleDay, exampleName, ...example]) =>
      name === exampleName &&
      date === parseDuesImportDate(exampleDay, false) &&
      moneyIn === Number(example[0]) &&
      moneyOut === Number(example[1]),
  )
  return {
    rowNumber: cells.row.rowNumber,
    name: collapseSpaces(name),
    writtenDate,
    date,
    hasOwnDay: date !== undefined,
    fundId: findImportFund(read('pos_dana'), funds) ?? '',
    namesFund: read('pos_dana') !== '',
    moneyIn,
    moneyOut,
    areAmountsReadable: !amounts.includes(undefined),
    balance: hasDigit(read('saldo')) ? (parseBookMoney(read('saldo')) ?? 0) : undefined,
    isExample,
  }
}

/** Signatures below a book may stand in any column. */
const hasDigit = (cell: string): boolean => /\d/.test(cell)

/** "Saldo awal" and "Jumlah" are often written across the first columns. */
const nameBefore = ({ row, columnIndex }: FieldRow): string =>
  row.cells
    .slice(0, columnIndex.get('keterangan'))
    .map(cell => cell.trim())
    .find(cell => /^\p{L}/u.test(cell) && !parseDuesImportDate(cell, false)) ?? ''

export const hasMoney = ({ moneyIn, moneyOut, areAmountsReadable }: ReadRow): boolean =>
  moneyIn > 0 || moneyOut > 0 || !areAmountsReadable

/**
 * Many books write a day only once, above all of its entries, and some a month: "Juli 2026", and "5" below it. Below
 * another heading it may be another day.
 */
export function lendDates(rows: readonly ReadRow[]): ReadRow[] {
  let month: string | undefined
  let above: string | undefined
  return rows.map(row => {
    const isHeading = row.name !== '' && !row.date && !hasMoney(row)
    if (isHeading) month = parseDuesImportMonth(row.name, false)
    const own = row.date ?? dayInMonth(month, row.writtenDate)
    if (isHeading || row.writtenDate) above = row.isExample ? undefined : own
    return { ...row, date: own ?? above, hasOwnDay: own !== undefined }
  })
}

const dayInMonth = (month: string | undefined, day: string): string | undefined =>
  month && /^\d{1,2}$/.test(day) ? parseDuesImportDate(`${month}-${day}`, false) : undefined
