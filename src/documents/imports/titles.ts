import type { ImportTable } from '../tabular-file'
import type { TabularRow } from '../tabular-row'
import { columnLetters } from '../xlsx-writer'
import type { TitledField } from './importer'

/** "Harga Jual (Rp)" gives "harga_jual", "No. HP*" "no_hp". */
export const normalizeHeaderKey = (title: string): string =>
  title
    .toLowerCase()
    .replace(/\([^)]*\)|\*/g, '')
    .replace(/[\s\-./_]+/g, '_')
    .replace(/^_|_$/g, '')

/** The field that a title names exactly. */
export function fieldOfTitle<Field extends TitledField>(
  title: string,
  fields: readonly Field[],
): Field | undefined {
  const name = normalizeHeaderKey(title)
  return fields.find(({ key }) => key === name) ?? fields.find(({ aliases }) => aliases.includes(name))
}

/** Of two columns for one field the left one counts. */
export function indexTitles(titles: readonly string[], fields: readonly TitledField[]) {
  const columnIndex = new Map<string, number>()
  const unusedTitles: string[] = []
  for (const [column, title] of titles.entries()) {
    const key = fieldOfTitle(title, fields)?.key
    if (key && !columnIndex.has(key)) columnIndex.set(key, column)
    else if (title.trim() !== '') unusedTitles.push(title.trim())
  }
  return { columnIndex, unusedTitles }
}

/** Where the titles may stand: people put the name of their list above them, an address, a date. */
export const headerCandidates = (table: ImportTable): TabularRow[] => table.allRows.slice(0, 15)

/** The rows above the new header are no data. */
export const moveHeaderRow = (table: ImportTable, header: TabularRow): ImportTable => ({
  ...table,
  headers: header.cells.map(cell => cell.trim()),
  rows: table.allRows.slice(table.allRows.indexOf(header) + 1),
  headerRowNumber: header.rowNumber,
})

/** Tells what of a file isn't read: its other sheets, and the rows above the titles. */
export function leftOutNotes({ allRows, headerRowNumber, sheetName, otherSheets }: ImportTable): string[] {
  const notes: string[] = []
  if (otherSheets.length > 0)
    notes.push(`Hanya lembar "${sheetName}" yang dibaca. Lembar ${sheetNames(otherSheets)} dilewati.`)
  if (allRows[0].rowNumber < headerRowNumber)
    notes.push(`Judul kolom ditemukan di baris ${headerRowNumber}. Baris di atasnya dilewati.`)
  return notes
}

export const sheetNames = (sheets: readonly ImportTable[]): string =>
  sheets.map(({ sheetName }) => `"${sheetName}"`).join(', ')

/** Where titles are missing, for a person who may look at another sheet. */
export const titleRowName = ({ sheetName }: ImportTable): string =>
  sheetName ? `baris judul lembar "${sheetName}"` : 'baris judul'

/**
 * For imports whose columns nobody matches by hand: the header is the row that names the most fields, those that are
 * needed among them.
 */
export function findTitles(
  file: ImportTable,
  fields: readonly TitledField[],
  hasNeededColumns: (columnIndex: ReadonlyMap<string, number>) => boolean,
): ImportTable {
  let best = { table: file, named: 0 }
  for (const row of headerCandidates(file)) {
    const table = withTitlesBelow(moveHeaderRow(file, row), fields)
    const { columnIndex } = indexTitles(table.headers, fields)
    if (hasNeededColumns(columnIndex) && columnIndex.size > best.named)
      best = { table, named: columnIndex.size }
  }
  return best.table
}

/** "Rumah" may span two columns, which have titles of their own in the next row: "Blok" and "No". */
function withTitlesBelow(table: ImportTable, fields: readonly TitledField[]): ImportTable {
  const [below, ...rows] = table.rows
  const isHeader = indexTitles(table.headers, fields).columnIndex.size > 1
  const hasTitles = below?.cells.every(cell => cell.trim() === '' || fieldOfTitle(cell, fields))
  if (!isHeader || !hasTitles) return table
  const width = Math.max(table.headers.length, below.cells.length)
  const headers = Array.from(
    { length: width },
    (_, column) => below.cells[column]?.trim() || table.headers[column],
  )
  return { ...table, headers, rows }
}

export const columnHasValues = ({ rows }: ImportTable, column: number): boolean =>
  rows.some(({ cells }) => (cells[column] ?? '').trim() !== '')

/** Of two columns for one field an empty one doesn't count. */
export function indexFilledColumns(table: ImportTable, fields: readonly TitledField[]): Map<string, number> {
  const filled = table.headers.map((title, column) => (columnHasValues(table, column) ? title : ''))
  return new Map([
    ...indexTitles(table.headers, fields).columnIndex,
    ...indexTitles(filled, fields).columnIndex,
  ])
}

/** Names the columns that hold something and aren't read. */
export function unreadColumnNotes(
  table: ImportTable,
  fields: readonly TitledField[],
  columnIndex: ReadonlyMap<string, number>,
): string[] {
  const read = new Set(columnIndex.values())
  const width = Math.max(...table.allRows.map(({ cells }) => cells.length))
  const unknown: string[] = []
  const notes: string[] = []
  for (let column = 0; column < width; column++) {
    if (read.has(column) || !columnHasValues(table, column)) continue
    const title = table.headers[column]
    const usedColumn = columnIndex.get(fieldOfTitle(title ?? '', fields)?.key ?? '')
    if (usedColumn === undefined)
      unknown.push(title ? `"${title}"` : `${columnLetters(column + 1)} (tanpa judul)`)
    else notes.push(`Kolom "${title}" dilewati, yang dipakai kolom "${table.headers[usedColumn]}"`)
  }
  return unknown.length > 0 ? [`Kolom ${unknown.join(', ')} tidak dikenal, dilewati`, ...notes] : notes
}
