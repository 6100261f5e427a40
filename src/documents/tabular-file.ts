import type { ServiceContext } from '../core/service-context'
import { formatGroupedInt } from '../shared/money'
import { parseCsvRows } from './csv-reader'
import { newFileError, wrongKindOfFile } from './file-error'
import type { TabularRow } from './tabular-row'
import { readXlsxSheets, type SheetReader } from './xlsx-reader'

/** A picked spreadsheet or CSV file, ready to be matched with what it is imported into. */
export interface ImportTable {
  readonly headers: string[]
  /** The rows below the header, without blank ones; their cells are not trimmed. */
  readonly rows: TabularRow[]
  readonly sourceKind: 'csv' | 'xlsx'
  readonly headerRowNumber: number
  /** Every row that isn't blank, the header too, so that another one can be made the header. */
  readonly allRows: TabularRow[]
  /** A CSV file has none. */
  readonly sheetName: string
  /** The other sheets that people see and that hold something: their first rows, which tell what they are. */
  readonly otherSheets: readonly ImportTable[]
}

export interface FileReading extends Pick<ServiceContext, 'progress'> {
  /** What helps with a file of too many rows. */
  readonly whenTooLong?: string
}

const maxDataRows = 5000
const rowsOfOtherSheets = 20

/** Reports its progress through a spreadsheet; a CSV file is read before anybody could look. */
export function readTabularFile(reading: FileReading, bytes: Uint8Array, fileName: string): ImportTable {
  const extension = fileName.toLowerCase().split('.').at(-1)
  if (bytes.length === 0) throw newFileError('File kosong')
  if (extension === 'xls' || (bytes.length >= 9 && bytes[0] === 0xd0 && bytes[1] === 0xcf)) {
    throw newFileError(
      'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
    )
  }
  // People rename files: the first bytes tell better than the name.
  if (bytes.length >= 5 && bytes[0] === 0x50 && bytes[1] === 0x4b) {
    return tabularFromSheets(readXlsxSheets(bytes), 'xlsx', reading)
  }
  if (extension === 'xlsx') throw newFileError('File .xlsx rusak atau bukan file Excel')
  if (extension !== 'csv' && extension !== 'txt') throw newFileError(wrongKindOfFile)
  return tabularFromSheets(
    [{ name: '', readRows: () => parseCsvRows(decodeImportText(bytes)) }],
    'csv',
    reading,
  )
}

/** Reads the first sheet that holds something. */
function tabularFromSheets(
  sheets: readonly SheetReader[],
  sourceKind: ImportTable['sourceKind'],
  { progress, whenTooLong }: FileReading,
): ImportTable {
  const tables: ImportTable[] = []
  for (const { name, readRows } of sheets) {
    const allRows =
      tables.length === 0 ? wholeList(readRows(progress), whenTooLong) : beginning(readRows(() => {}))
    if (allRows.length === 0) continue
    const [header, ...rows] = allRows
    const headers = header.cells.map(cell => cell.trim())
    const headerRowNumber = header.rowNumber
    tables.push({ headers, rows, sourceKind, headerRowNumber, allRows, sheetName: name, otherSheets: [] })
  }
  const [table, ...otherSheets] = tables
  if (!table) throw newFileError('File kosong: tidak ada baris judul kolom')
  return { ...table, otherSheets }
}

function* filledRows(rows: Iterable<TabularRow>): Iterable<TabularRow> {
  for (const row of rows) if (row.cells.some(cell => cell.trim() !== '')) yield row
}

function wholeList(rows: Iterable<TabularRow>, whenTooLong = 'Bagi menjadi beberapa file'): TabularRow[] {
  const list: TabularRow[] = []
  let tooMany = 0
  for (const row of filledRows(rows)) {
    if (list.length > maxDataRows) tooMany++
    else list.push(row)
  }
  if (tooMany === 0) return list
  const limit = formatGroupedInt(maxDataRows)
  const found = formatGroupedInt(maxDataRows + tooMany)
  throw newFileError(`Maksimal ${limit} baris per impor (file ini ${found} baris). ${whenTooLong}`)
}

function beginning(rows: Iterable<TabularRow>): TabularRow[] {
  const list: TabularRow[] = []
  for (const row of filledRows(rows)) if (list.push(row) === rowsOfOtherSheets) break
  return list
}

/** Programs that don't write UTF-8 mostly write as Windows does, one byte a letter. */
function decodeImportText(bytes: Uint8Array): string {
  const hasByteOrderMark = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf
  const text = hasByteOrderMark ? bytes.subarray(3) : bytes
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(text)
  } catch {
    // As a stream: else some versions of Node, where the tests run, read it as Latin-1.
    return new TextDecoder('windows-1252').decode(text, { stream: true })
  }
}
