/*
 * Builds small workbooks, unpacks them with the zip reader and compares the XML inside as text.
 * Both helpers go through `partOf`, which also checks the XML declaration of each part it opens.
 * The expected strings are exact, so even another order of attributes makes a test fail.
 */
import { expect, test } from 'vitest'
import { buildMultiSheetXlsx, buildSingleSheetXlsx } from './xlsx-writer'
import { readZipEntries } from './zip/zip-reader'

/** A part of a workbook without its first line. */
function partOf(workbook: Uint8Array, name: string): string {
  // Only two pieces are kept, so the XML has to stand on a single line behind the declaration. A
  // missing part decodes to '' and fails at the declaration.
  const [declaration, xml] = new TextDecoder().decode(readZipEntries(workbook).get(name)).split('\n')
  expect(declaration).toBe('<?xml version="1.0" encoding="UTF-8" standalone="yes"?>')
  return xml
}

const sheetDataOf = (workbook: Uint8Array) =>
  /<sheetData>.*<\/sheetData>/s.exec(partOf(workbook, 'xl/worksheets/sheet1.xml'))?.[0]

test('cells are written so that every program takes them', () => {
  // Row 1 gets the title style, and the empty row keeps its number so that the next is still 4.
  // The last text holds a control character, half an emoji before a whole one, and U+FFFF; only
  // the whole emoji may survive.
  const workbook = buildSingleSheetXlsx('Kas', [
    ['Jumlah'],
    [-1500, 1.5, { real: 2 }, { real: 0.25 }],
    [],
    ['<a> & "b"', 'bel\u0007 \ud83d😀\uffff'],
  ])
  expect(sheetDataOf(workbook)).toBe(
    [
      '<sheetData>',
      '<row r="1"><c r="A1" s="1" t="inlineStr"><is><t>Jumlah</t></is></c></row>',
      '<row r="2"><c r="A2"><v>-1500</v></c><c r="B2"><v>1.5</v></c><c r="C2"><v>2.0</v></c><c r="D2"><v>0.25</v></c></row>',
      '<row r="3"></row>',
      '<row r="4"><c r="A4" t="inlineStr"><is><t>&lt;a&gt; &amp; &quot;b&quot;</t></is></c>',
      '<c r="B4" t="inlineStr"><is><t>bel 😀</t></is></c></row>',
      '</sheetData>',
    ].join(''),
  )
})

test('a column is as wide as its longest text, within reason', () => {
  const workbook = buildSingleSheetXlsx('Kas', [
    ['no', 'nama'],
    [7, 'Siti Aminah', 'x'.repeat(300)],
  ])
  const sheet = partOf(workbook, 'xl/worksheets/sheet1.xml')
  // "nama" needs 4 + 2 = 6 and is raised to 10, "Siti Aminah" gets 11 + 2 = 13, and the 300
  // letters are cut to 50.
  expect(Array.from(sheet.matchAll(/ width="(\d+)"/g), ([, width]) => Number(width))).toEqual([10, 13, 50])
})

test('columns behind Z get two letters and more', () => {
  // Two letters reach to 26 + 26 * 26 = 702, so 703 columns are the fewest that show a third
  // letter.
  const workbook = buildSingleSheetXlsx('Kas', [Array(703).fill(0)])
  const letters = Array.from(sheetDataOf(workbook)!.matchAll(/<c r="([A-Z]+)1"/g), ([, found]) => found)
  const columns = [1, 26, 27, 52, 53, 702, 703].map(number => letters[number - 1])
  expect(columns).toEqual(['A', 'Z', 'AA', 'AZ', 'BA', 'ZZ', 'AAA'])
})

test('sheets to fill in keep their titles in view and their codes as text', () => {
  // The rows have three columns but only two widths, so the third falls back to 18. The title cell
  // keeps style 1 although its column is a text column.
  const workbook = buildMultiSheetXlsx([
    {
      name: 'Data',
      rows: [['Nama'], ['Siti', '0812', 5]],
      textColumns: new Set([0, 1]),
      columnWidths: [60, 40],
    },
    { name: 'Iuran & denda '.repeat(3), rows: [[]], textColumns: new Set([0]), columnWidths: [60] },
  ])
  expect(partOf(workbook, 'xl/worksheets/sheet1.xml')).toContain(
    [
      '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><cols>',
      '<col min="1" max="1" width="60" customWidth="1" style="2"/>',
      '<col min="2" max="2" width="40" customWidth="1" style="2"/>',
      '<col min="3" max="3" width="18" customWidth="1"/></cols><sheetData>',
      '<row r="1"><c r="A1" s="1" t="inlineStr"><is><t xml:space="preserve">Nama</t></is></c></row>',
      '<row r="2"><c r="A2" s="2" t="inlineStr"><is><t xml:space="preserve">Siti</t></is></c>',
      '<c r="B2" s="2" t="inlineStr"><is><t xml:space="preserve">0812</t></is></c><c r="C2"><v>5</v></c></row>',
    ].join(''),
  )
  // A sheet whose only row is empty has no columns, and then the whole element is left out.
  expect(partOf(workbook, 'xl/worksheets/sheet2.xml')).not.toContain('<cols>')
  // The long name has 42 characters and is cut to 31, counted before escaping: each "&" is one
  // character, not five.
  expect(partOf(workbook, 'xl/workbook.xml')).toContain(
    '<sheet name="Data" sheetId="1" r:id="rId1"/><sheet name="Iuran &amp; denda Iuran &amp; denda Iur" sheetId="2" r:id="rId2"/>',
  )
  // The styles take the first id behind those of the sheets.
  expect(partOf(workbook, 'xl/_rels/workbook.xml.rels')).toMatch(/Id="rId3" [^>]*Target="styles.xml"/)
})
