import { markFormula } from './csv-formulas'

export type CsvCell = string | number

/** For other programs: with commas. Some split it at semicolons and tabs too, and a formula may stand behind one. */
export const buildExportCsv = (rows: readonly CsvCell[][]): string => joinRows(rows, csvExportCell, ',')

/** For people to fill in: a spreadsheet program set to Indonesian, where the comma is the decimal sign, splits it at semicolons and needs the byte-order mark to see the encoding. */
export const buildTemplateCsv = (rows: readonly CsvCell[][]): string =>
  `\uFEFF${joinRows(rows, csvTemplateCell, ';')}`

const csvExportCell = (value: CsvCell): string => quoteWhen(/[",;\t\r\n]/, value)

const csvTemplateCell = (value: CsvCell): string => quoteWhen(/[";\r\n]/, value)

function joinRows(rows: readonly CsvCell[][], cell: (value: CsvCell) => string, delimiter: string): string {
  return `${rows.map(row => row.map(cell).join(delimiter)).join('\r\n')}\r\n`
}

function quoteWhen(special: RegExp, value: CsvCell): string {
  const text = typeof value === 'string' ? markFormula(value) : String(value)
  return special.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
