import type { ImportTable } from '../tabular-file'
import type { TabularRow } from '../tabular-row'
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

/** Tells that rows above the titles were left out, when some were. */
export const headerRowNotes = ({ allRows, headerRowNumber }: ImportTable): string[] =>
  allRows[0].rowNumber < headerRowNumber
    ? [`Judul kolom ditemukan di baris ${headerRowNumber}. Baris di atasnya dilewati.`]
    : []

/** For imports whose columns nobody matches by hand: the header is the first row that has the titles they need. */
export function readByTitles(
  file: ImportTable,
  fields: readonly TitledField[],
  hasNeededColumns: (columnIndex: ReadonlyMap<string, number>) => boolean,
) {
  const header = headerCandidates(file).find(row =>
    hasNeededColumns(indexTitles(row.cells, fields).columnIndex),
  )
  const table = header ? moveHeaderRow(file, header) : file
  return { table, ...indexTitles(table.headers, fields) }
}
