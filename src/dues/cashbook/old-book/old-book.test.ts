import { expect, test } from 'vitest'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { queryAll } from '../../../core/database'
import type { ImportTable } from '../../../documents/tabular-file'
import { aCsvFile, aTable, aWorkbook } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { computeVivovBalances } from '../../ledger/balances'
import { generalFundId, listBookCashAccounts } from '../../ledger/funds'
import { saveOpeningBalances } from '../opening-balances'
import { recordOtherIncome } from '../other-income'
import { importOldCashBook } from './import-old-book'
import { planOldBookImport } from './plan-old-book'

const titles = 'tanggal;keterangan;masuk;keluar;pos_dana'

async function inOctober() {
  const group = await aGroup()
  moveClock('2026-10-15')
  return { ...group, accountId: listBookCashAccounts(group.db)[0].id }
}

test('the template becomes the months before the program, once', async () => {
  const { db, ask, accountId } = await inOctober()
  const file = await ask('cashbook', 'oldBookTemplate')
  expect(await ask('cashbook', 'previewOldBook', file)).toMatchObject({
    canSave: true,
    entries: 3,
    openings: [
      { name: 'Kas umum', amount: 4_930_000 },
      { name: 'Dana sosial & duka', amount: 2_100_000 },
    ],
    months: [
      { month: '2026-07', moneyIn: 3_400_000, moneyOut: 1_800_000, balance: 8_630_000 },
      { month: '2026-09', moneyIn: 0, moneyOut: 500_000, balance: 8_130_000 },
    ],
  })
  await expect(ask('cashbook', 'importOldBook', file, '')).rejects.toThrow('Akun kas/bank tidak ditemukan')
  expect(await ask('cashbook', 'importOldBook', file, accountId)).toBe(3)

  const { total, funds } = computeVivovBalances(db)
  expect(total).toBe(8_130_000)
  expect(funds.filter(({ balance }) => balance !== 0)).toMatchObject([
    { name: 'Kas umum', balance: 6_530_000 },
    { name: 'Dana sosial & duka', balance: 1_600_000 },
  ])
  expect(computeVivovBalances(db, '2026-07-04').total).toBe(10_430_000)
  expect(await ask('cashbook', 'tab', '2026-07')).toMatchObject({
    canImportOldBook: false,
    entries: [
      { date: '2026-07-05', title: 'Gaji satpam Juli', kind: 'OUT' },
      { date: '2026-07-03', title: 'Vivov warga Juli', kind: 'IN' },
    ],
  })
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow('sudah pernah diimpor')
})

test('a file of opening rows alone counts as the import too', async () => {
  const { db, ask, accountId } = await inOctober()
  const file = aCsvFile('Buku kas RT 05', titles, ';Saldo awal;1.000;;', '1/10/2026;SALDO AWAL bank;500;;')
  expect(await ask('cashbook', 'importOldBook', file, accountId)).toBe(0)
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow('sudah pernah diimpor')
  expect(computeVivovBalances(db).total).toBe(1500)
})

test('opening balances and the old book never count the same money twice', async () => {
  const { db, context, ask, accountId } = await inOctober()
  const bankId = listBookCashAccounts(db)[1].id
  const fundId = generalFundId(db)!
  const file = aCsvFile(titles, ';Saldo awal;700;;', '1/7/2026;Iuran;500;;', '2/7/2026;Air;;200;')
  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 100 }, { [fundId]: 1000 })
  await expect(ask('cashbook', 'importOldBook', file, accountId)).rejects.toThrow(
    'Kosongkan dulu "Saldo awal"',
  )
  expect(await ask('cashbook', 'tab')).toMatchObject({ canImportOldBook: true, balances: { total: 1000 } })

  saveOpeningBalances(context, { [accountId]: 0, [bankId]: 0 }, { [fundId]: 0 })
  await ask('cashbook', 'importOldBook', file, accountId)
  const { accounts, funds } = await ask('cashbook', 'openingBalances')
  expect([accounts[0], funds[0]]).toMatchObject([{ amount: 1000 }, { amount: 1000 }])

  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 150 }, { [fundId]: 1050 })
  expect(computeVivovBalances(db)).toMatchObject({
    total: 1050,
    accounts: [{ balance: 900 }, { balance: 150 }],
    funds: [{ balance: 1050 }, {}, {}],
  })
  expect(() => saveOpeningBalances(context, { [accountId]: 100, [bankId]: 950 }, { [fundId]: 1050 })).toThrow(
    'Pindah akun kas',
  )
})

test('two phones that take the same file write the same records, and equal rows stay two', async () => {
  const idsOnAPhone = async () => {
    const { db, context, accountId } = await inOctober()
    importOldCashBook(
      context,
      aTable(titles, ';Saldo awal;9;;', '1/7/2026;Air;;5;', '1/7/2026;Air;;5;'),
      accountId,
    )
    return queryAll(db, 'SELECT id FROM vivov_cash_links UNION SELECT id FROM account_transactions')
  }
  const ids = await idsOnAPhone()
  expect(ids).toHaveLength(5)
  expect(await idsOnAPhone()).toEqual(ids)
})

test('names what is wrong with each row, and saves none', async () => {
  const { db, context, accountId } = await inOctober()
  moveClock('2026-10-10')
  openDuesAutoShift(context)
  const income = { amount: 1000, fundId: generalFundId(db)!, method: 'CASH', kind: 'BAZAR', requestKey: 'k' }
  recordOtherIncome(context, income)
  moveClock('2026-10-15')
  const cases = {
    '9/10/2026;Air;5;;': [],
    '10/10/2026;Air;5;;': ['AFTER_START'],
    '10/10/2026;Saldo awal;5;;sosial': [],
    '16/10/2026;Saldo awal;;6;sosial': ['OPENING_OUT', 'FUTURE'],
    ';;5;5;Haji': ['TEXT', 'BOTH', 'FUND', 'DATE'],
    '1/7/2026;KTP 3201010101010001;-;;': ['NIK', 'NONE'],
    '1/7/2026;Air;lima;;': ['AMOUNT'],
  }
  const table = aTable(titles, ...Object.keys(cases))
  expect(planOldBookImport(context, table).rows.map(({ problems }) => problems)).toEqual(Object.values(cases))
  expect(() => importOldCashBook(context, table, accountId)).toThrow(
    'Baris 3: Tanggal sesudah mulai memakai aplikasi',
  )
  expect(() => importOldCashBook(context, aTable('tgl;debet', '1/7/2026;5'), accountId)).toThrow(
    'Kolom keterangan, keluar wajib ada di baris judul',
  )
  expect(computeVivovBalances(db).total).toBe(1000)
})

// What stands for each book: what it ends with, or the rows that keep it out.
test.each<[string, string[], number | string]>([
  [
    'balances carried from month to month',
    [
      '1/7/2026;Saldo bulan lalu;1000',
      '5/7/2026;Iuran;200',
      '1/8/2026;Saldo awal;1200',
      '1/9/2026;Sisa kas Agustus;1200',
    ],
    '4 5',
  ],
  [
    'a carried balance that was added up wrongly',
    [';Saldo awal;1000', '5/7/2026;Iuran;200', ';Saldo Juli;1250', '5/8/2026;Iuran;200'],
    '4',
  ],
  [
    'sums and balances that were added up wrongly',
    [
      '1/7/2026;Saldo awal;1000',
      '5/7/2026;Iuran;200',
      '31/7/2026;Jumlah pemasukan;250',
      '1/8/2026;Saldo di bank;700',
      '1/8/2026;Saldo di bendahara;490',
    ],
    '4 5 6',
  ],
  ['amounts of an American spreadsheet', ['5/7/2026;Iuran;1,500,000', '6/7/2026;Air;;Rp 500,000'], 1_000_000],
  [
    'sums alone',
    ['1/7/2026;Saldo awal;1000', '31/7/2026;Jumlah pemasukan;500', '31/7/2026;Jumlah pengeluaran;;300'],
    1200,
  ],
  [
    'cash and bank, carried apart',
    [
      '1/7/2026;Saldo kas;600',
      '1/7/2026;Saldo bank;400',
      '5/7/2026;Iuran;200',
      '1/8/2026;Saldo kas;700',
      '1/8/2026;Saldo bank;500',
    ],
    '5 6',
  ],
  [
    'the newest entries first',
    ['5/8/2026;Iuran;200', ';Saldo Juli;1200', '5/7/2026;Iuran;200', ';Saldo awal;1000'],
    '3',
  ],
  [
    'the newest entries first, and the opening above them',
    [';Saldo awal;1000', '5/8/2026;Air;;200', '5/7/2026;Iuran;200'],
    1000,
  ],
  [
    'an opening below the entries of its day',
    ['1/7/2026;Iuran;200', '1/7/2026;Saldo awal;1000', '5/8/2026;Air;;100'],
    1100,
  ],
  [
    'one fund after the other',
    [
      ';Saldo awal;1000',
      '5/7/2026;Iuran;200',
      '5/9/2026;Air;;100',
      ';Saldo awal;500;;sosial',
      '5/8/2026;Santunan;;300;sosial',
    ],
    1300,
  ],
  [
    'a fund that only carries its balance',
    ['5/7/2026;Iuran;200', '1/7/2026;Saldo awal;500;;sosial', '1/8/2026;Saldo awal;500;;sosial'],
    '4',
  ],
  [
    'what was left over',
    ['5/7/2026;Iuran;200', '5/8/2026;Sisa konsumsi;7', '6/8/2026;Sisa kas panitia 17 Agustus;50'],
    257,
  ],
  [
    'sums of months and of the book',
    [
      ';Saldo awal;1000',
      '5/7/2026;Iuran;200',
      '9/7/2026;Air;;50',
      ';JUMLAH;1200;50',
      '5/8/2026;Iuran;300',
      '31/8/2026;Jumlah pemasukan Agustus;300',
      '31/8/2026;Total seluruhnya;1500',
    ],
    '5 7 8',
  ],
  [
    'houses and their sum, beside other income',
    ['3/7/2026;Parkir;70', '5/7/2026;C-1;50', '5/7/2026;C-2;50', '5/7/2026;Total iuran;100'],
    '5',
  ],
  ['months of one sum each', ['31/7/2026;Total iuran Juli;500', '31/8/2026;Total iuran Agustus;500'], 1000],
  [
    'a day above all of its entries',
    [
      '1/7/2026;Saldo awal;1000',
      ';Iuran;200',
      '31/7/26;Air;;50',
      '〃;Parkir;30',
      'Agustus',
      ';Arisan;7',
      'Minggu, 2 Agustus 2026;Iuran;200',
    ],
    '7',
  ],
  [
    'a month above its days',
    [
      'JULI 2026',
      '5;Iuran;200',
      ';Air;;50',
      '31;Parkir;30',
      ';Agustus 2026',
      '1;Saldo Juli;180',
      '2;Iuran;200',
      '32;Air;5',
    ],
    '7 9',
  ],
  [
    'sums without a name',
    ['5/7/2026;Iuran;200', ';Air;;50', ';;200;50', '5/8/2026;Iuran;200', '6/8/2026;Parkir;30', ';;230'],
    '4 7',
  ],
  [
    'rows prepared for later, headings and signatures',
    ['5/7/2026;Iuran;200', 'Agustus', ';;;;;3', ';Mengetahui,;;Bendahara'],
    200,
  ],
])('a book with %s', async (_, lines, outcome) => {
  const { context } = await inOctober()
  const { rows, months } = planOldBookImport(context, aTable(`${titles};no`, ...lines))
  const wrong = rows.filter(({ problems }) => problems.length > 0).map(({ rowNumber }) => rowNumber)
  expect(wrong.length > 0 ? wrong.join(' ') : months.at(-1)?.balance).toBe(outcome)
})

/** As a spreadsheet stores what it takes for a day. */
const withStoredDates = (table: ImportTable): ImportTable => ({
  ...table,
  allRows: table.allRows.map(row => ({
    ...row,
    dateCells: new Set(/^\d{4}-/.test(row.cells[0]) ? [0] : []),
  })),
})

test('a file whose columns or sheets may mean two things is refused, and says what to change', async () => {
  const { context } = await inOctober()
  const pairs = ['Tanggal;Uraian;Kas;;Bank;', ';;Masuk;Keluar;Masuk;Keluar', '5/7/2026;Iuran;500;;;']
  const books = {
    'Kolom E "Masuk" juga berisi uang': aTable(...pairs, '6/7/2026;Setor ke bank;;400;400;'),
    'Kolom D "Tgl" juga berisi tanggal': aTable(
      'Tgl;Uraian;Masuk;Tgl;Uraian;Keluar',
      '5/7/2026;Iuran;500;6/7/2026;Air;20',
    ),
    'Tukar judul kolom "Debet" dan "Kredit"': aTable(
      'Tanggal;Uraian;Debet;Kredit;Saldo',
      '3/7/2026;Adm;5;;395',
      '2/7/2026;Tarik;100;;400',
      '1/7/2026;Setor;;500;500',
    ),
    'Tanggal 7/20/2026 menaruh bulan di depan': aTable(titles, '7/5/2026;Iuran;500', '7/20/2026;Air;;20'),
    'Tanggal 5/7 tersimpan di file ini sebagai 7 Mei': withStoredDates(
      aTable(
        titles,
        '2026-05-07;Iuran;500',
        '20/7/2026;Air;;20',
        '2026-03-08;Iuran;500',
        '21/8/2026;Air;;20',
      ),
    ),
    'lebih dari satu lembar: "Juli", "Agustus"': aWorkbook({
      Juli: [titles, '5/7/2026;Iuran;500'],
      Rekap: ['Bulan;Masuk', 'Juli;500'],
      Agustus: ['RT 05', titles, '5/8/2026;Iuran;500'],
    }),
    'di baris judul lembar "Rekap". Pindahkan lembar "Kas" ke paling depan': aWorkbook({
      Rekap: ['Bulan;Masuk', 'Juli;500'],
      Kas: [titles, '5/7/2026;Iuran;500'],
    }),
  }
  for (const [reason, table] of Object.entries(books)) {
    expect(planOldBookImport(context, table)).toMatchObject({
      refusal: expect.stringContaining(reason),
      rows: [],
    })
    expect(() => importOldCashBook(context, table, '')).toThrow(reason)
  }
  expect(planOldBookImport(context, aTable(...pairs))).toMatchObject({ refusal: undefined, rows: [{}] })
})

test('a day that others take from a row is kept when the row has to go', async () => {
  const { context } = await inOctober()
  const book = aTable(
    titles,
    '3/7/2026;Iuran;500',
    '10/7/2026;Saldo lalu;500',
    ';Iuran;200',
    '17/7/2026;Rapat',
    ';Kopi;;20',
  )
  const { rows, notes } = planOldBookImport(context, book)
  expect(rows.map(({ date, problems }) => [date, ...problems])).toEqual([
    ['2026-07-03'],
    ['2026-07-10', 'BALANCE', 'LENDS_DATE'],
    ['2026-07-10'],
    ['2026-07-17', 'NONE', 'LENDS_DATE'],
    ['2026-07-17'],
  ])
  expect(notes).toEqual(['2 baris tanpa tanggal memakai tanggal baris di atasnya'])
})

test('a book that is too long is told how it fits into one file', async () => {
  const { ask } = await inOctober()
  const file = aCsvFile(titles, ...Array<string>(5001).fill('5/7/2026;Iuran;1'))
  await expect(ask('cashbook', 'previewOldBook', file)).rejects.toThrow('hapus bulan-bulan terlama')
})

test('names what it leaves out of a book', async () => {
  const { context } = await inOctober()
  const book = aWorkbook({
    Kas: ['No;Tanggal;Uraian;Masuk;Keluar;Saldo;No Bukti', '1;5/7/2026;Iuran;500;;500;17', ';;Mengetahui,'],
    Rekap: ['Bulan;Masuk', 'Juli;500'],
  })
  expect(planOldBookImport(context, book).notes).toEqual([
    'Kolom "No Bukti" tidak dikenal, dilewati',
    'Hanya lembar "Kas" yang dibaca. Lembar "Rekap" dilewati.',
    'Baris 3 tidak berisi tanggal dan uang, dilewati',
  ])
})

test('a fund that an old book left below zero keeps nobody from correcting the opening balances', async () => {
  const { db, context, ask, accountId } = await inOctober()
  const [general, social] = (await ask('cashbook', 'openingBalances')).funds.map(({ id }) => id)
  importOldCashBook(context, aTable(titles, ';Saldo awal;900', '1/7/2026;Santunan;;200;sosial'), accountId)
  saveOpeningBalances(context, { [accountId]: 800 }, { [general]: 1000, [social]: -200 })
  expect(computeVivovBalances(db).total).toBe(800)
  expect(() =>
    saveOpeningBalances(context, { [accountId]: 800 }, { [general]: 1001, [social]: -201 }),
  ).toThrow('paling sedikit')
  const bankId = listBookCashAccounts(db)[1].id
  expect(() =>
    saveOpeningBalances(context, { [accountId]: 801, [bankId]: -1 }, { [general]: 1000, [social]: -200 }),
  ).toThrow('Saldo awal tidak boleh minus')
})
