/*
 * Feeds small cash books, written as lines of text, through the preview and the import, and checks
 * which rows are taken for money. The lines carry their own answer: a "!" is stripped before the
 * table is built, and its row number is what the preview should leave out. Fixed books must be
 * right at once, a few need the owner to switch rows, and random ones are saved for real and
 * compared with the ledger's total. Each case starts with a group of its own, so no book meets the
 * money of another.
 */
import { expect, test } from 'vitest'
import type { ServiceContext } from '../../../core/service-context'
import { aTable } from '../../../testing/files'
import { aGroup, moveClock } from '../../../testing/group'
import { randomNumbers } from '../../../testing/random'
import { computeVivovBalances } from '../../ledger/balances'
import { listBookCashAccounts } from '../../ledger/funds'
import { previewOldBook } from '../answers/old-book'
import { importOldCashBook } from './import-old-book'
import type { OwnersWord } from './plan-old-book'

/** Rows as volunteers write them. "!" marks what is no money of its own: balances, sums. */
type Lines = readonly string[]

/**
 * Lines may stop early: "Iuran;600" came in, "Satpam;;450" went out, and a fifth value names the
 * fund.
 */
const titles = 'tanggal;keterangan;masuk;keluar;pos_dana;saldo'
const tableOf = (lines: Lines) => aTable(titles, ...lines.map(line => line.replace('!', '')))
/**
 * Row numbers as the file has them: the titles are row 1, so the line at index 0 is row 2.
 * Reversed books are marked after reversing, so their numbers still fit.
 */
const marked = (lines: Lines) => lines.flatMap((line, index) => (line.startsWith('!') ? index + 2 : []))

/**
 * All dates in the books lie before this day.
 */
async function inOctober() {
  const group = await aGroup()
  moveClock('2026-10-15')
  return group
}

/**
 * July comes to 600 - 450 + 150 - 35 = 265 and August to 580 - 440 + 200 = 340. From an opening of
 * 1000 the book thus holds 1265, then 1605, the figures that many cases below carry over or sum
 * up. With the opening, 2530 came in and 925 went out.
 */
const july = ['3/7/2026;Iuran;600', '5/7/2026;Satpam;;450', '9/7/2026;Parkir;150', '12/7/2026;Sapu;;35']
const august = ['3/8/2026;Iuran;580', '5/8/2026;Satpam;;440', '18/8/2026;Sumbangan;200']

// Each case has a name, the remainder its owner tells, and the lines. Names such as "Bawaan" and
// "Dari Pak Darto" match no pattern for balances, so there the amount must tell: 1265 is just what
// is held by then. In the endings, "D" stands for the day, which is tried both empty and as
// 31/8/2026.
test.each<[string, number, Lines]>([
  ...['Saldo lalu', 'Sisa bln lalu', 'Sisa', 'Bawaan', 'Dari Pak Darto'].flatMap(
    (name): [string, number, Lines][] => [
      [
        `"${name}" carried with its day`,
        1605,
        [`1/7/2026;${name};1000`, ...july, `!1/8/2026;${name};1265`, ...august],
      ],
      [
        `"${name}" carried without a day, the newest first`,
        1605,
        [`;${name};1000`, ...july, `!;${name};1265`, ...august, `!;${name};1605`].reverse(),
      ],
    ],
  ),
  ...Object.entries({
    'Jumlah / Sisa': ['!D;Jumlah;2530;925', '!D;Sisa;1605'],
    'Pemasukan / Pengeluaran / Sisa': ['!D;Pemasukan;2530', '!D;Pengeluaran;;925', '!D;Sisa;1605'],
    'Uang tunai / Uang di bank': ['!D;Uang tunai;605', '!D;Uang di bank;1000'],
    'Di tangan bendahara': ['!D;Di tangan bendahara;1605'],
    'even sums, and no names': ['!D;Sisa;;1605', '!D;;2530;2530'],
  }).flatMap(([name, end]): [string, number, Lines][] =>
    ['', '31/8/2026'].map(day => [
      `${name} at its end, ${day || 'undated'}`,
      1605,
      [';Saldo awal;1000', ...july, ...august, ...end.map(line => line.replace('D', day))],
    ]),
  ),
  [
    'sums and a balance each month, under other names',
    1605,
    [
      ...['1/7/2026;Sisa Juni;1000', ...july, '!31/7/2026;Uang masuk;1750', '!31/7/2026;Uang keluar;;485'],
      ...['!1/8/2026;Sisa Juli;1265', ...august, '!31/8/2026;Jumlah;2045;440', '!;Kas;1605'],
    ],
  ],
  [
    'the same sum each week, which is money',
    425,
    [
      '1/7/2026;Sisa lalu;200',
      ...['4', '11', '18'].map(day => `${day}/7/2026;Total iuran 20 orang;100`),
      '19/7/2026;Air;;75',
    ],
  ],
  [
    'houses of one day and their sum',
    190,
    ['3/7/2026;Parkir;70', '5/7/2026;C-1;50', ';C-2;50', ';C-3;50', '!;Total iuran;150', '9/7/2026;Air;;30'],
  ],
  [
    'a day written once, where one house pays for two and one for three',
    360,
    [
      ...['5/7/2026;C-1;50', ';C-2;50', ';C-3;100', ';C-4;50', ';C-5;150', '!;Jumlah;400'],
      ...['9/7/2026;Air;;30', ';Sapu;;10', '!;Jumlah;;40', '!;Sisa;360'],
    ],
  ],
  [
    'sums that have the balance before them in them',
    1605,
    [
      ...['1/7/2026;Sisa lalu;1000', ...july, '!31/7/2026;Uang masuk;1750', '!31/7/2026;Uang keluar;;485'],
      ...['!31/7/2026;Sisa;1265', ...august, '!31/8/2026;Uang masuk;2045', '!31/8/2026;Uang keluar;;440'],
      '!31/8/2026;Sisa;1605',
    ],
  ],
  [
    'balances that were added up wrongly, under a usual name',
    1605,
    ['1/7/2026;Sisa Juni;1000', ...july, '!1/8/2026;Sisa Juli;1300', ...august, '!1/9/2026;Sisa;1640'],
  ],
  [
    'one entry a week, and its sum',
    150,
    [
      '5/7/2026;Iuran;120',
      '!5/7/2026;Total;120',
      '12/7/2026;Iuran;90',
      '!12/7/2026;Total;90',
      '13/7/2026;Kopi;;60',
    ],
  ],
  [
    'a balance each week that has no name',
    780,
    ['5/7/2026;Iuran;500', '6/7/2026;Air;;20', '!;;480', '12/7/2026;Iuran;300', '!;;780'],
  ],
  ['sums alone', 1200, [';Saldo awal;1000', '31/7/2026;Jumlah masuk;500', '31/7/2026;Jumlah keluar;;300']],
  [
    'a balance for each fund',
    1000,
    [
      ...[
        '1/7/2026;Sisa lalu;1000',
        '1/7/2026;Sisa lalu;500;;sosial',
        '5/7/2026;Iuran;200',
        '7/7/2026;Duka;;300;sosial',
      ],
      ...['!1/8/2026;Sisa lalu;1200;;kas umum', '!1/8/2026;Sisa lalu;200;;sosial', '5/8/2026;Air;;400'],
    ],
  ],
  [
    'the balance of a fund that had no entry yet',
    1350,
    [
      ...['1/7/2026;Saldo;1000', '1/7/2026;Saldo;500;;sosial', '5/7/2026;Air;;100'],
      ...['!1/8/2026;Saldo;900;;kas umum', '!1/8/2026;Saldo;500;;sosial', '5/8/2026;Air;;50'],
    ],
  ],
  [
    'cash and bank, carried apart',
    1410,
    [
      ...['1/7/2026;Saldo kas;650', '1/7/2026;Saldo bank;350', '5/7/2026;Iuran;200'],
      ...['!1/8/2026;Saldo kas;850', '!1/8/2026;Saldo bank;350', '5/8/2026;Iuran;210'],
    ],
  ],
  [
    'an opening in the column of balances',
    1150,
    ['1/7/2026;Sisa Juni;;;;1000', '5/7/2026;Iuran;200', '6/7/2026;Air;;50'],
  ],
  [
    'an opening that only its first balance tells',
    1150,
    ['5/7/2026;Iuran;200;;;1200', '6/7/2026;Air;;50;;1150', '!1/8/2026;Sisa;1150;;;1150'],
  ],
  [
    'a balance at the end of each day, and an opening within the first',
    1120,
    ['5/7/2026;Iuran;200', ';Parkir;20;;;1220', '6/7/2026;Air;;100;;1120'],
  ],
  [
    'an amount that equals the balance above it, and moves it',
    170,
    [
      ...['1/7/2026;Sisa lalu;100;;;100', '3/7/2026;Air;;50;;50', '5/7/2026;Iuran;50;;;100'],
      ...['!1/8/2026;Sisa;100;;;100', '2/8/2026;Iuran;70;;;170'],
    ],
  ],
  [
    'what committees had left over',
    257,
    ['5/7/2026;Iuran;200', '5/8/2026;Sisa konsumsi;7', '6/8/2026;Sisa kas panitia;50'],
  ],
  [
    'a month above its days, headings and signatures',
    380,
    [
      'JULI 2026',
      '5;Iuran;200',
      ';Air;;50',
      '31;Parkir;30',
      ';Agustus 2026',
      '!1;Sisa;180',
      '2;Iuran;200',
      ';Mengetahui,;;Sari',
    ],
  ],
  [
    "the template's own rows above them",
    700,
    [
      ...['!;Saldo awal kas umum;4930000;;Kas umum', '!03/07/2026;Vivov warga Juli;3400000;;Kas umum'],
      ...[';Sisa;1000', '5-Agt-26;Air;;300'],
    ],
  ],
])('a book with %s is right at once', async (_, remainder, lines) => {
  const { context } = await inOctober()
  const preview = previewOldBook(context, tableOf(lines), { remainder })
  // Arrays must match in full here, so one row too many or too few left out fails the case.
  expect(preview).toMatchObject({ canSave: true, leftOut: marked(lines) })
  // One rupiah off must block the book, not bend its reading. countTo still picks the nearest
  // reading, as 1 × 20 is far below the remainder, and the preview then names the gap and offers
  // no months or openings.
  expect(previewOldBook(context, tableOf(lines), { remainder: remainder + 1 })).toMatchObject({
    hindrance: expect.stringContaining('Isi file Rp1 lebih sedikit'),
    months: [],
    openings: [],
  })
})

/** She goes down the list of rows and switches what she knows to be wrong. */
function switchedRight(context: ServiceContext, lines: Lines, remainder: number) {
  const wrong = new Set(marked(lines))
  let word: OwnersWord = { remainder }
  // Each round mends the first wrong row, so taps is the number of switches made before the book
  // fits or nothing wrong is left.
  for (let taps = 0; ; taps++) {
    const { canSave, leftOut, rows } = previewOldBook(context, tableOf(lines), word)
    // Wrong either way: counted though marked with "!", or left out though it is money.
    const place = rows.findIndex(({ rowNumber, isCounted }) => isCounted === wrong.has(rowNumber))
    if (canSave || place < 0) return { canSave, word, taps }
    // The owner shouldn't have to search: the first mistake must be among the top three rows.
    if (taps === 0) expect(place).toBeLessThan(3)
    const { rowNumber, isCounted } = rows[place]
    // Builds on what the preview itself left out, so that its right guesses stay when one row is
    // switched.
    word = {
      remainder,
      leftOut: isCounted ? [...leftOut, rowNumber] : leftOut.filter(other => other !== rowNumber),
    }
  }
}

// "Kas" is no usual balance name, and 1300 isn't the 1265 held by then, so neither name nor amount
// gives the row away. Each such row should cost one tap, and no other row should need any.
test.each<[string, number, number, Lines]>([
  ['one wrong balance', 1, 1605, [';Kas;1000', ...july, '!1/8/2026;Kas;1300', ...august]],
  [
    'two wrong balances',
    2,
    1585,
    [';Kas;1000', ...july, '!1/8/2026;Kas;1300', ...august, '!1/9/2026;Kas;1650', '2/9/2026;Air;;20'],
  ],
])('a book with %s takes as many taps', async (_, taps, remainder, lines) => {
  const { context } = await inOctober()
  expect(switchedRight(context, lines, remainder)).toMatchObject({ canSave: true, taps })
})

function aRandomBook(seed: number) {
  const random = randomNumbers(seed * 7919)
  // From 1 to most, both included; oneOf takes 1 off for the index.
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const oneOf = <V>(values: readonly V[]): V => values[upTo(values.length) - 1]
  // With an empty day, the carried rows have no date at all.
  const [carried, day] = [oneOf(['Saldo lalu', 'Sisa', 'Kas', 'Bawaan']), oneOf(['', '1'])]
  const dayIn = (month: number) => day && `${day}/${month}/2026`
  let held = upTo(90) * 50
  const lines = [`${dayIn(4)};${carried};${held}`]
  // The limit is drawn anew on each pass, so books run from April to July at the latest, and
  // longer ones are rarer. The loop over entries does the same and gives 2 to 7 of them a month,
  // from day 2 on, below the balance of day 1.
  for (let month = 4; month < 4 + upTo(4); month++) {
    // The first month's row is the opening and counts as money; later ones repeat what is held.
    if (month > 4) lines.push(`!${dayIn(month)};${carried};${held}`)
    for (let entry = 2; entry < 3 + upTo(6); entry++) {
      const amount = upTo(30) * 50
      // What would empty the book comes in instead. All amounts are multiples of 50, so at least
      // 50 is held at any time.
      const isIn = amount >= held || random() < 0.6
      held += isIn ? amount : -amount
      lines.push(
        `${entry}/${month}/2026;${oneOf(['Iuran', 'Air', 'Total iuran'])};${isIn ? amount : `;${amount}`}`,
      )
    }
  }
  // Ends with nothing, one balance, cash and bank apart, or a balance in the column of what went
  // out.
  lines.push(...oneOf([[], [`!;Sisa;${held}`], [`!;Tunai;${held - 10}`, '!;Bank;10'], [`!;Sisa;;${held}`]]))
  return { lines, held }
}

test('random books are saved with the sum that was named, or not at all', async () => {
  for (let seed = 1; seed <= 25; seed++) {
    const { context, db } = await inOctober()
    const { lines, held } = aRandomBook(seed)
    const save = (word: OwnersWord) =>
      importOldCashBook(context, tableOf(lines), listBookCashAccounts(db)[0].id, word)
    const { word } = switchedRight(context, lines, held)
    // The rows are right by now and only the sum is wrong. None of these can equal held, which is
    // 50 or more.
    for (const remainder of [held + 10, held * 2, held * 10, 10])
      expect(() => save({ ...word, remainder }), `book ${seed}`).toThrow('sisa di buku lama')
    save(word)
    // Also shows that the four refused tries left no money behind.
    expect(computeVivovBalances(db).total, `book ${seed}`).toBe(held)
  }
})
