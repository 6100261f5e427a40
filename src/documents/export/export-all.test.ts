/*
 * Runs the full export against a test group's database and opens the resulting archive again to
 * check names, order, formats, withheld columns and the audit entry. A second test copies a table
 * that is both long and oddly named, and compares the archive byte for byte with one written in a
 * single piece. The last two cover the permission and the fallback file name.
 */
import { expect, test } from 'vitest'
import { saveProduct } from '../../catalog/save-product'
import { aProduct } from '../../catalog/testing'
import { createUnit } from '../../catalog/units-and-categories'
import { execute, queryOne } from '../../core/database'
import { bytesOf, readTable } from '../../testing/files'
import { aGroup, moveClock } from '../../testing/group'
import { readZipEntries } from '../zip/zip-reader'
import { buildZipArchive } from '../zip/zip-writer'
import { exportAllData } from './export-all'
import { exportPackageFileName } from './readme'

/**
 * With ignoreBOM the decoder keeps the byte-order mark in the text, so the tests can see that it
 * was written.
 */
const text = (bytes: Uint8Array | undefined) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes)

test('the archive holds a readme, the main sheets and every table, and no secret', async () => {
  const { db, ask, context } = await aGroup()
  const unitId = createUnit(context, { code: 'ons', name: 'Ons', fractional: true })
  saveProduct(context, aProduct('Gula', { unitId, openingStockMilli: 2500 }))
  saveProduct(context, aProduct('Teh', { openingStockMilli: 2000 }))
  moveClock('2026-03-05T09:07')
  const file = await ask('documents', 'exportAll')
  expect(file.name).toBe('lumeka-data-rt-05-griya-melati-20260305-0907.zip')

  const bytes = await bytesOf(file)
  const members = readZipEntries(bytes)
  const names = [...members.keys()]
  const sheets = [
    'pelanggan',
    'produk',
    'stok',
    'penjualan',
    'penjualan_item',
    'pembayaran',
    'pengeluaran',
    'piutang',
  ]
  const copies = names.filter(name => name.startsWith('lengkap/'))
  // Order counts here: the readme first, the main sheets as they are defined, then the copies
  // sorted by name.
  expect(names).toEqual(['BACA-SAYA.txt', ...sheets.map(name => `${name}.xlsx`), ...[...copies].sort()])
  expect(copies).toContain('lengkap/vivov_members.csv')
  expect(copies.filter(name => /settings|sync_|counters|mobile_meta/.test(name))).toEqual([])
  // The dot stops at a line end, so the lookahead searches the header line alone for pin_hash.
  expect(text(members.get('lengkap/users.csv'))).toMatch(/^\uFEFFid,name,username,(?!.*pin_hash)/)
  expect(text(bytes)).not.toContain(queryOne(db, 'SELECT pin_hash FROM users')!.pin_hash)

  expect(text(members.get('BACA-SAYA.txt')).split('\r\n')).toEqual(
    expect.arrayContaining([
      'EKSPOR SEMUA DATA — LUMEKA VIVOV',
      'Usaha        : RT 05 Griya Melati',
      'Dibuat       : 05/03/2026 09.07',
      '- stok.xlsx                Stok per cabang (2 baris)',
      `FOLDER lengkap/ (${copies.length} tabel)`,
    ]),
  )
  // The readable sheet shows 2500 thousandths as 2.5, while the raw copy below keeps 2500.
  expect(text(members.get('stok.xlsx'))).toMatch(/<v>2\.5<\/v>.*<v>2\.0<\/v>/)
  expect(text(members.get('lengkap/stock_levels.csv'))).toContain(',2500,')
  const products = readTable(members.get('produk.xlsx')!).rows.map(({ cells }) => cells.join())
  expect(products).toContain('Gula,,,,,ons,STOCKED_GOOD,5000,3000,tidak')
  expect(
    queryOne(db, "SELECT after_json FROM audit_logs WHERE action = 'EXPORT_ALL_DATA'")!.after_json,
  ).toContain(file.name)
})

test('a table is copied whole, however long it is and whatever it holds', async () => {
  const { db, context } = await aGroup()
  // The one column of keys is withheld, which leaves no file for that table. The other table has
  // quotes in its name and a column called 2, which JavaScript would move to the front of a row
  // object if it were used as a key.
  execute(db, 'CREATE TABLE keys (token); CREATE TABLE "odd ""one""" (n, "2", api_secret)')
  // With 2000 rows at once, 4500 rows take three portions: 2000, 2000 and 500. The bytes ff 00
  // come out in base64 as /wA=.
  execute(
    db,
    `WITH RECURSIVE i(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM i WHERE n < 4500)
     INSERT INTO "odd ""one""" SELECT n, x'ff00', 'rahasia' FROM i`,
  )
  const bytes = await bytesOf(exportAllData(context))
  const members = readZipEntries(bytes)
  // Written in portions, it is what it would have been in one piece, checksums too.
  expect(Buffer.compare(bytes, buildZipArchive([...members].map(([name, data]) => ({ name, data }))))).toBe(0)
  expect(members.has('lengkap/keys.csv')).toBe(false)
  const rows = Array.from({ length: 4500 }, (_, index) => `${index + 1},/wA=\r\n`)
  expect(text(members.get('lengkap/odd "one".csv'))).toBe(`\uFEFFn,2\r\n${rows.join('')}`)
})

test('needs the right to make backups', async () => {
  const group = await aGroup()
  expect(() => exportAllData(group.as('ADMIN'))).toThrow('tidak memiliki akses')
})

test('a name without letters still gives a file name', () => {
  // Both characters turn into a single hyphen, which is then trimmed away, so the name falls back
  // to "usaha". Month 0 is January.
  expect(exportPackageFileName('★!', new Date(2026, 0, 2, 3, 4))).toBe('lumeka-data-usaha-20260102-0304.zip')
})
