import { type NamedFile, namedFile } from '../documents/named-file'
import { type ImportTable, readTabularFile } from '../documents/tabular-file'
import { buildMultiSheetXlsx } from '../documents/xlsx-writer'

/** A picked CSV file of these lines. */
export const aCsvFile = (...lines: string[]): NamedFile => namedFile('data.csv', lines.join('\n'), 'text/csv')

/** These lines as an importer gets them. */
export const aTable = (...lines: string[]): ImportTable =>
  readTable(new TextEncoder().encode(lines.join('\n')), 'data.csv')

/** A workbook with the lines of each sheet. */
export function aWorkbook(sheets: Record<string, readonly string[]>): ImportTable {
  const written = Object.entries(sheets).map(([name, lines]) => ({
    name,
    rows: lines.map(line => line.split(';')),
    textColumns: new Set<number>(),
    columnWidths: [],
  }))
  return readTable(buildMultiSheetXlsx(written))
}

export const readTable = (bytes: Uint8Array, name = 'data.xlsx'): ImportTable =>
  readTabularFile({ progress: () => {} }, bytes, name)

export const bytesOf = async ({ content }: NamedFile) => new Uint8Array(await content.arrayBuffer())
