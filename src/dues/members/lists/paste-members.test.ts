/*
 * Runs pasted text through reading, checking and saving against a real test database, and looks at
 * what is stored, what is skipped and what is handed back. Reading marks each row with problems or
 * as skipped; saving takes only rows without problems and refuses the whole batch otherwise.
 * Several tests read the same list twice, because a second pass must recognise the members that
 * the first one made.
 */
import { expect, test } from 'vitest'
import { generateDueDuesInvoices } from '../../../billing/schedules/schedule-runs'
import { queryAll } from '../../../core/database'
import type { GroupKind } from '../../../shared/group-kinds'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { listMemberClasses } from '../fees/classes'
import { saveFeeCatalogEntry } from '../fees/fees'
import { importMembers } from '../import/member-import'
import { loadVivovMembers } from '../members'
import { createMemberFromForm } from '../save-member'
import type { ListBefore } from './list-lines'
import { addPastedMembers, readPastedList, saveMembersFromPaste } from './paste-members'

test('a pasted list becomes members in its order, or nothing', async () => {
  const { db, context } = await aGroup({ kind: 'KOMUNITAS' })
  createMemberFromForm(context, { name: 'Joko' })
  const names = () => loadVivovMembers(db).map(({ code, contactName }) => `${code} ${contactName}`)
  // The third row has a number but no name, so it is the one that blocks the batch.
  const { rows } = readPastedList(context, '1. Siti\n2. Ani 0812 3456 7890\n3. 0812 3456 7891')
  expect(() => saveMembersFromPaste(context, rows)).toThrow('Baris 3 perlu diperiksa dulu')
  expect(() => saveMembersFromPaste(context, [])).toThrow('Belum ada baris untuk disimpan')
  expect(() => saveMembersFromPaste(context, rows.slice(0, 2), 'x')).toThrow('Bulan mulai')
  // Still only Joko: none of the three refused calls may leave a member behind.
  expect(names()).toEqual(['A-001 Joko'])
  saveMembersFromPaste(context, rows.slice(0, 2))
  expect(names()).toEqual(['A-001 Joko', 'A-002 Siti', 'A-003 Ani'])
  // A missing number makes no other person, so "siti" is the known Siti. Two lines are called Ani,
  // but only the one ending in 7890 can be the member; the one ending in 7891 is somebody new.
  const again = readPastedList(context, 'siti\nAni 0812 3456 7890\nAni 0812 3456 7891')
  expect(again.rows.map(({ isSkipped }) => isSkipped)).toEqual([true, true, false])
})

test('a list with ticks, and again without, bills everybody once', async () => {
  const { db, context } = await aGroup({ kind: 'KOMUNITAS' })
  const prices = Object.fromEntries(listMemberClasses(db).map(({ id }) => [id, 50_000]))
  saveFeeCatalogEntry(context, { label: 'Kas', mandatory: true, everyMonths: 1, prices })
  createMemberFromForm(context, { name: 'Ani \ufe0f' }) // as older versions read "Ani ✔️"
  const list = '📋 Daftar\n✅ 1. Ani\n▪️ 2. Budi ✔️ 0812 1111 0000\n3. Edi √\n❤️'
  const sheet = ['Nama;HP', 'Ani ☑️;', 'Edi;', 'Joko ✔️;081222220000']
  addPastedMembers(context, list)
  importMembers(context, aTable(...sheet))
  // Without the ticks the names must still match the stored ones, or everybody would be added and
  // billed a second time.
  expect(readPastedList(context, list.replace(/[✅✔√]/gu, '')).ready).toBe(0)
  expect(importMembers(context, aTable(...sheet.map(line => line.replace(/ [☑✔]\ufe0f/u, ''))))).toEqual([])
  expect(loadVivovMembers(db, { search: 'ani\u200b' })).toHaveLength(1)
  moveClock('2025-02-10')
  generateDueDuesInvoices(context)
  // One bill per person for February; Ani keeps the name that was stored first, invisible
  // character included.
  expect(
    queryAll(
      db,
      'SELECT name, period FROM bill_invoices i JOIN customers c ON c.id = customer_id ORDER BY name',
    ),
  ).toEqual(['Ani \ufe0f', 'Budi', 'Edi', 'Joko'].map(name => ({ name, period: '2025-02' })))
})

test("a person with another member's number is marked, and keeps nobody else from being saved", async () => {
  const { db, context } = await aGroup({ kind: 'KOMUNITAS' })
  createMemberFromForm(context, { name: 'Budi', phone: '081211110000' })
  // Budi's number is taken by a member, Joko's by an earlier line. Rina's line fails on its digit
  // before numbers are compared, so it doesn't claim the number that Joko then gets. Siti's +62
  // form is the same number, while JOKO has the same name as its holder and passes.
  const lines = [
    'Ani 0812 1111 0000',
    'Rina 2 anak 0812 2222 0000',
    'Joko 0812 2222 0000',
    'Siti +62 812 2222 0000',
    'JOKO 0812 2222 0000',
  ]
  const { rows } = readPastedList(context, lines.join('\n'))
  expect(rows.map(({ problems }) => problems)).toEqual([
    ['PHONE_TAKEN'],
    ['NAME_DIGITS'],
    [],
    ['PHONE_TAKEN'],
    [],
  ])
  saveMembersFromPaste(
    context,
    rows.filter(({ problems }) => problems.length === 0),
  )
  expect(loadVivovMembers(db).map(({ contactName }) => contactName)).toEqual(['Budi', 'Joko', 'Joko'])
})

// The bar stands for a line break. Lookalikes come in pairs: Totalindo and Jumlahwati are names,
// "Jumlah" and "Total 3" are not. A2-3 alone beside A1 waits, but A2/1 and A2/2 together pass as
// houses of block A2.
test.each<[GroupKind, string, string]>([
  [
    'KOMUNITAS',
    'Tolong ditambah ya|1. Ani|2. Totalindo|3. Edi|Rina 0812 3456 7890',
    '? Ani Totalindo Edi Rina',
  ],
  ['KOMUNITAS', 'Minggu, 3 Januari 2027|Ani|Jumlahwati|Jumlah|Mengetahui,|Budi', '? Ani Jumlahwati ? ? ?'],
  ['KOMUNITAS', 'Sudah bayar:|Ani|Belum bayar:|Edi', '? Ani ? Edi'],
  ['IBADAH', 'Donatur tetap:|Ani ✅|Infaq bulanan|Edi', '? Ani ? Edi'],
  ['LINGKUNGAN', 'Blok C4|no 25 Budi|no 26 Ani', '? ? ?'],
  ['LINGKUNGAN', 'A1 Budi|A2-3 Ani|Blok A5 no 6 Edi|B2/3 Joko', 'A-1 ? A5-6 B2-3'],
  ['LINGKUNGAN', 'A1 Budi|A2/1 Ani|A2/2 Edi', 'A-1 A2-1 A2-2'],
  ['LINGKUNGAN', 'Blok C4|Blok C5|C5-1 Budi|Total 3', 'C-4 ? C5-1 ?'],
])('in a list of a %s, what may be no member waits: %s', async (kind, text, members) => {
  const { context } = await aGroup({ kind })
  const { rows } = readPastedList(context, text.replaceAll('|', '\n'))
  const shown = rows.map(({ code, name, problems }) => (problems.length > 0 ? '?' : (code ?? name)))
  expect(shown.join(' ')).toBe(members)
})

test('a group whose houses stand in blocks gets none by its number alone, nor two as one of another block', async () => {
  const { context, ask } = await aGroup()
  expect(await ask('members', 'form')).toMatchObject({ hasNoBlocks: true })
  createMemberFromForm(context, { code: 'A-1' })
  expect(await ask('members', 'form')).toMatchObject({ hasNoBlocks: false })
  // A-1 is registered by now, so a bare number lacks its block and A5/6 reads as two houses,
  // unlike B2/3 in the table above.
  const { rows } = readPastedList(context, 'No 1 Budi\nA5/6 Ani\nA7 Edi')
  expect(rows.map(({ problems }) => problems)).toEqual([['BLOCK_MISSING'], ['SEVERAL_HOUSES'], []])
})

test('what waits goes on waiting when the lines around it are saved', async () => {
  const { context } = await aGroup({ kind: 'KOMUNITAS' })
  const add = (text: string, before?: ListBefore) => addPastedMembers(context, text, before, '2025-02')
  // The rest of the result goes into the next call as `before`, which remembers that the list was
  // numbered. Without that, what is left could no longer be judged by its missing numbers.
  const { left, ...before } = add('1. Ani\n2. Budi\nIbu-ibu\n3. Edi 2\nBandung, 5 Mei 2027\nAsep')
  expect(left).toBe('Ibu-ibu\n3. Edi 2\nBandung, 5 Mei 2027\nAsep')
  // Only the first " 2" is removed, which mends "Edi 2" and leaves the year in the date alone.
  expect(add(left.replace(' 2', ''), before)).toMatchObject({
    saved: 1,
    left: 'Ibu-ibu\nBandung, 5 Mei 2027\nAsep',
  })
  // Title and thanks are not handed back when no other line waits beside them.
  expect(add('Daftar anggota\n1. Dedi\n2. Eka\nTerima kasih')).toMatchObject({ saved: 2, left: '' })
})
