/*
 * Runs a closing through counting, sending, checking, giving back and publishing against a real
 * group database, and checks both the stored report and the cash entries that publishing books.
 * The fixture is rebuilt before each test: its books hold 650,000 in cash and 1,000,000 in the
 * bank at the end of April, and its short count finds 645,000 in cash. Tests move the clock to
 * date new entries or to let a period end, so the order of clock moves and steps matters. Refusals
 * are recognised by a part of their Indonesian message.
 */
import { beforeEach, expect, test } from 'vitest'
import { execute, queryAll, queryOne } from '../../core/database'
import { closingWords } from '../../shared/labels/closings'
import { aTable } from '../../testing/files'
import { moveClock, PIN } from '../../testing/group'
import { nextClosingDue } from '../cashbook/answers/cash-tab'
import { importOldCashBook } from '../cashbook/old-book/import-old-book'
import { saveOpeningBalances } from '../cashbook/opening-balances'
import { computeVivovBalances } from '../ledger/balances'
import { loadClosingPage } from './answers/closing-page'
import {
  checkClosingReport,
  publishClosing,
  recordClosingActualCash,
  requestClosingFix,
  sendClosingForReview,
} from './closing-steps'
import { canonicalJsonSha256 } from './fingerprint'
import { loadClosingReport } from './report/reports'
import { APRIL, aGroupAfterApril, skipping } from './testing'

let g: Awaited<ReturnType<typeof aGroupAfterApril>>
beforeEach(async () => {
  g = await aGroupAfterApril()
})

const citra = { username: 'citra', pin: PIN }
/**
 * The sign depends on the stage: a saved count stores the sum of absolute differences, publishing
 * replaces it with the signed total of the report. 5,000 short is 5000 first and -5000 afterwards.
 */
const storedDiff = () => queryOne(g.db, 'SELECT diff_idr FROM vivov_closings')!.diff_idr
const booked = () =>
  queryAll(
    g.db,
    "SELECT account_id, direction, amount, note, at FROM account_transactions WHERE ref_type = 'vivov_close_diff' ORDER BY amount",
  )

// The treasurer can't check alone, but the chair can approve on the treasurer's phone by username
// and PIN. From sending onwards the count is refused, because the chair must approve the figures
// that were sent.
test('a month is counted, explained, checked and published, and then stands', () => {
  const { treasurer, shortCount } = g
  sendClosingForReview(treasurer, APRIL, shortCount)
  expect(() => recordClosingActualCash(treasurer, APRIL, shortCount)).toThrow('sedang diperiksa Ketua')
  expect(() => checkClosingReport(treasurer, APRIL)).toThrow('Minta Ketua mengisi username dan PIN-nya')
  checkClosingReport(treasurer, APRIL, citra)
  expect(() => checkClosingReport(g.chair, APRIL)).toThrow('Laporan ini sudah disetujui')
  const hash = publishClosing(treasurer, APRIL)

  const report = loadClosingReport(treasurer, APRIL)
  // The report is read back from storage, so this also proves that storing it changes nothing the
  // fingerprint covers.
  expect(canonicalJsonSha256(report)).toBe(hash)
  expect(report.review).toEqual({ mode: 'CHECKED', name: 'Citra', position: 'Ketua RT 05', on: '2024-05-02' })
  expect(storedDiff()).toBe(-5000)
  // A shortage is booked as a positive amount going OUT, dated noon of the period's last day in
  // the group's zone: 05:00 UTC is 12:00 at UTC+7.
  expect(booked()).toEqual([
    {
      account_id: g.cash,
      direction: 'OUT',
      amount: 5000,
      note: 'Selisih kas: Uang kembalian kurang',
      at: '2024-04-30T05:00:00.000Z',
    },
  ])
  // The report was composed before its difference was booked, yet its closing balances must
  // already include it: 645,000 + 1,000,000 = 1,645,000, the same as the ledger gives afterwards.
  const { total, accounts, funds } = computeVivovBalances(g.db)
  const lines = (of: typeof funds) => of.map(({ balance, ...line }) => ({ ...line, amount: balance }))
  expect(report.closing).toEqual({ total, accounts: lines(accounts), funds: lines(funds) })
  expect(total).toBe(1_645_000)

  // Being published is tested before a step's other conditions, so even a second check answers
  // that the report is locked and not that it was approved already.
  for (const change of [
    () => recordClosingActualCash(treasurer, APRIL, shortCount),
    () => sendClosingForReview(treasurer, APRIL),
    () => checkClosingReport(g.chair, APRIL),
    () => requestClosingFix(g.chair, APRIL, 'ulangi'),
    () => publishClosing(treasurer, APRIL, skipping),
  ])
    expect(change).toThrow(closingWords.locked)
  expect(loadClosingPage(treasurer, APRIL).publishedElsewhere).toBe(false)
  // Stands in for a report synced from another phone: its hash is not among those this phone noted
  // when it published.
  execute(g.db, "UPDATE vivov_closings SET text_hash = 'of another phone'")
  expect(loadClosingPage(treasurer, APRIL).publishedElsewhere).toBe(true)
})

// The first reason is long enough only with its spaces and fails once trimmed to two characters.
// The last count matches the books exactly, which shows that the reason is searched for an
// identity number even where there is no difference to explain.
test.each([
  [645_000, ' ab ', 'Ada selisih kas. Tulis alasannya, mis. uang kembalian kurang.'],
  [-1, 'hilang', 'Saldo nyata tidak boleh minus'],
  [650_000, 'a.n. 3201234567890123', 'seperti NIK'],
])('a count of %i for "%s" is refused', (amount, reason, message) => {
  expect(() => recordClosingActualCash(g.treasurer, APRIL, { actual: { [g.cash]: amount }, reason })).toThrow(
    message,
  )
})

test('a period is closed when it is over, its expenses are approved, and the chair has checked or a reason says why not', () => {
  expect(() => publishClosing(g.treasurer, APRIL, { skipReason: ' a ' })).toThrow('belum diperiksa Ketua')
  expect(() => checkClosingReport(g.chair, APRIL)).toThrow('Laporan belum dikirim ke Ketua')
  // On its last day a period is still running; it can be closed from the day after, which is why
  // the same call gets past this check on 1 June and then stops at the unapproved expense.
  moveClock('2024-05-31')
  g.spend(1_000_000)
  expect(() => sendClosingForReview(g.treasurer, '2024-05')).toThrow(
    'Mei 2024 belum selesai. Tutup buku sesudah tanggal 31 Mei 2024.',
  )
  moveClock('2024-06-01')
  expect(() => sendClosingForReview(g.treasurer, '2024-05')).toThrow('Ada 1 uang keluar menunggu')
  // The expense waiting since 31 May belongs to a later period, so it doesn't hold up April.
  publishClosing(g.treasurer, APRIL, skipping)
  expect(loadClosingReport(g.treasurer, APRIL).review).toEqual({
    mode: 'SKIPPED',
    reason: skipping.skipReason,
  })
})

test('the chair sees what was sent, may give it back, and checks no report of her own', () => {
  // The treasurer may have it in her pocket, and hasn't.
  sendClosingForReview(g.chair, APRIL, { ...g.shortCount, causes: { [g.cash]: 'REAL' } })
  // The clock goes back so that the 1,000 falls in April although it is entered after sending. The
  // sent report must keep its 200,000; once given back it is composed anew and shows 201,000.
  moveClock('2024-04-20')
  g.earn(1000)
  moveClock('2024-05-03')
  expect(loadClosingReport(g.chair, APRIL).in.total).toBe(200_000)
  // The chair's own PIN is refused here because she is the one who sent the report; the approval
  // compares the approver with the sender.
  expect(() => checkClosingReport(g.treasurer, APRIL, citra)).toThrow('tidak bisa memeriksa sendiri')
  expect(() => requestClosingFix(g.context, APRIL, ' ')).toThrow('Tulis apa yang perlu diperbaiki')
  requestClosingFix(g.context, APRIL, 'Ada yang belum dicatat')
  expect(loadClosingPage(g.treasurer, APRIL)).toMatchObject({
    stage: 'draft',
    shown: {
      fixNote: 'Ada yang belum dicatat',
      count: g.shortCount,
      report: { moneyIn: { total: 201_000 } },
    },
  })
  expect(loadClosingPage(g.as('PETUGAS'), APRIL)).toMatchObject({
    refusal: 'Laporan kas hanya untuk pengurus',
  })
})

// Equal names, a rename between check and publication, and a reason full of numbers would mislead
// any matching by text. Saved, the differences add up without sign, 10,000 + 12,000 = 22,000;
// published, they are netted, -10,000 + 12,000 = 2,000.
test('each difference is booked on the account that was counted, whatever it is called', () => {
  execute(g.db, "UPDATE cash_accounts SET name = 'Kas'")
  const reason = 'kurang 1.000.000 2.000.000 3.000.000'
  sendClosingForReview(g.treasurer, APRIL, { actual: { [g.cash]: 640_000, [g.bank]: 1_012_000 }, reason })
  expect(storedDiff()).toBe(22_000)
  checkClosingReport(g.chair, APRIL)
  execute(g.db, "UPDATE cash_accounts SET name = 'Lain'")
  publishClosing(g.treasurer, APRIL)
  expect(storedDiff()).toBe(2000)
  expect(booked()).toMatchObject([
    { account_id: g.cash, direction: 'OUT', amount: 10_000 },
    { account_id: g.bank, direction: 'IN', amount: 12_000 },
  ])
})

// The week books 5,000, leaving 645,000, so the month's count of 644,000 misses just 1,000 more.
// The month's report tells both, -6,000, while only the 1,000 is booked under it. The entries are
// sorted by amount, hence the month's comes first.
test('what the closing of a week has booked, that of its month tells but does not book again', () => {
  publishClosing(g.treasurer, '2024-W15', { count: g.shortCount, ...skipping })
  publishClosing(g.treasurer, APRIL, {
    count: { actual: { [g.cash]: 644_000 }, reason: 'receh' },
    ...skipping,
  })
  expect(booked()).toMatchObject([{ amount: 1000 }, { amount: 5000 }])
  expect(loadClosingReport(g.treasurer, APRIL)).toMatchObject({
    diff: { amount: -6000 },
    closing: { total: 1_644_000 },
  })
  expect(computeVivovBalances(g.db).total).toBe(1_644_000)
})

test.each([
  ['nothing', {}, [5000]],
  ['another account', { bank: 1_012_000 }, [5000, 12_000]],
  ['this account', { cash: 649_000 }, [1000]],
  ['this account, cleared', { cash: null }, []],
])(
  'of a count that another phone has saved, a page that stood open replaces only what was typed on it: %s',
  (_, typed, amounts) => {
    recordClosingActualCash(g.treasurer, APRIL, g.shortCount)
    // Turns the short names of the table into account ids. A null stays in as a key, and that is
    // how clearing differs from not touching an account.
    const actual = Object.fromEntries(
      Object.entries(typed).map(([account, amount]) => [g[account as 'cash' | 'bank'], amount]),
    )
    publishClosing(g.treasurer, APRIL, { count: { actual }, ...skipping })
    expect(booked().map(({ amount }) => amount)).toEqual(amounts)
  },
)

// Both periods end before 31 May, the last day of the published report, whose balances could no
// longer take in an earlier difference.
test('no difference is booked behind a report that is out already, nor sent to the chair', () => {
  moveClock('2024-06-02')
  publishClosing(g.treasurer, '2024-05', skipping)
  for (const period of [APRIL, '2024-W19'])
    for (const step of [sendClosingForReview, publishClosing])
      expect(() => step(g.treasurer, period, { ...g.shortCount, count: g.shortCount, ...skipping })).toThrow(
        'Laporan Mei 2024 sudah dibuat',
      )
})

// March comes out with 1,000 that the checked April report doesn't start from, so April can't
// follow on from it. Giving April back discards its stored report, and publishing composes it from
// the books again, now with the 1,000. June's closing total then agrees with the ledger.
test('a checked report is given back when the one before it came out meanwhile, and none of its money is lost', () => {
  moveClock('2024-06-02')
  publishClosing(g.treasurer, '2024-05', skipping)
  sendClosingForReview(g.treasurer, APRIL)
  checkClosingReport(g.chair, APRIL)
  moveClock('2024-03-20')
  g.earn(1000)
  moveClock('2024-07-02')
  publishClosing(g.treasurer, '2024-03', skipping)
  expect(() => publishClosing(g.treasurer, APRIL)).toThrow('Laporan Maret 2024 terbit sesudah')
  requestClosingFix(g.chair, APRIL, 'Susun lagi')
  publishClosing(g.treasurer, APRIL, skipping)
  expect(loadClosingReport(g.treasurer, '2024-06').closing.total).toBe(computeVivovBalances(g.db).total)
})

// Both orders are tried, since the waiting report may be the earlier or the later one. The chair's
// approval doesn't lift the refusal; publication does, because the missing 5,000 is then in the
// books and the second report finds nothing more to book.
test.each([
  [APRIL, '2024-05', 'April 2024'],
  ['2024-05', APRIL, 'Mei 2024'],
])(
  'while %s waits to be the first report, %s is not begun: both would book what is missing',
  (first, other, name) => {
    moveClock('2024-06-02')
    sendClosingForReview(g.treasurer, first, g.shortCount)
    const begin = () => sendClosingForReview(g.treasurer, other, g.shortCount)
    expect(begin).toThrow(`Tutup buku ${name} dulu`)
    expect(nextClosingDue(g.treasurer)).toBe(first)
    checkClosingReport(g.chair, first)
    expect(begin).toThrow(`Tutup buku ${name} dulu`)
    publishClosing(g.treasurer, first)
    begin()
    expect(booked()).toHaveLength(1)
    expect(storedDiff()).toBe(-5000)
  },
)

// The same two changes are refused while the report is sent and pass after it is given back. The
// total of 250,000, where the fixture had 1,650,000, shows that the report was composed anew from
// the changed opening balances.
test('the opening balances stay as they are while the chair has the first report', () => {
  const oldBook = aTable('tanggal;keterangan;masuk;keluar', ';Saldo awal;100000;')
  const changes = [
    () => saveOpeningBalances(g.context, { [g.cash]: 0, [g.bank]: 0 }, { [g.general]: 0 }),
    () => importOldCashBook(g.context, oldBook, g.cash, { remainder: 100_000 }),
  ]
  sendClosingForReview(g.treasurer, APRIL)
  for (const change of changes) expect(change).toThrow('sedang diperiksa Ketua')
  requestClosingFix(g.chair, APRIL, 'Saldo awal salah')
  for (const change of changes) change()
  publishClosing(g.treasurer, APRIL, skipping)
  expect(loadClosingReport(g.treasurer, APRIL).closing.total).toBe(250_000)
})
