/*
 * Checks what a list, taken as a file or pasted as text, changes in a group that already has
 * members. The tests bring lists into the shared `group`, which is made anew before each test, and
 * compare what `houses()` tells of every member: name, phone, deposit and bills. `read` gives the
 * notes on a file without saving it. As `houses()` moves the clock to 10 April and generates the
 * bills due by then, it must come after any step that belongs to an earlier date.
 */
import { beforeEach, expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { queryAll } from '../../../core/database'
import type { GroupKind } from '../../../shared/group-kinds'
import { together, twoPhones } from '../../../testing/connected'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock, type TestGroup } from '../../../testing/group'
import { setUpPricedHouses } from '../../../testing/priced-houses'
import { issueReadyBills } from '../../bills/issue-bills'
import { listMemberClasses, saveMemberClass } from '../fees/classes'
import { importMembers, planMemberImport } from '../import/member-import'
import { endMember } from '../member-end'
import { loadVivovMembers } from '../members'
import { changeMainContact } from '../move-in'
import { updateVivovMember } from '../update-member'
import { addPastedMembers, readPastedList } from './paste-members'

/** The set-up made on 10 January, billed from January on: Rp50.000, or Rp20.000 for an empty house. */
let group: TestGroup

beforeEach(async () => {
  group = await aGroup()
  setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: 5 }])
})

/** Who lives in each house, what the group holds for her, and what she is asked for until April. */
function houses({ context, db }: Pick<TestGroup, 'context' | 'db'> = group): string[] {
  moveClock('2025-04-10')
  generateDueDuesInvoices(context)
  // Months lose their year, so January at Rp50.000 reads "01 50". Old arrears have the period
  // "O:awal": a letter sorts after digits, so `> 'A'` lets them in and the ordering puts them
  // last.
  const bills = queryAll<{ id: string; bill: string }>(
    db,
    `SELECT m.id, replace(i.period, '2025-', '') || ' ' || (i.subtotal_idr / 1000) AS bill FROM bill_invoices i
     JOIN vivov_members m ON m.schedule_id = i.schedule_id WHERE i.deleted_at IS NULL AND i.period < '2025-05' OR i.period > 'A'
     ORDER BY i.period`,
  )
  const credits = queryAll<{ id: string; amount: number }>(
    db,
    'SELECT customer_id AS id, sum(amount) AS amount FROM customer_credits GROUP BY customer_id',
  )
  // Bills are found by member, deposits by customer. `filter(Boolean)` drops what is missing, and
  // a deposit of 0 with it.
  return loadVivovMembers(db).map(({ id, code, contactName, contactPhone, customerId }) =>
    [
      code,
      contactName,
      contactPhone,
      credits.find(credit => credit.id === customerId)?.amount,
      ...bills.filter(bill => bill.id === id).map(({ bill }) => bill),
    ]
      .filter(Boolean)
      .join(' · '),
  )
}

/**
 * Counts the lines that were saved, not those that were skipped: the same file taken again gives
 * 0.
 */
const take = (...lines: string[]) => importMembers(group.context, aTable(...lines)).length
const paste = (text: string, month?: string) => addPastedMembers(group.context, text, undefined, month).saved

const names = ['Kode;Nama;HP;Status', 'A-1;Budi;0812345678;', 'A-2;Ani;;', 'A-3;;;Kosong', 'B-1;Edi;;']
const money = ['Kode;Lunas sampai;Tunggakan;Titipan', 'A-1;02/2025;;15000', 'A-2;;85000;', 'B-1;03/2025;;']
const both = [
  'Kode;Nama;HP;Status;Lunas sampai;Tunggakan;Titipan',
  'A-1;Budi;0812345678;;02/2025;;15000',
  'A-2;Ani;;;;85000;',
  'A-3;;;Kosong;;;',
  'B-1;Edi;;;03/2025;;',
]

/**
 * What `both` tells, or `names` and `money` together. A-1 has paid until February, so its first
 * bill is March; A-2 owes the old 85 beside its months; A-3 is empty and pays 20. B-1 wasn't among
 * the houses and is made by the list.
 */
const filledIn = [
  'A-1 · Budi · 0812345678 · 15000 · 03 50 · 04 50',
  'A-2 · Ani · 01 50 · 02 50 · 03 50 · 04 50 · O:awal 85',
  'A-3 · Warga A-3 · 01 20 · 02 20 · 03 20 · 04 20',
  'A-4 · Warga A-4 · 01 50 · 02 50 · 03 50 · 04 50',
  'A-5 · Warga A-5 · 01 50 · 02 50 · 03 50 · 04 50',
  'B-1 · Edi · 04 50',
]

test('whoever moved in just before the list, and has paid by it, is billed from the month after', () => {
  const [{ id }] = loadVivovMembers(group.db)
  changeMainContact(group.context, id, { name: 'Budi' })
  take('Kode;Nama;Lunas sampai', 'A-1;Budi;02/2025')
  expect(houses()[0]).toBe('A-1 · Budi · 03 50 · 04 50')
})

test.each<[string, () => number[]]>([
  ['one file', () => [take(...both)]],
  ['a file that is taken twice', () => [take(...both), take(...both)]],
  ['the names, then the money', () => [take(...names), take(...money)]],
  ['the money, then the names', () => [take(...money), take(...names)]],
  [
    'the money, then a pasted list',
    () => [take(...money), paste('A1 Budi 0812345678\nA2 ANI\nA3 kosong\nB1 Edi')],
  ],
])('a list that follows the houses tells of them what was not known: %s', (_, taking) => {
  // The shortest first list has three lines, hence more than 2. From the pasted one, "ANI" must
  // come out as "Ani", and "kosong" as the state of the house, not as a name.
  expect(taking()[0]).toBeGreaterThan(2)
  expect(houses()).toEqual(filledIn)
})

/**
 * Puts each thing first in turn, with every order of the rest behind it: four lists give 24
 * orders. The empty list must give one empty order, or nothing would be built upon it. A value
 * that occurs twice would be taken out twice at once.
 */
const ordersOf = <Thing>(things: readonly Thing[]): Thing[][] =>
  things.length === 0
    ? [[]]
    : things.flatMap(first => ordersOf(things.filter(other => other !== first)).map(rest => [first, ...rest]))

test('before the first bills, lists that each tell a part may come in any order', async () => {
  const lists = [
    () => paste('A1 Budi\nA2 Ani\nA3 Edi\nA4 Dedi\nB1 Joko'),
    () => paste('A1 kosong\nA3 kosong\nB1 kosong'),
    // A shop has no price here.
    () => take('Kode;Golongan', 'A-1;Rumah dihuni', 'A-2;Ruko', 'A-3;Ruko', 'A-4;Rumah kosong', 'B-1;'),
    () =>
      take('Kode;Tunggakan;Titipan;Lunas', 'A-1;85000;;', 'A-2;;15000;', 'A-4;;;02/2025', 'B-1;;;01/2025'),
  ]
  // Orders that end alike fall together here, so a single entry at the end means that all of them
  // agree.
  const results = new Set<string>()
  for (const order of ordersOf(lists)) {
    group = await aGroup()
    setUpPricedHouses(group.context, [{ block: 'A', first: 1, last: 4 }])
    moveClock('2025-01-20') // the first month is due, but not out
    for (const takeList of order) takeList()
    results.add(houses().join('\n'))
  }
  // A-1 is told to be "kosong" and to have the class "Rumah dihuni": without a status of its own
  // that class says nothing, so it pays 20. A-2 and A-3 get no bills as "Ruko" has no price. A-4
  // has paid until February and starts in March.
  expect([...results].map(result => result.split('\n'))).toEqual([
    [
      'A-1 · Budi · 01 20 · 02 20 · 03 20 · 04 20 · O:awal 85',
      'A-2 · Ani · 15000',
      'A-3 · Edi',
      'A-4 · Dedi · 03 20 · 04 20',
      'B-1 · Joko · 02 20 · 03 20 · 04 20',
    ],
  ])
})

test('an empty house stays empty before its first bill, until a list says otherwise', () => {
  moveClock('2025-01-20')
  take('Kode;Status;Tunggakan', 'A-1;Kosong;85000', 'A-2;Kosong;', 'A-3;Kosong;')
  const list = ['Kode;Nama;Status', 'A-1;Budi;', 'A-2;Ani;Dihuni', 'A-3;;Dikontrakkan']
  // A name alone doesn't make A-1 lived in while its first month still runs; a status does, and
  // "Dikontrakkan" counts as lived in.
  expect(read(...list)).toEqual(['Tetap rumah kosong. Tunggakan awal Rp85.000', '', ''])
  take(...list)
  // This is only read, not saved, so A-2 still pays 50 below.
  expect(read('Kode;Status', 'A-1;Kosong', 'A-2;Kosong')).toEqual([
    '-. Sudah terdaftar, dilewati. Tunggakan awal Rp85.000',
    'Di aplikasi atas nama Ani',
  ])
  expect(houses().slice(0, 3)).toEqual([
    'A-1 · Budi · 01 20 · 02 20 · 03 20 · 04 20 · O:awal 85',
    'A-2 · Ani · 01 50 · 02 50 · 03 50 · 04 50',
    'A-3 · Warga A-3 · 01 50 · 02 50 · 03 50 · 04 50',
  ])
})

/**
 * Plans the file and saves nothing. A "-" comes first where the line is skipped. Notes are joined
 * by ". ", so one that ends in a full stop shows two of them in the expected texts.
 */
const read = (...lines: string[]) =>
  planMemberImport(group.context, aTable(...lines)).rows.map(({ isSkipped, notes }) =>
    [...(isSkipped ? ['-'] : []), ...notes].join('. '),
  )

test('what a line brings is told before, and a line about somebody else brings nothing', () => {
  take('Kode;Nama;HP;Tunggakan', 'A-1;Budi;0812345678;85000', 'A-2;Ani;;', 'A-3;Edi;;')
  const list = [
    'Kode;Nama;HP;Status;Lunas sampai;Tunggakan',
    'A-1;budi;;;;90000',
    'A-2;Ani;0813345678;;;',
    'A-3;Joko;0814345678;;06/2025;85000',
    'A-4;;;;11/2024;',
    'A-5;Wati;0812345678;;;85000',
  ]
  // A-1 is matched despite the small letter, and its 85.000 in the books stand against the 90.000
  // of the file. A-3 is in Edi's name, so nothing of Joko's line is taken. The month of A-4 is
  // over already, and the line brings nothing else.
  expect(read(...list)).toEqual([
    '-. Sudah terdaftar, dilewati. Tunggakan awal Rp85.000',
    '',
    '-. Sudah terdaftar, dilewati. Di aplikasi atas nama Edi',
    '-. Sudah terdaftar, dilewati. Belum bayar sejak Desember 2024. Isi tunggakan_awal bila ingin ditagih.. Ditagih mulai Januari 2025',
    'Nomor ini dikenal atas nama Budi. Tunggakan awal Rp85.000',
  ])
  expect(take(...list)).toBe(2)
  const { rows, ready } = readPastedList(group.context, 'A-1 Budi\nA-3 kosong\nA-4 Dedi\nA-4 Dewi')
  // The second A-4 has no `isSkipped`, so its problem shows instead. A-3 and the first A-4 are the
  // two that are ready.
  expect(rows.map(({ isSkipped, problems }) => isSkipped ?? problems[0])).toEqual([
    true,
    false,
    false,
    'CODE_TWICE',
  ])
  expect(ready).toBe(2)
})

test('once its bills are out, a house is only told who lives there', () => {
  expect(issueReadyBills(group.context, generateDueDuesInvoices(group.context))).toHaveLength(5)
  const billed = 'Tagihannya sudah terbit: tunggakan, titipan, dan bulan mulai tidak diambil'
  // Money and months of A-1 and A-2 come too late, but their names are still taken. B-1 is new, so
  // its paid months count.
  expect(read(...both)).toEqual([billed, billed, '', 'Lunas sampai Maret 2025, ditagih mulai April 2025'])
  expect([take(...both), take(...both)]).toEqual([4, 0])
  expect(paste('A-4 Dedi\nA-5 Wati', '2025-03')).toBe(2)
  // The chosen March moved neither A-4 nor A-5, as both were billed. The January bill of A-3 was
  // out at 50 before its status came, so 20 counts from February.
  expect(houses()).toEqual([
    'A-1 · Budi · 0812345678 · 01 50 · 02 50 · 03 50 · 04 50',
    'A-2 · Ani · 01 50 · 02 50 · 03 50 · 04 50',
    'A-3 · Warga A-3 · 01 50 · 02 20 · 03 20 · 04 20',
    'A-4 · Dedi · 01 50 · 02 50 · 03 50 · 04 50',
    'A-5 · Wati · 01 50 · 02 50 · 03 50 · 04 50',
    'B-1 · Edi · 04 50',
  ])
})

test('the month that is chosen for a pasted list moves the houses that are there, but nobody who has paid', () => {
  take('Kode;Lunas sampai', 'A-1;03/2025')
  paste('A-1 Budi\nA-2 Ani\nB-1 Edi')
  // Three of four: A-1 has paid until March and gets nothing new. A-2 and A-3 move to February,
  // and B-2 starts there; B-1 isn't in this list and keeps January.
  expect(paste('A-1 Budi\nA-2 Ani\nA-3 Dedi\nB-2 Wati', '2025-02')).toBe(3)
  // A month in the line itself decides for its house: A-3 goes back to January, A-4 on to March.
  take('Kode;Mulai ditagih', 'A-3;01/2025', 'A-4;03/2025')
  expect(houses()).toEqual([
    'A-1 · Budi · 04 50',
    'A-2 · Ani · 02 50 · 03 50 · 04 50',
    'A-3 · Dedi · 01 50 · 02 50 · 03 50 · 04 50',
    'A-4 · Warga A-4 · 03 50 · 04 50',
    'A-5 · Warga A-5 · 01 50 · 02 50 · 03 50 · 04 50',
    'B-1 · Edi · 01 50 · 02 50 · 03 50 · 04 50',
    'B-2 · Wati · 02 50 · 03 50 · 04 50',
  ])
})

test('whoever a list names in an empty house has moved in, unless only people can tell', () => {
  take(
    'Kode;Status;Tunggakan;Mulai',
    'A-1;Kosong;;',
    'A-2;Kosong;85000;',
    'A-3;Kosong;;',
    'A-4;;;',
    'A-5;Kosong;;',
  )
  endMember(group.context, loadVivovMembers(group.db)[3].id, 'PINDAH')
  // With January over the houses are no longer at their beginning, so a name can now mean that
  // somebody moved in.
  moveClock('2025-02-20')
  const list = [
    'Kode;Nama;Status',
    'A-1;Budi;',
    'A-2;Ani;',
    'A-3;Pak Edi;Kosong',
    'A-4;Dedi;',
    'A-5;Wati;Dikontrakkan',
  ]
  // A-1 and A-5 pay as lived-in houses from the month after. A-2 has arrears, and a list can't
  // tell whose they are, so it is left to people. A-3 gets its name but stays empty, as its own
  // line says so.
  expect(read(...list)).toEqual([
    'Ditagih mulai Maret 2025: Rumah dihuni, Rp50.000.',
    '-. A-2 dulu kosong, dengan tunggakan Rp85.000.. Ada warga baru? Buka A-2, lalu pakai "Warga baru".',
    '',
    '-. A-4 sudah terdaftar, tetapi tidak aktif. Ada warga baru? Centang "Tampilkan yang pindah / berhenti", buka A-4, lalu pakai "Warga baru".',
    'Ditagih mulai Maret 2025: Rumah dihuni, Rp50.000.',
  ])
  // Nor whether others live there by now: January, which was never issued, will be asked of them, too.
  expect(read('Kode;Status', 'A-2;Dihuni')).toEqual([
    '-. A-2 dulu kosong, dengan tunggakan Rp105.000.. Ada warga baru? Buka A-2, lalu ubah status rumahnya.',
  ])
  expect([take(...list), take(...list)]).toEqual([3, 0])
  expect(houses()).toEqual([
    'A-1 · Budi · 01 20 · 02 20 · 03 50 · 04 50',
    'A-2 · Warga A-2 · 01 20 · 02 20 · 03 20 · 04 20 · O:awal 85',
    'A-3 · Pak Edi · 01 20 · 02 20 · 03 20 · 04 20',
    'A-4 · Warga A-4',
    'A-5 · Wati · 01 20 · 02 20 · 03 50 · 04 50',
  ])
})

test('a class that was chosen by hand stays, though a list has the usual one for all houses', () => {
  const [{ id }] = loadVivovMembers(group.db)
  const shop = listMemberClasses(group.db).find(({ name }) => name === 'Ruko')! // has no price here
  updateVivovMember(group.context, id, { classId: shop.id })
  take('Kode;Nama;Golongan', 'A-1;Budi;Rumah dihuni', 'A-2;Ani;Rumah dihuni')
  // A-1 has no bills because "Ruko" has no price; with the class of the file it would pay 50 like
  // A-2.
  expect(houses().slice(0, 2)).toEqual(['A-1 · Budi', 'A-2 · Ani · 01 50 · 02 50 · 03 50 · 04 50'])
})

test.each<[GroupKind, string]>([
  ['KOMUNITAS', 'Pengurus'],
  ['IBADAH', 'Donatur tetap'],
  ['ARISAN', 'Lansia'],
])('in a group %s, a file tells of those whose names were pasted what was not known', async (kind, other) => {
  group = await aGroup({ kind })
  const { ask, context, db } = group
  if (kind === 'ARISAN') saveMemberClass(context, { name: other })
  // The order counts: pasted people get the first class, at 20, and the second is the one called
  // `other`, which an ARISAN group had to be given first.
  const [usual, second] = listMemberClasses(db)
  const prices = { [usual.id]: 20_000, [second.id]: 50_000 }
  await ask('members', 'saveFee', { label: 'Kas', mandatory: true, everyMonths: 1, prices })
  // Edi comes twice and makes two members, so a later line about Edi fits both. Dewa is one
  // member, but comes twice in the file, which is just as unclear.
  paste('Budi\nAni 0812345678\nEdi\nEdi\nJoko\nWati\nDewi\nDewa')
  const idOf = (name: string) => loadVivovMembers(db).find(({ contactName }) => contactName === name)!.id
  updateVivovMember(context, idOf('Wati'), { name: 'Wati', classId: second.id })
  endMember(context, idOf('Dewi'), 'BERHENTI')
  const list = [
    'Nama;HP;Golongan;Lunas sampai;Tunggakan;Titipan',
    `budi;0813345678;${other};03/2025;;15000`,
    'Ani;;;;85000;',
    'Joko;0812345678;;;50000;',
    `Wati;;${usual.name};;;`,
    'Dewi;;;;85000;',
    // Whose debts these are, nobody can tell.
    'Edi;;;;85000;',
    'Dewa;;;;85000;',
    'Dewa;;;;50000;',
  ]
  expect(read(...list)).toEqual([
    'Lunas sampai Maret 2025, ditagih mulai April 2025. Saldo titipan Rp15.000',
    'Tunggakan awal Rp85.000',
    'Tunggakan awal Rp50.000. Nomor telepon sudah dipakai pelanggan "Ani"',
    `-. Sudah terdaftar, dilewati. Golongannya tetap "${other}", bisa diganti lewat tombol pensil.`,
    '-. Dewi sudah terdaftar, tetapi tidak aktif. Ikut lagi? Centang "Tampilkan yang pindah / berhenti", buka Dewi, lalu ketuk "Aktif lagi".',
    ...['Edi', 'Dewa', 'Dewa'].map(
      name =>
        `-. Sudah terdaftar, dilewati. Ada beberapa ${name}. Bedakan namanya di aplikasi dan di file, lalu impor lagi.`,
    ),
  ])
  // Budi, Ani and Joko. Joko's phone is Ani's already, so his arrears are saved and he stays
  // without a number below.
  expect([take(...list), take(...list)]).toEqual([3, 0])
  expect(paste('Budi 0813345678\nAni\nWati 0815345678')).toBe(1)
  expect(houses()).toEqual([
    'A-001 · Budi · 0813345678 · 15000 · 04 50',
    'A-002 · Ani · 0812345678 · 02 20 · 03 20 · 04 20 · O:awal 85',
    'A-003 · Edi · 02 20 · 03 20 · 04 20',
    'A-004 · Edi · 02 20 · 03 20 · 04 20',
    'A-005 · Joko · 02 20 · 03 20 · 04 20 · O:awal 50',
    'A-006 · Wati · 0815345678 · 02 50 · 03 50 · 04 50',
    'A-007 · Dewi',
    'A-008 · Dewa · 02 20 · 03 20 · 04 20',
  ])
  issueReadyBills(context, generateDueDuesInvoices(context))
  // Dewa comes only once now, so the member is found; but with the bills out, neither class nor
  // arrears are taken.
  expect(read('Nama;Golongan;Tunggakan', `Dewa;${other};85000`)).toEqual([
    `-. Sudah terdaftar, dilewati. Tagihannya sudah terbit: tunggakan, titipan, dan bulan mulai tidak diambil. Golongannya tetap "${usual.name}", bisa diganti lewat tombol pensil.`,
  ])
})

test('donors whose class pays nothing get another by a file months later, and owe nothing for the time before', async () => {
  group = await aGroup({ kind: 'IBADAH' })
  // Only the second class has a price, so pasted people, who get the first, are billed nothing.
  const [, donor] = listMemberClasses(group.db)
  const fee = { label: 'Infak', mandatory: true, everyMonths: 1, prices: { [donor.id]: 50_000 } }
  await group.ask('members', 'saveFee', fee)
  paste('Budi\nAni')
  moveClock('2025-03-20')
  const list = ['Nama;Golongan;HP', `Budi;${donor.name};`, 'Ani;;0812345678']
  expect(read(...list)).toEqual(['', '']) // no month that isn't billed
  take(...list)
  // Taken on 20 March, the new class counts from April. Ani's line names no class, so she still
  // pays nothing.
  expect(houses()).toEqual(['A-001 · Budi · 04 50', 'A-002 · Ani · 0812345678'])
})

test('whom a list adds is told beside those it knows, and asked about beside a member who may be the same', async () => {
  group = await aGroup({ kind: 'KOMUNITAS' })
  paste('Bu Ani\nBudi 0812345678\nEdi\nJoko(pelajar)\nDewi Lestari')
  const added = 'Dicatat sebagai orang baru'
  const isSame = (name: string) => `Sama dengan ${name}? Samakan nama dan nomornya dulu.`
  // Each line stands beside what must be told of it. Ani and "Bu Ani", or two Budis with different
  // phones, are added but asked about. The known Edi had no phone, so the line just adds one. "Edi
  // Santoso" and "Jokowi" raise no question, though they begin like known names.
  const list = [
    ['Ani;;85000', `${added}. ${isSame('Bu Ani')}. Tunggakan awal Rp85.000`],
    ['Budi;0813345678;', `${added}. ${isSame('Budi')}`],
    ['Edi;0814345678;', ''],
    ['Edi Santoso;;', added],
    ['Joko;;', `${added}. ${isSame('Joko(pelajar)')}`],
    ['Pak Dewi Lestari Putra;;', `${added}. ${isSame('Dewi Lestari')}`],
    ['Jokowi;;', added],
    ['Wati;0812345678;', 'Nomor telepon sudah dipakai pelanggan "Budi"'],
  ]
  const { rows } = planMemberImport(group.context, aTable('Nama;HP;Tunggakan', ...list.map(([line]) => line)))
  expect(rows.map(({ problems, notes }) => [...problems, ...notes].join('. '))).toEqual(
    list.map(([, told]) => told),
  )
  // Nobody in this list is known, so nobody needs to be told apart as new.
  expect(read('Nama', 'Rina', 'Sari')).toEqual(['', ''])
})

test('the month that is chosen for a pasted list of persons is that of the newcomers', async () => {
  group = await aGroup({ kind: 'KOMUNITAS' })
  const prices = Object.fromEntries(listMemberClasses(group.db).map(({ id }) => [id, 50_000]))
  const fee = { label: 'Kas', mandatory: true, everyMonths: 1, prices }
  // The inner call runs first: the fee is saved, and its result is then applied from January on.
  await group.ask('members', 'applyFees', '2025-01', await group.ask('members', 'saveFee', fee))
  paste('Ani\nBudi', '2025-01')
  // Only Joko is new and starts in February. Houses would have moved along, as A-2 does in the
  // test with houses above.
  expect(paste('Ani\nBudi\nJoko', '2025-02')).toBe(1)
  expect(houses()).toEqual([
    'A-001 · Ani · 01 50 · 02 50 · 03 50 · 04 50',
    'A-002 · Budi · 01 50 · 02 50 · 03 50 · 04 50',
    'A-003 · Joko · 02 50 · 03 50 · 04 50',
  ])
})

test('two phones that take the same list before they meet tell the houses once', async () => {
  const { a, b } = await twoPhones(group)
  // Both phones save the list on their own. If it counted twice, A-1 would show 30000 and A-2 its
  // old 85 two times.
  for (const { context } of [a, b]) importMembers(context, aTable(...both))
  await together(a, b)
  const told = [a, b].map(phone => houses(phone))
  expect(told).toEqual([filledIn, filledIn])
})
