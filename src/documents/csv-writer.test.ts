/*
 * Pins down the exact text of both CSV dialects and checks that cells which look like formulas
 * survive a round trip through the writer and the reader.
 */
import { expect, test } from 'vitest'
import { parseCsvRows } from './csv-reader'
import { buildExportCsv, buildTemplateCsv } from './csv-writer'

test('each dialect quotes what would break its columns', () => {
  // The template leaves "a,b" bare, since it splits only at semicolons. The empty last row becomes
  // an empty line, and no rows at all still give one line ending.
  const rows = [['Nama', 15000, '', 'a"b'], ['a,b', 'a;b', ' spasi ', 'dua\nbaris'], []]
  expect(buildExportCsv(rows)).toBe('Nama,15000,,"a""b"\r\n"a,b","a;b", spasi ,"dua\nbaris"\r\n\r\n')
  expect(buildTemplateCsv(rows)).toBe('\uFEFFNama;15000;;"a""b"\r\na,b;"a;b"; spasi ;"dua\nbaris"\r\n\r\n')
  expect(buildExportCsv([])).toBe('\r\n')
})

test.each([
  ['=HYPERLINK("http://x.id")', `"'=HYPERLINK(""http://x.id"")"`],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['+62-812-3456', "'+62-812-3456"],
  ['- titip kunci', "'- titip kunci"],
  ["'=1", "''=1"],
  ["'-5", "''-5"],
  ["Ma'ruf", "Ma'ruf"],
  ["'tua'", "'tua'"],
  ['+6281234567890', '+6281234567890'],
  ['-5.000', '-5.000'],
  ['-', '-'],
])('no spreadsheet program runs the text %s, and it comes back as it was', (text, written) => {
  const csv = buildExportCsv([['Nama', text]])
  expect(csv).toBe(`Nama,${written}\r\n`)
  expect(parseCsvRows(csv)[0].cells).toEqual(['Nama', text])
})
