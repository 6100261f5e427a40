/*
 * Runs whole files through `readTabularFile` and compares the table or the error that comes out.
 * Workbooks are mostly put together in memory: by the program's own writer where an ordinary file
 * will do, and from bare XML parts where the reader has to cope with unusual ones. One fixture
 * comes from another program. Delimited text follows, then the files that are refused with a
 * message for the user.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { excelSerialToDate, isDateFormatCode } from './spreadsheet-values'
import { readTabularFile } from './tabular-file'
import { buildMultiSheetXlsx, buildSingleSheetXlsx } from './xlsx-writer'
import { buildZipArchive } from './zip/zip-writer'

const utf8 = (text: string) => new TextEncoder().encode(text)

/**
 * Workbooks pass under the default name "data.csv" too, because the first bytes are looked at
 * before the extension.
 */
const readTable = (content: string | Uint8Array, name = 'data.csv') =>
  readTabularFile({ progress: () => {} }, typeof content === 'string' ? utf8(content) : content, name)

/** Every row that isn't blank: its number, then its cells. */
const rowsOf = (content: string | Uint8Array) =>
  readTable(content).allRows.map(({ rowNumber, cells }) => [rowNumber, ...cells])

// Spreadsheets

/** A workbook of one sheet as sparse as some programs write it; cell format 1 shows days. */
function workbookOf(rows: string, workbookXml = '<x:workbook/>'): Uint8Array {
  // The odd capitals in the part names, the `x:` prefixes and the absence of relationships are
  // deliberate: the reader has to find the sheet and its styles all the same.
  const parts = {
    'XL/Workbook.xml': workbookXml,
    'xl/styles.xml':
      '<numFmt numFmtId="170" formatCode="d mmm yyyy"/><cellXfs><xf/><xf numFmtId="170"><alignment/></xf></cellXfs>',
    'xl/worksheets/sheet1.xml': `<x:sheetData>${rows}</x:sheetData>`,
  }
  return buildZipArchive(Object.entries(parts).map(([name, xml]) => ({ name, data: utf8(xml) })))
}

// Each case would grow out of hand with a pattern that backtracks or a search that starts over at
// each tag. In the last one KN is column 300, so filling up each row to that cell would make 45
// million cells. Its rows are blank and don't count towards the limit of rows.
test.each([
  ['a word of 80,000 letters in a tag', `<row ${'a'.repeat(80_000)}/>`],
  ['60,000 digits and a letter', `<row><c><v>${'1'.repeat(60_000)}x</v></c></row>`],
  ['60,000 reading aids without an end', `<row><c t="inlineStr">${'<rPh>'.repeat(60_000)}</c></row>`],
  ['150,000 rows with an empty cell far to the right', '<row><c r="KN1"/></row>'.repeat(150_000)],
])('%s hold the reader for no time', (_, rows) => {
  const workbook = workbookOf(`<row><c><v>1</v></c></row>${rows}`)
  // The processor's time, not the clock's: other tests run beside this one.
  const before = process.cpuUsage()
  expect(readTable(workbook).headers).toEqual(['1'])
  // `cpuUsage` counts in microseconds, so this allows two seconds.
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(2000)
})

test('reads a workbook of LibreOffice, whatever the file is called', () => {
  // Its sheet "Data" stands behind " Petunjuk ": C2 and D2 are merged, E3, F3 and E6 are formulas.
  const table = readTable(readFileSync(join(import.meta.dirname, 'fixtures/libreoffice.xlsx')), 'data.csv')
  // The first bytes outweigh the name, and the header is the first row that isn't blank, here row
  // 2.
  expect(table).toMatchObject({ sourceKind: 'xlsx', headerRowNumber: 2 })
  expect(table.headers).toEqual(['Nama', 'Masuk', 'Iuran & denda', '', 'Jumlah', 'Lunas', 'Jam'])
  // Blank rows are left out but still counted, so the second entry keeps its number 6. The time
  // 0.25 stays a number, as its format shows no day, and "0812" was stored as text and keeps its
  // zero.
  expect(table.rows).toEqual([
    {
      rowNumber: 3,
      cells: ['Siti Aminah', '2024-01-01', '50000', '2500.5', '52500.5', 'ya', '0.25'],
      numericCells: new Set([2, 3, 4, 6]),
      dateCells: new Set([1]),
    },
    {
      rowNumber: 6,
      cells: ['Siti Aminah', '', '', '0812', 'Siti Aminah <RT 5>'],
      numericCells: new Set(),
      dateCells: new Set(),
    },
  ])
})

// A sheet of instructions is passed over whatever the capitals and spaces around its name, but the
// whole name must match: "Petunjuk Impor" is read like any other sheet.
test.each([
  [' PANDUAN ', 'Data'],
  ['Petunjuk Impor', 'Petunjuk Impor'],
])('of the sheets "%s" and "Data" reads "%s"', (first, chosen) => {
  // Each sheet holds just its own name, so the header tells which one was read.
  const sheets = [first, 'Data'].map(name => ({
    name,
    rows: [[name]],
    textColumns: new Set<number>(),
    columnWidths: [],
  }))
  expect(readTable(buildMultiSheetXlsx(sheets)).headers).toEqual([chosen])
})

test('hidden sheets and empty ones are passed over, and the others named', () => {
  // The order matters: a hidden sheet and an empty one stand before "Kas", which must still be the
  // one that is read. "Rekap" is then the only other sheet to offer.
  const sheets = { Lama: 'hidden', Kosong: 'visible', Kas: 'visible', Rekap: 'visible', Rumus: 'veryHidden' }
  const names = Object.keys(sheets)
  const parts = {
    'xl/workbook.xml': Object.entries(sheets)
      .map(([name, state]) => `<sheet name="${name}" state="${state}" r:id="${name}"/>`)
      .join(''),
    'xl/_rels/workbook.xml.rels': names
      .map(name => `<Relationship Id="${name}" Target="worksheets/${name}.xml"/>`)
      .join(''),
    ...Object.fromEntries(
      names.map(name => [
        `xl/worksheets/${name}.xml`,
        `<row><c t="str"><v>${name === 'Kosong' ? '' : name}</v></c></row>`,
      ]),
    ),
  }
  const workbook = buildZipArchive(Object.entries(parts).map(([name, xml]) => ({ name, data: utf8(xml) })))
  const { headers, sheetName, otherSheets } = readTable(workbook)
  expect([headers, sheetName, otherSheets.map(sheet => sheet.sheetName)]).toEqual([['Kas'], 'Kas', ['Rekap']])
})

// Whole numbers lose their point and exponent, which matters for phone numbers such as
// 628123456780. A fraction with an exponent is written out to six places and its last zeros are
// cut: 0.001500 becomes 0.0015. Without an exponent, 3.14 stays as it is stored.
test.each([
  ['12.0', '12'],
  ['1.0E3', '1000'],
  ['6.2812345678E11', '628123456780'],
  ['1.5E-3', '0.0015'],
  ['3.14', '3.14'],
  ['-0', '0'],
])('the number %s reads as %s', (stored, text) => {
  const [row] = readTable(workbookOf(`<row><c><v>${stored}</v></c></row>`)).allRows
  expect(row).toMatchObject({ cells: [text], numericCells: new Set([0]) })
})

test('reads cells in any place and shape', () => {
  // The first row has its cells in reverse order, a character reference and a reading aid that
  // must not end up in the name. The rows after it carry no number and are counted on from 3, so
  // the last one is row 5. There both cells have the format of days, but 628123456789 is far too
  // large for a date and stays a number. KP is column 302, too far to the right to be kept.
  const rows = [
    '<x:row r="3"><x:c r="D3" t="b"><x:v>0</x:v></x:c><x:c r="A3" t="inlineStr"><x:is><x:t>&#83;iti</x:t><x:rPh><x:t>!</x:t></x:rPh></x:is></x:c></x:row>',
    '<x:row/>',
    '<x:row><x:c s="1"><x:v>45292.75</x:v></x:c><x:c s="1"><x:v>628123456789</x:v></x:c><x:c r="KP5"><x:v>1</x:v></x:c></x:row>',
  ]
  const none = new Set()
  expect(readTable(workbookOf(rows.join(''))).allRows).toEqual([
    { rowNumber: 3, cells: ['Siti', '', '', 'tidak'], numericCells: none, dateCells: none },
    {
      rowNumber: 5,
      cells: ['2024-01-01', '628123456789'],
      numericCells: new Set([1]),
      dateCells: new Set([0]),
    },
  ])
})

test('counts days as either calendar of spreadsheets does', () => {
  // From serial 60 on, the count starts one day earlier to make up for the 29 February that never
  // was: 59 days after 31 December 1899 and 60 days after 30 December are both 28 February.
  expect([1, 59, 60, 61, 45292].map(serial => excelSerialToDate(serial))).toEqual([
    '1900-01-01',
    '1900-02-28',
    '1900-02-28',
    '1900-03-01',
    '2024-01-01',
  ])
  // The same serial falls 1,462 days later in the calendar of 1904. The spaces around "=" and the
  // word "true" instead of 1 must be understood as well.
  const since1904 = workbookOf('<row><c s="1"><v>45292</v></c></row>', '<workbookPr date1904 = "true"/>')
  expect(rowsOf(since1904)).toEqual([[1, '2028-01-02']])
})

test('tells number formats of days from others', () => {
  // Quoted words, brackets and escaped characters are removed before a "d" or "y" is looked for.
  // So the letters in "hari dibayar", [Red] and \d don't count, while the capital D behind a
  // language code does.
  expect(['dd/mm/yyyy', '[$-421]D mmmm', 'yyyy'].filter(isDateFormatCode)).toHaveLength(3)
  expect(['hh:mm', '#,##0 "hari dibayar"', '[Red]0', '0\\d'].filter(isDateFormatCode)).toEqual([])
})

test('a long list tells how far its reading has come', () => {
  // One header and 5,000 rows below it, the most that is accepted.
  const rows = Array.from({ length: 5001 }, (_, row) => [`Warga ${row}`, row])
  const file = buildSingleSheetXlsx('Data', rows)
  const reports: number[] = []
  const context = { progress: (done: number, total: number) => reports.push(done / total) }
  const table = readTabularFile(context, file, 'Daftar.xlsx')
  expect(table.rows.at(-1)).toMatchObject({ rowNumber: 5001, cells: ['Warga 5000', '5000'] })
  expect(reports.length).toBeGreaterThan(10)
  // Compared with its own sorted copy: the progress must not go backwards.
  expect(reports).toEqual([...reports].sort((a, b) => a - b))
  expect(reports.at(-1)).toBeGreaterThan(0.9)
})

// Delimited text

test.each<[string, string, (string | number)[][]]>([
  [
    'line breaks in quotes',
    'a,b\n"x\ny",1\nz,2',
    [
      [1, 'a', 'b'],
      [2, 'x\ny', '1'],
      [4, 'z', '2'],
    ],
  ],
  [
    'quotes',
    '"a ""b""" c,d "e"\r\n"f',
    [
      [1, 'a "b" c', 'd "e"'],
      [2, 'f'],
    ],
  ],
  [
    'old line ends',
    'a\rb\r\rc\r',
    [
      [1, 'a'],
      [2, 'b'],
      [4, 'c'],
    ],
  ],
  ['more semicolons than commas', '\uFEFFa;b,c;d', [[1, 'a', 'b,c', 'd']]],
  ['as many semicolons as commas', 'a,b;c\n,\n', [[1, 'a', 'b;c']]],
  ['tabs', 'a\tb,c\t\n', [[1, 'a', 'b,c', '']]],
  [
    'a title above the table',
    'Stok, Mei\n\na;b\nc;2,5',
    [
      [1, 'Stok, Mei'],
      [3, 'a', 'b'],
      [4, 'c', '2,5'],
    ],
  ],
  ['blank lines on top', '\n ,\n Nama ,HP', [[3, ' Nama ', 'HP']]],
])('reads text with %s', (_, text, rows) => {
  // Row numbers count lines of the file: a quoted line break makes the next row number 4 instead
  // of 3, and blank lines are skipped but counted. The comma wins when there are as many
  // semicolons, and a title with a comma doesn't decide for the table below it. A quote that is
  // never closed runs to the end of the text, and cells keep their outer spaces.
  expect(rowsOf(text)).toEqual(rows)
})

test('reads text that is not UTF-8 as a Windows program wrote it', () => {
  // The byte for "é" with a semicolon behind it is not valid UTF-8, so the strict decoder throws
  // and the Windows table is used. There 0x92 is the curly apostrophe; in Latin-1 it would be a
  // control character.
  const text = Buffer.from('Café;Ma\x92ruf', 'latin1')
  expect(rowsOf(text)).toEqual([[1, 'Café', 'Ma’ruf']])
})

// What is refused

const people = (count: number) => `Nama\n${'Siti\n\n'.repeat(count)}`

// `wholeList` keeps up to 5,001 rows, the header being one of them. The blank line after each name
// doesn't count, or this file would be twice too long.
test('takes 5,000 rows', () => {
  expect(readTable(people(5000)).rows).toHaveLength(5000)
})

/**
 * Expected both for the extension, in capitals too, and for the first bytes of an old workbook
 * that is called .csv.
 */
const oldExcel =
  'File .xls (Excel lama) belum bisa dibaca. Buka di Excel / Google Sheets lalu simpan sebagai .xlsx atau .csv'

// An empty file and one with only blank cells get different messages, the second after parsing.
// The archives are told apart by what is in them, as `readXlsxSheets` isn't given the name: an
// empty one counts as a broken workbook, one with the content of another office format as the
// wrong kind of file. In the last case the message gives the number of rows found, 5,000 and one
// too many.
test.each<[name: string, content: string | Uint8Array, message: string]>([
  ['data.csv', '', 'File kosong'],
  ['DATA.XLS', 'Nama', oldExcel],
  ['data.csv', Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1, 0), oldExcel],
  ['data.xlsx', 'Nama', 'File .xlsx rusak atau bukan file Excel'],
  ['data.pdf', 'Nama', 'Pilih file .xlsx atau .csv'],
  ['data.xlsx', buildZipArchive([]), 'File .xlsx rusak (workbook tidak ada)'],
  [
    'data.ods',
    buildZipArchive([{ name: 'content.xml', data: utf8('<office:document-content/>') }]),
    'Pilih file .xlsx atau .csv',
  ],
  [
    'data.xlsx',
    buildZipArchive([{ name: 'xl/workbook.xml', data: utf8('<workbook/>') }]),
    'File .xlsx tidak berisi lembar data',
  ],
  ['data.txt', ' ,\n\n', 'File kosong: tidak ada baris judul kolom'],
  [
    'data.csv',
    people(5001),
    'Maksimal 5.000 baris per impor (file ini 5.001 baris). Bagi menjadi beberapa file',
  ],
])('refuses %s when it must', (name, content, message) => {
  expect(() => readTable(content, name)).toThrow(expect.objectContaining({ code: 'VALIDATION', message }))
})
