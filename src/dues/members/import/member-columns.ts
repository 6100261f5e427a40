import { newFileError } from '../../../documents/file-error'
import { examplesLeftOut } from '../../../documents/imports/importer'
import { importCellText, rowCellText } from '../../../documents/imports/row-readers'
import {
  columnHasValues,
  fieldOfTitle,
  findTitles,
  indexFilledColumns,
  leftOutNotes,
  moveHeaderRow,
  normalizeHeaderKey,
  titleRowName,
  unreadColumnNotes,
} from '../../../documents/imports/titles'
import type { ImportTable } from '../../../documents/tabular-file'
import type { TabularRow } from '../../../documents/tabular-row'
import {
  houseCodeTitles,
  houseNumberTitles,
  isSampleRow,
  memberImportColumns,
  namePartColumns,
  personImportColumns,
} from './member-sheet'

/*
 * Most lists begin with "No", which counts their rows; in others the same word stands above the numbers of the houses.
 * A house that was saved can't be deleted, so what may as well count the rows is never taken for houses.
 */

const anyNumberTitle = /^(no|nomor|nomer)$/
const runningNumberTitle = /^(|#|nr|urut|urutan|(no|nomor|nomer)_urut)$/
const betterTitles = new Set([...houseNumberTitles, ...houseCodeTitles])

/** Which column of a file holds what, and what there is to say of the others. */
export function matchMemberImportColumns(file: ImportTable, areHouses: boolean) {
  const fields = [...(areHouses ? memberImportColumns : personImportColumns), ...namePartColumns]
  const needed = areHouses ? ['nomor', 'kode', 'blok'] : ['nama']
  const allRows = file.allRows.filter(row => !isSampleRow(row))
  const examples = allRows.length < file.allRows.length ? [examplesLeftOut] : []
  const titled = findTitles(withoutDashes({ ...file, allRows }), fields, columns =>
    needed.some(key => columns.has(key)),
  )
  const { table, runningTexts } = sortOutNumbers(titled)
  const inRupiah = { ...table, headers: table.headers.map(title => (isOtherUnit(title) ? '' : title)) }
  const columnIndex = indexFilledColumns(inRupiah, fields)
  requireRupiah(titled, columnIndex)
  if (areHouses) requireHouseNumbers(titled, table, columnIndex)
  else if (!columnIndex.has('nama')) throw newFileError(`Kolom "nama" wajib ada di ${titleRowName(table)}`)
  const unread = unreadColumnNotes({ ...table, headers: titled.headers }, fields, columnIndex)
  return { table, columnIndex, runningTexts, notes: [...unread, ...leftOutNotes(table), ...examples] }
}

/** People put a dash where there is nothing. */
function withoutDashes(file: ImportTable): ImportTable {
  const allRows = file.allRows.map(row => ({
    ...row,
    cells: row.cells.map(cell => (/^\s*[-–—]+\s*$/.test(cell) ? '' : cell)),
  }))
  return moveHeaderRow({ ...file, allRows }, allRows[0])
}

/** "Tunggakan (bulan)" counts months, "Titipan (ribu)" thousands. */
const isOtherUnit = (title: string): boolean =>
  /\([^)]*(\b(bulan|bln|rb|jt)|ribu\w*|juta\w*|000)\)/i.test(title) && amountOfTitle(title) !== undefined

const amountOfTitle = (title: string): string | undefined =>
  ['tunggakan_awal', 'saldo_titipan'].find(key => key === fieldOfTitle(title, memberImportColumns)?.key)

function requireRupiah(titled: ImportTable, columnIndex: ReadonlyMap<string, number>): void {
  const wrong = titled.headers.find(
    (title, column) =>
      isOtherUnit(title) && !columnIndex.has(amountOfTitle(title)!) && columnHasValues(titled, column),
  )
  if (!wrong) return
  const title = wrong.replace(/ *\(.*/, '')
  throw newFileError(
    `Kolom "${wrong}" bukan rupiah. Isi dengan rupiah penuh seperti 170000, di bawah judul "${title}".`,
  )
}

/** The block may be written with its number, as in "C-12", when no other column could hold the number. */
function requireHouseNumbers(
  titled: ImportTable,
  table: ImportTable,
  columnIndex: ReadonlyMap<string, number>,
) {
  if (columnIndex.has('nomor') || columnIndex.has('kode')) return
  const setAside = [...titled.headers.keys()].filter(
    column => titled.headers[column] !== table.headers[column],
  )
  const hasNumber = (row: TabularRow) => /\d/.test(importCellText({ row, columnIndex }, 'blok'))
  if (table.rows.some(hasNumber) && !setAside.some(column => columnHasValues(table, column))) return
  throw newFileError(
    setAside.length > 0
      ? `Kolom "${titled.headers[setAside[0]]}" tampaknya nomor urut. Tulis judul "No Rumah" di atas nomor rumah.`
      : `Kolom "nomor" (atau "kode") wajib ada di ${titleRowName(table)}`,
  )
}

interface Column {
  title: string
  texts: readonly string[]
  isBlock: boolean
}

function columnsOf({ headers, rows }: ImportTable): Column[] {
  return headers.map((header, place) => ({
    title: normalizeHeaderKey(header),
    texts: rows.map(row => rowCellText(row, place).trim()),
    isBlock: fieldOfTitle(header, memberImportColumns)?.key === 'blok',
  }))
}

/** "No" stays only above the numbers of houses. Running numbers go, and with them the rows that have nothing else. */
function sortOutNumbers(table: ImportTable): { table: ImportTable; runningTexts: Map<number, string> } {
  const columns = columnsOf(table)
  const isSaidElsewhere = columns.some(namesHouses)
  const headers = [...table.headers]
  const running = new Set<number>()
  for (const [place, { title, texts }] of columns.entries()) {
    const mayBeHouse = anyNumberTitle.test(title)
    if (!mayBeHouse && !runningNumberTitle.test(title)) continue
    const isRunning = countsRows(texts)
    // Houses may follow each other without a gap too: then another column has counted the rows before.
    const isOnlyNumber = !isSaidElsewhere && (!isRunning || running.size > 0)
    if (mayBeHouse && (isOnlyNumber || belongsToBlock(isRunning, columns[place - 1]))) continue
    headers[place] = ''
    if (isRunning) running.add(place)
  }
  const runningTexts = new Map(
    table.rows.map(row => [
      row.rowNumber,
      [...running].map(column => rowCellText(row, column).trim()).join(' '),
    ]),
  )
  const rows = table.rows
    .map(row => ({ ...row, cells: row.cells.map((cell, column) => (running.has(column) ? '' : cell)) }))
    .filter(
      ({ rowNumber, cells }) =>
        /\p{L}/u.test(runningTexts.get(rowNumber)!) || cells.some(cell => cell.trim() !== ''),
    )
  return { table: { ...table, headers, rows }, runningTexts }
}

/** Better than a column "No" could. */
const namesHouses = ({ title, texts, isBlock }: Column): boolean =>
  (betterTitles.has(title) && texts.some(Boolean)) || (isBlock && texts.some(text => /\d/.test(text)))

/** "No" right after "Blok" is the house's number, unless each block is a whole house ("C12") that "No" counts. */
const belongsToBlock = (isRunning: boolean, before: Column | undefined): boolean =>
  before?.isBlock === true && !(isRunning && neverRepeats(before.texts))

const neverRepeats = (blocks: readonly string[]): boolean =>
  blocks.length > 2 && new Set(blocks).size === blocks.length

/** Numbers with few gaps, in any order: a list may have lost some rows, or be sorted by name. */
function countsRows(texts: readonly string[]): boolean {
  if (texts.some(text => /^\d+ ?[a-z]$/i.test(text))) return false
  const numbers = new Set(
    texts.filter(text => /^\d+[.)]?$/.test(text)).map(text => Number.parseInt(text, 10)),
  )
  const span = Math.max(...numbers) - Math.min(...numbers) + 1
  return numbers.size > 0 && numbers.size > 0.7 * span
}
