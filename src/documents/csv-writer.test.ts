import { expect, test } from 'vitest'
import { buildExportCsv, buildTemplateCsv } from './csv-writer'

test('each dialect quotes what would break its columns', () => {
  const rows = [['Nama', 15000, '', 'a"b'], ['a,b', 'a;b', ' spasi ', 'dua\nbaris'], []]
  expect(buildExportCsv(rows)).toBe('Nama,15000,,"a""b"\r\n"a,b",a;b, spasi ,"dua\nbaris"\r\n\r\n')
  expect(buildTemplateCsv(rows)).toBe('\uFEFFNama;15000;;"a""b"\r\na,b;"a;b"; spasi ;"dua\nbaris"\r\n\r\n')
  expect(buildExportCsv([])).toBe('\r\n')
})
