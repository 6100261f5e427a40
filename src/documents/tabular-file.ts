import type { ServiceContext } from '../core/service-context'
import { formatGroupedInt } from '../shared/money'
import { parseCsvRows } from './csv-reader'
import { newFileError, wrongKindOfFile } from './file-error'
import type { TabularRow } from './tabular-row'
import { readXlsxRows } from './xlsx-reader'

/** A picked spreadsheet or CSV file, ready to be matched with what it is imported into. */
export interface ImportTable {
  readonly headers: string[]
  /** The rows below the header, without blank ones; their cells are not trimmed. */
  readonly rows: TabularRow[]
  readonly sourceKind: 'csv' | 'xlsx'
  readonly headerRowNumber: number
  /** Every row that isn't blank, the header too, so that another one can be made the header. */
  readonly allRows: TabularRow[]
}

const maxDataRows = 5000

/** Reports its progress through a spreadsheet; a CSV file is read before anybody could look. */
export function readTabularFile(
  { progress }: Pick<ServiceContext, 'progress'>,
  bytes: Uint8Array,
  fileName: string,
): ImportTable {
  const extension = fileName.toLowerCase().split('.').at(-1)
  if (bytes.length === 0) throw newFileError('File kosong')
  if (extension === 'xls' || (bytes.length >= 9 && bytes[0] === 0xd0 && bytes[1] === 0xcf)) {
    throw newFileError(
      'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv',
    )
  }
  // People rename files: the first bytes tell better than the name.
  if (bytes.length >= 5 && bytes[0] === 0x50 && bytes[1] === 0x4b) {
    return tabularFromRows(readXlsxRows(bytes, progress), 'xlsx')
  }
  if (extension === 'xlsx') throw newFileError('File .xlsx rusak atau bukan file Excel')
  if (extension !== 'csv' && extension !== 'txt') throw newFileError(wrongKindOfFile)
  return tabularFromRows(parseCsvRows(decodeImportText(bytes)), 'csv')
}

function tabularFromRows(rows: Iterable<TabularRow>, sourceKind: 'csv' | 'xlsx'): ImportTable {
  const allRows: TabularRow[] = []
  let tooMany = 0
  for (const row of rows) {
    if (row.cells.every(cell => cell.trim() === '')) continue
    if (allRows.length > maxDataRows) tooMany++
    else allRows.push(row)
  }
  if (allRows.length === 0) throw newFileError('File kosong: tidak ada baris judul kolom')
  const [header, ...dataRows] = allRows
  if (tooMany > 0) {
    const limit = formatGroupedInt(maxDataRows)
    const found = formatGroupedInt(maxDataRows + tooMany)
    throw newFileError(
      `Maksimal ${limit} baris per impor (file ini ${found} baris). Bagi menjadi beberapa file`,
    )
  }
  return {
    headers: header.cells.map(cell => cell.trim()),
    rows: dataRows,
    sourceKind,
    headerRowNumber: header.rowNumber,
    allRows,
  }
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
