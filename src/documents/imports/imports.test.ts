/*
 * These tests go through the same door as the program: a group of test books asks it to open,
 * preview and save files, and the database or a returned file is then inspected. They follow a
 * file from finding its header and matching its columns, through remembered mappings and refused
 * rows, to what is stored and logged. Most take the mapping that opening proposes, so opening has
 * to come before previewing or saving.
 */
import { expect, test } from 'vitest'
import { queryAll, queryOne } from '../../core/database'
import { putMeta } from '../../core/settings'
import { validateImportMapping } from '../../shared/import-mapping'
import { aCsvFile, bytesOf, readTable } from '../../testing/files'
import { aGroup, type TestGroup } from '../../testing/group'
import { type NamedFile, xlsxFile } from '../named-file'
import { buildSingleSheetXlsx } from '../xlsx-writer'
import type { ImportPurpose } from './answers/offered-imports'

/** With the mapping that the program proposes. */
const choiceFor = async ({ ask }: TestGroup, file: NamedFile, purpose: ImportPurpose) => ({
  purpose,
  mapping: (await ask('imports', 'open', file, purpose)).mapping,
})

// Null marks a column without a field. "Nama lengkap warga" gets nama by likeness when nothing
// else claims it, but loses it once a column is titled "Nama", even one further right: exact names
// are dealt out first.
test.each<[string, (string | null)[], boolean]>([
  ['Nama Pelanggan*;No. HP (WA);E-mail;Mobile Number;', ['nama', 'telepon', 'email', null, null], true],
  ['Customer Name;HP;;(kosong)', ['nama', 'telepon', null, null], false],
  ['Nama lengkap warga;HP', ['nama', 'telepon'], true],
  ['Nama lengkap warga;Nama;HP', [null, 'nama', 'telepon'], true],
  ['Nama;Kontak darurat', ['nama', null], true],
])('the titles %s', async (titles, mapping, needsMapping) => {
  const { ask } = await aGroup()
  // toMatchObject ignores other properties, yet arrays must have the same length, so the nulls at
  // the end count too.
  expect(await ask('imports', 'open', aCsvFile(titles, ';;;x'), 'customers')).toMatchObject({
    mapping,
    needsMapping,
  })
})

// The first line names too few fields, and the second names no required one. "Member;WA" stays
// data, because a later row must name more fields than the best so far, not just as many. The
// blank line still counts, which makes the header row 4.
test('the header is the row that names the most fields, a required one among them', async () => {
  const { ask } = await aGroup()
  const file = aCsvFile(
    'Nama;Toko Maju',
    'Alamat;Email;Catatan',
    '',
    'Nama;HP',
    'Ani;0812345678',
    'Member;WA',
  )
  expect(await ask('imports', 'open', file, 'customers')).toMatchObject({
    dataRows: 2,
    fileNotes: ['Judul kolom ditemukan di baris 4. Baris di atasnya dilewati.'],
    fileColumns: [{ title: 'Nama', samples: ['Ani', 'Member'] }, { title: 'HP' }],
  })
})

test('a mapping made by hand is remembered for the same titles, while it fits and is among the last 30', async () => {
  const { db, ask } = await aGroup()
  const fileWith = (title: string) => aCsvFile(`Siapa;${title}`, 'Ani;0812345678')
  const mapping = ['nama', 'telepon']
  const remember = (title: string) =>
    ask('imports', 'rememberMapping', fileWith(title), { purpose: 'customers', mapping })
  const open = (title: string, purpose: ImportPurpose = 'customers') =>
    ask('imports', 'open', fileWith(title), purpose)
  // Unreadable stored JSON has to act as an empty memory, or nothing could be remembered again.
  putMeta(db, 'import_mappings', '[broken')
  await remember('first')
  await remember('second')
  // Titles are normalised before they become a key, so capitals make no difference.
  expect(await open('FIRST')).toMatchObject({ mapping, isRemembered: true, needsMapping: false })
  // The key starts with the kind of import, so the same titles for another purpose find nothing.
  const { fields, isRemembered } = await open('first', 'receivables')
  expect(isRemembered).toBe(false)
  // Using nama twice and leaving out the balance breaks two rules, and both are reported together.
  expect(validateImportMapping(fields, ['nama', 'telepon', 'nama'])).toEqual([
    'Kolom wajib Saldo piutang belum dipasangkan.',
    'Dua kolom file dipasangkan ke Nama pelanggan. Pilih salah satu.',
  ])
  // Saving again moves "first" behind "second". With 29 more there are 31 mappings, and the cut to
  // 30 drops "second", now the oldest.
  await remember('first')
  for (let other = 0; other < 29; other++) await remember(`x${other}`)
  expect([(await open('first')).isRemembered, (await open('second')).isRemembered]).toEqual([true, false])
})

test('wrong rows keep the file out, and come back corrected with the same numbers', async () => {
  const group = await aGroup()
  const { db, ask } = group
  // The number 1.234 means 1.234 kg, but the text "1.234" means 1234 pieces. Both must survive the
  // round trip through the file of wrong rows.
  const rows = [
    ['nama', 'harga', 'stok', 'satuan'],
    ['Teh', 5000, 24, 'botol'],
    ['Gula', 'mahal', 1.234, 'kg'],
    ['Kopi', '15,000', '1.234', 'pcs'],
    ['Garam', -1, 2, 'kg'],
  ]
  const file = xlsxFile('stok', buildSingleSheetXlsx('Data', rows))
  const choice = await choiceFor(group, file, 'products')
  // Only Teh could be created; the other three each have a refused price.
  expect(await ask('imports', 'preview', file, choice)).toMatchObject({
    created: 1,
    lists: { problems: { count: 3 }, changes: { count: 1 }, all: { count: 4 } },
  })
  // Rows are numbered as in the spreadsheet, with the titles as row 1, so Gula is row 3.
  await expect(ask('imports', 'save', file, choice, true)).rejects.toThrow(
    /^Ada 3 baris yang salah, tidak ada yang disimpan\. Baris 3: harga jual bukan angka: "mahal"; Baris 4: harga jual "15,000" membingungkan .*; Baris 5: harga jual tidak boleh minus$/,
  )
  // Even the good row Teh was not stored.
  expect(queryAll(db, 'SELECT * FROM stock_levels')).toEqual([])

  const wrong = await ask('imports', 'wrongRows', file, choice)
  expect(wrong.name).toBe('baris-salah-produk.xlsx')
  const { headers, rows: wrongRows } = readTable(await bytesOf(wrong))
  // The reasons stand in a fifth column, after the file's own four.
  expect([headers[4], wrongRows[2].cells[4]]).toEqual(['Kesalahan', 'harga jual tidak boleh minus'])
  // Prices are replaced, and cells that were numbers are written as numbers again. As text, Gula's
  // 1.234 would be read as 1234 kg.
  const correctedRows = wrongRows.map(({ cells, numericCells }) =>
    cells.map((text, column) => (column === 1 ? '9.000' : numericCells.has(column) ? Number(text) : text)),
  )
  // The column of reasons stays in the corrected file and must not hinder its import.
  const corrected = xlsxFile('benar', buildSingleSheetXlsx('Data', [headers, ...correctedRows]))
  await ask('imports', 'save', corrected, await choiceFor(group, corrected, 'products'), true)
  expect(
    queryAll(db, 'SELECT on_hand_milli FROM stock_levels ORDER BY rowid').flatMap(Object.values),
  ).toEqual([1234, 1_234_000, 2000])
  expect((await ask('imports', 'migrationSteps')).map(step => step.importedRows)).toEqual([
    3,
    undefined,
    undefined,
  ])
  // The details are compared as one text, so the order of their keys matters. The total is 3
  // because Teh was not in the corrected file.
  expect(queryOne(db, "SELECT entity, after_json FROM audit_logs WHERE action = 'IMPORT'")).toEqual({
    entity: 'items',
    after_json:
      '{"kind":"products","format":"xlsx","total":3,"created":3,"updated":0,"unchanged":0,"openingBalances":0}',
  })
})

test.each([
  ['customers', 'xlsx', 'templat-impor-pelanggan.xlsx'],
  ['customers', 'csv', 'templat-impor-pelanggan.csv'],
  ['products', 'xlsx', 'templat-impor-produk.xlsx'],
] as const)(
  'the template of %s as %s can be filled in, and its example may stay',
  async (kind, format, name) => {
    const group = await aGroup()
    const file = await group.ask('imports', 'template', kind, format)
    expect(file.name).toBe(name)
    const { headers, rows } = readTable(await bytesOf(file), name)
    const [label, ...others] = rows[0].cells
    // Below the untouched example comes a copy that differs only in its first cell. That is enough
    // to make it a real row: the example is skipped with a warning, and the total is 1.
    const filled = aCsvFile(
      ...[headers, [label, ...others], ['Lain', ...others]].map(cells => cells.join(';')),
    )
    const choice = await choiceFor(group, filled, kind)
    // Every title that a template writes must be recognised when the file comes back.
    expect(choice.mapping).not.toContain(null)
    expect((await group.ask('imports', 'preview', filled, choice)).warnings).toEqual([
      'Baris contoh dari templat dilewati',
    ])
    expect(await group.ask('imports', 'save', filled, choice, false)).toMatchObject({ total: 1, created: 1 })
  },
)

test('whoever may not see cost prices neither imports them nor finds them in the template', async () => {
  const group = await aGroup()
  const { db, env, ask, context } = group
  const permissions = new Set([...context.user.permissions].filter(key => key !== 'purchasing.view'))
  // From here on the door answers an officer without the right to see cost prices.
  env.session = { ...context.user, permissions }
  expect(
    readTable(await bytesOf(await ask('imports', 'template', 'products', 'xlsx'))).headers,
  ).not.toContain('harga_modal')
  const file = aCsvFile('nama;harga;HPP;Purchase price', 'Teh;5000;3000;3000')
  const { mapping, needsMapping } = await ask('imports', 'open', file, 'products')
  expect(needsMapping).toBe(false)
  // Both cost columns are left out with a warning instead of stopping the file.
  expect((await ask('imports', 'preview', file, { purpose: 'products', mapping })).warnings).toEqual([
    'Kolom harga modal diabaikan (butuh akses "Lihat harga modal")',
    'Kolom "Purchase price" tidak dikenal dan diabaikan',
  ])
  // A mapping made by hand names the withheld field outright. The row is still saved, but its cost
  // price stays 0.
  await ask(
    'imports',
    'save',
    file,
    { purpose: 'products', mapping: ['nama', 'harga_jual', 'harga_modal'] },
    false,
  )
  expect(queryOne(db, 'SELECT cost_price FROM item_variants WHERE sell_price = 5000')).toEqual({
    cost_price: 0,
  })
})

// In the second file the header is found, since it names two fields and nama is required; what is
// missing is the other required one.
test.each([
  [['nama;hp'], 'File hanya berisi baris judul — belum ada data untuk diimpor'],
  [['nama;alamat', 'Ani;Bogor'], 'Kolom wajib "telepon" tidak ada di baris judul'],
])('the file %j has no preview', async (lines, message) => {
  const group = await aGroup()
  const file = aCsvFile(...lines)
  // Opening is awaited first and has to succeed for both files; only the preview may refuse.
  await expect(
    group.ask('imports', 'preview', file, await choiceFor(group, file, 'customers')),
  ).rejects.toThrow(message)
})
