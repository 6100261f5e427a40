import type { ServiceContext } from '../../core/service-context'
import type { ImportMapping } from '../../shared/import-mapping'
import type { ImportTable } from '../tabular-file'
import { autoMapColumns, type ColumnMatch, detectHeaderRow } from './column-matching'
import { type ImportColumn, type Importer, importColumnsFor, withheldImportColumns } from './importer'
import { rowCellText } from './row-readers'
import { moveHeaderRow, normalizeHeaderKey } from './titles'

/** An import between reading the file and planning it. */
export interface ImportSession {
  readonly kind: string
  /** With its header where the titles were found. */
  readonly table: ImportTable
  readonly columns: readonly ImportColumn[]
  /** One for each title. */
  readonly matches: readonly ColumnMatch[]
}

/** Whoever wants only some of the importer's fields gives those. */
export function openImportSession(
  context: ServiceContext,
  importer: Importer,
  file: ImportTable,
  columns: readonly ImportColumn[] = importColumnsFor(context, importer),
): ImportSession {
  const withheld = withheldImportColumns(context, importer)
  const header = detectHeaderRow(file, columns, withheld)
  const table = header ? moveHeaderRow(file, header) : file
  return { kind: importer.kind, table, columns, matches: autoMapColumns(table.headers, columns, withheld) }
}

/** Whether somebody must look at the columns: one that is required is missing, or a title isn't understood. */
export function importNeedsMapping({ table, columns, matches }: ImportSession): boolean {
  const isSure = (key: string) => matches.some(({ field, level }) => field === key && level === 'sure')
  const isUnclear = ({ level }: ColumnMatch, index: number) =>
    level === 'guess' || (level === 'none' && normalizeHeaderKey(table.headers[index]) !== '')
  return columns.some(({ key, required }) => required && !isSure(key)) || matches.some(isUnclear)
}

export const defaultImportMapping = ({ matches }: ImportSession): ImportMapping =>
  matches.map(({ field }) => field ?? null)

/** The table with fields for titles. A column that is withheld keeps its title, so that the plan can warn of it. */
export const applyImportMapping = (
  { table, matches }: ImportSession,
  mapping: ImportMapping,
): ImportTable => ({
  ...table,
  headers: table.headers.map(
    (title, index) => mapping[index] ?? (matches[index].level === 'ignored' ? title : ''),
  ),
})

/** The first things that stand in a column, by which a person knows it. */
export function importSampleValues({ table }: ImportSession, column: number): string[] {
  const samples: string[] = []
  for (const row of table.rows) {
    const text = rowCellText(row, column).trim()
    if (text !== '') samples.push(text)
    if (samples.length === 3) break
  }
  return samples
}
