/*
 * Builds one ZIP of the whole database: a readme, a few readable XLSX sheets, and a raw CSV copy
 * of each table that isn't internal. The permission check comes first, then the sheets and the
 * table copies are made, and after them the readme, which quotes the sheets' row counts. The audit
 * entry is written last, from the finished totals, so an export that throws leaves none. Large
 * tables pass through a generator in portions instead of being loaded whole.
 */
import { insertAuditLog } from '../../core/audit-log'
import { type AppDatabase, queryAll, queryOne } from '../../core/database'
import { requirePermission, type ServiceContext } from '../../core/service-context'
import { appClock } from '../../core/time'
import type { SqlValue } from '../../platform/sqlite'
import { buildExportCsv, type CsvCell } from '../csv-writer'
import type { NamedFile } from '../named-file'
import { buildSingleSheetXlsx, type XlsxCell } from '../xlsx-writer'
import { buildLargeZipArchive, type LargeZipEntry, largeZipEntry } from '../zip/zip-writer'
import { type ExportColumn, type ExportSheetDef, mainSheets } from './main-sheets'
import { exportPackageFileName, exportReadmeText } from './readme'

/*
 * Everybody can leave with all their data: an archive for people to read, not one to restore. Secrets stay out.
 */

/** Keys, and the program's own bookkeeping. */
const internalTables = new Set([
  'settings',
  'sync_outbox',
  'sync_flags',
  'counters',
  'integration_configs',
  'mobile_meta',
  'sync_row_extras',
])

/** Books that came from a server carry its list of schema changes. */
const isInternal = (table: string): boolean => internalTables.has(table) || table.endsWith('migrations')

/**
 * Matches the last word of a column name: pin_hash, api_secret and a plain token are withheld,
 * token_count is not. A new secret column must end in one of these words to stay out.
 */
const isExportableColumn = (name: string): boolean => !/(^|_)(hash|enc|secret|token)$/.test(name)

/**
 * Also the LIMIT of the query in exportTable, so it bounds how many row objects one query returns.
 */
const ROWS_AT_ONCE = 2000

export function exportAllData(context: ServiceContext): NamedFile {
  requirePermission(context, 'backup.manage')
  const { db, user } = context
  const businessName = queryOne<{ name: string }>(db, 'SELECT name FROM business_profile')?.name
  const at = appClock()
  const { content, tables, rows } = buildExportAllFiles(context, at, businessName)
  const name = exportPackageFileName(businessName, at)
  insertAuditLog(db, user.id, 'EXPORT_ALL_DATA', 'system', { after: { file: name, tables, rows } })
  return { name, content }
}

interface ExportPackage {
  content: Blob
  tables: number
  /** Of all the tables' copies together. */
  rows: number
}

function buildExportAllFiles(
  { db, progress }: ServiceContext,
  at: Date,
  businessName: string | undefined,
): ExportPackage {
  const tables = listTables(db)
  // Sheets and tables share one progress scale: with 8 sheets and 40 tables, the first table
  // reports 8 of 48.
  const total = mainSheets.length + tables.length
  const sheets = mainSheets.map((sheet, index) => {
    progress(index, total)
    return exportSheet(db, sheet)
  })
  const copies = tables.flatMap((table, index) => {
    progress(sheets.length + index, total)
    return exportTable(db, table) ?? []
  })
  const readme = exportReadmeText(at, businessName, sheets, tables.length)
  // The readme is made after the sheets, but stands first in the archive.
  const entries = [largeZipEntry('BACA-SAYA.txt', [utf8(readme)]), ...sheets, ...copies]
  // Counts the raw copies alone, because the main sheets show the same records a second time.
  const rows = copies.reduce((sum, copy) => sum + copy.rows, 0)
  return { content: buildLargeZipArchive(entries), tables: tables.length, rows }
}

const listTables = (db: AppDatabase): string[] =>
  queryAll<{ name: string }>(
    db,
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
  )
    .map(({ name }) => name)
    .filter(name => !isInternal(name))

function exportSheet(db: AppDatabase, { fileName, sheetName, columns, from }: ExportSheetDef) {
  // Aliases by position keep columns apart that share a name, such as i.name and v.name, which
  // would otherwise fall together in one row object. They also let the value at an index find its
  // column definition.
  const selected = columns.map(([, expression], index) => `${expression} AS c${index}`)
  const rows = queryAll(db, `SELECT ${selected.join(', ')} FROM ${from}`).map(row =>
    Object.values(row).map((value, index) => sheetCell(value, columns[index])),
  )
  const data = buildSingleSheetXlsx(sheetName, [columns.map(([title]) => title), ...rows])
  return { ...largeZipEntry(fileName, [data]), sheetName, rows: rows.length }
}

function sheetCell(value: SqlValue, [, , kind]: ExportColumn): XlsxCell {
  // 2500 becomes a real 2.5. A null quantity isn't a number, so it goes on to exportCellValue and
  // becomes an empty cell.
  if (kind === 'qty' && typeof value === 'number') return { real: value / 1000 }
  if (kind === 'bool') return value === 1 ? 'ya' : 'tidak'
  return exportCellValue(value)
}

function exportCellValue(value: SqlValue): CsvCell {
  // Null becomes an empty cell; bytes become base64, as neither format has a cell for them.
  if (!(value instanceof Uint8Array)) return value ?? ''
  return btoa(Array.from(value, byte => String.fromCharCode(byte)).join(''))
}

const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`

/** In portions: as objects, the rows of a large table take ten times the memory of their text. */
function exportTable(db: AppDatabase, table: string): (LargeZipEntry & { rows: number }) | undefined {
  const columns = queryAll<{ name: string }>(db, 'SELECT name FROM pragma_table_info(?)', [table])
    .map(({ name }) => name)
    .filter(isExportableColumn)
  // The caller turns undefined into an empty list, so a table without exportable columns gets no
  // file.
  if (columns.length === 0) return undefined
  // Each portion starts after the last rowid of the one before, so rows are neither skipped nor
  // repeated. The rowid comes first as "place", to be cut off again before writing.
  const sql = `SELECT rowid AS place, ${columns.map((name, index) => `${quoted(name)} AS c${index}`).join(', ')}
    FROM ${quoted(table)} WHERE rowid > ? ORDER BY rowid LIMIT ${ROWS_AT_ONCE}`
  let rows = 0
  function* portions() {
    // The header goes out even for an empty table. buildExportCsv ends its text with a line break,
    // so the portions join into one CSV; only this first one carries the byte-order mark.
    yield utf8(`\uFEFF${buildExportCsv([columns])}`)
    // Starts far below zero because a rowid may be negative.
    let portion = queryAll(db, sql, [Number.MIN_SAFE_INTEGER])
    while (portion.length > 0) {
      yield utf8(buildExportCsv(portion.map(row => Object.values(row).slice(1).map(exportCellValue))))
      rows += portion.length
      portion = queryAll(db, sql, [portion.at(-1)!.place])
    }
  }
  const entry = largeZipEntry(`lengkap/${table}.csv`, portions())
  // The count grows as the portions are drawn, so it must be read after largeZipEntry has gone
  // through them.
  return { ...entry, rows }
}

const utf8 = (text: string) => new TextEncoder().encode(text)
