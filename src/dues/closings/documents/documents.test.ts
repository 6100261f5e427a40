/*
 * The closing reports are built from one group's April books and compared as text: PDF, chat
 * message, spreadsheet and the weekly words to be read out. The tests share the same figures, an
 * opening balance of Rp1.500.000, Rp200.000 in, Rp50.000 out and a count that is Rp5.000 short.
 * Whether that shortage shows in a balance depends on whether the test publishes a closing with
 * the count.
 */
import { expect, test } from 'vitest'
import { readTabularFile } from '../../../documents/tabular-file'
import { moveClock, PIN } from '../../../testing/group'
import { moveBetweenFunds } from '../../cashbook/fund-moves'
import { checkClosingReport, publishClosing, sendClosingForReview } from '../closing-steps'
import { loadClosingReport } from '../report/reports'
import { APRIL, aGroupAfterApril, skipping } from '../testing'
import { buildCashBookXlsx } from './cash-book-sheet'
import { buildClosingReportPdf, buildYearlyReportPdf } from './report-pdf'
import { buildWeeklyReportText, closingReportShareText, weekRangeText } from './report-texts'

/**
 * Picks the strings drawn by the PDF's `Tj` operators, which works as long as the page content is
 * written uncompressed. Backslashes go because PDF escapes parentheses within strings. The bars
 * mark where one drawn string ends and the next begins.
 */
const textOf = (pdf: Uint8Array): string =>
  [...new TextDecoder().decode(pdf).matchAll(/\((.*)\) Tj/g)]
    .map(([, text]) => text.replaceAll('\\', ''))
    .join('|')

test('the papers say whether the report is checked and out, and only then bear its fingerprint', async () => {
  const { treasurer, chair, shortCount } = await aGroupAfterApril()
  const draft = textOf(buildClosingReportPdf(treasurer, APRIL))
  // The code joins these parts with a middle dot, which comes out as a hyphen in the PDF, as in
  // the footer below.
  expect(draft).toContain('Belum diperiksa Ketua - Belum terbit')
  expect(draft).not.toContain('sidik')
  // The treasurer sends, the chair checks, the treasurer publishes: the fingerprint exists only
  // from the last step on.
  sendClosingForReview(treasurer, APRIL, shortCount)
  checkClosingReport(chair, APRIL)
  const hash = publishClosing(treasurer, APRIL)
  const published = textOf(buildClosingReportPdf(treasurer, APRIL))
  expect(published).toContain('Laporan Kas April 2024|Diperiksa Citra, Ketua RT 05, 2 Mei 2024|')
  expect(published).toContain(
    '7 Apr  Fotokopi (tanpa nota)|Rp50.000|Selisih kas: Uang kembalian kurang|-Rp5.000',
  )
  expect(published).toContain(`sidik ${hash.slice(0, 8).toUpperCase()}  -  Dibuat dengan Lumeka Vivov`)
  expect(textOf(buildYearlyReportPdf(treasurer, 2024))).toContain(
    'Per bulan|Apr  masuk Rp200.000|keluar Rp50.000|Saldo awal',
  )
  // 1.500.000 + 200.000 - 50.000 - 5.000 = 1.645.000. No link closes the text, as this group has
  // none to its public report.
  expect(closingReportShareText(treasurer, APRIL).split('\n')).toEqual([
    'Laporan Kas RT 05',
    'April 2024 (diperiksa Citra, Ketua RT 05)',
    '',
    'Saldo awal: Rp1.500.000',
    'Uang masuk: Rp200.000',
    '  Sumbangan Rp200.000',
    'Uang keluar: Rp50.000',
    '  Fotokopi Rp50.000',
    'Selisih kas: kurang Rp5.000 (Uang kembalian kurang)',
    'Saldo akhir: Rp1.645.000',
    '  Kas umum Rp1.645.000',
  ])
})

test("the group's text names a fund below zero, as the total counts it", async () => {
  const g = await aGroupAfterApril()
  // The other fund held nothing, so lending 7000 puts it at -7000 and the general fund at
  // 1.657.000.
  moveBetweenFunds(g.treasurer, {
    fromId: g.other,
    toId: g.general,
    amount: 7000,
    reason: 'talangan',
    credentials: { username: 'citra', pin: PIN },
  })
  // By this day May is over. April's count was never booked here, so the total is 1.650.000,
  // without the shortage of 5.000.
  moveClock('2024-06-01')
  publishClosing(g.treasurer, '2024-05', skipping)
  expect(closingReportShareText(g.treasurer, '2024-05')).toMatch(
    /Saldo akhir: Rp1.650.000\n {2}Kas umum Rp1.657.000 · .+ -Rp7.000$/,
  )
})

test('a long expense keeps its end on paper', async () => {
  const g = await aGroupAfterApril()
  g.spend(1000, 'Perbaikan', 'semen dan pasir '.repeat(7))
  // The dots accept a space as well as the bar that `textOf` puts between lines, so the test holds
  // wherever the long text wraps.
  expect(textOf(buildClosingReportPdf(g.treasurer, '2024-05'))).toMatch(/pasir.\(tanpa.nota\)/)
})

test('the spreadsheet tells every change of a fund', async () => {
  const g = await aGroupAfterApril()
  publishClosing(g.treasurer, APRIL, { count: g.shortCount, ...skipping })
  moveBetweenFunds(g.treasurer, { fromId: g.general, toId: g.other, amount: 7000, reason: 'santunan' })
  // Reading the file back through the import's reader also shows that its columns are understood
  // there. The title row is not among the rows it returns.
  const { rows } = readTabularFile(
    g.context,
    buildCashBookXlsx(g.context, '2024-01-01', '2024-12-31'),
    'kas.xlsx',
  )
  // The two entries of 7 April may come in either order, hence the patterns.
  expect(rows.map(({ cells }) => cells.join(';'))).toEqual([
    ';Saldo awal Kas umum;1500000;;Kas umum',
    expect.stringMatching(/^07\/04\/2024;(Sumbangan.*;200000;|Fotokopi;;50000);Kas umum$/),
    expect.stringMatching(/^07\/04\/2024;(Sumbangan.*;200000;|Fotokopi;;50000);Kas umum$/),
    '30/04/2024;Selisih kas: Uang kembalian kurang;;5000;Kas umum',
    '02/05/2024;Pindah ke Dana sosial: santunan;;7000;Kas umum',
    '02/05/2024;Pindah dari Kas umum: santunan;7000;;Dana sosial',
  ])
})

test('a week is read out in sentences', async () => {
  const g = await aGroupAfterApril()
  // Week 14 runs from 1 to 7 April and ends with the shortage booked, so week 15 begins with
  // 1.645.000. Week 15 has no closing of its own and no money in or out, which shows the wording
  // for an empty week.
  publishClosing(g.treasurer, '2024-W14', { count: g.shortCount, ...skipping })
  expect(
    ['2024-W14', '2024-W15'].map(week => buildWeeklyReportText(loadClosingReport(g.treasurer, week))),
  ).toEqual([
    'Laporan kas RT 05 pekan 1 sampai 7 April 2024. Saldo pekan lalu Rp1.500.000. Sumbangan Rp200.000. Pengeluaran Rp50.000 (fotokopi Rp50.000). Selisih kas kurang Rp5.000. Saldo Rp1.645.000.',
    'Laporan kas RT 05 pekan 8 sampai 14 April 2024. Saldo pekan lalu Rp1.645.000. Belum ada uang masuk. Pengeluaran Rp0. Saldo Rp1.645.000.',
  ])
  expect(weekRangeText('2025-09-29', '2025-10-05')).toBe('29 September sampai 5 Oktober 2025')
  expect(weekRangeText('2025-12-29', '2026-01-04')).toBe('29 Desember 2025 sampai 4 Januari 2026')
})
