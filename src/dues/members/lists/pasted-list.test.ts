/*
 * Feeds pasted chat lines to the parser and checks the house code, name, telephone, occupancy and
 * problems that come back. Most cases go through two small readers that answer only the first row,
 * one for house lists and one for lists of persons, since the same line reads differently in each.
 * Cases that depend on neighbouring lines, line numbers or skipped lines call the parser with the
 * whole text.
 */
import { expect, test } from 'vitest'
import { parsePastedMembers } from './pasted-list'

const house = (text: string) => parsePastedMembers(text, 'RUMAH').rows[0]
const person = (text: string) => parsePastedMembers(text, 'ORANG').rows[0]

test.each([
  ['1. Pak Budi C-12 0812 3456 7890', 'C-12', 'Pak Budi', '081234567890'],
  ['• 🏠 blok C1 no 12 - BUDI SANTOSO (+62 812-3456-7890)', 'C1-12', 'Budi Santoso', '081234567890'],
  ['12) blokC7 siti de Rossi 81234567890', 'C-7', 'siti de Rossi', '081234567890'],
  ['C-2 Nur’aini', 'C-2', "Nur'aini", null],
  ['no.12 Budi', '12', 'Budi', null],
  ['No12 Budi', '12', 'Budi', null],
  ['no 3 blok D 04a ani', 'D-4A', null, null],
  ['c1/5', 'C1-5', null, null],
  ['C no 12 Budi', 'C-12', 'Budi', null],
  ['Budi C1 nomor 12', 'C1-12', 'Budi', null],
  ['Ani no 12', '12', 'Ani', null],
])('a house in "%s"', (line, code, name, phone) => {
  // A null name leaves name and problems unchecked: "no 3 blok D 04a ani" gives D-4A, as forms
  // with "blok" are tried first, and "no 3" stays in the rest.
  expect(house(line)).toMatchObject({ code, phone, ...(name && { name, problems: [] }) })
})

test.each([
  '1. Budi|2. Ani',
  '1.Budi|2.Ani',
  '(1) Budi|2) Ani',
  '1\tBudi|2\tAni',
  '9️⃣ Budi|🔟 Ani',
  '1️⃣0️⃣ Budi|1️⃣1️⃣Ani',
  '20 Budi|21 Ani',
  '\u200e1. \u2068Budi\u2069|\u200e2. Ani',
])('the numbers of a list are no part of its names: %s', text => {
  // A bare number counts only beside a line with the next or previous one, so 20 and 21 need each
  // other. As persons, no number can be taken for a house.
  const { rows } = parsePastedMembers(text.replace('|', '\n'), 'ORANG')
  expect(rows).toMatchObject([
    { name: 'Budi', isCounted: true, problems: [] },
    { name: 'Ani', isCounted: true, problems: [] },
  ])
})

test('an empty or a let house needs no name', () => {
  expect(house('C-3 (kosong)')).toMatchObject({ name: null, occupancy: 'KOSONG', problems: [] })
  expect(house('C-4 Ani, dikontrakkan')).toMatchObject({ name: 'Ani', occupancy: 'DIKONTRAKKAN' })
  // With the note cut off, "C-4 kosong" is already whole, so the line isn't read again with "Mei"
  // as a name.
  for (const text of ['C-4 rumah belum ditempati', 'C-4 (rumah dijual)', 'C-4 kosong ✅ Mei'])
    expect(house(text)).toMatchObject({ name: null, occupancy: 'KOSONG', problems: [] })
  expect(house('C-5 Bu Kosongwati')).toMatchObject({ name: 'Bu Kosongwati', occupancy: null })
})

test.each([
  ['Budi', ['CODE_MISSING'], house],
  ['Daftar warga RT05', ['NAME_DIGITS', 'CODE_MISSING'], house],
  ['C-1 Budi 7', ['NAME_DIGITS'], house],
  ['blok C1 12 Budi', ['NAME_DIGITS'], house],
  [`C-1 ${'a'.repeat(121)}`, ['NAME_LONG'], house],
  ['0812 3456 7890', ['NAME_EMPTY'], person],
  ['Budi 0812 3456 7890 1234', ['PHONE_INVALID'], person],
  ['Budi +8123 456 7890', ['PHONE_INVALID'], person],
  ['Budi 12345678', ['NAME_DIGITS'], person],
  ['1234. Budi', ['NAME_DIGITS'], person],
  ['C-1 Budi', ['NAME_DIGITS'], person],
  ['5 Juli Budi\n6 Juli Ani', ['NAME_DIGITS'], person],
  ['A6 Bu Lilis lunas sampai Maret', ['PAYMENT_NOTE'], house],
  ['A7 Heri (nunggak 3 bln)', ['PAYMENT_NOTE'], house],
  ['Joko blm byr', ['PAYMENT_NOTE'], person],
  ['A4 Pak Hasan s/d Maret', ['PAYMENT_NOTE'], house],
  ['Hasan (sampai bln Mar)', ['PAYMENT_NOTE'], person],
  ['Bu Mariam, guru SD Maritim', [], person],
  ['Edi - belum', ['PAYMENT_NOTE'], person],
  ['Edi (tf)', ['PAYMENT_NOTE'], person],
  ['Edi tf BCA an. Siti', ['PAYMENT_NOTE'], person],
  ['Edi Mei ✅ Juni ✅', ['PAYMENT_NOTE'], person],
  ['Edi ✅ 2', ['NAME_DIGITS'], person],
  ['Bu Lunasari Bayu', [], person],
  ['A-5/6 Pak Gun', ['SEVERAL_HOUSES'], house],
  ['A9 & A10 Pak Gun', ['SEVERAL_HOUSES'], house],
  ['A9, 0812 3456 7890', [], house],
  ['A9 / RT05 Pak Gun', ['NAME_DIGITS'], house],
])('"%s" needs a look', (line, problems, read) => {
  // The order counts too. Of SEVERAL_HOUSES, PAYMENT_NOTE and NAME_DIGITS only the first that fits
  // is told: "nunggak 3 bln" has a digit, yet is just a payment note.
  expect(read(line).problems).toEqual(problems)
})

// A note is cut only if paid words reach the end of the line: "Permata" is also a bank, but "Sari"
// behind it keeps both.
test.each([
  ['A5 Budi ✅ tf BCA', 'Budi'],
  ['A5 Budi ✔️ Mei', 'Budi'],
  ['A5 Budi (✅ lunas, tunai 50rb 5/1) 🙏', 'Budi'],
  ['A5 Budi ✅ sudah dapat (September)', 'Budi'],
  ['A5 Budi ✅ 5/1-50.000', 'Budi'],
  ['A5 Budi ✅ 0812 3456 7890', 'Budi'],
  ['A5 ✅ Mei', 'Mei'],
  ['A5 Bu ✅ Mei', 'Bu Mei'],
  ['A5 Lim Mei ✅', 'Lim Mei'],
  ['A5 Mei Mei', 'Mei Mei'],
  ['A5 Budi ✅ Permata Sari', 'Budi Permata Sari'],
])('a tick and how was paid are no part of a name, and nothing else is lost: %s', (line, name) => {
  expect(house(line)).toMatchObject({ name, problems: [] })
})

// 081234 and 567890 have six digits each, like sums. A sum may not begin with 0 or 628, or the
// number would go with the tick; 50000 does go.
test.each([
  ['Budi ✅ 081234 567890', '081234567890'],
  ['Budi ✅ 628123 456789', '08123456789'],
  ['Budi ✅ 50000', null],
])('a telephone number behind a tick is no sum: %s', (line, phone) => {
  expect(person(line)).toMatchObject({ name: 'Budi', phone, problems: [] })
})

test('a long row of dates behind a tick takes no time', () => {
  // The "x" keeps the note from matching. Were "5/1/25 mei" also tried as "5/1" and "25 mei", 25
  // repeats would give 2^25 ways, some 33 million.
  expect(person(`Budi ✅ ${'5/1/25 mei, '.repeat(25)}x`).problems).toContain('NAME_DIGITS')
})

test('remarks are no members, whatever else stands in them', () => {
  const text = 'Ket: ✅ sudah bayar\n- NB: A5 transfer ke 081234567890\nKet Ming\nN.B. Santoso'
  expect(parsePastedMembers(text, 'ORANG')).toMatchObject({
    rows: [{ name: 'Ket Ming' }, { name: 'N.B. Santoso' }],
    skipped: [1, 2],
  })
})

test('lines that say nothing are skipped, houses that come twice are told', () => {
  const text = 'Daftar C-1\r\n\r\n---\r12\nc1 Budi\nC-2 Ani\nC 2 Ani\nC2 Ani'
  const { rows, skipped } = parsePastedMembers(text, 'RUMAH')
  expect(skipped).toEqual([3, 4])
  expect(rows.map(({ line, problems }) => [line, ...problems])).toEqual([
    [1],
    [5, 'CODE_TWICE'],
    [6],
    [7, 'NAME_DIGITS', 'CODE_MISSING'],
    [8, 'CODE_TWICE'],
  ])
})
