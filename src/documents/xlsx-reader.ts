/*
 * Unpacks an .xlsx archive and gives its visible sheets as lazy sources of rows. What the sheets
 * share (strings, date styles, the 1904 flag) is parsed once and handed down as one `Workbook`,
 * while a sheet's XML is kept whole and only cut into rows when somebody iterates. Each cell's
 * text then comes from its type attribute and, for plain numbers, from its style's place in
 * `dateStyles`. An archive without a workbook or usable sheet ends in an error, but a broken
 * reference inside a cell just gives empty text.
 */
import { newFileError, wrongKindOfFile } from './file-error'
import {
  excelSerialToDate,
  isBuiltInDateFormat,
  isDateFormatCode,
  isRealNumberText,
  normalizeNumberText,
} from './spreadsheet-values'
import { noColumns, type TabularRow } from './tabular-row'
import { decodeXmlEntities, parseXmlAttributes, xmlElementFinder } from './xml'
import { readZipEntries } from './zip/zip-reader'

/** What a cell's text depends on besides the cell itself. */
interface Workbook {
  /**
   * Cells point here by position, so empty strings keep their place too.
   */
  readonly sharedStrings: readonly string[]
  /** Whether a cell format, by its index, shows a date. */
  readonly dateStyles: readonly boolean[]
  readonly uses1904Dates: boolean
}

interface CellValue {
  readonly text: string
  /**
   * Missing for texts, booleans and error codes.
   */
  readonly kind?: 'number' | 'date'
}

type ZipEntries = ReadonlyMap<string, Uint8Array>

type OnProgress = (done: number, total: number) => void

/**
 * Counted from 0 and still read itself. `readRow` pads up to a cell's column, so without this
 * limit a lone cell in XFD would cost 16383 empty strings.
 */
const lastColumn = 300
const rowsPerReport = 200

const sheets = xmlElementFinder('sheet')
const relationships = xmlElementFinder('Relationship')
const sharedItems = xmlElementFinder('si')
const texts = xmlElementFinder('t')
const numberFormats = xmlElementFinder('numFmt')
const cellFormatLists = xmlElementFinder('cellXfs')
const cellFormats = xmlElementFinder('xf')
const rowElements = xmlElementFinder('row')
const cellElements = xmlElementFinder('c')
const values = xmlElementFinder('v')

export interface SheetReader {
  readonly name: string
  /** Blank rows too; one by one, since a small file can hold very many. */
  readonly readRows: (onProgress: OnProgress) => Iterable<TabularRow>
}

/** The sheets that people see, without guides: our own templates carry one beside the data. */
export function readXlsxSheets(bytes: Uint8Array): SheetReader[] {
  const entries = readZipEntries(bytes)
  const workbookXml = readXlsxEntryText(entries, 'xl/workbook.xml')
  // An OpenDocument file (.ods) is an archive too.
  if (entries.has('content.xml')) throw newFileError(wrongKindOfFile)
  // Empty text stands for a missing entry as well. An .ods lacks this one too, so its own check
  // has to come first.
  if (workbookXml === '') throw newFileError('File .xlsx rusak (workbook tidak ada)')
  // A listed sheet whose entry is missing or empty drops out here, and the others are still read.
  const found = findSheets(entries, workbookXml)
    .map(({ name, path }) => ({ name, xml: readXlsxEntryText(entries, path) }))
    .filter(({ xml }) => xml !== '')
  if (found.length === 0) throw newFileError('File .xlsx tidak berisi lembar data')
  const workbook: Workbook = {
    sharedStrings: Array.from(sharedItems(readXlsxEntryText(entries, 'xl/sharedStrings.xml')), item =>
      xlsxRichText(item.content),
    ),
    dateStyles: readDateStyles(readXlsxEntryText(entries, 'xl/styles.xml')),
    uses1904Dates: /date1904\s*=\s*"(1|true)"/.test(workbookXml),
  }
  return found.map(({ name, xml }) => ({
    name,
    // `readRows` is a generator: nothing is parsed before the first row is asked for, and each
    // call starts again from the top.
    readRows: onProgress => readRows(xml, workbook, onProgress),
  }))
}

/** Some programs write other capitals than the format asks for. */
function readXlsxEntryText(entries: ZipEntries, name: string): string {
  // The slow search through all names runs only when the exact one is absent. Decoding `undefined`
  // gives '', which callers take as "not there".
  const found =
    entries.get(name) ?? Array.from(entries).find(([key]) => key.toLowerCase() === name.toLowerCase())?.[1]
  return new TextDecoder().decode(found)
}

function findSheets(entries: ZipEntries, workbookXml: string): { name: string; path: string }[] {
  const targets = new Map<string, string>()
  for (const { tag } of relationships(readXlsxEntryText(entries, 'xl/_rels/workbook.xml.rels'))) {
    const attributes = parseXmlAttributes(tag)
    const id = attributes.get('Id')
    const target = attributes.get('Target')
    if (id !== undefined && target !== undefined) targets.set(id, target)
  }
  // Keeps the order of the workbook, not that of the archive.
  const found = Array.from(sheets(workbookXml), ({ tag }) => parseXmlAttributes(tag)).flatMap(attributes => {
    const name = attributes.get('name')?.trim() ?? ''
    const isHidden = (attributes.get('state') ?? 'visible') !== 'visible'
    // `parseXmlAttributes` keeps the prefix "r:" but cuts off others, so a file with another
    // prefix for relationships has its id under plain "id".
    const target = targets.get(attributes.get('r:id') ?? attributes.get('id') ?? '')
    if (isHidden || target === undefined || ['petunjuk', 'panduan'].includes(name.toLowerCase())) return []
    // Targets may start at the archive's root or at "xl/": "/xl/worksheets/sheet1.xml" and
    // "worksheets/sheet1.xml" both become "xl/worksheets/sheet1.xml".
    const path = target.replace(/^\//, '')
    return { name, path: path.startsWith('xl/') ? path : `xl/${path}` }
  })
  if (found.length > 0) return found
  // Without a usable list one worksheet is taken by its file name. The sort goes by text, where
  // "sheet1.xml" stands before "sheet10.xml".
  const paths = Array.from(entries.keys()).filter(name => /^xl\/worksheets\/sheet\d+\.xml$/.test(name))
  return paths
    .sort()
    .slice(0, 1)
    .map(path => ({ name: '', path }))
}

/** One without an end takes the rest with it, so that the end is looked for only once. */
const readingAids = /<(?:[\w.-]+:)?rPh[\s>][\s\S]*?(?:<\/(?:[\w.-]+:)?rPh\s*>|$)/g

/** The text of a string made of parts with their own fonts, without the reading aids of Japanese. */
function xlsxRichText(xml: string): string {
  // Reading aids hold `t` elements of their own, which would otherwise end up in the text. The
  // cheap check spares most strings the pattern.
  const written = xml.includes('rPh') ? xml.replace(readingAids, '') : xml
  let text = ''
  for (const { content } of texts(written)) text += decodeXmlEntities(content)
  return text
}

/**
 * A cell names a format by position, the format names a number format by id, and that id is either
 * built in or defined in this file. The result is indexed by the first of these.
 */
function readDateStyles(stylesXml: string): boolean[] {
  const customDateFormats = new Map<number, boolean>()
  for (const { tag } of numberFormats(stylesXml)) {
    const attributes = parseXmlAttributes(tag)
    customDateFormats.set(
      integerOr(-1, attributes.get('numFmtId')),
      isDateFormatCode(attributes.get('formatCode') ?? ''),
    )
  }
  // Only the `xf` elements of this list count: styles.xml has others in `cellStyleXfs`, and mixing
  // them in would shift every index.
  const formats = cellFormatLists(stylesXml).next().value?.content ?? ''
  return Array.from(cellFormats(formats), ({ tag }) => {
    const id = integerOr(0, parseXmlAttributes(tag).get('numFmtId'))
    return isBuiltInDateFormat(id) || customDateFormats.get(id) === true
  })
}

function* readRows(sheetXml: string, workbook: Workbook, onProgress: OnProgress): Iterable<TabularRow> {
  let nextNumber = 1
  // Collected first so that the total is known for progress; the cells inside are still parsed one
  // row at a time.
  const elements = Array.from(rowElements(sheetXml))
  for (const [index, { tag, content }] of elements.entries()) {
    if (index % rowsPerReport === 0) onProgress(index, elements.length)
    // A row without a number follows the one before: after r="5" comes 6.
    const rowNumber = integerOr(nextNumber, parseXmlAttributes(tag).get('r'))
    nextNumber = rowNumber + 1
    yield readRow(rowNumber, content, workbook)
  }
}

function readRow(rowNumber: number, rowXml: string, workbook: Workbook): TabularRow {
  const cells: string[] = []
  const marked = { number: new Set<number>(), date: new Set<number>() }
  // One before the first, so that a leading cell without a reference lands in column 0.
  let column = -1
  for (const { tag, content } of cellElements(rowXml)) {
    const attributes = parseXmlAttributes(tag)
    const reference = attributes.get('r')
    column = reference === undefined ? column + 1 : columnIndex(reference)
    if (column < 0 || column > lastColumn) continue
    const { text, kind } = readCell(attributes, content, workbook)
    if (text === '') continue
    // Gaps are filled only once a later cell has text: texts in A and D give four cells, while
    // blanks at the end of a row add none.
    while (cells.length < column) cells.push('')
    cells[column] = text
    if (kind) marked[kind].add(column)
  }
  const { number, date } = marked
  return {
    rowNumber,
    cells,
    numericCells: number.size ? number : noColumns,
    dateCells: date.size ? date : noColumns,
  }
}

/** "A1" gives 0, "AA7" 26; -1 without letters. */
function columnIndex(reference: string): number {
  const letters = /^[A-Z]*/.exec(reference.toUpperCase())![0]
  let column = 0
  // Letters are digits from 1 to 26, hence the 1 taken off at the end: "AA" goes 1, then 1 * 26 +
  // 1 = 27, and gives 26.
  for (const letter of letters) column = column * 26 + letter.charCodeAt(0) - 64
  return column - 1
}

function readCell(attributes: Map<string, string>, cellXml: string, workbook: Workbook): CellValue {
  // Inline strings keep their text in `is` instead of `v`, so their case reads the whole cell.
  const raw: string = values(cellXml).next().value?.content ?? ''
  switch (attributes.get('t')) {
    case 's':
      // An index that is no integer becomes -1, where no string stands, and the cell counts as
      // empty.
      return { text: workbook.sharedStrings[integerOr(-1, raw)] ?? '' }
    case 'inlineStr':
      return { text: xlsxRichText(cellXml) }
    case 'str':
    case 'e':
      return { text: decodeXmlEntities(raw) }
    case 'b':
      return { text: raw === '1' ? 'ya' : 'tidak' }
    default:
      // Numbers usually carry no type at all. Without a style the index is -1, which is never a
      // date.
      return readNumber(raw.trim(), workbook, integerOr(-1, attributes.get('s')))
  }
}

function readNumber(raw: string, workbook: Workbook, style: number): CellValue {
  if (raw === '') return { text: '' }
  if (workbook.dateStyles[style] && isRealNumberText(raw)) {
    const date = excelSerialToDate(Number(raw), workbook.uses1904Dates)
    // A phone number in a date column is no day; people get back what they typed.
    if (/^\d{4}-/.test(date)) return { text: date, kind: 'date' }
  }
  return { text: normalizeNumberText(raw), kind: 'number' }
}

/**
 * Spaces and a sign are allowed; "1.5", an empty text and a missing attribute give the fallback.
 */
function integerOr(fallback: number, text: string | undefined): number {
  return text !== undefined && /^\s*[+-]?\d+\s*$/.test(text) ? Number(text) : fallback
}
