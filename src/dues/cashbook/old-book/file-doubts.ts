import { importCellText, rowCellText } from '../../../documents/imports/row-readers'
import {
  columnHasValues,
  fieldOfTitle,
  normalizeHeaderKey,
  sheetNames,
  titleRowName,
} from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import type { TabularRow } from '../../../documents/tabular-row'
import { columnLetters } from '../../../documents/xlsx-writer'
import { monthNames } from '../../../shared/dates'
import { compareByCodeUnits } from '../../../shared/text'
import { parseDuesImportDate } from '../../ledger/import-cells'
import { type ColumnIndex, findBookColumns, oldBookColumnAliases, oldBookTitles } from './old-book-columns'
import { parseBookMoney } from './old-book-rows'

/*
 * A book is imported once, and what was read wrongly stays wrong. So a file that may mean two things is refused, and
 * its owner told what to change.
 */

export function refusalOf({
  table,
  columnIndex,
  missing,
}: ReturnType<typeof findBookColumns>): string | undefined {
  const otherBooks = table.otherSheets.filter(sheet => findBookColumns(sheet).missing.length === 0)
  if (missing.length > 0) {
    const advice = otherBooks.length > 0 ? ` Pindahkan lembar ${sheetNames(otherBooks)} ke paling depan.` : ''
    return `Kolom ${missing.join(', ')} wajib ada di ${titleRowName(table)}.${advice}`
  }
  if (otherBooks.length > 0)
    return `Buku kas ada di lebih dari satu lembar: ${sheetNames([table, ...otherBooks])}. Satukan semua barisnya di satu lembar, atau sembunyikan lembar yang tidak perlu.`
  return (
    inThousands(table) ??
    severalColumns(table, columnIndex) ??
    swappedColumns(table, columnIndex) ??
    monthsFirst(table, columnIndex) ??
    swappedDates(table, columnIndex)
  )
}

/** Titled "Masuk (ribu)", or below "Dalam ribuan rupiah". */
function inThousands({ allRows, headerRowNumber }: ImportTable): string | undefined {
  const titles = allRows.filter(({ rowNumber }) => rowNumber <= headerRowNumber).flatMap(({ cells }) => cells)
  const title = titles.find(cell => /(\((rp|x|[\s.])*|dalam )(ribu|juta|(1\.?)?000\))/i.test(cell))
  return title && `"${title.trim()}": tulis semua nominal lengkap, seperti 1.800.000, lalu ganti judul itu.`
}

/** Cash and bank beside each other, or what came in beside what went out. */
function severalColumns(table: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const read = new Set(columnIndex.values())
  const others = (isMeant: (title: string, column: number) => boolean) =>
    table.headers
      .map((title = '', column) => ({ title, column }))
      .filter(({ title, column }) => !read.has(column) && isMeant(title, column))
      .map(({ title, column }) => `${columnLetters(column + 1)} "${title}"`)
      .join(', ')
  const dates = others(
    (title, column) =>
      fieldOfTitle(title, oldBookTitles)?.key === 'tanggal' && columnHasValues(table, column),
  )
  if (dates)
    return `Kolom ${dates} juga berisi tanggal. Tulis setiap uang masuk dan uang keluar di barisnya sendiri, dengan satu kolom tanggal.`
  const amounts = others(
    (title, column) => namesMoney(title) && table.rows.some(row => amountIn(rowCellText(row, column)) > 0),
  )
  if (amounts)
    return `Kolom ${amounts} juga berisi uang. Satukan semua uang di satu kolom masuk dan satu kolom keluar, tanpa baris pindahan antara kas dan bank.`
  return undefined
}

const amountIn = (cell: string): number => parseBookMoney(cell) ?? Number.NaN

const moneyTitles = oldBookColumnAliases
  .filter(({ key }) => key === 'masuk' || key === 'keluar')
  .flatMap(({ key, aliases }) => [key, ...aliases])

/** "Bank masuk", but not "No bukti masuk". */
function namesMoney(title: string): boolean {
  const words = normalizeHeaderKey(title).split('_')
  const isOther = words.some(word => /^(no|nomor|bukti|nota|kode|jenis|tanggal|tgl)$/.test(word))
  return !isOther && words.some(word => moneyTitles.includes(word))
}

/** A bank calls "debet" what left the account, a cash book what came in. The balance tells which is meant. */
function swappedColumns({ headers, rows }: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const read = (row: TabularRow, key: string) => importCellText({ row, columnIndex }, key)
  const entries = rows.map(row => ({
    change: amountIn(read(row, 'masuk')) - amountIn(read(row, 'keluar')),
    balance: amountIn(read(row, 'saldo') || '?'),
  }))
  // From one row to the next, or back where the newest stand first.
  const fitting = (sign: number) =>
    entries.filter(({ change, balance }, index) => {
      const before = entries[index - 1]
      const step = balance - before?.balance
      return step === sign * change || -step === sign * before?.change
    }).length
  if (fitting(-1) <= fitting(1)) return undefined
  const [first, second] = ['masuk', 'keluar'].map(key => headers[columnIndex.get(key)!])
  return `Di buku ini saldo turun saat uang masuk, seperti di rekening koran. Tukar judul kolom "${first}" dan "${second}".`
}

/** Whoever mended only the days that can't be read would leave 7 May where 5 July was meant, and the other way round. */
function monthsFirst({ rows, sourceKind }: ImportTable, columnIndex: ColumnIndex): string | undefined {
  for (const row of rows) {
    const [date, month, day, year] =
      /^(0?\d|1[0-2])[/.-](1[3-9]|2\d|3[01])[/.-](\d{4}|\d{2})$/.exec(
        importCellText({ row, columnIndex }, 'tanggal'),
      ) ?? []
    if (!date) continue
    const advice = sourceKind === 'csv' ? 'Simpan filenya sebagai .xlsx, atau tulis' : 'Tulis'
    return `Tanggal ${date} menaruh bulan di depan. ${advice} semua tanggal dengan hari di depan, seperti ${day}/${month}/${year}.`
  }
  return undefined
}

/**
 * A spreadsheet with American settings takes 5/7 for 7 May, and leaves 20/7 as a text. It still shows what was typed,
 * so a CSV file made of it is right.
 */
function swappedDates({ rows }: ImportTable, columnIndex: ColumnIndex): string | undefined {
  const column = columnIndex.get('tanggal')!
  const dates = rows.flatMap(row => {
    const date = parseDuesImportDate(rowCellText(row, column), false)
    if (!date) return []
    const [year, month, day] = date.split('-')
    const isStored = row.dateCells.has(column)
    return { date, month, day, isStored, typed: isStored ? [year, day, month].join('-') : date }
  })
  const late = dates.filter(({ day }) => day > '12')
  if (late.length === 0 || late.some(({ isStored }) => isStored)) return undefined
  if (disorder(dates.map(({ typed }) => typed)) >= disorder(dates.map(({ date }) => date))) return undefined
  const { month, day } = dates.find(({ date, typed }) => date !== typed)!
  const [typed, taken] = [
    `${Number(month)}/${Number(day)}`,
    `${Number(day)} ${monthNames[Number(month) - 1]}`,
  ]
  return `Tanggal ${typed} tersimpan di file ini sebagai ${taken}. Simpan filenya sebagai .csv, lalu pilih file .csv itu.`
}

/** How often days go against their usual direction. */
function disorder(days: readonly string[]): number {
  const steps = days.map((day, index) => compareByCodeUnits(day, days[index - 1] ?? day))
  return Math.min(...[1, -1].map(direction => steps.filter(step => step === direction).length))
}
