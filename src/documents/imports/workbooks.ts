/*
 * Builds the files an import gives to people. The template comes as CSV or as a workbook with a
 * second sheet of guidance, both from the same two rows; the error workbook joins the table that
 * was read with the plan's errors, so that wrong rows can be corrected and imported again.
 */
import { importCommonProblems, importGuideRules, importGuideSteps } from '../../shared/labels/import-guide'
import { buildTemplateCsv } from '../csv-writer'
import { isRealNumberText } from '../spreadsheet-values'
import type { ImportTable } from '../tabular-file'
import type { TabularRow } from '../tabular-row'
import { buildMultiSheetXlsx, type XlsxCell } from '../xlsx-writer'
import type { ImportColumn } from './importer'
import { rowCellText } from './row-readers'
import { type ImportPlan, rowsWithErrors } from './run'

/*
 * The files that an import hands to people: the template to fill in, and the wrong rows to correct.
 */

/** What can be imported, as a person is told. */
export interface ImportSubject {
  label: string
  description: string
  columns: readonly ImportColumn[]
}

/**
 * The titles are the bare keys, which fieldOfTitle compares before any alias, so a filled template
 * finds its columns again. The second row is an example.
 */
const importTemplateRows = (columns: readonly ImportColumn[]): string[][] => [
  columns.map(({ key }) => key),
  columns.map(({ example }) => example),
]

export const importTemplateCsvText = ({ columns }: ImportSubject): string =>
  buildTemplateCsv(importTemplateRows(columns))

export const buildImportTemplateWorkbook = (subject: ImportSubject) =>
  buildMultiSheetXlsx([
    {
      name: 'Data',
      rows: importTemplateRows(subject.columns),
      textColumns: new Set(subject.columns.flatMap(({ keepAsText }, index) => (keepAsText ? index : []))),
      columnWidths: [],
    },
    {
      name: 'Petunjuk',
      rows: importGuideSheetRows(subject),
      textColumns: new Set(),
      columnWidths: [60, 40, 45, 70],
    },
  ])

/**
 * Sections of different widths share one sheet, so every row is filled up to four cells, as many
 * as there are column widths; an empty row becomes four empty cells.
 */
const importGuideSheetRows = ({ label, description, columns }: ImportSubject): string[][] =>
  [
    [`Petunjuk impor: ${label}`],
    [description],
    [],
    ['Langkah'],
    ...importGuideSteps.map((step, index) => [`${index + 1}. ${step}`]),
    [],
    ['Kolom', 'Wajib?', 'Format & contoh', 'Catatan'],
    ...columns.map(({ key, required, hint, example, note = '' }) => [
      key,
      required ? 'Wajib' : 'Opsional',
      `${hint} — contoh: ${example}`,
      note,
    ]),
    [],
    ['Aturan'],
    ...importGuideRules.map(rule => [`• ${rule}`]),
    [],
    ['Kesalahan umum', 'Cara memperbaiki'],
    ...importCommonProblems.map(({ problem, fix }) => [problem, fix]),
  ].map(row => [...row, '', '', '', ''].slice(0, 4))

/** The wrong rows as they stand in the file, each with what is wrong with it. */
export function buildImportErrorWorkbook({ headers, rows }: ImportTable, plan: ImportPlan) {
  // Errors are matched by the row number in the file, not by position in `rows`, which starts
  // below the header. The table must therefore be the one that was planned.
  const errorsOf = new Map(rowsWithErrors(plan).map(({ rowNumber, errors }) => [rowNumber, errors]))
  const wrongRows = rows.flatMap(row => {
    const errors = errorsOf.get(row.rowNumber)
    // One cell for each title, then the errors in a column of their own. Cells to the right of the
    // last title are left out.
    return errors ? [[...headers.map((_, column) => cellAsRead(row, column)), errors.join('; ')]] : []
  })
  return buildMultiSheetXlsx([
    {
      name: 'Baris salah',
      rows: [[...headers, 'Kesalahan'], ...wrongRows],
      textColumns: new Set(headers.keys()),
      columnWidths: [...headers.map(() => 36), 120],
    },
  ])
}

/** A number stays one: as a text, 1.234 would come back as a thousand and more. */
function cellAsRead(row: TabularRow, column: number): XlsxCell {
  const text = rowCellText(row, column)
  // The cell must have been numeric in the file, too: "0812" typed as text stays text and keeps
  // its zero.
  const isNumber = row.numericCells.has(column) && isRealNumberText(text) && Number.isFinite(Number(text))
  return isNumber ? Number(text) : text
}
