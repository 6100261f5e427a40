/*
 * These tests hand cell texts to the parsers of numbers, dates, phones, choices and plain texts,
 * and compare what comes back. A small reader turns a refusal into its message, so one expected
 * column can hold either a parsed value or the sentence shown for the row. Each table covers one
 * kind of cell, except the second, whose rows bring their own call because the parsers take
 * different options.
 */
import { expect, test } from 'vitest'
import { collectingCellErrors } from './cell-error'
import { parseImportIntInRange, parseImportMilli, parseImportMoney, parseImportNumber } from './number-cells'
import { checkImportText, matchImportChoice, parseImportDate, parseImportPhone } from './text-cells'

/** The value, or what the row would be told. */
function read(parse: () => unknown): unknown {
  const errors: string[] = []
  // A refusal leaves undefined and one message, which is then the answer. A parsed 0 would
  // survive, since ?? skips only null and undefined. An error of another class is thrown on and
  // fails the test.
  return collectingCellErrors(errors, parse) ?? errors[0]
}

// Expected numbers are thousandths. "Rp 15.000" has a point that groups, so 15000 becomes
// 15_000_000, while "15,000" has a lone comma, which is a decimal one here, and gives 15_000.
// "2,0005" keeps three decimals and rounds up on the fourth: 2000 + 1. "12.34,5" fails because a
// group after a point needs three digits.
test.each([
  ['Rp 15.000', 15_000_000],
  ['rp.1\u00A0800 000', 1_800_000_000],
  ['Rp 150.000,-', 150_000_000],
  ['Rp. 150.000.-', 150_000_000],
  ['-2.500,--', -2_500_000],
  ['-,-', 'stok bukan angka: "-,-"'],
  ['2.345.678,5', 2_345_678_500],
  ['2,345.5', 2_345_500],
  ['1,800,000', 1_800_000_000],
  ['(2.500)', -2_500_000],
  ['- 12,5', -12_500],
  ['15,000', 15_000],
  ['0.500', 500],
  ['.500', 500],
  ['15000.000', 15_000_000],
  ['2,0005', 2001],
  ['1.2.3', 'stok bukan angka yang benar: "1.2.3"'],
  ['12.34,5', 'stok bukan angka yang benar: "12.34,5"'],
  ['1.234,5.6', 'stok bukan angka yang benar: "1.234,5.6"'],
  ['1.234,5,6', 'stok bukan angka yang benar: "1.234,5,6"'],
  ['(500', 'stok bukan angka: "(500"'],
  ['Rp', 'stok bukan angka: "Rp"'],
  ['1234567890123', 'stok terlalu besar: "1234567890123"'],
  ['1,5E+12', expect.stringContaining('stok "1,5E+12" ditulis Excel dalam format ilmiah')],
])('the typed number %s', (text, thousandths) => {
  // toEqual is needed for the stringContaining row: toBe would compare the matcher object itself.
  expect(read(() => parseImportNumber(text, 'stok', false))).toEqual(thousandths)
})

// The flag after the label says whether the spreadsheet stored a number: "1.234" is then 1234
// thousandths, where typed text would give 1_234_000. "1.800.000,50" is 1800000.5 and rounds up to
// 1_800_001. Four typed decimals are refused, but a formula's are rounded. Two emoji count as four
// letters, being two UTF-16 units each.
test.each<[string, () => unknown, unknown]>([
  ['the point of a number cell', () => parseImportNumber('1.234', 'stok', true), 1234],
  ['half a rupiah', () => parseImportMoney('1.800.000,50', 'harga', false), 1_800_001],
  ['a debt as money', () => parseImportMoney('-5000', 'harga', false), 'harga tidak boleh minus'],
  [
    'money with a doubtful comma',
    () => parseImportMoney('15,000', 'harga', false),
    'harga "15,000" membingungkan (15,000 = 15 atau 15 ribu?). Tulis 15000 atau 15.000',
  ],
  [
    'half a piece',
    () => parseImportMilli('2,5', 'stok', false, { whole: true }),
    'stok harus bilangan bulat: "2,5"',
  ],
  [
    'four typed decimals',
    () => parseImportMilli('2,0005', 'stok', false),
    'stok maksimal 3 angka di belakang koma: "2,0005"',
  ],
  ['the decimals of a formula', () => parseImportMilli('0.3333333', 'stok', true), 333],
  ['too much', () => parseImportMilli('11', 'stok', false, { maximum: 10_000 }), 'stok terlalu besar'],
  ['out of range', () => parseImportIntInRange('1001', 'poin', false, 1000), 'poin harus 0–1.000'],
  ['a text of two lines', () => checkImportText(' Jl.  Melati \r\n 5 ', 'alamat'), 'Jl.  Melati 5'],
  ['lines that are kept', () => checkImportText('a\nb', 'alamat', 3, false), 'a\nb'],
  ['a long text', () => checkImportText('😀😀', 'nama', 3), 'nama terlalu panjang (4 huruf, maks. 3)'],
  ['a choice', () => matchImportChoice('Non-Stok', 'Jenis', { A: ['stok'], B: ['jasa', 'non stok'] }), 'B'],
  [
    'no choice',
    () => matchImportChoice('x', 'Jenis', { A: ['stok'], B: ['jasa', 'non stok'] }),
    'Jenis "x" tidak dikenal. Pilih: stok / jasa',
  ],
])('%s', (_, parse, expected) => {
  expect(read(parse)).toEqual(expected)
})

// Slashed dates are read day first. A number cell holds a spreadsheet's day count, whose fraction
// is the time and is dropped: 45292.75 is still 2024-01-01. The refused 36525 and 73416 are
// 1999-12-31 and 2101-01-01. The same 45292 as text is no date.
test.each([
  ['03/04/2026', false, '2026-04-03'],
  ['31.12-2026 10:00', false, '2026-12-31'],
  ['2024-2-29T10:00', false, '2024-02-29'],
  ['45292.75', true, '2024-01-01'],
  ['36525', true, 'tempo bukan tanggal: "36525"'],
  ['73416', true, 'tempo bukan tanggal: "73416"'],
  ['45292', false, 'tempo bukan tanggal: "45292" (tulis dd/mm/yyyy, mis. 31/12/2026)'],
  ['31/02/2026', false, 'tempo tidak ada di kalender: "31/02/2026"'],
  ['1999-12-31', false, 'tempo tidak ada di kalender: "1999-12-31"'],
])('the date %s (number cell: %s)', (text, numeric, expected) => {
  expect(read(() => parseImportDate(text, 'tempo', numeric))).toBe(expected)
})

// A leading 0 gives way to +62, and a number that lost its zero in a spreadsheet, "81234567890",
// ends up the same. Scientific notation is refused because the last digits are gone.
test.each([
  ['0812-3456-7890', '+6281234567890'],
  ['81234567890', '+6281234567890'],
  ['6.28123E+12', expect.stringContaining('nomor HP rusak oleh Excel ("6.28123E+12"')],
  ['+65 8123 4567', 'nomor HP luar negeri belum bisa diimpor: +65 8123 4567'],
  ['0812', 'nomor HP tidak valid (terlalu pendek): 0812'],
  ['123456789', 'nomor HP tidak valid: 123456789'],
])('the phone number %s', (text, expected) => {
  expect(read(() => parseImportPhone(text))).toEqual(expected)
})
