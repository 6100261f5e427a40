/*
 * Runs lists of houses and persons, as people really type them, through the member import and
 * checks what it reads, refuses and stores. Most tests stop at planMemberImport, which gives a
 * draft, problems and notes for each row without saving; the others import and read the result
 * back through storedMembers or the fund balances. Any row with a problem keeps the whole file
 * out, and a file that is taken twice must add nothing the second time. Much depends on the clock,
 * since the first billed month and the limits for paid months are counted from today.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { openDuesAutoShift } from '../../../cash/auto-shifts'
import { execute, queryAll } from '../../../core/database'
import { importPurposes } from '../../../documents/imports/answers/offered-imports'
import { applyImport } from '../../../documents/imports/run'
import { namedFile } from '../../../documents/named-file'
import { together, twoPhones } from '../../../testing/connected'
import { aCsvFile, aTable, aWorkbook, readTable } from '../../../testing/files'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { issueReadyBills } from '../../bills/issue-bills'
import { saveOpeningBalances } from '../../cashbook/opening-balances'
import { computeVivovBalances } from '../../ledger/balances'
import { generalFundId, listBookCashAccounts, TITIPAN } from '../../ledger/funds'
import { getMemberClass, listMemberClasses } from '../fees/classes'
import { saveFeeCatalogEntry } from '../fees/fees'
import { loadVivovMembers } from '../members'
import { importMembers, planMemberImport } from './member-import'
import { buildMemberImportTemplate } from './member-sheet'

/**
 * The group is made first and the clock moved afterwards, so "today" is 15 October 2026 for
 * whatever the test does next. A house without a start month is therefore billed from November
 * 2026.
 */
async function inOctober(options?: Parameters<typeof aGroup>[0]) {
  const group = await aGroup(options)
  moveClock('2026-10-15')
  return group
}

/**
 * One array for each member in the order of saving: code, name, phone, occupancy, first billed
 * month, deposit, arrears. The sum over no credits is null rather than 0, and so is the arrears
 * column without an opening bill. The inner joins drop a member that lacks its customer or
 * schedule, so a half-saved one would show as a missing row.
 */
const storedMembers = ({ db }: Pick<TestGroup, 'db'>) =>
  queryAll(
    db,
    `SELECT m.code, c.name, c.phone, m.occupancy, substr(s.start_on, 1, 7) AS start,
       (SELECT sum(amount) FROM customer_credits WHERE customer_id = c.id) AS credit,
       (SELECT status || ' ' || subtotal_idr FROM bill_invoices WHERE schedule_id = s.id AND period = 'O:awal') AS arrears
     FROM vivov_members m JOIN customers c ON c.id = m.customer_id JOIN bill_schedules s ON s.id = m.schedule_id
     ORDER BY m.rowid`,
  ).map(row => Object.values(row))

const saved = (name: string) =>
  namedFile(name, readFileSync(new URL(`fixtures/${name}`, import.meta.url)), '')

// The saved ones have a title on top, dates, formulas, and phone numbers that lost their 0.
test.each(['warga.xlsx', 'warga.csv'])('three houses with their past, from %s', async name => {
  const group = await inOctober()
  const file = saved(name)
  const preview = await group.ask('members', 'previewImport', file)
  expect(preview.rows.map(({ notes }) => notes)).toEqual([
    ['Ditagih mulai November 2026'],
    ['Lunas sampai Desember 2026, ditagih mulai Januari 2027', 'Saldo titipan Rp15.000'],
    ['Nama diisi nanti', 'Tunggakan awal Rp85.000', 'Ditagih mulai November 2026'],
  ])
  // The preview has worked out everything above without writing a single member.
  expect(storedMembers(group)).toEqual([])

  await group.ask('members', 'importFile', file)
  // The paid month moves the start: C-14 is paid up to December 2026 and begins in January 2027.
  // C-5 came without a name, so it is stored under one made from its code, and its arrears become
  // an opening bill that is issued at once.
  const houses = [
    ['C-12', 'Budi Santoso', '081234567890', 'DIHUNI', '2026-11', null, null],
    ['C-14', 'Siti Aminah', '085712345678', 'DIHUNI', '2027-01', 15_000, null],
    ['C-5', 'Warga C-5', null, 'KOSONG', '2026-11', null, 'ISSUED 85000'],
  ]
  expect(storedMembers(group)).toEqual(houses)

  // The same file may be saved again, but no row is left to add. The deposit and the arrears must
  // not be counted a second time either, which the unchanged list of houses proves.
  expect(await group.ask('members', 'previewImport', file)).toMatchObject({ canSave: true, readyRows: 0 })
  await group.ask('members', 'importFile', file)
  expect(storedMembers(group)).toEqual(houses)
})

test.each<[Parameters<typeof aGroup>[0], string]>([
  [{ kind: 'LINGKUNGAN' }, 'C-5 Ani'],
  [{ kind: 'KOMUNITAS' }, 'Ani'],
])("the template's example rows may stay in the file of a group %o", async (options, added) => {
  const { context } = await aGroup(options)
  // The template is read back as a table and its cells are joined with semicolons, the form in
  // which aTable takes its lines.
  const [titles, budi, ...others] = readTable(buildMemberImportTemplate()).allRows.map(({ cells }) =>
    cells.join(';'),
  )
  // Example rows are filtered out before the columns are matched, so only the appended row is
  // left. In a group of persons its block and number are not read, which is why the draft then has
  // no code and the expected text is just "Ani".
  const { rows, notes } = planMemberImport(context, aTable(titles, budi, ...others, 'C;5;;Ani;;;;;;;;'))
  expect(rows.map(({ draft }) => [draft.code, draft.name].filter(Boolean).join(' '))).toEqual([added])
  expect(notes).toContain('Baris contoh dari templat dilewati')
  // With another name the row no longer equals an example, so it is kept as a real member while
  // the untouched examples still go.
  const overwritten = planMemberImport(context, aTable(titles, budi.replace('Budi', 'Joko'), ...others))
  expect(overwritten.rows).toMatchObject([{ draft: { name: 'Joko Santoso' } }])
})

test('an imported deposit is set apart in the cash book, and comes back when it pays a bill', async () => {
  const { db, context } = await inOctober()
  const prices = Object.fromEntries(listMemberClasses(db).map(({ id }) => [id, 50_000]))
  saveFeeCatalogEntry(context, { label: 'Kas', mandatory: true, everyMonths: 1, prices })
  // Cash and general fund start out equal at 100,000, so each later shift between funds can be
  // read off directly.
  saveOpeningBalances(
    context,
    { [listBookCashAccounts(db)[0].id]: 100_000 },
    { [generalFundId(db)!]: 100_000 },
  )
  const balances = () => {
    const { total, funds } = computeVivovBalances(db)
    return [
      total,
      ...funds.filter(({ balance }) => balance !== 0).map(({ name, balance }) => `${name} ${balance}`),
    ]
  }
  importMembers(context, aTable('kode;titipan', 'C-14;15.000'))
  // The deposit is taken to be in the cash already: the total stays at 100,000 and 15,000 of it
  // moves from the general fund to the deposits.
  expect(balances()).toEqual([100_000, 'Kas umum 85000', 'Titipan warga 15000'])

  moveClock('2026-11-10')
  openDuesAutoShift(context)
  expect(issueReadyBills(context, generateDueDuesInvoices(context))).toHaveLength(1)
  // The bill of 50,000 uses up the deposit of 15,000, which returns to the general fund. No new
  // cash came in, so the total is still 100,000, and the emptied deposit fund is left out by the
  // filter in balances.
  expect(balances()).toEqual([100_000, 'Kas umum 100000'])
})

test('a deposit in a file of customers is set apart too, and follows a corrected file', async () => {
  const { db, context } = await aGroup()
  // All four imports go into the same database one after the other, so each result shows what a
  // later file does to the earlier deposit.
  const afterImporting = (deposit: number) => {
    const file = aTable('nama;telepon;deposit', `Ani;0812345678;${deposit}`)
    applyImport(context, importPurposes.customers.importer, file)
    const { funds } = computeVivovBalances(db)
    return [funds[0].balance, funds.find(({ id }) => id === TITIPAN)?.balance]
  }
  // A file sets the deposit instead of adding to it: 15,000 twice stays 15,000, then 10,000
  // replaces it. The general fund goes below zero because no opening balance was entered here, and
  // at 0 the deposit fund is no longer listed.
  expect([15_000, 15_000, 10_000, 0].map(afterImporting)).toEqual([
    [-15_000, 15_000],
    [-15_000, 15_000],
    [-10_000, 10_000],
    [0, undefined],
  ])
})

test('two phones that take the same file before they meet count arrears and deposit once', async () => {
  const { a, b } = await twoPhones(await aGroup())
  // Both phones save C-14 on their own before either knows of the other's row. After they meet
  // there must be one house with 15,000 and one opening bill of 85,000, not two houses or doubled
  // sums.
  for (const { context } of [a, b])
    importMembers(context, aTable('kode;tunggakan;titipan', 'C-14;85.000;15.000'))
  await together(a, b)
  for (const phone of [a, b]) {
    expect(storedMembers(phone)).toEqual([
      ['C-14', 'Warga C-14', null, 'DIHUNI', '2025-02', 15_000, 'ISSUED 85000'],
    ])
    expect(computeVivovBalances(phone.db).funds.at(-1)).toMatchObject({
      name: 'Titipan warga',
      balance: 15_000,
    })
  }
})

// Each case gives the titles and cells that follow the code C-1, then the expected problems and,
// where they matter, the notes. Problems keep a row out, notes only inform. Seen from October 2026
// the limit of 24 months allows "10/2028" and refuses "11/2028". Paid up to July 2026 with billing
// from November leaves August to October uncovered, so a note asks for the arrears instead of
// charging them.
test.each<[string, string, string[], string[]?]>([
  ['nama', 'Budi', [], []],
  ['hp', '8.1E+10', [expect.stringContaining('nomor HP rusak oleh Excel')]],
  ['nama;hp', 'Budi;belum ada', [], []],
  [
    'nama;hp;titipan',
    'Budi;\u202a+62 812\u20113456\u2011789\u202c;\u200e5.000',
    [],
    ['Saldo titipan Rp5.000'],
  ],
  ['nama;hp', 'Budi;0812345678 / 0813345678', [], ['Hanya nomor HP pertama yang dipakai']],
  ['nama', 'Budi ✅ tf BCA', [], []],
  ['nama', 'Budi (lunas)', ['Nama "Budi (lunas)" berisi catatan bayar. Pindahkan ke kolom lunas_sampai.']],
  [
    'nama;ket',
    'Budi;nunggak 2 bln',
    [],
    ['Catatan bayar tidak dihitung. Isi lunas_sampai atau tunggakan_awal.'],
  ],
  ['nama;ket', 'Budi;s/d Maret', [], [expect.stringContaining('Catatan bayar tidak dihitung')]],
  ['nama;ket', 'Budi;dikontrak Bu Ani s/d Maret', [], []],
  ['status', 'roboh', ['Status rumah "roboh" tidak dikenal. Pilih: dihuni / kosong / dikontrakkan']],
  [
    'golongan',
    'Ruko mewah',
    [
      'Golongan "Ruko mewah" belum ada. Tambah dulu di Golongan, lalu isi tarifnya di Jenis vivov. Atau kosongkan golongannya.',
    ],
  ],
  ['catatan', 'NIK 3201 0101 0101 0001', [expect.stringContaining('16 angka seperti NIK')]],
  ['mulai', 'Nov 2026', ['Mulai ditagih "Nov 2026" tidak terbaca. Tulis bulan seperti 11/2026.']],
  ['lunas', '13/2026', ['Lunas sampai "13/2026" tidak terbaca. Tulis bulan seperti 09/2026.']],
  ['lunas', '10/2028', []],
  ['lunas', '11/2028', ['Lunas sampai terlalu jauh. Paling lama 24 bulan ke depan.']],
  ['tunggakan', '3', ['Tunggakan awal "3" terlalu kecil. Tulis rupiah penuh seperti 170000.']],
  ['tunggakan', '1,500', ['Tunggakan awal "1,500" tidak terbaca. Tulis angka seperti 170000.']],
  [
    'nama;lunas',
    'Budi;Juli 2026',
    [],
    ['Belum bayar sejak Agustus 2026. Isi tunggakan_awal bila ingin ditagih.', 'Ditagih mulai November 2026'],
  ],
  [
    'nama;mulai;lunas',
    'Budi;09/2026;10/2026',
    [],
    ['Lunas sampai Oktober 2026, ditagih mulai November 2026'],
  ],
])('a house with %s "%s"', async (titles, cells, problems, notes = expect.anything()) => {
  // The months in the cases hold only for this date, so the clock must stand in October 2026
  // before the row is planned.
  const { context } = await inOctober()
  const [row] = planMemberImport(context, aTable(`kode;${titles}`, `C-1;${cells}`)).rows
  expect(row).toMatchObject({ problems, notes })
})

test('a house is known by its code however it is written, and one wrong row keeps all out', async () => {
  const group = await inOctober()
  const table = aTable('Blok;No.;Kode rumah;RT', 'C;012;;5', ';;c 12;5', ';;;5', 'C;dua belas;;5')
  // "No." stands right after "Blok", and the block C repeats, so it is kept as the house's number
  // although another column holds a code. "012" loses its zero and "c 12" gains its dash, so both
  // rows mean C-12 and the second is refused as a duplicate.
  const { rows, notes } = planMemberImport(group.context, table)
  expect(notes).toEqual(['Kolom "RT" tidak dikenal, dilewati'])
  expect(rows.map(({ problems }) => problems)).toEqual([
    [],
    ['C-12 muncul dua kali di file'],
    ['Nomor rumah kosong'],
    ['Nomor rumah "C-dua belas" tidak dikenali. Tulis seperti C-12.'],
  ])
  // The titles are row 1, so the second house is row 3. The first house was fine, yet it isn't
  // stored either.
  expect(() => importMembers(group.context, table)).toThrow('Baris 3: C-12 muncul dua kali di file')
  expect(storedMembers(group)).toEqual([])
})

/**
 * Expected where the whole file is refused because "No" can't be trusted to hold house numbers.
 * For 1, 2, 3 the three numbers fill a span of three, more than 0.7 of it, so they count the rows.
 * With 3 and 17 beside whole houses they don't, but the column still has values that might be
 * house numbers, so the file is refused rather than guessed at.
 */
const runningNumber = 'Kolom "No" tampaknya nomor urut'

// What stands for each row: its house, or "?" when it keeps the file out.
test.each<[string, string[], string]>([
  ['a running number and both parts', ['No;Nama KK;Blok;No Rumah', '1;Budi;C;12', '2;Ani;C;14'], 'C-12 C-14'],
  ['a running number and one cell', ['No.;Nama;Blok/No', '1;Budi;C-12', '2;Ani;C/14'], 'C-12 C-14'],
  ['whole houses under "Blok"', ['No;Nama;Blok', '1;Budi;C12', '2;Ani;C-14'], 'C-12 C-14'],
  ['two columns "No"', ['No;Blok;No', '1;C;1', '2;C;2', '3;D;1'], 'C-1 C-2 D-1'],
  ['"No" beside the block', ['Blok;No;Nama', 'C;1;Budi', 'C;2;Ani', 'C;3;Edi'], 'C-1 C-2 C-3'],
  ['"No" with houses', ['No;Nama', '12;Budi', '5A;Ani'], '12 5A'],
  ['"No" that counts whole houses', ['Blok;No', 'C12;1', 'C14;2', 'D3;3'], 'C-12 C-14 D-3'],
  ['nothing but a running number', ['No;Nama', '1;Budi', '2;Ani', '3;Edi'], runningNumber],
  ['a running number, sorted by name', ['No;Nama', '3;Ani', '1;Budi', '2;Edi'], runningNumber],
  ['blocks without numbers', ['No;Blok;Nama', '1;C;Budi', '2;C;Ani', '3;D;Edi'], runningNumber],
  ['a number before whole houses', ['No;Blok;Nama', '3;C12;Budi', '17;C14;Ani'], runningNumber],
  ['numbered rows that wait for names', ['No;Nama;No Rumah', '1;Budi;5', '2;;', '3;;'], '5'],
  [
    'titles in two rows',
    ['WARGA;;;', 'No;Nama;Rumah;', ';;Blok;No', '1;Budi;C;12', '2;Ani;C;14'],
    'C-12 C-14',
  ],
  ['a block that spans its houses', ['Blok;No Rumah', 'C;1', ';2', 'D;1'], 'C-1 ? D-1'],
  [
    'headings and sums',
    ['Blok/No;Nama', 'RT 05;', 'C-1;Budi', 'Blok D;', 'D-1;Ani', 'Jumlah;2'],
    '? C-1 ? D-1 ?',
  ],
  ['a block above the running numbers', ['No;No Rumah;Nama', 'C4;;', '1;25;Budi', '2;26;Ani'], '? ? ?'],
  [
    'a block that reads as a house',
    ['Rumah;Nama', 'Blok C4;', 'C4-25;Budi', 'C-5;', 'D-1;Ani'],
    '? C4-25 C-5 D-1',
  ],
  [
    'a sum below numbers',
    ['No;No Rumah;Nama', '1;12;Budi', '2;14;Ani', 'Jumlah;2;', ';2;TOTAL'],
    '12 14 ? ?',
  ],
  ['two houses in one cell', ['Rumah;Nama', 'A4;Budi', 'A5/6;Ani', 'B5/6;Edi'], 'A-4 ? B5-6'],
  ['a number of another block', ['Blok;No Rumah', 'C;C-12', 'C;D-14'], 'C-12 ?'],
  ['codes that are no houses', ['Kode;Blok;No Rumah', 'W001;C;12', ';C;14', 'C-15;C;15'], '? C-14 C-15'],
])('houses in a list with %s', async (_, lines, houses) => {
  // Accepted lists show the other side. "5A" has a letter, so that column never counts rows and
  // keeps its houses. C12, C14 and D3 are three different blocks, so the "No" after them is a
  // running number; C, C and D repeat, so there "No" belongs to the block.
  const { context } = await inOctober()
  const read = () =>
    planMemberImport(context, aTable(...lines))
      .rows.map(({ draft, problems }) => (problems.length > 0 ? '?' : draft.code))
      .join(' ')
  // A refused file throws before there are any rows, so read is handed over uncalled for toThrow
  // to run.
  if (houses === runningNumber) expect(read).toThrow(houses)
  else expect(read()).toBe(houses)
})

// Who stands for each row, or "?".
test.each<[string, string[], string]>([
  [
    'a sum and signatures',
    ['Nama;Tunggakan', 'Totalindo Jaya;50000', 'Jumlahwati;', 'JUMLAH;50000', 'Mengetahui,;', ';', 'Budi;'],
    'Totalindo Jaya, Jumlahwati, ?, ?, ?',
  ],
  [
    'remarks',
    ['Donatur;Nama Donatur', 'Tetap;Ani', ';Ket: ✅ sudah bayar', ';NB: dibawa Jumat'],
    'Ani, ?, ?',
  ],
  [
    'a place and a day below',
    [
      'Nama;HP',
      'Kosongi;-',
      'Hormat Sihombing;',
      'T o t a l :;',
      'Jakarta, 1 Januari 2027;',
      'Ketua RT 05;',
      'Budi;',
    ],
    'Kosongi, Hormat Sihombing, ?, ?, ?, ?',
  ],
  ['groups', ['Nama;HP', 'Kelompok 2;', 'Budi;', 'Selamat;'], '?, Budi, Selamat'],
  [
    'signatures among the numbers',
    ['No;Nama', '1;Budi', '2;Ani', 'Hormat kami,;', ';Edi'],
    'Budi, Ani, ?, ?',
  ],
  [
    'rows without a number',
    ['No;Nama;HP', '1;RT 01;', '2;RT 02;', ';Lansia;', ';Ani;0812345678'],
    'RT 01, RT 02, ?, Ani',
  ],
  [
    'numbered groups',
    ['No;Nama', '1;Kelompok 1', ';Budi', ';Ani', '2;Kelompok 2', ';Edi', ';Joko'],
    '?, Budi, Ani, ?, Edi, Joko',
  ],
  [
    "a phone's contacts",
    ['First Name;Middle Name;Last Name;Phone 1 - Value', 'Budi;;Santoso;0812345678', 'Ani;;;'],
    'Budi Santoso, Ani',
  ],
  ['free places', ['No;Nama;HP', '1;Budi;-', '2;-;-', '3;Kosong;'], 'Budi, ?'],
])('persons in a list with %s', async (_, lines, persons) => {
  // Persons have no code to tell them from headings, sums and signatures, so the words and the
  // other cells decide. "Jumlahwati" is a name while "JUMLAH" is a sum, and "Budi" below
  // "Mengetahui," is taken for a signature, though below a group's heading he is a member. A row
  // of dashes with a running number has nothing left once both are blanked, so it yields no entry
  // at all, not even "?".
  const { context } = await inOctober({ kind: 'KOMUNITAS' })
  const { rows } = planMemberImport(context, aTable(...lines))
  expect(rows.map(({ draft, problems }) => (problems.length > 0 ? '?' : draft.name)).join(', ')).toBe(persons)
})

test('what stands in place of a name tells of the house', async () => {
  const { context } = await inOctober()
  // The position in this list gives the code, so the first entry is C-1 and the last C-10; name,
  // phone and status follow in each.
  const houses = [
    'KOSONG;-;',
    'Rumah kosong;;Kosong',
    'Belum huni;;',
    'rumah dijual;;',
    'Tanah kavling;;',
    'Budi Kavling;;',
    'Belum ditempati;;',
    'Ani (dikontrakkan);;Dihuni',
    'Bu Kosongi;;',
    'Kosong;;Dihuni',
  ]
  const { rows } = planMemberImport(
    context,
    aTable('Kode;Nama;HP;Status', ...houses.map((house, index) => `C-${index + 1};${house}`)),
  )
  // A name that says only that the house is empty, for sale or a bare plot is dropped and sets the
  // occupancy. "Budi Kavling" and "Bu Kosongi" merely contain such words and stay names. The
  // remark in brackets after "Ani" is cut off and doesn't clash with "Dihuni", whereas "Kosong"
  // with "Dihuni" contradicts itself and is refused.
  expect(rows.map(({ draft, problems }) => [draft.name, draft.occupancy, ...problems])).toEqual([
    [undefined, 'KOSONG'],
    [undefined, 'KOSONG'],
    [undefined, 'KOSONG'],
    [undefined, 'KOSONG'],
    [undefined, 'KOSONG'],
    ['Budi Kavling', undefined],
    [undefined, 'KOSONG'],
    ['Ani', 'DIHUNI'],
    ['Bu Kosongi', undefined],
    [undefined, 'DIHUNI', 'Nama "Kosong" tidak cocok dengan status rumah. Samakan dulu.'],
  ])
})

test('a remark that is nothing but the status of the house is its status, and brings its class', async () => {
  const { context, db } = await inOctober()
  const houses = [
    ';Kosong;',
    'Ani;rumah kosong;',
    'Budi;Dijual;',
    'Edi;Kosong sejak Mei;',
    'Tono;Kosong;Dihuni',
  ]
  const lines = houses.map((house, index) => `C-${index + 1};${house}`)
  // Takes the first rows only, so that the contradictory fifth can be planned but left out of the
  // import, which it would stop.
  const table = (count: number) => aTable('Kode;Nama;Keterangan;Status', ...lines.slice(0, count))
  const { rows } = planMemberImport(context, table(5))
  // Only a remark that is wholly the status moves into the occupancy and leaves the note empty.
  // "Kosong sejak Mei" says more than that, so it stays a note and the house doesn't count as
  // empty.
  expect(rows.map(({ draft, problems }) => [draft.occupancy, draft.note, ...problems])).toEqual([
    ['KOSONG', undefined],
    ['KOSONG', undefined],
    [undefined, 'Dijual'],
    [undefined, 'Kosong sejak Mei'],
    ['DIHUNI', undefined, 'Catatan "Kosong" tidak cocok dengan status rumah. Samakan dulu.'],
  ])
  importMembers(context, table(4))
  const classes = loadVivovMembers(db).map(({ classId }) => getMemberClass(db, classId)?.name)
  // No row names a class, so each house gets the one that fits its occupancy, and the two empty
  // houses differ from the others.
  expect(classes).toEqual(['Rumah kosong', 'Rumah kosong', 'Rumah dihuni', 'Rumah dihuni'])
})

test('nobody is promised bills for the time before the fees', async () => {
  const group = await inOctober()
  const prices = Object.fromEntries(listMemberClasses(group.db).map(({ id }) => [id, 50_000]))
  saveFeeCatalogEntry(group.context, { label: 'Kas', mandatory: true, everyMonths: 1, prices })
  // The fee is saved in October and the clock moved on only afterwards, so October and November
  // already lie in the past but are covered by the fee.
  moveClock('2026-12-15')
  const table = aTable('Kode;Mulai;Lunas', 'C-1;08/2026;', 'C-2;11/2026;', 'C-3;08/2026;07/2026')
  const { rows } = planMemberImport(group.context, table)
  // August is raised to October, the fee's first month, for C-1 and C-3. C-3 is also told of the
  // unpaid time since August, because its last paid month is July. The note on missing names would
  // be in each row and is filtered out.
  expect(rows.map(({ notes }) => notes.filter(note => note !== 'Nama diisi nanti'))).toEqual([
    [
      'Bulan sebelum Oktober 2026 tidak ditagih. Isi tunggakan_awal bila belum dibayar.',
      'Ditagih mulai Oktober 2026',
    ],
    ['Ditagih mulai November 2026'],
    ['Belum bayar sejak Agustus 2026. Isi tunggakan_awal bila ingin ditagih.', 'Ditagih mulai Oktober 2026'],
  ])
  importMembers(group.context, table)
  generateDueDuesInvoices(group.context)
  // The bills really made must agree with the promise: none is earlier than October 2026.
  const [{ first }] = queryAll<{ first: string }>(group.db, 'SELECT min(period) AS first FROM bill_invoices')
  expect(first).toBe('2026-10')
})

test('usual titles are known, and a column with values that is not read is named', async () => {
  const group = await inOctober()
  // Puts persons and notes into one flat list, so an unexpected note fails the comparison too. A
  // missing phone joins as an empty text, hence "Ani " with its trailing space.
  const read = (...lines: string[]) => {
    const { rows, notes } = planMemberImport(group.context, aTable(...lines))
    return [...rows.map(({ draft }) => [draft.name, draft.phone].join(' ')), ...notes]
  }
  for (const titles of [
    'Nama Kepala Keluarga;No. Telp',
    'Nama Lengkap;Telp',
    'Nama KK;Nomor Telepon',
    'Penghuni;Handphone',
    'Nama Donatur;No WA',
  ])
    expect(read(`Kode;${titles}`, 'C-1;Budi;0812345678')).toEqual(['Budi 0812345678'])
  // "Email" and "Agama" have no values and go unmentioned, while "RT" and the untitled eighth
  // column have some and are named. Of two phone columns the first with values is used.
  expect(
    read('Kode;Nama;Email;Telp;HP;Agama;RT', 'C-1;Budi;;0812345678;0813345678;;5;x', 'C-2;Ani;;;;;5'),
  ).toEqual([
    'Budi 0812345678',
    'Ani ',
    'Kolom "RT", H (tanpa judul) tidak dikenal, dilewati',
    'Kolom "HP" dilewati, yang dipakai kolom "Telp"',
  ])
  // Here "Telp" is empty in all rows, so it doesn't block "HP", and no note is due because nothing
  // was passed over.
  expect(read('Kode;Nama;Telp;HP', 'C-1;Budi;;0813345678')).toEqual(['Budi 0813345678'])
})

test('of a workbook one list is read: the other sheets are named, and so is the one without titles', async () => {
  const { context } = await inOctober()
  const [first, second] = [
    ['Kode;Nama', 'A-1;Budi'],
    ['Kode;Nama', 'B-1;Ani'],
  ]
  expect(planMemberImport(context, aWorkbook({ 'Blok A': first, 'Blok B': second }))).toMatchObject({
    rows: [{}],
    notes: ['Hanya lembar "Blok A" yang dibaca. Lembar "Blok B" dilewati.'],
  })
  // The import doesn't go looking for a better sheet: the first one lacks the titles, so it is
  // refused by name although the second would do.
  expect(() => planMemberImport(context, aWorkbook({ Sampul: ['RT 05'], Warga: first }))).toThrow(
    'wajib ada di baris judul lembar "Sampul"',
  )
})

test('a refusal while saving takes back the houses before it', async () => {
  const group = await inOctober()
  // Makes the database refuse any deposit. C-1 has none and is saved without trouble, C-2 then
  // fails, and the empty result shows that C-1 was taken back with it.
  execute(
    group.db,
    "CREATE TRIGGER no BEFORE INSERT ON customer_credits BEGIN SELECT raise(ABORT, 'no'); END",
  )
  expect(() => importMembers(group.context, aTable('kode;titipan', 'C-1;', 'C-2;5000'))).toThrow()
  expect(storedMembers(group)).toEqual([])
})

test('persons get the next free codes, and need a name', async () => {
  const group = await inOctober({ kind: 'KOMUNITAS' })
  await group.ask('members', 'importFile', aCsvFile('nama', 'Ani'))
  // Persons get their codes from the group, so the repeated "C-9" and the status "?" do no harm,
  // and counting goes on after the A-001 of the first file.
  await group.ask('members', 'importFile', aCsvFile('kode;nama;status', 'C-9;Budi;?', 'C-9;Cici;?'))
  expect(storedMembers(group).map(([code, name]) => `${code} ${name}`)).toEqual([
    'A-001 Ani',
    'A-002 Budi',
    'A-003 Cici',
  ])
  expect(() => importMembers(group.context, aTable('nama;hp', ';0812345678'))).toThrow(
    'Baris 2: Nama anggota kosong',
  )
})

test('a list of persons that is taken again makes nobody twice', async () => {
  const group = await inOctober({ kind: 'KOMUNITAS' })
  const list = ['No;Nama;HP;Tunggakan', '1;Budi;0812345678;50000', '2;Ani;;', '3;Ani;0813345678;']
  await group.ask('members', 'importFile', aCsvFile(...list))
  const preview = await group.ask(
    'members',
    'previewImport',
    aCsvFile(...list, '4;BUDI;0814345678;', '5;Edi;;'),
  )
  // The three old rows are recognised, also the two named Ani. "BUDI" has another number than the
  // stored Budi, so he counts as a new person, and with Edi that makes two.
  expect(preview).toMatchObject({ canSave: true, readyRows: 2, notes: [] })
  expect(preview.rows.filter(({ notes }) => notes.includes('Sudah terdaftar, dilewati'))).toHaveLength(3)
  // The first time they came without their numbers.
  const { rows } = planMemberImport(group.context, aTable('Nama;HP', 'Ani;0815345678'))
  // One stored Ani has no number, so a row with the same name may well be her and is skipped
  // instead of making a second.
  expect(rows[0].notes).toEqual(['Sudah terdaftar, dilewati'])
})

test('two persons with one number show in the preview; two houses may share theirs', async () => {
  const file = aTable('kode;nama;hp', 'C-1;Budi;0812345678', 'C-2;Ani;+62812345678')
  // The same file is planned for both kinds of group. "0812345678" and "+62812345678" are one
  // number, which clashes between persons but not between houses.
  const problemsIn = ({ context }: TestGroup) => planMemberImport(context, file).rows.map(row => row.problems)
  expect(problemsIn(await inOctober({ kind: 'KOMUNITAS' }))).toEqual([
    [],
    ['Nomor telepon sudah dipakai pelanggan "Budi"'],
  ])
  expect(problemsIn(await inOctober())).toEqual([[], []])
})

test('what is no list of members is refused', async () => {
  const group = await inOctober()
  const { context } = group
  expect(() => planMemberImport(context, aTable('nama', 'Ani'))).toThrow(
    'Kolom "nomor" (atau "kode") wajib ada di baris judul',
  )
  // A title that counts months or thousands is refused only while no column in rupiah takes its
  // place. In the next case "Tunggakan (Rp)" does, so 3000 is read and the other column is merely
  // noted.
  expect(() => planMemberImport(context, aTable('kode;Tunggakan (bulan)', 'C-1;3'))).toThrow(
    'Kolom "Tunggakan (bulan)" bukan rupiah',
  )
  expect(
    planMemberImport(context, aTable('kode;Tunggakan (ribu);Tunggakan (Rp)', 'C-1;3;3000')),
  ).toMatchObject({
    rows: [{ draft: { arrears: 3000 } }],
    notes: ['Kolom "Tunggakan (ribu)" dilewati, yang dipakai kolom "Tunggakan (Rp)"'],
  })
  expect(() => importMembers(context, aTable('kode'))).toThrow('File tidak berisi baris data')
  expect(() => importMembers(group.as('PETUGAS'), aTable('kode', 'C-1'))).toThrow('tidak memiliki akses')
})
