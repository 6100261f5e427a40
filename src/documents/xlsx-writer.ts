import { packWorkbook, spreadsheet2006 } from './xlsx-package'
import { xmlText } from './xml'

/** A quantity is given as `{ real: 2 }` and written as "2.0": a plain 2 counts as an integer. */
export type XlsxCell = string | number | { readonly real: number }

export interface XlsxSheet {
  readonly name: string
  /** The first row holds the titles. */
  readonly rows: readonly XlsxCell[][]
  /** Columns (from 0) that stay text when somebody types into them, so that 0812 keeps its zero. */
  readonly textColumns: ReadonlySet<number>
  /** In characters; what is missing gets a usual width. */
  readonly columnWidths: readonly number[]
}

const usualWidth = 18
/** Room for an amount that somebody types. */
const narrowestFit = 10
/** A longer text would push the columns after it off the screen. */
const widestFit = 50

const titleStyle = ' s="1"'
const textStyle = ' s="2"'

/** Its columns are as wide as what stands in them. */
export function buildSingleSheetXlsx(
  sheetName: string,
  rows: readonly XlsxCell[][],
): Uint8Array<ArrayBuffer> {
  const widths = fittingWidths(rows)
  const columns = columnsXml(widths.length, new Set(), widths)
  return packWorkbook([sheetName], [worksheetXml(columns + sheetDataXml(rows, '<t>', () => ''))], [])
}

function fittingWidths(rows: readonly XlsxCell[][]): number[] {
  const widths: number[] = []
  for (const row of rows) {
    for (const [column, value] of row.entries()) {
      const { length } = typeof value === 'object' ? realText(value.real) : String(value)
      widths[column] = Math.max(widths[column] ?? narrowestFit, Math.min(length + 2, widestFit))
    }
  }
  return widths
}

/** Sheets for people to fill in: the title row stays in view. */
export function buildMultiSheetXlsx(sheets: readonly XlsxSheet[]): Uint8Array<ArrayBuffer> {
  const worksheets = sheets.map(({ rows, textColumns, columnWidths }) => {
    const sheetData = sheetDataXml(rows, '<t xml:space="preserve">', column =>
      textColumns.has(column) ? textStyle : '',
    )
    const widestRow = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
    return worksheetXml(frozenTitleRow + columnsXml(widestRow, textColumns, columnWidths) + sheetData)
  })
  const textFormat = '<xf numFmtId="49" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>'
  return packWorkbook(
    sheets.map(sheet => sheet.name),
    worksheets,
    [textFormat],
  )
}

// Worksheets

const worksheetXml = (content: string): string =>
  `<worksheet xmlns="${spreadsheet2006}">${content}</worksheet>`

const frozenTitleRow =
  '<sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews>'

function columnsXml(count: number, textColumns: ReadonlySet<number>, widths: readonly number[]): string {
  if (count === 0) return ''
  const columns = Array.from({ length: count }, (_, column) => {
    const number = column + 1
    const style = textColumns.has(column) ? ' style="2"' : ''
    return `<col min="${number}" max="${number}" width="${widths[column] ?? usualWidth}" customWidth="1"${style}/>`
  })
  return `<cols>${columns.join('')}</cols>`
}

function sheetDataXml(
  rows: readonly XlsxCell[][],
  textTag: string,
  styleOfColumn: (column: number) => string,
): string {
  const rowTexts = rows.map((row, index) => {
    const cells = row.map((value, column) => {
      const style = index === 0 ? titleStyle : styleOfColumn(column)
      return cellXml(value, `r="${columnLetters(column + 1)}${index + 1}"${style}`, textTag)
    })
    return `<row r="${index + 1}">${cells.join('')}</row>`
  })
  return `<sheetData>${rowTexts.join('')}</sheetData>`
}

function cellXml(value: XlsxCell, attributes: string, textTag: string): string {
  if (typeof value === 'string')
    return `<c ${attributes} t="inlineStr"><is>${textTag}${xmlText(value)}</t></is></c>`
  return `<c ${attributes}><v>${typeof value === 'number' ? value : realText(value.real)}</v></c>`
}

function realText(value: number): string {
  const text = String(value)
  return /^-?\d+$/.test(text) ? `${text}.0` : text
}

/** 1 is "A", 26 "Z", 27 "AA". */
export function columnLetters(number: number): string {
  const rest = Math.floor((number - 1) / 26)
  return (rest > 0 ? columnLetters(rest) : '') + String.fromCharCode(65 + ((number - 1) % 26))
}
