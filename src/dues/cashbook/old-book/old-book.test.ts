/*
 * Runs whole small books through the remainder, the preview, the plan and the import, and checks
 * the balances that come out. Each test starts with a fresh group whose clock stands in October
 * 2026, so the books' months lie in the past. The remainder in the owner's word has to equal what
 * the rows add up to, which is why nearly every book here comes with a sum. Titles take row 1
 * unless a line stands above them, so the first entry is usually row 2.
 */
import { expect, test } from 'vitest'
import { queryAll } from '../../../core/database'
import type { ImportTable } from '../../../documents/tabular-file'
import { voidSale } from '../../../sales/corrections/void'
import { aCsvFile, aTable, aWorkbook } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { computeVivovBalances } from '../../ledger/balances'
import { generalFundId, listBookCashAccounts } from '../../ledger/funds'
import { saveOpeningBalances } from '../opening-balances'
import { recordOtherIncome } from '../other-income'
import { importOldCashBook } from './import-old-book'
import { planOldBookImport, readRemainder } from './plan-old-book'

const titles = 'tanggal;keterangan;masuk;keluar;pos_dana'

/**
 * The clock stops at 15 October 2026: a row of that month is acceptable up to the 15th, and the
 * 16th is in the future.
 */
async function inOctober() {
  const group = await aGroup()
  moveClock('2026-10-15')
  return { ...group, accountId: listBookCashAccounts(group.db)[0].id }
}

test('an old book becomes the months before the program, once', async () => {
  const { db, ask, accountId } = await inOctober()
  const file = aCsvFile(
    `${titles};saldo`,
    ';Saldo awal kas umum;5.000.000;;Kas umum;5.000.000',
    ';Saldo awal dana sosial;2.000.000;;Dana sosial & duka;7.000.000',
    '03/07/2026;Iuran warga Juli;3.400.000;;Kas umum;10.400.000',
    '05/07/2026;Gaji satpam;;1.800.000;Kas umum;8.600.000',
    ';Jumlah;10.400.000;1.800.000;;8.600.000',
    '20/09/2026;Santunan duka;;500.000;Dana sosial & duka;8.100.000',
  )
  // Openings of 7,000,000, plus 3,400,000, less 1,800,000 and 500,000, leave 8,100,000, the same
  // as the last balance in the file.
  expect(await ask('cashbook', 'oldBookRemainder', file)).toEqual({ isReadable: true, remainder: 8_100_000 })
  const word = { remainder: 8_100_000 }
  // Three entries: the two opening rows are listed apart and "Jumlah" is only a sum. July ends at
  // 7,000,000 + 3,400,000 - 1,800,000 = 8,600,000.
  expect(await ask('cashbook', 'previewOldBook', file, word)).toMatchObject({
    canSave: true,
    entries: 3,
    openings: [
      { name: 'Kas umum', amount: 5_000_000 },
      { name: 'Dana sosial & duka', amount: 2_000_000 },
    ],
    months: [
      { month: '2026-07', moneyIn: 3_400_000, moneyOut: 1_800_000, balance: 8_600_000 },
      { month: '2026-09', moneyIn: 0, moneyOut: 500_000, balance: 8_100_000 },
    ],
    rows: [{ rowNumber: 6, name: 'Jumlah' }],
  })
  // The file itself is in order here, so the check gets as far as the empty account.
  await expect(ask('cashbook', 'importOldBook', file, '', word)).rejects.toThrow(
    'Akun kas/bank tidak ditemukan',
  )
  await expect(ask('cashbook', 'importOldBook', file, accountId, { remainder: 8_000_000 })).rejects.toThrow(
    'Isi file Rp100.000 lebih banyak dari sisa di buku lama',
  )
  expect(await ask('cashbook', 'importOldBook', file, accountId, word)).toBe(3)

  // Kas umum: 5,000,000 + 3,400,000 - 1,800,000 = 6,600,000. Dana sosial: 2,000,000 - 500,000 =
  // 1,500,000.
  const { total, funds } = computeVivovBalances(db)
  expect(total).toBe(8_100_000)
  expect(funds.filter(({ balance }) => balance !== 0)).toMatchObject([
    { name: 'Kas umum', balance: 6_600_000 },
    { name: 'Dana sosial & duka', balance: 1_500_000 },
  ])
  // On 4 July the openings and the dues of the 3rd count, the wages of the 5th not yet.
  expect(computeVivovBalances(db, '2026-07-04').total).toBe(10_400_000)
  expect(await ask('cashbook', 'tab', '2026-07')).toMatchObject({
    canImportOldBook: false,
    entries: [
      { date: '2026-07-05', title: 'Gaji satpam', kind: 'OUT' },
      { date: '2026-07-03', title: 'Iuran warga Juli', kind: 'IN' },
    ],
  })
  await expect(ask('cashbook', 'importOldBook', file, accountId, word)).rejects.toThrow(
    'sudah pernah diimpor',
  )
})

test("the template's example rows are no money until their owner says so", async () => {
  const { ask } = await inOctober()
  const file = await ask('cashbook', 'oldBookTemplate')
  // Rows 2 to 6 are recognised as examples and left out, so no data remains.
  expect(await ask('cashbook', 'previewOldBook', file, { remainder: 0 })).toMatchObject({
    canSave: false,
    hindrance: 'File tidak berisi baris data',
    leftOut: [2, 3, 4, 5, 6],
  })
  // An empty leftOut switches every row on: 4,930,000 + 2,100,000 + 3,400,000 - 1,800,000 -
  // 500,000 = 8,130,000.
  const switched = { remainder: 8_130_000, leftOut: [] }
  expect(await ask('cashbook', 'previewOldBook', file, switched)).toMatchObject({ canSave: true, entries: 3 })
})

test('the remainder is offered only where the book itself ends with one', async () => {
  const { context } = await inOctober()
  // The first book runs from new to old, so its end is the top row. The second ends in a sum
  // without a balance, and the 700 above it still holds. The other three offer nothing: a dash is
  // no number, (50) is below zero, and in the last book the 900 is from before a later entry of
  // 800.
  const books: [number | undefined, ...string[]][] = [
    [700, '2/7/2026;Iuran;500;;;700', '1/7/2026;Sisa;200;;;200'],
    [700, '1/7/2026;Iuran;700;;;700', ';Jumlah;700;;;'],
    [undefined, '1/7/2026;Arisan;900;;;900', '1/7/2026;Bu Ani;;900;;-'],
    [undefined, '1/7/2026;Iuran;900;;;900', ';Tenda;;950;;(50)'],
    [undefined, '1/7/2026;Iuran;900;;;900', '8/7/2026;Iuran;800'],
  ]
  for (const [remainder, ...lines] of books)
    expect(readRemainder(context, aTable(`${titles};saldo`, ...lines)), lines.join()).toEqual({
      isReadable: true,
      remainder,
    })
})

test('what a book began with is no income of its first month', async () => {
  const { context } = await inOctober()
  // A dated "Sisa" in the first row is an opening too. The second book has two parts, each with
  // its own opening: 200 + 400 = 600. Both then end at 600 + 100 - 50 = 650, with (50) and "Rp
  // -50" in the spending column read as 50 spent.
  const books = [
    ['1/7/2026;Sisa 2025;600', '2/7/2026;Iuran;100', '3/7/2026;Air;;(50)'],
    [
      '1/7/2026;Sisa;200',
      '2/7/2026;Iuran;100',
      'KAS SOSIAL',
      '1/7/2026;Saldo awal;400',
      '3/7/2026;Air;;Rp -50',
    ],
  ]
  for (const lines of books)
    expect(planOldBookImport(context, aTable(titles, ...lines), { remainder: 650 })).toMatchObject({
      hindrance: undefined,
      openings: [{ amount: 600 }],
      months: [{ moneyIn: 100, moneyOut: 50 }],
    })
})

// In and out cancel in such rows, so the sum agrees with the remainder of 50 without them. They
// must still be listed with their problem.
test('a book whose every entry has money on both sides is no opening balance alone', async () => {
  const { context } = await inOctober()
  const book = aTable(titles, ';Saldo awal;50', '5/7/2026;Arisan;900;900', '5/8/2026;Arisan;900;900')
  const { rows } = planOldBookImport(context, book, { remainder: 50 })
  expect(rows.map(({ problems }) => problems)).toEqual([[], ['BOTH'], ['BOTH']])
})

test('a file of opening rows alone counts as the import too', async () => {
  const { db, ask, accountId } = await inOctober()
  // A line above the titles is allowed, and an opening may be in capitals, carry a day and have
  // words after it.
  const file = aCsvFile('Buku kas RT 05', titles, ';Saldo awal;1.000;;', '1/10/2026;SALDO AWAL bank;500;;')
  const word = { remainder: 1500 }
  // Nothing dated was written, hence 0. The second try is refused because of the opening's cash
  // link alone.
  expect(await ask('cashbook', 'importOldBook', file, accountId, word)).toBe(0)
  await expect(ask('cashbook', 'importOldBook', file, accountId, word)).rejects.toThrow(
    'sudah pernah diimpor',
  )
  expect(computeVivovBalances(db).total).toBe(1500)
})

test('opening balances and the old book never count the same money twice', async () => {
  const { db, context, ask, accountId } = await inOctober()
  const bankId = listBookCashAccounts(db)[1].id
  const fundId = generalFundId(db)!
  const file = aCsvFile(titles, ';Saldo awal;700;;', '1/7/2026;Iuran;500;;', '2/7/2026;Air;;200;')
  // The accounts' 900 + 100 match the fund's 1000. The book also comes to 700 + 500 - 200 = 1000,
  // so taking both would make 2000.
  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 100 }, { [fundId]: 1000 })
  const word = { remainder: 1000 }
  await expect(ask('cashbook', 'importOldBook', file, accountId, word)).rejects.toThrow(
    'Kosongkan dulu "Saldo awal"',
  )
  // Typed balances are only a hindrance: the import is still offered, and the refused try has
  // added nothing to the total.
  expect(await ask('cashbook', 'tab')).toMatchObject({ canImportOldBook: true, balances: { total: 1000 } })

  saveOpeningBalances(context, { [accountId]: 0, [bankId]: 0 }, { [fundId]: 0 })
  await ask('cashbook', 'importOldBook', file, accountId, word)
  // The amounts shown include the imported rows: 1000, and not just the 700 the book opened with.
  const { accounts, funds } = await ask('cashbook', 'openingBalances')
  expect([accounts[0], funds[0]]).toMatchObject([{ amount: 1000 }, { amount: 1000 }])

  // What is typed now is the whole balance, with the book's rows inside it. The total becomes
  // 1050, not 1050 on top of what was imported.
  saveOpeningBalances(context, { [accountId]: 900, [bankId]: 150 }, { [fundId]: 1050 })
  expect(computeVivovBalances(db)).toMatchObject({
    total: 1050,
    accounts: [{ balance: 900 }, { balance: 150 }],
    funds: [{ balance: 1050 }, {}, {}],
  })
  // The sum is still 1050, but 800 would go from the cash account to the other one.
  expect(() => saveOpeningBalances(context, { [accountId]: 100, [bankId]: 950 }, { [fundId]: 1050 })).toThrow(
    'Pindah akun kas',
  )
})

test('two phones that take the same file write the same records, and equal rows stay two', async () => {
  const idsOnAPhone = async () => {
    const { db, context, accountId } = await inOctober()
    importOldCashBook(
      context,
      aTable(titles, ';Saldo awal;9;;', '1/7/2026;Air;;5;', '1/7/2026;Air;;5;', '2/7/2026;Iuran;5;;'),
      accountId,
      { remainder: 4 },
    )
    // UNION folds equal ids into one, so a clash between rows would lower the count.
    return queryAll(db, 'SELECT id FROM vivov_cash_links UNION SELECT id FROM account_transactions')
  }
  const ids = await idsOnAPhone()
  // One link for the opening, and a link and a transaction for each of the three dated rows: 1 + 3
  // × 2 = 7.
  expect(ids).toHaveLength(7)
  expect(await idsOnAPhone()).toEqual(ids)
})

test('names what is wrong with each row, and saves none', async () => {
  const { db, context, accountId } = await inOctober()
  // Rows 2 to 7, each with the problem codes it must get, in that order. Row 5 has no day and
  // takes 16 October from the row above, so it is in the future as well. Brackets are accepted for
  // money spent but not for money received, so (5) is unreadable in row 7.
  const cases = {
    '9/10/2026;Air;11;;': [],
    '10/10/2026;Saldo awal;7;;sosial': [],
    '16/10/2026;Saldo lalu;8;;sosial': ['FUTURE'],
    ';;5;5;Haji': ['TEXT', 'BOTH', 'FUND', 'FUTURE'],
    '1/7/2026;KTP 3201010101010001;9;;': ['NIK'],
    '32/7/2026;Air;(5);;': ['AMOUNT', 'DATE'],
  }
  const table = aTable(titles, ...Object.keys(cases))
  // What is readable adds up to 11 + 7 + 8 + 0 + 9 = 35, so the remainder gives no hindrance and
  // the row problems come to light.
  const word = { remainder: 35, leftOut: [] }
  const { rows } = planOldBookImport(context, table, word)
  expect(rows.map(({ problems }) => problems)).toEqual(Object.values(cases))
  // Row 4 is the first with a problem, and only that one is told.
  expect(() => importOldCashBook(context, table, accountId, word)).toThrow('Baris 4: Tanggal belum datang')
  expect(() => importOldCashBook(context, aTable('tgl;debet', '1/7/2026;5'), accountId, word)).toThrow(
    'Kolom keterangan, keluar wajib ada di baris judul',
  )
  expect(computeVivovBalances(db).total).toBe(0)
})

test('a book that went on beside the program is saved up to the first money that stands there', async () => {
  const { db, context, accountId } = await inOctober()
  const receive = (day: string, amount: number) => {
    moveClock(day)
    const fundId = generalFundId(db)!
    return recordOtherIncome(context, { amount, fundId, method: 'CASH', kind: 'BAZAR', requestKey: day })
  }
  // This money was voided again, so 2 October must not count as the day the program's own
  // bookkeeping began.
  voidSale(context, { saleId: receive('2026-10-02', 9), reason: 'coba-coba' })
  // The second row has money on both sides and an unknown fund. Neither matters, as it stands
  // after the program's first money and is not saved.
  const beside = ['10/10/2026;Iuran;60', '12/10/2026;Iuran dan air;100;40;tidak ada']
  const table = aTable(titles, ';Saldo awal;500', '5/10/2026;Air;;20', ...beside)
  receive('2026-10-10', 60)
  receive('2026-10-12', 60)
  // The remainder covers the whole book, also the rows that are not saved: 500 - 20 + 60 + 60 =
  // 600.
  expect(planOldBookImport(context, table, { remainder: 600 })).toMatchObject({
    hindrance: undefined,
    notes: [
      'Baris 4, 5 (sejak 10 Okt 2026) tidak ikut disimpan, karena kas sudah dicatat di aplikasi. Catat di aplikasi bila ada yang belum.',
    ],
  })
  const onlyBeside = () =>
    importOldCashBook(context, aTable(titles, ...beside), accountId, { remainder: 120 })
  expect(onlyBeside).toThrow('Semua baris sesudah mulai memakai aplikasi')
  // An opening dated on the very day the program's money begins is still kept: 500 + 60 + 60 =
  // 620.
  const begunThatDay = aTable(titles, '10/10/2026;Saldo awal;500', ...beside)
  expect(planOldBookImport(context, begunThatDay, { remainder: 620 })).toMatchObject({
    hindrance: undefined,
    openings: [{ amount: 500 }],
    movements: [],
  })
  // Only the 20 spent on 5 October is written as a movement. With the opening of 500 and the two
  // receipts of 60 already in the program, the total is 600 again.
  expect(importOldCashBook(context, table, accountId, { remainder: 600 })).toBe(1)
  expect(computeVivovBalances(db).total).toBe(600)
})

test('dues that were noted as paid although their money stands in the book show in the balance, and can go', async () => {
  const { db, context, ask } = await inOctober()
  const lines = [';Saldo awal;700', '5/10/2026;A-1;85', '8/10/2026;Listrik;;15']
  const preview = (remainder: number, rows = lines) =>
    ask('cashbook', 'previewOldBook', aCsvFile(titles, ...rows), { remainder })
  // The book gives 700 + 85 - 15 = 770. With no money in the program yet, there is no other
  // balance to show.
  expect((await preview(770)).balanceToday).toBeUndefined()
  const fundId = generalFundId(db)!
  recordOtherIncome(context, { amount: 85, fundId, method: 'CASH', kind: 'LAIN', requestKey: 'x' })
  // The same 85 now stands in both places: 770 + 85 = 855.
  expect((await preview(770)).balanceToday).toBe(855)
  const without = [lines[0], lines[2]]
  // Without its row the book holds 685, so a remainder of 770 no longer fits and has to go down
  // too.
  expect((await preview(770, without)).hindrance).toContain('Kurangi juga "Sisa uang menurut buku lama".')
  expect(await preview(685, without)).toMatchObject({ canSave: true, balanceToday: 770 })
})

test('a first balance that was written wrongly makes no money', async () => {
  const { context } = await inOctober()
  // 240 after an income of 200 would mean the book began with 40, but then the next balance would
  // be 90. The 50 written there agrees with a start from nothing.
  const book = aTable(`${titles};saldo`, '5/7/2026;Iuran;200;;;240', '6/7/2026;Air;;150;;50')
  expect(planOldBookImport(context, book, { remainder: 50 })).toMatchObject({
    hindrance: undefined,
    openings: [],
  })
})

test('a book that lacks what it began with is told to add it, unless a row may be why', async () => {
  const { context } = await inOctober()
  // Both books hold 100, which is 1,000 short of 1100. Only the first has no opening row, so only
  // there is adding one the advice.
  const books = {
    'Kalau itu uang sebelum baris pertama, tambahkan baris "Saldo awal" di file.': ['5/7/2026;Iuran;100'],
    'Nyalakan atau matikan baris yang salah dihitung': [';Saldo awal;50', '5/7/2026;Iuran;50'],
  }
  for (const [advice, lines] of Object.entries(books))
    expect(planOldBookImport(context, aTable(titles, ...lines), { remainder: 1100 }).hindrance).toContain(
      `Isi file Rp1.000 lebih sedikit dari sisa di buku lama. ${advice}`,
    )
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
  const word = { remainder: 500 }
  // Two title lines with a pair of money columns each for cash and bank. It is refused below once
  // the second pair holds money, and accepted at the end while that pair is empty.
  const pairs = ['Tanggal;Uraian;Kas;;Bank;', ';;Masuk;Keluar;Masuk;Keluar', '5/7/2026;Iuran;500;;;']
  // Each key is a part of the reason expected for its file. In the third book the balance falls
  // from 500 to 400 to 395 by what stands under "Debet", so the titles are the wrong way round.
  // 7/20/2026 can't have its day in front, which puts 7/5/2026 in doubt too. Where days are stored
  // as dates, 5/7 has turned into 7 May between rows typed in July and August.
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
    '"Kas (dalam ribuan rupiah)": tulis semua nominal lengkap': aTable(
      'Kas (dalam ribuan rupiah)',
      titles,
      '5/7/2026;Iuran;500',
    ),
    '"Masuk (ribu)": tulis semua nominal lengkap': aTable(
      'Tgl;Uraian;Masuk (ribu);Keluar',
      '5/7/2026;Iuran;500',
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
    expect(planOldBookImport(context, table, word)).toMatchObject({
      hindrance: expect.stringContaining(reason),
      rows: [],
    })
    // The account is empty as well, yet the reason is about the file, because the plan is judged
    // first.
    expect(() => importOldCashBook(context, table, '', word)).toThrow(reason)
  }
  // "50 ribu" in a sentence above the titles is a price, not the unit of the whole book.
  expect(planOldBookImport(context, aTable('Iuran 50 ribu sebulan', ...pairs), word)).toMatchObject({
    hindrance: undefined,
    rows: [{}],
  })
})

test('a row takes the day above it, but not past a heading or a sum without a day', async () => {
  const { context } = await inOctober()
  // Each line with the day its row must get: '' means none was found, undefined that the row isn't
  // listed. The repeat mark counts as an empty day. "Rapat" holds no money, but still lends its
  // day to the row below.
  const lines = {
    '3/7/2026;Iuran;500': '2026-07-03',
    ';Air;;70': '2026-07-03',
    '10/7/2026;Sisa;430': '2026-07-10',
    '〃;Parkir;200': '2026-07-10',
    ';Jumlah;700;70': '',
    ';Kopi;;20': '',
    '17/7/2026;Rapat': undefined,
    ';Teh;;10': '2026-07-17',
    Agustus: undefined,
    ';Sapu;;15': '',
  }
  // "Sisa" repeats 500 - 70 = 430 and adds nothing new: 430 + 200 - 20 - 10 - 15 = 585.
  const { rows } = planOldBookImport(context, aTable(titles, ...Object.keys(lines)), { remainder: 585 })
  expect(rows.map(({ date }) => date)).toEqual(Object.values(lines).filter(day => day !== undefined))
  // Row 7 follows the sum without a day and row 11 the heading "Agustus", so neither may borrow
  // the day above.
  expect(rows.flatMap(({ rowNumber, problems }) => problems.map(code => [rowNumber, code]))).toEqual([
    [7, 'DATE'],
    [11, 'DATE'],
  ])
})

test('a book that is too long is told how it fits into one file', async () => {
  const { ask } = await inOctober()
  // The refusal already comes when the remainder is asked for, before any preview.
  const file = aCsvFile(titles, ...Array<string>(5001).fill('5/7/2026;Iuran;1'))
  await expect(ask('cashbook', 'oldBookRemainder', file)).rejects.toThrow('hapus bulan-bulan terlama')
})

test('names what it leaves out of a book', async () => {
  const { context } = await inOctober()
  // "Sisa bulan lalu" has only a balance, and that is the opening: 100 + 500 = 600. "lima" has no
  // digit, so row 4 counts as a row without money. "No" is a known column and gets no note, unlike
  // "No Bukti".
  const book = aWorkbook({
    Kas: [
      'No;Tanggal;Uraian;Masuk;Keluar;Saldo;No Bukti',
      '1;1/7/2026;Sisa bulan lalu;;;100;',
      '2;5/7/2026;Iuran;500;;600;17',
      '3;6/7/2026;Air;;lima;;',
      ';;Mengetahui,',
    ],
    Rekap: ['Bulan;Masuk', 'Juli;500'],
  })
  expect(planOldBookImport(context, book, { remainder: 600 }).notes).toEqual([
    'Kolom "No Bukti" tidak dikenal, dilewati',
    'Hanya lembar "Kas" yang dibaca. Lembar "Rekap" dilewati.',
    'Baris 4 tidak berisi uang, dilewati',
  ])
})

test('a fund that an old book left below zero keeps nobody from correcting the opening balances', async () => {
  const { db, context, ask, accountId } = await inOctober()
  const [general, social] = (await ask('cashbook', 'openingBalances')).funds.map(({ id }) => id)
  // The fund sosial has no opening, so spending 200 leaves it at -200, and general at 900.
  importOldCashBook(context, aTable(titles, ';Saldo awal;900', '1/7/2026;Santunan;;200;sosial'), accountId, {
    remainder: 700,
  })
  // The -200 may stay as it is while the other amounts are corrected: 1000 - 200 = 800.
  saveOpeningBalances(context, { [accountId]: 800 }, { [general]: 1000, [social]: -200 })
  expect(computeVivovBalances(db).total).toBe(800)
  // 1001 - 201 still makes 800, so it is the fund going lower than the book left it that is
  // refused.
  expect(() =>
    saveOpeningBalances(context, { [accountId]: 800 }, { [general]: 1001, [social]: -201 }),
  ).toThrow('paling sedikit')
  const bankId = listBookCashAccounts(db)[1].id
  // The sums agree here too, 801 - 1 = 800, but an account can't open below zero, even where a
  // fund may.
  expect(() =>
    saveOpeningBalances(context, { [accountId]: 801, [bankId]: -1 }, { [general]: 1000, [social]: -200 }),
  ).toThrow('Saldo awal tidak boleh minus')
})
